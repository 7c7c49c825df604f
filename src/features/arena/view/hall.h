#pragma once

#include "arena/view/parts.h"

namespace vq
{

// What the main windows of both arenas have: tries, the time to the settlement, the rest after a defeat, the ways to
// the other windows, and a line of news.
class ArenaHall : public View
{
public:
    ArenaHall(Game& its, Arena& arena, std::string layout) : View(its, std::move(layout)), arena_(arena) {}

    void build() override;

protected:
    // The server has told everything anew.
    virtual void showArena(const ArenaInfo& told) = 0;

    Arena& arena_;

private:
    void onEnter() override;

    void showRest(std::optional<double> until);
    void showSettlement(std::optional<double> moment);
    void buyTry();
    void endRest();
    void showNews();
    void turnNews();
    void tellSettled();

    std::vector<ArenaBattle> news_;
    std::size_t newest_ = 0; // the one in sight
};

}
