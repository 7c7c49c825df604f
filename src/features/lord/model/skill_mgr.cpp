/*
 * Plays sounds when a lord skill is learned or raised, and sends a state change when the one
 * learned is of a certain type.
 */
#include "lord/model/skill_mgr.h"

#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

// clang-format off
LordSkillMgr::LordSkillMgr(Game& its)
    : MgrBase(its, "app.lord.LordSkillMgr"),
      unlockLordSkill(*this, {.done = [this](auto& skill, auto&) { learned(skill.skill_id); }}),
      lordSkillLvUp(*this, {.done = [this](auto&, auto&) { game.device.music.playEffect("click_lord_skillup"); }, .says = "boss_tips5"})
// clang-format on
{
}

void LordSkillMgr::learned(const std::string& skill)
{
    game.device.music.playEffect("click_lord_activation");
    // The type is read from the skill's first level, and only a y of 1 sends the event; for other
    // skills the sound is all.
    if (lordSkillLevel(game.device.tables, skill, 1)->type.y == 1)
        game.events.dispatchEvent({PlotEvent::UserStateChange, {{"key", "learn_lord_skl"}, {"value", true}}});
}

bool LordSkillMgr::checkFirstUnlockSkl() const
{
    const Lord& lord = game.get<UserLordMgr>().lord;
    return lord.have_skill.empty() && getHadSkillNumByLordLv(game.device.tables, lord.lv) > 0;
}

}
