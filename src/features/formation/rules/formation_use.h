#pragma once

#include "formation/rules/soldiers.h"
#include "hero/rules/roster.h"

namespace vq
{

// Beside the presets there is one more, which strikes the giants.
inline constexpr int giantsFormation = 6;

// There is one formation screen, and a row for each use of it, by the path under which it opens.
struct FormationUse {
    static constexpr auto table = "formation_use";

    enum class Button { none, save, duel };

    // ---- What is edited
    FormationProxyType mode = FormationProxyType::PRESET;
    SoldierRule soldiers = SoldierRule::full;
    bool fresh = false;      // the server is asked at every opening
    std::optional<int> s_hp; // goes along with a save
    std::optional<int> form; // the only one that is edited; until it is saved, the first one is shown

    // ---- What is seen
    std::string background = "formation_bg";
    std::string title;    // in the bar, or
    bool tabs = false;    // the five presets
    bool adjust = true;   // soldiers and rows can be chosen
    bool defends = false; // the teams face the player
    bool lord_skills = true;
    bool soldier_intro = true;
    bool power = true; // of the heroes together
    std::vector<std::string> rules;
    bool own_rules = false; // they stand unnumbered, and without those about the number of heroes

    // ---- How it is left
    Button button = Button::save; // with `duel` the enemy is shown
    bool save_prompt = true;      // changes aren't dropped without a question
    bool saved_tip = true;
    bool saves_too = false; // a challenge also saves by a request of its own
    std::string lack_key = "format_hero_lack_prompt_key";
    bool guided = false; // the guide may lead the player here

    static void fields(auto& f)
    {
        f("mode", &FormationUse::mode);
        f("soldiers", &FormationUse::soldiers);
        f("fresh", &FormationUse::fresh);
        f("s_hp", &FormationUse::s_hp);
        f("form", &FormationUse::form);
        f("background", &FormationUse::background);
        f("title", &FormationUse::title);
        f("tabs", &FormationUse::tabs);
        f("adjust", &FormationUse::adjust);
        f("defends", &FormationUse::defends);
        f("lord_skills", &FormationUse::lord_skills);
        f("soldier_intro", &FormationUse::soldier_intro);
        f("power", &FormationUse::power);
        f("rules", &FormationUse::rules);
        f("own_rules", &FormationUse::own_rules);
        f("button", &FormationUse::button);
        f("save_prompt", &FormationUse::save_prompt);
        f("saved_tip", &FormationUse::saved_tip);
        f("saves_too", &FormationUse::saves_too);
        f("lack_key", &FormationUse::lack_key);
        f("guided", &FormationUse::guided);
    }
};
constexpr auto wordsOf(FormationUse::Button)
{
    return std::array{"none", "save", "duel"};
}

// In which of their states the heroes stand in a mode's formations.
HeroMode heroModeOf(FormationProxyType mode);

// The rows. A new one is also listed in formation/view/formation.cpp.
namespace FormationPath
{
inline constexpr const char* eFormationNor = "app.battle.formation.view.FormationNorView";
inline constexpr const char* eFormationPreWar = "app.battle.formation.view.FormationPreWarView";
inline constexpr const char* eFormationDefence = "app.city.view.FormationDefenceView";
inline constexpr const char* eDungeonPre = "app.dungeon.view.DungeonFormationPreView";
inline constexpr const char* eArena = "app.arena.view.FormationArenaView";
inline constexpr const char* eArenaPreWar = "app.arena.view.FormationArenaPreView";
inline constexpr const char* eCrossArenaPreWar = "app.CrossArena.view.FormationCrossArenaPreView";
inline constexpr const char* eFormationGuildWar = "app.View.GuildBattle.GuildWarFormationView";
inline constexpr const char* eFormationExpeditionPre = "app.View.Expedition.ExpeditionFormationPreView";
inline constexpr const char* eFormationAncientEpPre = "app.View.Expedition.ancientEp.AncientEpFmtPreView";
inline constexpr const char* eFormationWorldBoss = "app.WorldBoss.view.WorldBossFormationPreView";
inline constexpr const char* eResPoint = "app.View.resIsland.ResPointFormationView";
}

}
