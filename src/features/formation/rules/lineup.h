#pragma once

#include "core/signal.h"
#include "formation/rules/soldiers.h"

namespace vq
{

// A formation while the player works on it: copies of his heroes, where they stand, and the soldiers that fall to them.
// The screen, the comparison with the enemy and the choice of soldiers all edit the same one.
class Lineup
{
public:
    Lineup(Tables& tables, SoldierRule rule, int limit) : tables_(tables), rule_(rule), limit_(limit) {}

    // Starts anew from what is saved. A hero in it who isn't there counts as a change, and so does one who has fallen
    // on an expedition.
    void load(HeroesById heroes, Placement saved);
    void restock(Stocks stocks, int pool);

    // ---- Editing

    // From the list he sends back whoever stood there; from another slot he changes places with him. False when that
    // would be one hero too many.
    bool place(const std::string& hero, int slot);
    void remove(const std::string& hero);
    void chooseRow(const std::string& hero, int row);
    void chooseSoldiers(const std::string& hero, const std::string& kind);
    // The server has this one now.
    void markSaved(const SlotArrangement& saved);

    Signal<> edited;

    // ---- How it stands

    const HeroesById& heroes() const { return heroes_; }
    const Placement& placed() const { return placed_; }
    int slotOf(const std::string& hero) const;     // 0 while he is in the list
    bool hasFallen(const std::string& hero) const; // on an expedition; elsewhere he fights all the same
    // Those in the field first, among the others the healthier, then the stronger.
    std::vector<std::string> listOrder() const;

    SoldierRule rule() const { return rule_; }
    int limit() const { return limit_; }
    int pool() const { return pool_; }
    const Stocks& stocks() const { return stocks_; }
    const Stocks& stocksLeft() const { return left_; }

    bool isChanged() const { return adjusted_ || placed_ != saved_; }
    bool lacksHeroes() const { return std::ssize(placed_) < std::min<std::ptrdiff_t>(limit_, std::ssize(heroes_)); }
    int lackOf(const std::string& hero) const; // soldiers to a full team
    int missingSoldiers() const;
    // Whether a full team of stronger soldiers is ready for him: a saved formation keeps its kinds when better ones
    // have been trained. No soldier is promised to two heroes; the lower slots come first.
    bool couldLeadBetter(const std::string& hero) const;
    std::int64_t sword() const;
    SlotArrangement arrangement() const;

private:
    void assign();

    Tables& tables_;
    SoldierRule rule_;
    int limit_;
    HeroesById heroes_;
    Placement placed_, saved_;
    Stocks stocks_, left_;
    int pool_ = 0;
    bool adjusted_ = false;
};

}
