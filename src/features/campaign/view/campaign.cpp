/*
 * Joins the campaign to the rest of the game and holds the checks and helpers that its windows
 * share. registerCampaign adds the manager, the windows, the red dots and the route target that
 * leads to openMap. Before a battle or a sweep, the checks compare the player's stock with the
 * need; they answer true at once or open an offer and answer false. The red dots are worked out
 * from the won stages, and their ids come from the same two functions that the windows use to bind
 * them, so both sides agree.
 */
#include "campaign/view/campaign.h"

#include "bag/model/item_mgr.h"
#include "bag/rules/trades.h"
#include "lord/model/stamina_mgr.h"
#include "scene/gpu/filters.h"
#include "ui/named.h"
#include "ui/windows/spend_diamonds.h"
#include "welfare/model/activity_mgr.h"

namespace vq
{

namespace
{

void offerReset(Game& game, const StageRow& stage)
{
    // Without a reset left there is nothing to sell, so a message takes the place of the offer.
    if (resetsOf(game.books, stage).retain() <= 0)
        return game.prompts->showMsg("copy_tips5");
    // The offer is a function, so the price, the resets left and the tries are read from the books
    // at each call and not fixed when the question is first put. It holds the stage by reference,
    // so the row must outlive it.
    const auto offer = [&game, &stage] {
        const std::string left = named("copy_reset", resetsOf(game.books, stage).retain());
        return Spending{.num = resetPrice(game.books, stage),
                        .tips = fmt::format("{}?<br/>{}", tr("copy_tips4"), left),
                        .promptKey = "prompt_key_stage_reset",
                        .moreTips = "vip_Reduction_tips2",
                        .about = triesOf(game.books, stage).retain(),
                        .viewId = CampaignDungeonMgr::RESET_VIEW};
    };
    spendDiamonds(game, offer, *game.scenes.getScene(), [&campaign = game.get<CampaignDungeonMgr>(), &stage] {
        campaign.resetDungeon({stage.mode(), stage.id});
    });
}

// Only where he has won something can a box be ready, so a new player's dots read no table.
template <class Step>
void eachWonStage(Game& game, Step step)
{
    // The progress is kept by mode and then by stage id. An id that the tables do not know is
    // passed over.
    for (const auto& [mode, stages] : game.get<CampaignDungeonMgr>().progress.dungeon.get())
        for (const auto& [id, stars] : stages)
            if (const StageRow* stage = findStage(game.device.tables, id))
                step(*stage);
}

Value readyStarBoxes(Game& game)
{
    Value dots = Value::object();
    eachWonStage(game, [&](const StageRow& stage) {
        // The first stage stands for its chapter, so the star boxes are worked out once per
        // chapter and not again for each stage won in it. A chapter whose first stage is not among
        // the won ones gets no entry.
        if (stage.section != 1)
            return;
        const Chapter& chapter = chapterOf(game.device.tables, stage);
        for (const auto& [stars, content] : chapter.reward)
            dots[starBoxDot(chapter, stars).extId] = starBox(game.books, chapter, stars).ready();
    });
    return dots;
}

Value readyBossBoxes(Game& game)
{
    Value dots = Value::object();
    eachWonStage(game, [&](const StageRow& stage) {
        if (stage.hasBoss())
            dots[bossBoxDot(stage).extId] = bossBox(game.books, stage).ready();
    });
    return dots;
}

void watchBoxes(Game& game, RedDotWatch& watch)
{
    // Both kinds of dot use this one watcher. New stars can make either kind of box ready, and a
    // claim changes one of the two lists of boxes.
    const Campaign& progress = game.get<CampaignDungeonMgr>().progress;
    watch.on(progress.dungeon).on(progress.box).on(progress.boss_reward);
}

void openMap(Game& game, const Value& params)
{
    auto at = readRecord<AtCampaign>(params);
    // A lead_stage in the parameters goes before the stageId that the record has read; without
    // one, that value stays.
    at.stageId = params.value("lead_stage", at.stageId);
    // The task is set when the caller names one. Other ways to the map leave the manager's present
    // task as it is.
    if (params.contains("lead_task"))
        game.get<CampaignDungeonMgr>().setCurLeadTaskId(params.value("lead_task", ""));
    game.get<CampaignDungeonMgr>().openView(CampaignDungeonMgr::MAP, at);
}

}

bool checkCanStartBattle(Game& game, const StageRow& stage, int count)
{
    // Stamina comes before the tries, so a player who lacks both is first sent to get stamina. The
    // need grows with the battles: if P_win is 6, a count of 10 needs 60.
    if (!game.get<StaminaMgr>().isPowerEnough(count * rewardOf(game.device.tables, stage).P_win)) {
        askToConfirm(game, {.text = "boss_tips12"}, *game.scenes.getScene(), [&game] { game.routes.goTo("addItem"); });
        return false;
    }
    if (triesOf(game.books, stage).retain() >= count)
        return true;
    // The answer is false even if the player then buys the reset. Nothing starts the battle
    // afterwards, so he has to ask for it again.
    offerReset(game, stage);
    return false;
}

bool checkCanRaids(Game& game, const StageRow& stage, int count, Owner& owner, std::function<void()> bought)
{
    // Each battle of a sweep takes one horn. With 7 horns and a count of 10, 3 are missing; with
    // 12 the result is -2 and the check goes on to stamina and tries.
    const std::int64_t missing = count - game.books.count(RAID_ID);
    if (missing <= 0)
        return checkCanStartBattle(game, stage, count);
    // Without a month card he is asked each time, and told that it brings horns every day.
    const MonthCard& card = game.get<ActivityMgr>().welfare.month_card;
    const auto daily = card.list.item.find(RAID_ID);
    // The card is advised when none is running and its daily items include horns. The iterator is
    // read below under isAdvised alone, as it may be the end of the list.
    const bool hasCard = card.runs(game.books.now()), isAdvised = !hasCard && daily != card.list.item.end();
    std::string question = tr("copy_tips12", missing);
    if (isAdvised)
        question +=
            fmt::format("<br/><a color=darkgreen link=activity_gather>[{}]</a>", tr("package_tips4", daily->second));
    QEMsgBox* box =
        createMsgBox(game,
                     {.text = question,
                      .type = MsgBoxType::eUseDiamond,
                      .needItem = ItemCount{"D", int(diamondsFor(game.books, RAID_ID, missing))},
                      .promptKey = hasCard ? "promp_key_dungeon_purchase_raids" : "",
                      .ticked = true,
                      .about = [&game] { return game.books.count(RAID_ID); }},
                     owner, [&game, &owner, missing, bought](const MsgBoxAnswer& answer) {
                         if (!answer.confirmed)
                             return;
                         if (answer.instance)
                             answer.instance->stay(); // also when the server refuses
                         // The answer to the purchase comes later, when the box may already be
                         // gone, so it is held weakly. Stamina and tries have not been checked on
                         // this path; whatever `bought` does must check them itself.
                         const auto then = [box = Weak<QEMsgBox>(answer.instance), bought](const NoAnswer&) {
                             if (box)
                                 box->closeView();
                             if (bought)
                                 bought();
                         };
                         game.get<UserItemMgr>().buyItems({RAID_ID, missing}, owner, then);
                     });
    if (isAdvised)
        box->message().onLink([&game, box](const std::string& route) {
            box->closeView();
            game.routes.goTo(route, {{"tabIndex", "MONTH_CARD"}});
        });
    return false;
}

Filter lockedLook()
{
    return greyFilter({0.26f, 0.36f, 0.22f, 0.14f});
}

void addLayout(Game& game, Node& node, const std::string& name)
{
    const std::string file = "layouts/" + name + ".json";
    const auto added = game.device.packs.load(file, [&](const std::string& text) {
        // The layout is fitted to the node's size at this moment, so a caller must give the node
        // its size first. The name campaign_stage leads to layouts/campaign_stage.json.
        Layout(text, file).addTo(node, game.stage.coveredIn(node.size()));
        return true;
    });
    require(added.has_value(), "there is no good layout " + file);
}

RedDotId starBoxDot(const Chapter& chapter, int stars)
{
    // For chapter CP6 and 12 stars the name is dungeon_rwd_CP6_12. The number of stars is part of
    // it because a chapter has several boxes.
    return {RedDot::REWARD_DUNGEON, fmt::format("dungeon_rwd_{}_{}", chapter.id, stars)};
}

RedDotId bossBoxDot(const StageRow& stage)
{
    return {RedDot::REWARD_DUNGEON_BOSS, "dungeon_boss_rwd_" + stage.id};
}

std::vector<RedDotId> getMapTileRdOptions(Tables& tables, const Chapter& chapter)
{
    // The list holds the boxes whether they are ready or not; which of them shows a dot is decided
    // by the values under these ids.
    std::vector<RedDotId> ids;
    for (const StageRow* stage : stagesOf(tables, chapter))
        if (stage->hasBoss())
            ids.push_back(bossBoxDot(*stage));
    for (const auto& [stars, content] : chapter.reward)
        ids.push_back(starBoxDot(chapter, stars));
    return ids;
}

void registerCampaign(Features& features)
{
    features.manager<CampaignDungeonMgr>(true);
    registerDungeonMap(features);
    registerChapterDetail(features);
    registerStageDetail(features);
    registerMoments(features);
    features.redDots.push_back({RedDot::REWARD_DUNGEON, "", readyStarBoxes, watchBoxes});
    features.redDots.push_back({RedDot::REWARD_DUNGEON_BOSS, "", readyBossBoxes, watchBoxes});
    features.target("view_dungeonmap", openMap);
}

}
