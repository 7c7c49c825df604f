#pragma once

#include "game/server_action.h"
#include "lord/rules/actions.h"

namespace vq
{

// The lord's skills: he learns them, raises them, and forgets them all. Who offers them in battle follows
// `Lord::have_skill`.
class LordSkillMgr final : public MgrBase
{
public:
    static constexpr const char* key = "LordSkillMgr";
    explicit LordSkillMgr(Game& its);

    const Request<action::learnLordSkill> unlockLordSkill;
    const Request<action::raiseLordSkill> lordSkillLvUp;
    const Request<action::resetLordSkills> resetLordSkill{*this, {.says = "lord_eq_tips7"}};
    // For the guide: the first tier is open, and he knows nothing yet.
    bool checkFirstUnlockSkl() const;

private:
    void learned(const std::string& skill);
};

}
