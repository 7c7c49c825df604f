#pragma once

#include "game/server_action.h"
#include "lord/rules/actions.h"

namespace vq
{

// What the level-up popup is opened with: how he stood before.
struct LevelUp {
    int oldLv = 1;
    std::int64_t oldSword = 0;
};

// The player's avatar: who he is, his level and his power. What he can do has managers of its own: `StaminaMgr`,
// `LordEquipMgr`, `LordSkillMgr`, `LordTitleMgr` and `LordFashionMgr`.
class UserLordMgr final : public MgrBase
{
public:
    static constexpr const char* key = "UserLordMgr";
    explicit UserLordMgr(Game& its);

    // On the game's event bus, with their fields.
    static constexpr auto LORD_LVUP = "lordLvUp";                                // once, however many levels
    static constexpr auto FINISH_LVUP_NEW_FUNCTION = "finish_lvup_new_function"; // a rise has been shown to its end
    static constexpr auto HISTORY_SWORD_UP = "history_sword_up"; // sword: his power has risen while a window was open
    static constexpr auto SWORD_UPGRADE = "LORD_SWORD_UPGRADE";  // sword: more than he ever had

    Lord lord;

    std::string guildName; // written by GuildMgr

    int getLordLv() const { return lord.lv; }
    const std::string& getLordName() const { return lord.name; }
    // Reads all of him again.
    const Request<action::viewLord> updateLordInfo;
    const Request<action::viewStatistics> getLordInfoMsg;
    const Request<action::viewProfile> getProfile{*this};
    const Request<action::changeName> changeName;

    // ---- Level and power

    const Request<action::readBooks> lvUp;
    // What his power was before its last change.
    std::int64_t getOldLordSword() const { return oldSword_; }
    // Shows the levels that he has risen since `before`, unless they were shown already.
    void openLordLvUpView(LevelUp before);
    // For a window in which level or power can rise: that is shown when it has closed.
    void celebrateAfter(Node& window);

    const Request<action::viewServerLevel> serverLevelAddition;
    int getServerLv() const { return serverLv_; }
    // How much more experience he gets in a world of this level: "25%".
    std::string expBonusText(int serverLevel) const;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void takeStaminaFrom(const Value& basicInfo);
    void keepFigures(Value& told) const;
    void follow();
    void levelWritten(int level);

    const Request<action::viewServerLevel> viewWorld_;

    int level_ = 0;      // before the last write
    int celebrated_ = 0; // the highest level that a popup has shown
    std::int64_t sword_ = 0, oldSword_ = 0;
    int serverLv_ = 0;
    bool signedIn_ = false;
};

}
