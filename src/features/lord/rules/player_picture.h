#pragma once

#include "core/record.h"

namespace vq
{

// How a player looks in lists, as the server tells it.
struct PlayerPicture {
    std::string img;     // his own portrait: an address, or a path on the game server
    std::string fimg;    // another one, which goes before it
    int head = 0;        // the lord's head that he has chosen
    std::string def_img; // a picture by name in place of that

    static void fields(auto& f)
    {
        f("img", &PlayerPicture::img, orZero);
        f("fimg", &PlayerPicture::fimg, orZero);
        f("head", &PlayerPicture::head, orWord); // "NPC" for one whom nobody plays
        f("def_img", &PlayerPicture::def_img, orZero);
    }

    // The game's own picture that stands for him.
    std::string drawn() const
    {
        if (!def_img.empty())
            return def_img;
        return fmt::format("LordIcon_{}", head > 0 && img.empty() ? head : 1001);
    }
    // The portrait to be fetched, if any.
    const std::string& portrait() const { return img.empty() || fimg.empty() ? img : fimg; }
};

}
