// Option letters ("N", "upper", "c"): only the first character counts, in either case.
#pragma once

namespace zyn {

constexpr char letter(const char* option)
{
    return *option >= 'a' && *option <= 'z' ? static_cast<char>(*option - 32) : *option;
}

}  // namespace zyn
