#pragma once

#include "core/record.h"
#include "scene/text/digits.h"

namespace vq
{

// A number written with pictures: power, diamonds, levels.
class QEAtlasNum : public Digits
{
public:
    struct Options {
        std::string digits = "power"; // "power", "lord", "diamond" or "vip"
        std::int64_t num = 0;

        static void fields(auto& f)
        {
            f("digits", &Options::digits);
            f("num", &Options::num);
        }
    };
    explicit QEAtlasNum(const Options& options) : Digits("digits_" + options.digits, options.num) {}
};

}
