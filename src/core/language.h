#pragma once

#include "core/record.h"

namespace vq
{

// A language as its speakers call it, with the picture of its flag. The row's id is the code.
struct Language {
    static constexpr auto table = "language";

    std::string name;
    std::string flag;

    static void fields(auto& f)
    {
        f("name", &Language::name, needed);
        f("flag", &Language::flag, needed);
    }
};

}
