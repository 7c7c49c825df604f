#pragma once

#include "core/record.h"
#include "game/features.h"

#include <map>
#include <set>

namespace vq
{

// The bars of icons around the main screen. The last two fold out.
enum class IconBar { none = 0, top = 1, bottom, left, right, topMore = 7, bottomMore = 8 };

// A feature of the game: from when on the player has it, and where its icon stands.
struct FunctionUnlock {
    static constexpr auto table = "f_funtion_unlock_mb";

    enum class State { closed, open, announced };

    int lord_lv = 0;
    State open = State::closed;
    std::string task_id; // that has to be handed in
    std::string need_build;
    int build_lv = 0;
    int server_day = 0;
    int svip_level = 0; // opens it below lord_lv too

    bool reminder = false;   // a rise to lord_lv announces it
    bool need_flash = false; // the icon shines until it is tapped for the first time
    IconBar direction = IconBar::none;
    int weight = 1;               // the order in its bar
    std::string farther_entrance; // the feature that it is a part of
    int type_mobile = 0;          // the scenes that show the icon, see getKeyByDirection
    bool activity_entrance = false;
    int activity_order = 0; // of its tab in the window of activities
    std::string click_icon;
    std::string name;

    static void fields(auto& f)
    {
        f("lord_lv", &FunctionUnlock::lord_lv, needed);
        f("open", &FunctionUnlock::open, needed);
        f("task_id", &FunctionUnlock::task_id);
        f("need_build", &FunctionUnlock::need_build);
        f("build_lv", &FunctionUnlock::build_lv);
        f("server_day", &FunctionUnlock::server_day);
        f("svip_level", &FunctionUnlock::svip_level);
        f("reminder", &FunctionUnlock::reminder);
        f("need_flash", &FunctionUnlock::need_flash);
        f("direction", &FunctionUnlock::direction);
        f("weight", &FunctionUnlock::weight);
        f("farther_entrance", &FunctionUnlock::farther_entrance);
        f("type_mobile", &FunctionUnlock::type_mobile);
        f("activity_entrance", &FunctionUnlock::activity_entrance);
        f("activity_order", &FunctionUnlock::activity_order);
        f("click_icon", &FunctionUnlock::click_icon);
        f("name", &FunctionUnlock::name);
    }
};

// What has to hold before some things are sold.
struct BuyUnlock {
    static constexpr auto table = "buy_unlock";

    int lv = 0;
    int svip = 0;
    std::string tip = "copy_lordUnlock"; // says so, with the missing level

    static void fields(auto& f)
    {
        f("lv", &BuyUnlock::lv);
        f("svip", &BuyUnlock::svip);
        f("tip", &BuyUnlock::tip);
    }
};

// f_funtion_unlock_mb: which features the player has, and where their icons stand. Features go by keys such as "GEM".
class Unlocks
{
public:
    explicit Unlocks(Game& game) : game_(game) {}

    // Empty for what the player can use now; otherwise the text that tells him what is missing first.
    std::string whyLocked(std::string_view key) const;
    std::string whyNotForSale(std::string_view key) const; // a row of buy_unlock
    // For a tap: a locked feature says why.
    bool boolUnlock(std::string_view key) const;
    // Whether a fact has come this far. One that nobody answers for yet has.
    bool reaches(Fact fact, int wanted, const std::string& of = {}) const;

    // A feature that the table lacks is closed.
    const FunctionUnlock& getConfigById(std::string_view key) const;

    // What a rise of the lord's level opens and announces.
    std::vector<std::string> getUnlockItem(int newLevel, int oldLevel) const;
    // What a task opens; empty for most.
    std::string getUnlockItemByTaskId(std::string_view taskId) const;

    // The icons of a bar in a scene, in their order.
    std::vector<std::string> getKeyByDirection(IconBar bar, std::string_view sceneId) const;
    // Where an icon stands among all of its bar, from 1.
    std::pair<IconBar, int> getIconPosWeight(std::string_view key) const;
    // The tabs of the window of activities, in their order.
    std::vector<std::string> getActivitySetsIcon() const;
    // What makes the player stronger: the parts of "STRENGTHEN".
    std::vector<std::string> getStrengthenItem() const;

    // The scene that counts for icons and routes: while the hub's pack isn't here, the city stands in for the hub.
    std::string placeOf(std::string_view sceneId) const;

private:
    using Rows = std::map<std::string, FunctionUnlock, std::less<>>;

    const Rows& rows() const;
    std::vector<std::string> keys(auto&& wanted, int FunctionUnlock::*order) const;

    Game& game_;
    mutable Rows rows_; // read at the first question, and never changed after that
    mutable std::set<Fact> unowned_;
};

}
