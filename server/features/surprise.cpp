/*
 * Keeps each player's boxes in BoxHolder and takes them from found to opened. surpriseAfter rolls
 * for a box according to the stamina and stores it; callForHelp tells the guild of it in the chat,
 * boxesFor lists what members still need help with, help adds one helper, and open pays out once
 * the time is up and removes the box. Helpers write straight into the owner's BoxHolder. Whoever
 * uses the daily counts goes through today, which clears them on a new day; the boxes outlast the
 * day.
 */
#include "server/features/surprise.h"

#include "chat/rules/chat.h"
#include "server/engine/actions.h"
#include "server/engine/chance.h"
#include "server/engine/day.h"
#include "server/features/chat/notices.h"
#include "server/features/guild/together.h"
#include "server/features/invented_lords/lords.h"
#include "surprise/rules/actions.h"

// Surprise boxes: found in battles, helped with by the guild. Its lords whom nobody plays find some, too, and help who
// asks for it.

namespace vq::server
{

namespace
{

struct BoxHolder {
    static constexpr auto block = "surpriseBoxes";

    std::vector<SurpriseBox> boxes;
    std::int64_t day = -1;
    int found = 0, bought = 0, helped = 0; // on that day

    static void fields(auto& f)
    {
        f("boxes", &BoxHolder::boxes);
        f("day", &BoxHolder::day);
        f("found", &BoxHolder::found);
        f("bought", &BoxHolder::bought);
        f("helped", &BoxHolder::helped);
    }
};

BoxHolder& today(Call& call)
{
    BoxHolder& holder = call.mine<BoxHolder>();
    if (isNewDay(call, holder.day))
        holder.found = holder.bought = holder.helped = 0;
    return holder;
}

SurpriseBox boxOf(Call& call, int kind)
{
    const Lord& lord = call.mine<Lord>();
    SurpriseBox box;
    box.img = lord.img, box.head = lord.head, box.name = lord.name;
    box.box_id = kind;
    box.end_time = call.now() + surpriseRule(call.tables()).auto_open_time;
    return box;
}

// Walks down the odds of the rows. With odds of 600000 and 400000, a luck of 700000 passes the
// first row, goes on as 100000 and lands on the second. If the rows add up to no more than luck,
// kind 1 is given.
int anyKind(Call& call, std::size_t luck)
{
    for (const auto& [kind, row] : call.table<SurpriseReward>())
        if (luck < std::size_t(row.odds))
            return std::stoi(kind);
        else
            luck -= std::size_t(row.odds);
    return 1;
}
constexpr std::size_t allOdds = 1'000'000;

// A box is known by its owner and the moment at which it ends, so no two of one owner may end at the same moment.
void keepBox(BoxHolder& holder, SurpriseBox& box)
{
    // With boxes ending at 100 and 101, a new one due at 100 ends at 102. The caller's box changes
    // too, so its record must be written after this call.
    while (std::ranges::count(holder.boxes, box.end_time, &SurpriseBox::end_time) > 0)
        ++box.end_time;
    holder.boxes.push_back(box);
}

const Pastime findingBoxes{.name = "surprise boxes", .timesADay = 8, .turn = [](Call& call, Dice& dice) {
                               if (!guildOf(call, call.uid()))
                                   return;
                               BoxHolder& holder = call.mine<BoxHolder>();
                               std::erase_if(holder.boxes,
                                             [&](const SurpriseBox& box) { return box.end_time <= call.now(); });
                               SurpriseBox box = boxOf(call, anyKind(call, dice.roll(allOdds)));
                               keepBox(holder, box);
                           }};

SurpriseBoxes boxesFor(Call& call)
{
    const BoxHolder& own = today(call);
    SurpriseBoxes told{.mine = own.boxes, .buy_num = own.bought, .helped_num = own.helped};
    const Guild* guild = guildOf(call, call.uid());
    if (!guild)
        return told;
    // Runs before the members' boxes are read, so that what the invented lords have found by now
    // can be listed too.
    catchUp(call, findingBoxes);
    // The conditions are those of help, so a box listed here can be helped as long as the day's
    // helps last.
    for (const auto& [uid, post] : guild->members)
        for (const SurpriseBox& box : uid == call.uid() ? std::vector<SurpriseBox>() : call.of<BoxHolder>(uid).boxes)
            if (box.end_time > call.now() && !box.uid.contains(call.uid()) &&
                box.num < surpriseRule(call.tables()).help_people_limit)
                told.box[uid].push_back(box);
    return told;
}

// The pointer leads into the vector and holds only until a box is added or removed. keepBox makes
// the end unique, so the first match is the one.
SurpriseBox* find(BoxHolder& holder, std::int64_t end)
{
    const auto box = std::ranges::find(holder.boxes, end, &SurpriseBox::end_time);
    return box == holder.boxes.end() ? nullptr : &*box;
}

void addHelper(Call& call, const std::string& owner, SurpriseBox& box)
{
    const Lord& lord = call.mine<Lord>();
    PlayerPicture face;
    face.img = lord.img, face.head = lord.head;
    // Keyed by helper, so one who comes twice is counted once; num is taken anew from the size.
    // The job "surprise.help" leans on this, as it does not look for earlier help.
    box.uid[call.uid()] = face;
    box.num = int(box.uid.size());
    call.push(owner, push::surpriseBox, {BoxStatus::helped, box.end_time});
}

void help(Call& call, const OfBox& of)
{
    const SurpriseRule& rule = surpriseRule(call.tables());
    BoxHolder& own = today(call);
    const Guild* guild = guildOf(call, call.uid());
    const std::string owner = of.fid_w.value_or("");
    call.require(guild && owner != call.uid() && guild->members.contains(owner));
    // With 3 free helps and 2 bought, the sixth of the day is refused.
    call.require(own.helped < rule.free_help_time + own.bought, "M_box_none_left");
    SurpriseBox* box = find(call.of<BoxHolder>(owner), of.index);
    call.require(box && box->end_time > call.now() && box->num < rule.help_people_limit, "M_box_tips14");
    call.require(!box->uid.contains(call.uid()), "M_box_helped");
    ++own.helped;
    addHelper(call, owner, *box);
}

BoxGoods open(Call& call, const OfBox& of)
{
    BoxHolder& own = call.mine<BoxHolder>();
    // Copied, because box points into the vector that the erase below changes; the goods are
    // likewise worked out before it.
    const std::int64_t end = of.index;
    const SurpriseBox* box = find(own, end);
    call.require(box != nullptr);
    call.require(box->end_time <= call.now(), "M_box_closed");
    const Items goods = contentOf(call.tables(), *box);
    call.grant(goods);
    std::erase_if(own.boxes, [end](const SurpriseBox& it) { return it.end_time == end; });
    return {goods};
}

// What the guild reads. Those whom nobody plays come within minutes.
Value callForHelp(Call& call, const Value& asked)
{
    constexpr std::size_t most = 8;
    // Only the end is taken from what the player sent; the data that goes out is written from the
    // box as it is kept.
    const auto told = call.read<SurpriseBox>(asked);
    SurpriseBox* box = find(call.mine<BoxHolder>(), told.end_time);
    call.require(box && box->end_time > call.now(), "M_box_tips4");
    if (const Guild* guild = guildOf(call, call.uid())) {
        std::vector<std::string> friends = inventedMembers(*guild);
        friends.resize(std::min(friends.size(), most));
        for (const std::string& lord : friends)
            answerSoon(call, lord, "surprise.help", {{"owner", call.uid()}, {"end", box->end_time}});
    }
    Value data = writeRecord(*box);
    // help looks for the owner under fid_w, so his uid goes along with the box.
    data["fid_w"] = call.uid();
    return data;
}

}

Value surpriseAfter(Call& call, int stamina)
{
    const SurpriseRule& rule = surpriseRule(call.tables());
    BoxHolder& own = today(call);
    // The chance is shaped so that splitting stamina over several battles changes nothing. With
    // odds of 0.1 for 10 stamina, 20 stamina give 1 - 0.9 * 0.9 = 0.19, and no stamina gives 0.
    if (call.mine<Lord>().lv < rule.open_lv || own.found >= rule.get_box_limit ||
        !happens(1 - std::pow(1 - rule.get_box_odds, double(stamina) / rule.need_physical_power)))
        return false;
    ++own.found;
    SurpriseBox box = boxOf(call, anyKind(call, Call::roll(allOdds)));
    keepBox(own, box);
    return writeRecord(box);
}

void addSurpriseBoxes(Actions& actions)
{
    actions.on(action::viewSurpriseBoxes, boxesFor);
    actions.on(action::helpSurpriseBox, help);
    actions.on(action::buySurpriseHelp, [](Call& call) {
        BoxHolder& own = today(call);
        buyHelp(call, own.bought);
        return HelpsBought{++own.bought};
    });
    actions.on(action::openSurpriseBox, open);
    actions.job("surprise.help", [](Call& call) {
        const std::string owner = call.params().at("owner");
        SurpriseBox* box = find(call.of<BoxHolder>(owner), call.params().at("end"));
        // The box may have ended, filled up or been opened since the call for help, and then the
        // job quietly does nothing.
        if (box && box->end_time > call.now() && box->num < surpriseRule(call.tables()).help_people_limit)
            addHelper(call, owner, *box);
    });
    (*actions.common<ChatCalls>())[SYSTEM_MSG_TYPE::MYSTERY_BOX] = callForHelp;

    // The first day has surprises enough.
    actions.newAccount([](Call& call) { today(call).found = surpriseRule(call.tables()).get_box_limit; });
    // Has found two boxes, of which one can be opened.
    actions.prepared("boxFinder", [](Call& call) {
        call.begin("guildLife");
        BoxHolder& own = today(call);
        for (const int kind : {1, 3}) {
            SurpriseBox box = boxOf(call, kind);
            // An end that has passed is what open asks for; the other box keeps its full time.
            if (kind == 1)
                box.end_time = call.now() - 5;
            keepBox(own, box);
        }
    });
}

}
