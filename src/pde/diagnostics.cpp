// Both families' messages: a banner, "Error" or "Warning", and the lines of the code's row in a table.
#include "pde/diagnostics.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "base/export.h"
#include "core/core.h"
#include "pde/trigonometric.h"
#include "zyn/pde.h"

namespace zyn::pde {
namespace {

/// Lines of text in a buffer of its own. What doesn't fit is cut.
class Message {
public:
    void add(const char* line)
    {
        const std::size_t size = std::min({std::strlen(line), std::size_t{512}, sizeof text - 1 - length});
        std::memcpy(text + length, line, size);
        text[length += size] = 0;
    }
    void add_line(const char* line)
    {
        add(line);
        add("\n");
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

/// What a code prints: texts of the core module, the first one's number and a letter for each. The letter is the value
/// that the text shows, or a dot.
struct Row {
    int code, first;
    const char* shown;
};

template <std::size_t count>
const Row* find(const Row (&rows)[count], int64_t code)
{
    const Row* row = std::find_if(rows, rows + count, [code](const Row& r) { return r.code == code; });
    return row == rows + count ? nullptr : row;
}

constexpr Row transform_rows[] = {
    {0, 0, "s."},     {1, 2, "n."},       {3, 4, "k..."},   {4, 8, "..."},    {5, 11, ".s.."},
    {6, 15, ".n."},   {300, 18, "t...r"}, {302, 23, "xt."}, {303, 26, "xt."}, {307, 29, "xt."},
    {308, 32, "u.1"}, {309, 35, "xt."},   {1001, 38, "x"},
};

/// n; k: the kind; s: the status; u: the user threads; t: the tolerance; r, 1: what replaces a wrong value; x: the
/// caller's text.
template <class R>
const char* transform_text(int number, char shown, const int64_t* ipar, const R* dpar, const char* text)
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

constexpr Row solver_rows[] = {
    {0, 13, "x...."},     {1, 18, "y...."},     {10000, 23, "x...."}, {10001, 28, "y...."}, {11, 33, "z...."},
    {2, 38, "x..."},      {10202, 42, "x..."},  {10002, 46, "x..."},  {17, 50, "y..."},     {3, 54, "X...."},
    {4, 59, "Y...."},     {10003, 64, "X...."}, {10004, 69, "Y...."}, {18, 74, "Z...."},    {5, 79, "m..."},
    {19, 83, "m..."},     {6, 87, "1..."},      {7, 91, "2..."},      {8, 95, "3..."},      {9, 99, "4..."},
    {10009, 103, "w..."}, {20, 107, "5..."},    {21, 111, "6..."},    {10, 115, "r.."},     {22, 118, "b.."},
    {12, 121, "..."},     {10012, 124, "..."},  {13, 127, "m."},      {23, 129, ".f"},      {29, 131, ".s"},
    {24, 133, ".f"},      {30, 135, ".s"},      {10023, 137, ".f"},   {10029, 139, ".s"},   {10024, 141, ".f"},
    {10030, 143, ".s"},   {25, 145, ".f"},      {31, 148, ".a."},     {14, 151, ".f"},      {32, 153, ".a."},
    {26, 156, ".."},      {27, 158, ".."},      {28, 160, ".."},      {15, 162, "Y.."},     {16, 165, ".."},
    {900, 167, ".."},     {903, 169, ".."},     {10014, 174, ".f"},   {10032, 176, ".a."},  {10026, 179, ".."},
    {10027, 181, ".."},   {10028, 183, ".."},   {10015, 185, "Y.."},  {10016, 188, ".."},   {10900, 190, ".."},
    {10903, 192, ".."},   {10904, 194, "q.."},  {904, 167, "q.."},
};
constexpr Row unlisted_row = {0, 197, "...."};

/// x, y, z: intervals; X, Y, Z: lengths; 1 … 6: a side's type; m: the mask; r, b: the mask and all types of a rectangle
/// or a box; f, s, a: the status of the first transform, the second one, all; q; w: the switch of warnings.
template <class R>
const char* solver_text(int number, char shown, const int64_t* ipar, const R* dpar)
{
    const auto real = [=](int entry) { return zyn_serv_zyn_get_msg(number, 1, static_cast<double>(dpar[entry])); };
    const auto integers = [=](int entry, int count = 1, int apart = 1) {
        const auto value = [=](int i) { return Decimal(i < count ? ipar[entry + i * apart] : 0); };
        return zyn_serv_zyn_get_msg(number, count, +value(0), +value(1), +value(2), +value(3), +value(4), +value(5),
                                    +value(6));
    };
    constexpr int first = ZYN_PDEPL_TRANSFORM_1, second = ZYN_PDEPL_TRANSFORM_2, status = ZYN_PDETT_STATUS;
    if (shown >= 'x' && shown <= 'z') return integers(ZYN_PDEPL_INTERVALS + (shown - 'x'));
    if (shown >= 'X' && shown <= 'Z') return real(ZYN_PDEPL_STEPS + (shown - 'X'));
    if (shown >= '1' && shown <= '6') return integers(ZYN_PDEPL_SIDES + (shown - '1'));
    switch (shown) {
        case 'm':
            return integers(ZYN_PDEPL_MASK);
        case 'r':
            return integers(ZYN_PDEPL_MASK, 1 + 4);
        case 'b':
            return integers(ZYN_PDEPL_MASK, 1 + 6);
        case 'f':
            return integers(first + status);
        case 's':
            return integers(second + status);
        case 'a':
            return integers(first + status, 2, second - first);
        case 'q':
            return real(ZYN_PDEPL_Q);
        case 'w':
            return integers(ZYN_PDEPL_WARNINGS);
        default:
            return zyn_serv_zyn_get_msg(number, 0);
    }
}

/// Of rectangles and boxes; the sphere's codes are 10000 higher.
bool is_error(int64_t code) { return code >= 0 && code < 20000 && code % 10000 < 900; }

template <class R>
void print_solver(int64_t code, const int64_t* ipar, const R* dpar, int raised)
{
    const Row* const listed = find(solver_rows, code);
    const Row& row = listed ? *listed : unlisted_row;
    const bool error = is_error(code);

    Message message;
    message.add(" ");
    message.add_line(zyn_serv_zyn_get_msg(10 + raised, 0));
    message.add_line(zyn_serv_zyn_get_msg((listed && error ? 11 : 12) + raised, 0));
    for (int i = 0; row.shown[i]; ++i) {
        const int number = code == 904 && i == 2 ? 173 : row.first + i;
        message.add_line(solver_text(number + raised, row.shown[i], ipar, dpar));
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
    message.add_line(zyn_serv_zyn_get_msg(396, 0));
    message.add_line(zyn_serv_zyn_get_msg(error ? 397 : 398, 0));
    const Row* const row = find(transform_rows, code);
    for (int i = 0; row->shown[i]; ++i)
        message.add_line(transform_text(set + row->first + i, row->shown[i], ipar, dpar, text));
    message.add("\n");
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
    if (ipar[is_error(code) ? ZYN_PDEPL_ERRORS : ZYN_PDEPL_WARNINGS])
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
