/*
 * Pays for a visit that is over and answers what players ask about it. payHunters sends the lords
 * their letters by place and lays the guilds' chests into a Share, one for each guild and giant.
 * From there a chest leaves only through give, which keeps count, log and letter together. A
 * leader may allot it, the job may share out everything for an invented president, or the next
 * payment for the same giant hands out what was kept.
 */
#include "core/keep_newest.h"
#include "server/features/guild/together.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/mail.h"
#include "server/features/world_boss/hunt.h"

// What a visit brings: letters for those who fought, and chests for their guilds, which the leaders hand out. Where
// nobody plays the president, he does it himself some minutes later.

namespace vq::server
{

namespace
{

constexpr auto handOut = "world_boss.hand_out";

// What a guild has won from one giant.
struct Share {
    int rank = 0;
    // A kind that has been given away stays here with the count 0.
    std::map<std::string, int> chests;        // those that are left
    // Set when the visit is paid and not changed by later moves between guilds. Who has no entry
    // did no harm for this guild.
    std::map<std::string, std::int64_t> harm; // of its members

    static void fields(auto& f)
    {
        f("rank", &Share::rank);
        f("chests", &Share::chests);
        f("harm", &Share::harm);
    }
};
struct GuildSpoils {
    static constexpr auto block = "world_boss_spoils";

    // Only the last paid visit of each giant: the next one replaces its share.
    std::map<int, Share> shares;                 // by the giant's number
    // One log for all giants together, cut to the newest hundred by give.
    std::vector<ChestsAllotted::Entry> allotted; // the newest last

    static void fields(auto& f)
    {
        f("shares", &GuildSpoils::shares);
        f("allotted", &GuildSpoils::allotted);
    }
};

GuildSpoils& spoilsOf(Call& call, const Guild& guild)
{
    // Kept under the guild's number and not under a lord, so the spoils stay when the president
    // changes.
    return call.of<GuildSpoils>(ownerOf(guild.gid));
}

int statusOf(Post post)
{
    return post == Post::president ? 1 : post == Post::vicePresident ? 2 : post == Post::manager ? 3 : 4;
}

std::string nameOf(const Hunt& hunt)
{
    return "boss_name_" + hunt.giant().kind;
}

// The members, those with the most harm first.
std::vector<std::string> inOrder(const Guild& guild, const Share& share)
{
    std::vector<std::string> order;
    for (const auto& [uid, post] : guild.members)
        order.push_back(uid);
    // Members without an entry count as 0 and come last: harms of 0, 50 and 80 are listed as 80,
    // 50, 0. Equal ones keep their order from guild.members.
    std::ranges::stable_sort(order, std::greater(), [&](const std::string& uid) {
        const auto harm = share.harm.find(uid);
        return harm == share.harm.end() ? 0 : harm->second;
    });
    return order;
}

// Moves one chest from the share into a letter. The call must be in the name of a member of this
// guild, because he is logged as the giver and his post is looked up with at.
void give(Call& call, const Guild& guild, Share& share, const std::string& chest, const std::string& to)
{
    constexpr std::size_t remembered = 100;
    // A kind that the share doesn't have gets the count 0 here, and so fails the check below.
    int& left = share.chests[chest];
    // Both conditions are tested before the count, the log or a letter changes. Somebody who has
    // left the guild can't be given a chest.
    call.require(left > 0 && guild.members.contains(to), "no_box");
    --left;
    auto& log = spoilsOf(call, guild).allotted;
    log.push_back({.time = call.now(),
                   .name = call.mine<Lord>().name,
                   .f_name = call.of<Lord>(to).name,
                   .box_id = chest,
                   .f_status = statusOf(guild.members.at(call.uid())),
                   .status = statusOf(guild.members.at(to))});
    keepNewest(log, remembered);
    sendLetter(call, to,
               {.type = MSG_TYPE::GROUP,
                .subject = "world_boss_chest",
                .content = "world_boss_chest_text",
                .words = {asName(call.mine<Lord>().name), "item_name_" + chest},
                .things = {{chest, 1}}});
}

// One after the other, for as long as there are chests.
void giveAll(Call& call, const Guild& guild, Share& share)
{
    std::vector<std::string> order = inOrder(guild, share);
    // Members who did no harm get nothing, and hunters who have left aren't in the order to begin
    // with. If nobody remains, the chests stay in the share.
    std::erase_if(order, [&](const std::string& uid) { return !share.harm.contains(uid); });
    std::size_t next = 0;
    // Goes over a copy, since give lowers the counts in the share. The turn carries on from one
    // kind to the next: with three of A, two of B and the members x and y, A goes to x, y, x and B
    // to y, x.
    for (const auto& [chest, count] : std::map(share.chests))
        for (int left = count; left > 0 && !order.empty(); --left)
            give(call, guild, share, chest, order[next++ % order.size()]);
}

void payLords(Call& call, const Hunt& hunt, const BossReward& reward)
{
    int place = 0;
    // The place grows for each lord, even where the table has nothing for it, so the number in a
    // letter is his true place.
    for (const auto& [uid, harm] : lordsByHarm(hunt))
        if (const Items things = rewardOf(reward.person, ++place, hunt.level()); !things.empty())
            sendLetter(call, uid,
                       {.type = MSG_TYPE::ACTIVITY,
                        .subject = "world_boss_place",
                        .content = "world_boss_place_text",
                        .words = {nameOf(hunt), std::to_string(place)},
                        .things = things});
    // This comes on top of the letter for his place. A giant that left by himself has no last
    // blow, and then nobody gets it.
    if (!hunt.lastBlow.empty() && !reward.kill.empty())
        sendLetter(call, hunt.lastBlow,
                   {.type = MSG_TYPE::ACTIVITY,
                    .subject = "world_boss_last_blow",
                    .content = "world_boss_last_blow_text",
                    .words = {nameOf(hunt)},
                    .things = reward.kill.front().at(hunt.level())});
}

// Chests that a leader has kept from the visit before go to those who earned them then.
void payGuilds(Call& call, const Hunt& hunt, const BossReward& reward)
{
    int place = 0;
    for (const auto& [gid, harm] : guildsByHarm(hunt)) {
        // The place is counted before any guild is passed over: if the second gets nothing, the
        // next one is still third.
        const Items chests = rewardOf(reward.guilds, ++place, hunt.level());
        const Guild* guild = findGuild(call, gid);
        if (chests.empty() || !guild || !isPlayed(*guild))
            continue;
        // On a guild's first visit to this giant the share is created empty, and handing it out
        // below does nothing.
        Share& share = spoilsOf(call, *guild).shares[hunt.number];
        const std::string& president = presidentOf(*guild);
        // In the president's name, as give needs a member for its log. It has to happen before the
        // share is overwritten, or the kept chests would be lost.
        call.as(president, [&](Call& his) { giveAll(his, *guild, share); });
        share = {.rank = place};
        for (const auto& [chest, count] : chests)
            share.chests[chest] = int(count);
        // What counts is the guild at the first blow. A hunter who has moved since still stands in
        // the old guild's harm, but giveAll passes him over.
        for (const auto& [uid, hunter] : hunt.hunters)
            if (hunter.gid == gid)
                share.harm[uid] = hunter.harm;
        // Only the giant's number travels with the job; the share is looked up when it runs, with
        // the chests that are left by then.
        if (isInvented(president))
            answerSoon(call, president, handOut, writeRecord(OfWorldBoss{hunt.number}));
    }
}

// ---- What is asked

BossRecord recordOf(Call& call, HuntingGround& ground, const OfWorldBoss& asked)
{
    const Hunt& hunt = ground.visitOf(call, asked.game_num);
    const auto lords = lordsByHarm(hunt);
    const auto guilds = guildsByHarm(hunt);
    // How long the visit lasted, or has lasted so far: started at 1000 and ended at 1900 gives
    // 900.
    BossRecord told{.end_time = (hunt.ended ? hunt.ended : call.now()) - hunt.start};
    const auto add = [&](int row, const std::string& uid) {
        const Lord& lord = call.of<Lord>(uid);
        // Throws for a uid without an entry among the hunters, so the last blow must belong to one
        // of them.
        const Hunt::Hunter& hunter = hunt.hunters.at(uid);
        const Guild* guild = findGuild(call, hunter.gid);
        BossRecord::Fighter& it = told.rank.emplace_back();
        it.img = lord.img, it.head = lord.head;
        it.rank = row, it.name = lord.name, it.harm = hunter.harm;
        it.g_name = guild ? guild->name : "";
    };
    // Stops short of lastBlowRow, which is kept for the last blow. Its lord can therefore appear
    // twice, once by his place and once in that row.
    for (std::size_t at = 0; at < std::min<std::size_t>(lords.size(), lastBlowRow - 1); ++at)
        add(int(at) + 1, lords[at].first);
    if (!hunt.lastBlow.empty())
        add(lastBlowRow, hunt.lastBlow);
    // The player's own guild has its row wherever it came out: its chests are there.
    const Guild* ownGuild = guildOf(call, call.uid());
    // With the own guild in fifth place the rows are 1, 2, 3 and 5. A guild that is gone leaves a
    // gap in the numbers.
    for (std::size_t at = 0; at < guilds.size(); ++at)
        if (const Guild* guild = findGuild(call, guilds[at].first); guild && (at < 3 || guild == ownGuild))
            told.group_rank.push_back({.rank = int(at) + 1,
                                       .g_name = guild->name,
                                       .cu_name = call.of<Lord>(presidentOf(*guild)).name,
                                       .harm = guilds[at].second,
                                       .gid = guild->gid});
    const auto own = std::ranges::find(lords, call.uid(), &std::pair<std::string, std::int64_t>::first);
    if (own != lords.end())
        told.my_rank = int(own - lords.begin()) + 1, told.my_harm = own->second;
    return told;
}

Share& ownShare(Call& call, const Guild& guild, int number)
{
    auto& shares = spoilsOf(call, guild).shares;
    // Searched with find, so that asking about a giant without spoils creates no empty share but
    // is refused.
    const auto found = shares.find(number);
    return call.need(found == shares.end() ? nullptr : &found->second, "no_box");
}

BossSpoils spoilsFrom(Call& call, const OfWorldBoss& asked)
{
    const Guild& guild = ownGuild(call);
    const Share& share = ownShare(call, guild, asked.game_num);
    BossSpoils told{.group_rank = share.rank};
    for (const auto& [chest, count] : share.chests)
        told.reward[chest] = {chest, count};
    int rank = 0;
    // Lists all present members, also those without harm, and numbers them on; hunters who have
    // left don't show up.
    for (const std::string& uid : inOrder(guild, share)) {
        const Lord& lord = call.of<Lord>(uid);
        BossSpoils::Member& it = told.group_info[uid];
        it.img = lord.img, it.head = lord.head;
        it.rank = ++rank, it.name = lord.name, it.uid_w = uid;
        it.harm = share.harm.contains(uid) ? share.harm.at(uid) : 0;
    }
    return told;
}

void allot(Call& call, const AllotChest& asked)
{
    const Guild& guild = ownGuild(call);
    // Relies on Post being ordered by power, with the president above the vice president.
    call.require(guild.members.at(call.uid()) >= Post::vicePresident, "no_right");
    give(call, guild, ownShare(call, guild, asked.game_num), asked.box_id, asked.uid_w);
}

}

// To be called once for each visit: a second call would send the lords' letters again and refill
// the chests. The giant needs a row in the reward table, otherwise at throws before anything is
// paid.
void payHunters(Call& call, const Hunt& hunt)
{
    const BossReward& reward = call.table<BossReward>().at(std::to_string(hunt.number));
    payLords(call, hunt, reward);
    payGuilds(call, hunt, reward);
}

void addBossSpoils(Actions& actions, std::shared_ptr<HuntingGround> ground)
{
    actions.on(action::viewBossRecord,
               [ground](Call& call, const OfWorldBoss& asked) { return recordOf(call, *ground, asked); });
    actions.on(action::viewBossSpoils, spoilsFrom);
    actions.on(action::allotChest, allot);
    actions.on(action::viewChestsAllotted,
               [](Call& call) { return ChestsAllotted{spoilsOf(call, ownGuild(call)).allotted}; });
    actions.job(handOut, [](Call& call) {
        // Between planning and running he may have lost his post or his guild; then the chests are
        // left to whoever leads it now.
        const Guild* guild = guildOf(call, call.uid());
        if (!guild || presidentOf(*guild) != call.uid())
            return;
        auto& shares = spoilsOf(call, *guild).shares;
        // Chests handed out in the meantime are already off the counts, so none is given twice.
        if (const auto share = shares.find(call.read<OfWorldBoss>().game_num); share != shares.end())
            giveAll(call, *guild, share->second);
    });
}

}
