// The texts that the transforms and solvers print, by number.
//
// A message runs over several numbers, one a line. Its first one has the text; a further one that brings a value shows
// it behind a few words, and the others are empty lines. Values stand behind the text.
#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <iterator>

#include "core/core.h"

namespace {

// The tables hold only the lines that have words. In the set for trigonometric transforms the
// number is a place within the set, elsewhere it is the one that callers pass.
struct Message {
    int number;
    const char* text;
};

// Sorted by number. The Poisson library's second set, 193 higher, has the same texts.
constexpr Message poisson[] = {
    {10, "Poisson library"},
    {11, "Error:"},
    {12, "Warning:"},
    {13, "the number of intervals in x, nx, must be above 0, but is"},
    {18, "the number of intervals in y, ny, must be above 0, but is"},
    {23, "the number of intervals in longitude must be above 0, but is"},
    {28, "the number of intervals in latitude must be above 0, but is"},
    {33, "the number of intervals in z, nz, must be above 0, but is"},
    {38, "the number of intervals in x is not supported:"},
    {42, "the number of intervals in longitude must be even, but is"},
    {46, "the number of intervals in longitude is not supported:"},
    {50, "the number of intervals in y is not supported:"},
    {54, "the length of the domain in x must be above 0, but is"},
    {59, "the length of the domain in y must be above 0, but is"},
    {64, "the length of the domain in longitude must be above 0, but is"},
    {69, "the length of the domain in latitude must be above 0, but is"},
    {74, "the length of the domain in z must be above 0, but is"},
    {79, "the mask of boundary types is out of range:"},
    {83, "the mask of boundary types is out of range:"},
    {87, "the boundary type at the lower end of x must be 0 or 1, but is"},
    {91, "the boundary type at the upper end of x must be 0 or 1, but is"},
    {95, "the boundary type at the lower end of y must be 0 or 1, but is"},
    {99, "the boundary type at the upper end of y must be 0 or 1, but is"},
    {103, "the switch for warnings must be 0 or 1, but is"},
    {107, "the boundary type at the lower end of z must be 0 or 1, but is"},
    {111, "the boundary type at the upper end of z must be 0 or 1, but is"},
    {115, "the mask of boundary types and the types of the sides disagree:"},
    {118, "the mask of boundary types and the types of the sides disagree:"},
    {121, "the solver's status does not allow this call"},
    {124, "the status of the solver on the sphere does not allow this call"},
    {127, "the mask of boundary types is out of range:"},
    {129, "the first trigonometric transform could not be initialised"},
    {130, "its status:"},
    {131, "the second trigonometric transform could not be initialised"},
    {132, "its status:"},
    {133, "the first trigonometric transform could not be committed"},
    {134, "its status:"},
    {135, "the second trigonometric transform could not be committed"},
    {136, "its status:"},
    {137, "the first trigonometric transform could not be initialised"},
    {138, "its status:"},
    {139, "the second trigonometric transform could not be initialised"},
    {140, "its status:"},
    {141, "the first trigonometric transform could not be committed"},
    {142, "its status:"},
    {143, "the second trigonometric transform could not be committed"},
    {144, "its status:"},
    {145, "a trigonometric transform failed"},
    {146, "its status:"},
    {148, "the trigonometric transforms failed"},
    {149, "their states:"},
    {151, "the trigonometric transform could not be released"},
    {152, "its status:"},
    {153, "the trigonometric transforms could not be released"},
    {154, "their states:"},
    {156, "the table of eigenvalues could not be computed"},
    {158, "there is no memory for the work arrays"},
    {160, "the solver failed"},
    {162, "the step in y must be above 0, but is"},
    {165, "the right-hand side could not be scaled"},
    {167, "the solution is fixed only up to a constant"},
    {169, "positions in the parameter table have changed since commit"},
    {173, "a solution may not exist or may not be unique"},
    {174, "the trigonometric transform could not be released"},
    {175, "its status:"},
    {176, "the trigonometric transforms could not be released"},
    {177, "their states:"},
    {179, "the table of eigenvalues could not be computed"},
    {181, "there is no memory for the work arrays"},
    {183, "the solver failed"},
    {185, "the step in latitude must be above 0, but is"},
    {188, "the right-hand side could not be scaled"},
    {190, "the solution is fixed only up to a constant"},
    {192, "positions in the parameter table have changed since commit"},
    {194, "the Helmholtz coefficient q is negative:"},
    {197, "unknown code"},
    {201, "the log file of the Poisson library does not open"},
};

// Numbers common to the four sets below, all under 410, where the first set starts.
constexpr Message trigonometric[] = {
    {396, "Trigonometric transforms"},    {397, "Error:"}, {398, "Warning:"}, {407, "unknown code"},
    {408, "the log file does not open:"},
};

// Four sets of 39, one for each precision and kind of interface, counted from each set's first number.
constexpr int trigonometric_first[] = {410, 449, 488, 527};
// Equal to the distance between the first numbers, so the sets follow one another without a gap:
// 410 to 448, then 449 to 487, up to 565.
constexpr int trigonometric_size = 39;
// Sorted by place, as look_up needs it. Number 451 is place 2 of the second set, the message about
// the length n.
constexpr Message trigonometric_set[] = {
    {0, "commit was called out of turn, after status"},
    {2, "the length n must be at least 2, but is"},
    {4, "the kind of transform must lie between 0 and 5, but is"},
    {8, "the table of sines holds a zero"},
    {11, "the transform was called out of turn"},
    {12, "status:"},
    {15, "the length n has changed"},
    {16, "n:"},
    {18, "the tolerance is negative:"},
    {22, "it is replaced by"},
    {23, "a value at the end of the data is not 0:"},
    {24, "the tolerance is"},
    {26, "a value at the end of the data is not 0:"},
    {27, "the tolerance is"},
    {29, "a value at the end of the data is not 0:"},
    {30, "the tolerance is"},
    {32, "the number of user threads is negative:"},
    {34, "it is replaced by"},
    {35, "a value at the end of the data is not 0:"},
    {36, "the tolerance is"},
    {38, "the Fourier transform failed:"},
};

// Asked for any number that no other table claims, so also for those between 565 and 761, which
// give an empty text.
constexpr Message fourier[] = {
    {761, "no error"},
    {762, "there is no memory"},
    {763, "a call came out of turn or with settings that do not fit together"},
    {764, "a parameter is not consistent with the others"},
    {765, "unknown status"},
    {766, "this is no descriptor, or it is damaged"},
    {767, "this is not implemented"},
    {768, "internal error"},
    {769, "there is no free workspace for this thread"},
    {770, "a length is too large"},
    {771, "unknown status"},
};

// A binary search, so a table out of order would lose messages without a sign. The search stops at
// the first number that isn't smaller, which may be a later one; hence the test for equality. A
// number that isn't there gives an empty text and not null, and compose can print it like any
// other.
template <int n>
const char* look_up(const Message (&messages)[n], int number)
{
    const auto* found = std::lower_bound(messages, messages + n, number,
                                         [](const Message& message, int wanted) { return message.number < wanted; });
    return found != messages + n && found->number == number ? found->text : "";
}

struct Entry {
    const char* text;
    // Holds for all values of the message. It has to agree with what callers pass, because the
    // arguments carry no type: reading a text as a double, or the reverse, is undefined behaviour.
    bool takes_double;
};

// Finds the table for a number. The count matters for one message only, whose number has two
// meanings.
Entry entry(int number, int count)
{
    if (number >= 10 && number < 396) {
        // Brings the second set back to the first, before anything else looks at the number: 203
        // becomes 10, and 247 becomes 54, which takes a double.
        if (number >= 203) number -= 193;
        // Numbers of the first set, since the shift is done by now. A new message with a double
        // has to be entered here as well as in the table.
        constexpr int doubles[] = {54, 59, 64, 69, 74, 162, 185, 194};
        // With one value 167 reports the coefficient; with any other count it is the table's text
        // about the constant.
        if (number == 167 && count == 1) return {"the Helmholtz coefficient q is negative:", true};
        return {look_up(poisson, number),
                std::find(std::begin(doubles), std::end(doubles), number) != std::end(doubles)};
    }
    for (const int first : trigonometric_first)
        if (number >= first && number < first + trigonometric_size) {
            // Places again, not numbers: 467 is place 18 of the second set, the negative
            // tolerance. Values of places that are missing here are read as texts.
            constexpr int doubles[] = {18, 22, 24, 27, 30, 36};
            const int place = number - first;
            return {look_up(trigonometric_set, place),
                    std::find(std::begin(doubles), std::end(doubles), place) != std::end(doubles)};
        }
    // What is left below 410 is 396 to 409 and anything under 10. None of these messages takes a
    // double.
    return {number < 410 ? look_up(trigonometric, number) : look_up(fourier, number), false};
}

// In characters, with the final zero: a longer line is cut after 399.
constexpr int longest = 400;

// Puts the text and its values together, separated by spaces. The caller starts and ends the list
// of values; this function only reads from it, in order, and leaves the rest unread once the line
// is full.
const char* compose(int number, int count, va_list values)
{
    // Each thread has its own buffer, and every call overwrites it. Printing a message therefore
    // also replaces the text that zyn_serv_zyn_get_msg returned earlier on the same thread.
    thread_local char text[512];
    const Entry message = entry(number, count);
    // The text is an argument and not the format, so a percent sign in it would stay as it is. The
    // result is the length the whole text would need, even where it was cut, and that is what ends
    // the loop below.
    int length = std::snprintf(text, longest, "%s", message.text);
    for (int i = 0; i < count && length < longest; ++i) {
        // No space in front of a value on a line without words. Number 13 with the value "-4" ends
        // in "but is -4", while number 14 with the same value gives just "-4".
        const char* gap = length ? " " : "";
        // Doubles appear with up to six significant digits: 0.5 stays 0.5, and 1234567 becomes
        // 1.23457e+06.
        length += message.takes_double
                      ? std::snprintf(text + length, longest - length, "%s%g", gap, va_arg(values, double))
                      : std::snprintf(text + length, longest - length, "%s%s", gap, va_arg(values, const char*));
    }
    return text;
}

}  // namespace

// The count must not exceed the values passed. Whole numbers have to be turned into texts by the
// caller, as no message reads an int.
const char* zyn_serv_zyn_get_msg(int32_t number, int32_t count, ...)
{
    va_list values;
    va_start(values, count);
    // The values are copied into the thread's buffer here, so the text outlives both the list and
    // the caller's strings.
    const char* text = compose(number, count, values);
    va_end(values);
    return text;
}

// Writes the composed line to the standard error stream, and ignores its first argument. A number
// without words or values still gives an empty line, which keeps messages of several lines apart.
void zyn_serv_zyn_print(int32_t, int32_t number, int32_t count, ...)
{
    va_list values;
    va_start(values, count);
    std::fprintf(stderr, "%s\n", compose(number, count, values));
    va_end(values);
}
