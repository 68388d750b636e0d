// Both families' messages: a banner, "Error" or "Warning", and the lines of the code's row in a table.
#include "pde/diagnostics.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>

#include "base/export.h"
#include "core/core.h"
#include "pde/trigonometric.h"
#include "zyn/pde.h"

namespace zyn::pde {
namespace {

/// Lines of text in a buffer of its own. What doesn't fit is cut.
class Message {
public:
    void add(const char* line, std::size_t most = 512)
    {
        const std::size_t size = std::min({std::strlen(line), most, sizeof text - 1 - length});
        std::memcpy(text + length, line, size);
        text[length += size] = 0;
    }

    /// False when the log file does not open.
    bool send(int64_t to, const char* log) const
    {
        std::FILE* file = to > 0 ? stdout : std::fopen(log, "a+");
        if (!file) return false;
        std::fwrite(text, 1, length, file);
        to > 0 ? std::fflush(nullptr) : std::fclose(file);
        return true;
    }

private:
    char text[4106] = "";
    std::size_t length = 0;
};

class Decimal {
public:
    explicit Decimal(int64_t value) { std::snprintf(text, sizeof text, "%lli", static_cast<long long>(value)); }
    operator const char*() const { return text; }

private:
    char text[22];
};

/// Each letter of `lines` is a line of text, which shows n, the kind k, the status s, the user threads u, the tolerance
/// t, what replaces a wrong value (r or 1), the caller's text x, or nothing.
struct TransformRow {
    int code, first;
    const char* lines;
};
constexpr TransformRow transform_rows[] = {
    {0, 0, "s."},     {1, 2, "n."},       {3, 4, "k..."},   {4, 8, "..."},    {5, 11, ".s.."},
    {6, 15, ".n."},   {300, 18, "t...r"}, {302, 23, "xt."}, {303, 26, "xt."}, {307, 29, "xt."},
    {308, 32, "u.1"}, {309, 35, "xt."},   {1001, 38, "x"},
};

template <class R>
const char* transform_line(int number, char shown, const int64_t* ipar, const R* dpar, const char* text)
{
    const auto integer = [number](int64_t value) { return zyn_serv_zyn_get_msg(number, 1, +Decimal(value)); };
    const auto real = [number](R value) { return zyn_serv_zyn_get_msg(number, 1, static_cast<double>(value)); };
    switch (shown) {
        case 'n':
            return integer(ipar[ZYN_PDETT_N]);
        case 'k':
            return integer(ipar[ZYN_PDETT_KIND]);
        case 's':
            return integer(ipar[ZYN_PDETT_STATUS]);
        case 'u':
            return integer(ipar[ZYN_PDETT_USER_THREADS]);
        case '1':
            return integer(1);
        case 't':
            return real(dpar[ZYN_PDETT_TOLERANCE]);
        case 'r':
            return real(default_tolerance<R>(ipar[ZYN_PDETT_N]));
        case 'x':
            return zyn_serv_zyn_get_msg(number, 1, text);
        default:
            return zyn_serv_zyn_get_msg(number, 0);
    }
}

/// Line `carrier` of `lines` shows `count` entries of ipar or dpar from `entry` on, `apart` from each other.
struct SolverRow {
    int code, first, lines;
    int carrier = 0, entry = 0, count = 0, apart = 1;
    bool real = false;
};
constexpr SolverRow integers(int code, int first, int lines, int carrier, int entry, int count = 1, int apart = 1)
{
    return {code, first, lines, carrier, entry, count, apart, false};
}
constexpr SolverRow reals(int code, int first, int lines, int entry)
{
    return {code, first, lines, 0, entry, 1, 1, true};
}
constexpr SolverRow plain(int code, int first, int lines) { return {code, first, lines}; }

constexpr SolverRow solver_rows[] = {
    integers(0, 13, 5, 0, 10),
    integers(1, 18, 5, 0, 11),
    integers(10000, 23, 5, 0, 10),
    integers(10001, 28, 5, 0, 11),
    integers(11, 33, 5, 0, 12),
    integers(2, 38, 4, 0, 10),
    integers(10202, 42, 4, 0, 10),
    integers(10002, 46, 4, 0, 10),
    integers(17, 50, 4, 0, 11),
    reals(3, 54, 5, 0),
    reals(4, 59, 5, 1),
    reals(10003, 64, 5, 0),
    reals(10004, 69, 5, 1),
    reals(18, 74, 5, 2),
    integers(5, 79, 4, 0, 3),
    integers(19, 83, 4, 0, 3),
    integers(6, 87, 4, 0, 4),
    integers(7, 91, 4, 0, 5),
    integers(8, 95, 4, 0, 6),
    integers(9, 99, 4, 0, 7),
    integers(10009, 103, 4, 0, 2),
    integers(20, 107, 4, 0, 8),
    integers(21, 111, 4, 0, 9),
    integers(10, 115, 3, 0, 3, 5),
    integers(22, 118, 3, 0, 3, 7),
    plain(12, 121, 3),
    plain(10012, 124, 3),
    integers(13, 127, 2, 0, 3),
    integers(23, 129, 2, 1, 46),
    integers(29, 131, 2, 1, 66),
    integers(24, 133, 2, 1, 46),
    integers(30, 135, 2, 1, 66),
    integers(10023, 137, 2, 1, 46),
    integers(10029, 139, 2, 1, 66),
    integers(10024, 141, 2, 1, 46),
    integers(10030, 143, 2, 1, 66),
    integers(25, 145, 2, 1, 46),
    integers(31, 148, 3, 1, 46, 2, 20),
    integers(14, 151, 2, 1, 46),
    integers(32, 153, 3, 1, 46, 2, 20),
    plain(26, 156, 2),
    plain(27, 158, 2),
    plain(28, 160, 2),
    reals(15, 162, 3, 1),
    plain(16, 165, 2),
    plain(900, 167, 2),
    plain(903, 169, 2),
    integers(10014, 174, 2, 1, 46),
    integers(10032, 176, 3, 1, 46, 2, 20),
    plain(10026, 179, 2),
    plain(10027, 181, 2),
    plain(10028, 183, 2),
    reals(10015, 185, 3, 1),
    plain(10016, 188, 2),
    plain(10900, 190, 2),
    plain(10903, 192, 2),
    reals(10904, 194, 3, 3),
    reals(904, 167, 3, 3),  // its third line is 173
};

template <class R>
const char* solver_line(int number, const SolverRow& row, const int64_t* ipar, const R* dpar)
{
    if (row.real) return zyn_serv_zyn_get_msg(number, 1, static_cast<double>(dpar[row.entry]));
    const auto value = [&](int i) { return Decimal(i < row.count ? ipar[row.entry + i * row.apart] : 0); };
    return zyn_serv_zyn_get_msg(number, row.count, +value(0), +value(1), +value(2), +value(3), +value(4), +value(5),
                                +value(6));
}

template <class R>
void print_solver(int64_t code, const int64_t* ipar, const R* dpar, int raised)
{
    const SolverRow* row = std::find_if(std::begin(solver_rows), std::end(solver_rows),
                                        [code](const SolverRow& r) { return r.code == code; });
    const bool listed = row != std::end(solver_rows);
    const SolverRow unlisted = plain(0, 197, 4);
    if (!listed) row = &unlisted;

    Message message;
    const int64_t place = code % 10000;  // within the codes of rectangles, or of the sphere
    const bool error = code >= 0 && code < 20000 && place < 900;
    const auto add = [&](const char* line) {
        message.add(line);
        message.add("\n");
    };
    message.add(" ");
    add(zyn_serv_zyn_get_msg(10 + raised, 0));
    add(zyn_serv_zyn_get_msg((listed && error ? 11 : 12) + raised, 0));
    for (int i = 0; i < row->lines; ++i) {
        const int number = (code == 904 && i == 2 ? 173 : row->first + i) + raised;
        add(row->count && i == row->carrier ? solver_line(number, *row, ipar, dpar) : zyn_serv_zyn_get_msg(number, 0));
    }
    if (message.send(ipar[error ? ZYN_PDEPL_ERRORS : ZYN_PDEPL_WARNINGS], "ZYN_Poisson_Library_Log.txt")) return;
    zyn_serv_zyn_print(1, 0, 0);
    zyn_serv_zyn_print(1, 201 + raised, 0);
    zyn_serv_zyn_print(1, 202 + raised, 0);
    std::fflush(nullptr);
}

constexpr int second_set = 193;

}  // namespace

template <class R>
void report_transform(int64_t code, const int64_t* ipar, const R* dpar, const char* text)
{
    const bool error = (code >= 0 && code <= 6) || code == 1001;
    const int64_t to = ipar[error ? ZYN_PDETT_ERRORS : ZYN_PDETT_WARNINGS];
    if (!to) return;
    const int set = (sizeof(R) == 8 ? 410 : 488) + (ipar[ZYN_PDETT_PRINTER] ? 39 : 0);

    Message message;
    message.add("\n");
    message.add(zyn_serv_zyn_get_msg(396, 0));
    message.add("\n");
    message.add(zyn_serv_zyn_get_msg(error ? 397 : 398, 0));
    const TransformRow* row = std::find_if(std::begin(transform_rows), std::end(transform_rows),
                                           [code](const TransformRow& r) { return r.code == code; });
    for (int i = 0; row->lines[i]; ++i) {
        message.add("\n");
        message.add(transform_line(set + row->first + i, row->lines[i], ipar, dpar, text));
    }
    message.add("\n\n");
    constexpr char log[] = "ZYN_Trig_Transforms_Log.txt";
    if (message.send(to, log)) return;
    zyn_serv_zyn_print(1, 0, 0);
    zyn_serv_zyn_print(1, 408, 1, log);
    zyn_serv_zyn_print(1, 409, 0);
    std::fflush(nullptr);
}

template <class R>
void report_solver(int64_t code, const int64_t* ipar, const R* dpar)
{
    const bool error = code % 10000 < 900;
    if (ipar[error ? ZYN_PDEPL_ERRORS : ZYN_PDEPL_WARNINGS])
        print_solver(code, ipar, dpar, ipar[ZYN_PDEPL_PRINTER] ? 0 : second_set);
}

#define INSTANTIATE(R)                                                                 \
    template void report_transform<R>(int64_t, const int64_t*, const R*, const char*); \
    template void report_solver<R>(int64_t, const int64_t*, const R*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace zyn::pde

using namespace zyn::pde;

#define DEFINE(k, R)                                                                                                \
    ZYN_EXPORT void zyn_pdepl_##k##_pl_print_diagnostics_c(const int64_t* code, const int64_t* ipar, const R* dpar, \
                                                           const char*)                                             \
    {                                                                                                               \
        print_solver(*code, ipar, dpar, 0);                                                                         \
    }                                                                                                               \
    ZYN_EXPORT void zyn_pdepl_##k##_pl_print_diagnostics_f(const int64_t* code, const int64_t* ipar, const R* dpar, \
                                                           const char*)                                             \
    {                                                                                                               \
        print_solver(*code, ipar, dpar, second_set);                                                                \
    }
DEFINE(d, double)
DEFINE(s, float)
