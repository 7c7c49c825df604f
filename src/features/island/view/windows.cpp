/*
 * Helpers that turn island data into what several windows show: the bar of daily victories, the
 * picture of a point, a line of loot and the question about VIP. showPlace() builds a bare point
 * with just a holder and leaves the choice of picture to pictureOfPoint(), so lists and the
 * point's own window agree.
 */
#include "island/view/windows.h"

#include "island/model/island_mgr.h"
#include "island/model/prizes_mgr.h"
#include "island/view/map/land.h"
#include "island/view/pages.h"
#include "ui/windows/message_box.h"

namespace vq
{

ScoreBar::Score dailyVictories(Game& game)
{
    const ResIslandMgr& islands = game.get<ResIslandMgr>();
    ScoreBar::Score score{.score = islands.day.win_times, .how = "battlefield_tips19"};
    std::vector<int> chests;
    for (const auto& [victories, reward] : bandOf(game.device.tables, islands.island.medal).challenge_reward) {
        // Overwritten at each step, so the number of the last chest remains as the bar's end.
        score.most = victories;
        score.boxes.push_back(victoryChest(game.books, victories));
        chests.push_back(victories);
    }
    // The list is captured by value because the bar calls this after the function has returned.
    // Places count from 1: with chests at 3, 6 and 10 victories, place 2 claims "6".
    score.open = [&game, chests](int place) {
        game.get<IslandPrizesMgr>().takeDaily({TakeDaily::chest, std::to_string(chests.at(std::size_t(place - 1)))});
    };
    return score;
}

std::string pictureOfPoint(Game& game, const std::string& id, const IslandPoint& point)
{
    const IslandProduce& row = game.device.tables.get<IslandProduce>().at(id);
    if (row.is_type == IslandType::eGold)
        return point.occupied_by == OCCUPIED_BY::eOther ? "IS_C_0" : "IS_G_0";
    const IslandLandRow* line = game.device.tables.get<IslandLandRow>().find(std::to_string(row.pos.y));
    const auto plot = line ? line->plots.find(row.pos.x) : decltype(line->plots.end())();
    // A land row or plot that the table lacks counts as desert. The test of line comes first,
    // since the iterator made without a row must not be compared.
    const IslandGround ground = line && plot != line->plots.end() ? plot->second : IslandGround::desert;
    return fmt::format("IS_{}_{}", letterOf(row.is_type), int(ground));
}

void showPlace(Game& game, Sprite& picture, const std::string& id, float room, bool ofLord)
{
    const bool isPoint = game.device.tables.get<IslandProduce>().find(id) != nullptr;
    const IslandPoint point{.occupied_by = ofLord ? OCCUPIED_BY::eOther : OCCUPIED_BY::eNpc};
    picture.picture(isPoint ? pictureOfPoint(game, id, point) : "IS_C_0");
    // The longer side fills the room and the proportions stay: 100 by 50 in a room of 60 is scaled
    // by 0.6 to 60 by 30. The picture is set first because its size decides.
    picture.setScale(room / std::max(picture.size().width, picture.size().height));
}

std::string lootText(const Items& loot)
{
    std::vector<std::string> things;
    for (const auto& [id, amount] : loot)
        things.push_back(fmt::format("{}\u00a0×{}", tr("item_name_" + id), convertNumber(double(amount))));
    return listed(things);
}

void offerVip(Game& game, Owner& owner, const char* question)
{
    askToConfirm(game, {.text = question}, owner, [&game] { game.routes.goTo("vip_entry"); });
}

}
