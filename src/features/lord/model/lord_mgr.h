#pragma once

#include "game/server_action.h"
#include "lord/rules/equipment.h"
#include "lord/rules/growth.h"
#include "lord/rules/profile.h"
#include "lord/rules/skills.h"
#include "lord/rules/titles.h"

namespace vq
{

// What the level-up popup is opened with: how he stood before.
struct LevelUp {
    int oldLv = 1;
    std::int64_t oldSword = 0;
    std::string taskId; // whose reward brought the experience, if any
};

// What the forging house is opened with.
struct AtForge {
    ForgeWork type = ForgeWork::strengthen;
    std::string idu; // the piece to begin with, if any

    static void fields(auto& f)
    {
        f("type", &AtForge::type);
        f("idu", &AtForge::idu);
    }
};

// The lord's windows from which the player goes to find an item, as the window of the ways there is told.
enum class LordAccessWay { forgingHouseLvUp = 5, forgingHouseStreng, lordFashionStreng, lordMountStreng };

// The player's avatar: his level, stamina and power, what he wears and knows, and all that he can ask for.
class UserLordMgr final : public MgrBase
{
public:
    static constexpr const char* key = "UserLordMgr";
    explicit UserLordMgr(Game& its);

    // On the game's event bus, with their fields.
    static constexpr auto LORD_LVUP = "lordLvUp"; // once, however many levels
    static constexpr auto EQ_STRENG_LVUP = "eqStrengLvUp";
    static constexpr auto EQ_QUALITY_LVUP = "eqQualityLvUp";
    static constexpr auto STRENG_EQUIP = "STRENG_EQUIP";                         // for the day's tasks
    static constexpr auto SWEAR_TITLE = "lord_swear_title";                      // id
    static constexpr auto NO_SWEAR_TITLE = "no_swear_title";                     // id
    static constexpr auto FINISH_LVUP_NEW_FUNCTION = "finish_lvup_new_function"; // a rise has been shown to its end
    static constexpr auto HISTORY_SWORD_UP = "history_sword_up"; // sword: a window has closed on more power
    static constexpr auto SWORD_UPGRADE = "LORD_SWORD_UPGRADE";  // sword: more than he ever had

    Lord lord;

    std::string guildName; // whoever keeps his guild writes it

    int getLordLv() const { return lord.lv; }
    const std::string& getLordName() const { return lord.name; }
    // Reads all of him again.
    const ServerAction<NoAnswer> updateLordInfo;
    const ServerAction<NoAnswer, LordStatistics> getLordInfoMsg;
    const ServerAction<OfPlayer, Profile> getProfile;
    const ServerAction<ChangeName> changeName;

    // ---- Level and power

    const ServerAction<ItemAmount, NewSword> lvUp;
    // What his power was before its last change.
    std::int64_t getOldLordSword() const { return oldSword_; }
    // Shows the levels that he has risen since then, unless they were shown already.
    void openLordLvUpView(LevelUp before);
    // For a window in which level or power can rise: that is shown when it has closed.
    void celebrateAfter(Node& window);

    const ServerAction<AskServerLevel, ServerLevel> serverLevelAddition;
    int getServerLv() const { return serverLv_; }
    // How much more experience he gets in a world of this level: "25%".
    std::string expBonusText(int serverLevel) const;

    // ---- Stamina

    const ServerAction<GainStamina> addLordStamina;
    bool isPowerEnough(std::int64_t wanted) const { return wanted <= lord.power; }
    // How many things that each give so much stamina still fit.
    std::int64_t mostToEat(std::int64_t held, std::int64_t each) const;
    // Of today's potions.
    int potionsLeft() const;
    std::int64_t potionPrice() const;

    // ---- Equipment and the forging house

    const ServerAction<WearEquip, NewSword> setLordEquip;
    const ServerAction<TakeOffEquip, NewSword> offLordEquip;
    // For the guide: he has a piece, and wears none.
    bool checkFirstEquip() const { return lord.equip_on.empty() && !lord.equip_bag.empty(); }

    struct ForgeRest {
        double until = 0;     // on the server's clock
        bool blocked = false; // so long, nothing is strengthened
    };
    Observable<ForgeRest> forgeRest;
    // Asks how the forge stands, and opens its window.
    void forgingView(const AtForge& at);
    // The request for this work on one of his pieces.
    DoForging orderFor(const std::string& idu, ForgeWork work) const;
    const ServerAction<DoForging, Forged> doForging;
    const ServerAction<NoAnswer> delForgingCd;
    // Whether the player could have it done now.
    bool canForge(const LordEquip& piece, ForgeWork work) const;

    // After a fight for what was missing: opens again the window from which he went there.
    void openAllRelevantView();

    // ---- Skills. Who offers them in battle follows `lord.have_skill`.

    const ServerAction<OfLordSkill> unlockLordSkill;
    const ServerAction<OfLordSkill> lordSkillLvUp;
    const ServerAction<NoAnswer, SkillRefund> resetLordSkill;
    // For the guide: the first tier is open, and he knows nothing yet.
    bool checkFirstUnlockSkl() const;

    // ---- Titles

    BindableArray<OwnedTitle> titles; // as far as the client has heard of them
    Signal<const std::string&> titleGained;
    // Asks the server once; pushes keep them up to date.
    void loadTitles(Owner& owner, std::function<void()> then);
    bool hasTitle(const std::string& id) const;
    // For the guide.
    bool bolGainFirstTitle() const { return titles.size() == 1; }
    const ServerAction<WearTitle, TitleNews> requestSwearTitle;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void follow();
    void takeStaminaFrom(const Value& basicInfo);
    void levelWritten(int level);
    void startTimerForPower();
    void forged(const DoForging& order, const ForgeCooldown& rest);
    void learned(const std::string& skill);
    void play(const std::string& sound) const;
    void setForgeRest(const ForgeCooldown& rest);
    void watchTitle();
    void swore(const WearTitle& order);
    void titlePushed(const TitleNews& news);
    // Calls at a moment of the server's clock, in place of what waited under this name.
    void at(const std::string& timer, double moment, std::function<void()> step);

    const ServerAction<NoAnswer> reflashLordStamina_;
    const ServerAction<AskServerLevel, ServerLevel> viewWorld_;
    const ServerAction<NoAnswer, ForgeCooldown> viewForge_;
    const ServerAction<NoAnswer, OwnedTitles> viewTitles_;

    int level_ = 0;      // before the last write
    int celebrated_ = 0; // the highest level that a popup has shown
    std::int64_t sword_ = 0, oldSword_ = 0;
    int serverLv_ = 0;
    std::string lastTitle_; // that he wore
    bool titlesLoaded_ = false;
    Event detour_; // his last way to a stage
    bool signedIn_ = false;
};

}
