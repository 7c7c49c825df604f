#pragma once

#include "hero/rules/attributes.h"

// Heroes as they go into battle.

namespace vq
{

// As he joins a player.
Hero newHero(Tables& tables, const std::string& id);
// As players usually have him at a level: stars, quality, rank, skills and twelve of his own kind of soldiers. For
// invented lords, guards, and whoever tunes a fight.
Hero grownHero(Tables& tables, const std::string& id, int level);

// Points that others add to a team: its lord, the city's research.
struct TeamSupport {
    Attributes hero, soldiers;
};

// One entry of a camp's list in a battle's start data, at a place from 1 to 9. The hero's record says where he stands
// and whom he leads, and also his wounds and anger where those last.
Value heroTeam(Tables& tables, const Hero& hero, int teamPos, const TeamSupport& support = {});

// How many heroes a formation holds, from the lord's level or the VIP level on.
struct FormationSize {
    static constexpr auto table = "hero_fighting_num";

    int lord_lv = 0, vip_lv = 0;
    std::string remind; // the text that says so, and how to get more

    static void fields(auto& f)
    {
        f("lord_lv", &FormationSize::lord_lv, needed);
        f("vip_lv", &FormationSize::vip_lv, needed);
        f("remind", &FormationSize::remind, needed);
    }
};
// From 4 to 6; its row has that number as its id.
int getCurFmtCount(Tables& tables, int lordLevel, int vipLevel);

}
