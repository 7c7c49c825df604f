#pragma once

#include "core/record.h"
#include "scene/sprite.h"
#include "scene/text/digits.h"

namespace vq
{

// The badge beside a player's name: his VIP level, grey when his time has run out.
class VipSign : public Node
{
public:
    struct Options {
        int vip = 0;
        bool active = false;

        static void fields(auto& f)
        {
            f("vip", &Options::vip);
            f("active", &Options::active);
        }
    };
    explicit VipSign(const Options& options);

    VipSign& setVip(int level);
    VipSign& setGray(bool gray);

private:
    Sprite& badge_;
    Digits& number_;
};

}
