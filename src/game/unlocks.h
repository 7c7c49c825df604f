#pragma once

#include "game/features.h"
#include "session/rules/unlocks.h"

#include <map>
#include <set>

namespace vq
{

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
    // Whether a fact has reached this number. One that no feature answers for counts as reached.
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
