/*
 * Keeps the boxes of the player and his guild in one list, which views watch. take() replaces the
 * whole list with the server's answer, while pushes, finished requests and timers change single
 * entries until the next answer. A box just won also waits in won_ until a scene takes it.
 */
#include "surprise/model/box_mgr.h"

#include "bag/model/gained.h"
#include "campaign/model/campaign_mgr.h"
#include "game/plot_event.h"
#include "game/pushes.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

namespace
{

// The player's own boxes have no owner, so their keys begin with the space and sort first: " 1700"
// comes before "a7 1700". Two boxes of one owner with the same end would share a key.
std::string keyOf(const std::string& owner, std::int64_t end)
{
    return fmt::format("{} {}", owner, end);
}

}

// clang-format off
MisteryBoxMgr::MisteryBoxMgr(Game& its)
    : MgrBase(its, "app.Mgr.MisteryBoxMgr"),
      upDateBoxData(*this, {.done = [this](auto&, auto& told) { take(told); }, .silent = true}),
      helpOpenMysteryBox(*this, {.done = [this](auto& of, auto&) {
          // The index of a request is the end of the box, so together with the owner it gives the
          // key again.
          boxes.remove(keyOf(of.fid_w.value_or(""), of.index));
          helped = helped + 1;
      }, .says = "M_box_thanks"}),
      buyHelpNum(*this, {.rule = [this](Ledger& me, auto&, auto&) { buyHelp(me, bought); },
                         .done = [this](auto&, auto& told) { bought = told.buy_num.value_or(bought + 1); }}),
      getBoxReward(*this, {.done = [this](auto& of, auto& got) {
          boxes.remove(keyOf("", of.index));
          showRewards(game, {got.item_list});
      }})
// clang-format on
{
    game.events.addTaskListener(*this, CampaignEvent::surpriseBoxFound, [this](const TaskEvent& found) {
        // A find without a box object clears won_, so that an older box isn't shown for it.
        const Value box = found.event.get<Value>("box");
        won_ = box.is_object() ? std::optional(readWire<SurpriseBox>(box, "surpriseBox")) : std::nullopt;
        upDateBoxData();
    });
    game.events.addTaskListener(*this, CampaignEvent::surpriseBoxDue, [this](const TaskEvent&) { due.raise(); });
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) { upDateBoxData(); });
    onPush(*this, push::surpriseBox, [this](const BoxStatus& news) { heard(news); });
}

void MisteryBoxMgr::onLogin(const LoginBlocks&, Hold)
{
    upDateBoxData();
}

int MisteryBoxMgr::helpsLeft() const
{
    // With 5 free helps, 2 bought and 6 given, 1 is left. The result doesn't go below zero even if
    // more helps are counted than allowed.
    return std::max(0, surpriseRule(game.device.tables).free_help_time + bought - helped);
}

void MisteryBoxMgr::take(const SurpriseBoxes& told)
{
    std::map<std::string, SurpriseBox> fresh;
    for (const SurpriseBox& box : told.mine)
        fresh[keyOf("", box.end_time)] = box;
    for (const auto& [owner, theirs] : told.box)
        for (SurpriseBox box : theirs) {
            // The answer groups guild boxes by owner, so the owner is written into each box here.
            // The key, the timers and the request for help depend on it.
            box.fid_w = owner;
            fresh[keyOf(owner, box.end_time)] = std::move(box);
        }
    // Timers of the former list end before new ones start. Only guild boxes get one, as the
    // player's own must stay after their end to be opened; a box already over gets a delay of 0.
    untilOver_.endTies();
    for (const auto& [key, box] : fresh)
        if (!box.fid_w.empty())
            game.timers.performWithDelay(
                untilOver_, [this, key] { boxes.remove(key); },
                std::max(0.0, double(box.end_time) - game.serverTime.now()));
    // Comes after the loop above, because it moves the map away.
    boxes.updateTo(std::move(fresh));
    bought = told.buy_num;
    helped = told.helped_num;
}

void MisteryBoxMgr::heard(const BoxStatus& status)
{
    // The push names only the end, so each box with that end is meant. The keys are gathered
    // first, since the loop below changes the list that is searched here.
    std::vector<std::string> meant;
    for (const auto& [key, box] : boxes)
        if (box.end_time == status.index)
            meant.push_back(key);
    for (const std::string& key : meant) {
        if (status.type == BoxStatus::gone) {
            boxes.remove(key);
            continue;
        }
        SurpriseBox box = boxes.get(key);
        // Counted at once, so that views show the help before the full answer arrives.
        ++box.num;
        boxes.set(key, std::move(box));
        upDateBoxData(); // for the face of who has helped
    }
}

void MisteryBoxMgr::callFor(const SurpriseBox& box) const
{
    constexpr const char* words = "M_box_tips23";
    // An own box has no fid_w, so the player's id is put in; whoever answers the call needs it to
    // name the box.
    const Value notice{{"key", words},         {"fid_w", game.user.uid()},
                       {"name", box.name},     {"end_time", box.end_time},
                       {"box_id", box.box_id}, {"type", int(SYSTEM_MSG_TYPE::MYSTERY_BOX)}};
    call_({CHAT_CHANNEL_TYPE::GUILD, words, notice});
}

std::optional<SurpriseBox> MisteryBoxMgr::takeWon()
{
    // Leaves won_ empty, so a second call returns nothing.
    return std::exchange(won_, {});
}

}
