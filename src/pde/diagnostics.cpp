/*
 * Turns the codes of the solvers and the statuses of the transforms into texts and writes them to
 * standard output or to a log file. A solver's code is looked up in a table whose rows name the
 * entries of ipar and dpar that fill the text; a transform brings its own printf format. Either
 * way ipar has one switch for errors and one for warnings: 0 is silent, a positive number means
 * standard output, a negative one the log.
 */
#include "pde/diagnostics.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <iterator>

#include "base/export.h"
#include "zyn/pde.h"

namespace zyn::pde {
namespace {

struct Family {
    const char *banner, *log, *without_log;

    void print(bool error, const char* text, int64_t to) const
    {
        // The log is opened to append and closed again for each message. If it does not open, a
        // line on stderr takes the place of the message.
        std::FILE* const file = to > 0 ? stdout : std::fopen(log, "a+");
        if (file)
            std::fprintf(file, "%s\n%s:\n%s", banner, error ? "Error" : "Warning", text);
        else
            std::fprintf(stderr, "\n%s\n\n", without_log);
        // stdout stays open and is only flushed. fflush(nullptr) flushes all output streams and
        // also serves when there is no file to close.
        to > 0 || !file ? std::fflush(nullptr) : std::fclose(file);
    }
};
constexpr Family transforms = {"\nTrigonometric transforms", "ZYN_Trig_Transforms_Log.txt",
                               "the log file does not open: ZYN_Trig_Transforms_Log.txt"};
constexpr Family solvers = {" Poisson library", "ZYN_Poisson_Library_Log.txt",
                            "the log file of the Poisson library does not open"};

/// An entry of ipar, or of dpar when it is real.
struct Value {
    // An index and not the number itself: the rows are constant, and the number is read from the
    // caller's arrays when the text is printed.
    int entry;
    bool real = false;
};
constexpr Value n(int axis) { return {ZYN_PDEPL_INTERVALS + axis}; }
constexpr Value length(int axis) { return {ZYN_PDEPL_STEPS + axis, true}; }
constexpr Value side(int number) { return {ZYN_PDEPL_SIDES + number}; }
constexpr Value mask = {ZYN_PDEPL_MASK}, warnings = {ZYN_PDEPL_WARNINGS}, q = {ZYN_PDEPL_Q, true};
// A transform's own ipar lies inside the solver's, so its status is found at the start of that
// part plus the offset it has there.
constexpr Value state_1 = {ZYN_PDEPL_TRANSFORM_1 + int{ZYN_PDETT_STATUS}};
constexpr Value state_2 = {ZYN_PDEPL_TRANSFORM_2 + int{ZYN_PDETT_STATUS}};

/// One code, or two that say the same.
struct Codes {
    int64_t first, second;
    // Not explicit, so that a row can begin with a bare number. That number is stored twice, and
    // the search can compare both without asking which kind it has.
    constexpr Codes(int64_t code) : Codes(code, code) {}
    constexpr Codes(int64_t first, int64_t second) : first(first), second(second) {}
};

/// A solver's text, with a % for each value.
struct Row {
    // A text needs exactly as many values as it has %, in the same order, and can show no % of its
    // own. Code 22 uses all seven places, for the mask and six sides.
    Codes codes;
    const char* text;
    Value values[7] = {};
};

// The sphere's codes are 10000 higher than those of rectangles and boxes.
constexpr Row rows[] = {
    {0, "the number of intervals in x, nx, must be above 0, but is %\n\n\n\n\n", {n(0)}},
    {1, "the number of intervals in y, ny, must be above 0, but is %\n\n\n\n\n", {n(1)}},
    {2, "the number of intervals in x is not supported: %\n\n\n\n", {n(0)}},
    {3, "the length of the domain in x must be above 0, but is %\n\n\n\n\n", {length(0)}},
    {4, "the length of the domain in y must be above 0, but is %\n\n\n\n\n", {length(1)}},
    {{5, 19}, "the mask of boundary types is out of range: %\n\n\n\n", {mask}},
    {6, "the boundary type at the lower end of x must be 0 or 1, but is %\n\n\n\n", {side(0)}},
    {7, "the boundary type at the upper end of x must be 0 or 1, but is %\n\n\n\n", {side(1)}},
    {8, "the boundary type at the lower end of y must be 0 or 1, but is %\n\n\n\n", {side(2)}},
    {9, "the boundary type at the upper end of y must be 0 or 1, but is %\n\n\n\n", {side(3)}},
    {10,
     "the mask of boundary types and the types of the sides disagree: % % % % %\n\n\n",
     {mask, side(0), side(1), side(2), side(3)}},
    {11, "the number of intervals in z, nz, must be above 0, but is %\n\n\n\n\n", {n(2)}},
    {12, "the solver's status does not allow this call\n\n\n"},
    {13, "the mask of boundary types is out of range: %\n\n", {mask}},
    {{14, 10014}, "the trigonometric transform could not be released\nits status: %\n", {state_1}},
    {15, "the step in y must be above 0, but is %\n\n\n", {length(1)}},
    {{16, 10016}, "the right-hand side could not be scaled\n\n"},
    {17, "the number of intervals in y is not supported: %\n\n\n\n", {n(1)}},
    {18, "the length of the domain in z must be above 0, but is %\n\n\n\n\n", {length(2)}},
    {20, "the boundary type at the lower end of z must be 0 or 1, but is %\n\n\n\n", {side(4)}},
    {21, "the boundary type at the upper end of z must be 0 or 1, but is %\n\n\n\n", {side(5)}},
    {22,
     "the mask of boundary types and the types of the sides disagree: % % % % % % %\n\n\n",
     {mask, side(0), side(1), side(2), side(3), side(4), side(5)}},
    {{23, 10023}, "the first trigonometric transform could not be initialised\nits status: %\n", {state_1}},
    {{24, 10024}, "the first trigonometric transform could not be committed\nits status: %\n", {state_1}},
    {25, "a trigonometric transform failed\nits status: %\n", {state_1}},
    {{26, 10026}, "the table of eigenvalues could not be computed\n\n"},
    {{27, 10027}, "there is no memory for the work arrays\n\n"},
    {{28, 10028}, "the solver failed\n\n"},
    {{29, 10029}, "the second trigonometric transform could not be initialised\nits status: %\n", {state_2}},
    {{30, 10030}, "the second trigonometric transform could not be committed\nits status: %\n", {state_2}},
    {31, "the trigonometric transforms failed\ntheir states: % %\n\n", {state_1, state_2}},
    {{32, 10032}, "the trigonometric transforms could not be released\ntheir states: % %\n\n", {state_1, state_2}},
    {{900, 10900}, "the solution is fixed only up to a constant\n\n"},
    {{903, 10903}, "positions in the parameter table have changed since commit\n\n"},
    {904, "the Helmholtz coefficient q is negative: %\n\na solution may not exist or may not be unique\n", {q}},
    {10000, "the number of intervals in longitude must be above 0, but is %\n\n\n\n\n", {n(0)}},
    {10001, "the number of intervals in latitude must be above 0, but is %\n\n\n\n\n", {n(1)}},
    {10002, "the number of intervals in longitude is not supported: %\n\n\n\n", {n(0)}},
    {10003, "the length of the domain in longitude must be above 0, but is %\n\n\n\n\n", {length(0)}},
    {10004, "the length of the domain in latitude must be above 0, but is %\n\n\n\n\n", {length(1)}},
    {10009, "the switch for warnings must be 0 or 1, but is %\n\n\n\n", {warnings}},
    {10012, "the status of the solver on the sphere does not allow this call\n\n\n"},
    {10015, "the step in latitude must be above 0, but is %\n\n\n", {length(1)}},
    {10202, "the number of intervals in longitude must be even, but is %\n\n\n\n", {n(0)}},
    {10904, "the Helmholtz coefficient q is negative: %\n\n\n", {q}},
};
constexpr Row unlisted = {0, "unknown code\n\n\n\n"};

// Within each ten thousand the codes below 900 are errors and the rest warnings: 10202 leaves 202,
// an error, and 10904 leaves 904, a warning. Negative codes and those from 20000 on count as
// warnings.
bool is_error(int64_t code) { return code >= 0 && code < 20000 && code % 10000 < 900; }

template <class R>
void print_solver(int64_t code, const int64_t* ipar, const R* dpar)
{
    const auto* found = std::find_if(std::begin(rows), std::end(rows), [code](const Row& row) {
        return row.codes.first == code || row.codes.second == code;
    });
    // An unlisted code still picks its switch by its number but is headed as a warning: 40 goes
    // where the switch for errors says, under the word Warning.
    const bool listed = found != std::end(rows), error = is_error(code);
    const Row& row = listed ? *found : unlisted;
    // A row's text with its numbers filled in must stay below 512 characters, since the loop
    // copies without counting.
    char text[512], *end = text;
    const Value* value = row.values;
    // Each % takes the next value, and sprintf returns how many characters it wrote, so end stays
    // at the next free place: with nx = -2 the text of code 0 ends in "but is -2" and its line
    // breaks.
    for (const char* from = row.text; *from; ++from)
        if (*from != '%')
            *end++ = *from;
        else if (const auto [entry, real] = *value++; real)
            end += std::sprintf(end, "%g", dpar[entry]);
        else
            end += std::sprintf(end, "%li", ipar[entry]);
    *end = 0;
    solvers.print(listed && error, text, ipar[error ? ZYN_PDEPL_ERRORS : ZYN_PDEPL_WARNINGS]);
}

}  // namespace

int64_t report_transform(int64_t status, const int64_t* ipar, const char* format, ...)
{
    char text[512];
    va_list values;
    va_start(values, format);
    std::vsnprintf(text, sizeof text, format, values);
    va_end(values);
    // Here the sign of the status tells an error from a warning, not a code. The status is
    // returned unchanged, so a caller can report and return it in one statement. A text beyond 511
    // characters has been cut.
    const bool error = status < 0;
    const int64_t to = ipar[error ? ZYN_PDETT_ERRORS : ZYN_PDETT_WARNINGS];
    if (to) transforms.print(error, text, to);
    return status;
}

template <class R>
void report_solver(int64_t code, const int64_t* ipar, const R* dpar)
{
    // Only whether the switch is 0 matters here; print_solver reads the same switch again to
    // choose between standard output and the log.
    if (ipar[is_error(code) ? ZYN_PDEPL_ERRORS : ZYN_PDEPL_WARNINGS]) print_solver(code, ipar, dpar);
}
template void report_solver(int64_t, const int64_t*, const double*);
template void report_solver(int64_t, const int64_t*, const float*);

}  // namespace zyn::pde

// Goes straight to print_solver, without the test for 0 in report_solver: a switch of 0 is not
// above 0, so the text then goes to the log. The last argument is ignored.
#define DEFINE(k, R)                                                                                                \
    ZYN_EXPORT void zyn_pdepl_##k##_pl_print_diagnostics_c(const int64_t* code, const int64_t* ipar, const R* dpar, \
                                                           const char*)                                             \
    {                                                                                                               \
        zyn::pde::print_solver(*code, ipar, dpar);                                                                  \
    }                                                                                                               \
    ZYN_SECOND_NAME(zyn_pdepl_##k##_pl_print_diagnostics_f, zyn_pdepl_##k##_pl_print_diagnostics_c)
DEFINE(d, double)
DEFINE(s, float)
