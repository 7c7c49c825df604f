/*
 * Plays the guild part of a sitting. serveGuild does nothing until the guild is unlocked and the
 * novice guide is finished, and a lord without a guild only looks for one. A member helps and asks
 * for help, then donates, opens gifts and hunts for treasure. The loops read the managers' state
 * again after each deed, so they end only because the replies change that state.
 */
#include "traveller.h"

#include "city/model/city_mgr.h"
#include "guild/model/gift_mgr.h"
#include "guild/model/guild_mgr.h"
#include "guild/model/help_mgr.h"
#include "guild/model/tech_mgr.h"
#include "guild/model/treasure_mgr.h"
#include "task/model/task_mgr.h"

namespace vq
{

namespace
{

// The strongest that takes him at once.
void joinSomebody(Traveller& lord)
{
    GuildMgr& guild = lord.get<GuildMgr>();
    std::optional<GuildCard> open;
    // pages starts at 1, so the first page is asked for before the real count is known. If the
    // reply then says 3, he reads on to page 3 at most, and stops at the first page that holds a
    // suitable guild.
    for (int page = 1, pages = 1; !open && page <= pages; ++page)
        lord.act("look for a guild", [&](Owner& owner, Traveller::Then then) {
            guild.getGroupRanking({GuildPage::toJoin, page}, owner, [&, then](const GuildRanking& told) {
                pages = told.total_page;
                for (const GuildCard& card : told.rank)
                    if (!open && !card.isFull() && card.wait == 0)
                        open = card;
                then();
            });
        });
    if (open)
        lord.act("join", guild.joinGuild, {open->gid, open->s_id});
}

void askAndHelp(Traveller& lord)
{
    CityMgr& city = lord.get<CityMgr>();
    const GuildHelpMgr& help = lord.get<GuildHelpMgr>();
    if (help.othersWaiting() > 0)
        lord.act("help", help.helpAll);
    for (const Job& each : city.town().jobs()) {
        constexpr int worthAsking = 60;
        // Looked up anew by kind and slot, because asking for one job's help takes time in which
        // another may end; the result is then empty and the job is skipped.
        const auto job = city.town().job(each.kind, each.slot); // friends may have finished it by now
        if (job && city.canGetHelp(*job) && job->left(city.town().now) > worthAsking)
            lord.act(
                "ask for help", [&] { city.askForHelp(*job); }, [&] { return !city.canGetHelp(*job); });
    }
}

// The first technology that takes something of which he has plenty.
std::optional<Donate> affordableDonation(Traveller& lord)
{
    const GuildStudies& studies = lord.get<GuildTechMgr>().studies.get();
    for (const auto& [id, prices] : studies.need_item) {
        const GuildTechnology& technology = lord.me().table<GuildTechnology>().at(id);
        const auto known = studies.tech_list.find(id);
        // A technology that nobody has given to yet has no entry in tech_list, and counts as fresh
        // progress.
        const TechProgress progress = known == studies.tech_list.end() ? TechProgress() : known->second;
        const DonationPrice& price = prices.at(int(DonationKind::ordinary));
        // He gives only while he holds ten times the price. If a gift costs 50, he gives at 500
        // but no longer at 450.
        if (isOpen(lord.tables(), studies.tech_list, technology.type) && progress.lv < technology.topLevel() &&
            !isFull(technology, progress) && lord.canPay({{price.id, 10 * price.num}}))
            return Donate{id};
    }
    return {};
}

}

void serveGuild(Traveller& lord)
{
    if (!lord.has("UNION") || !lord.get<TaskMgr>().isFinishNoviceGuide())
        return;
    if (!lord.get<GuildMgr>().isMember()) {
        if (lord.occurs("guild"))
            joinSomebody(lord);
        // Whether or not he found a guild, the rest waits for the next call, which tests the
        // membership again.
        return;
    }
    askAndHelp(lord);

    // Others give, too, so he looks before each gift.
    const GuildTechMgr& school = lord.get<GuildTechMgr>();
    while (!school.mustRest() && affordableDonation(lord)) {
        lord.act("look at the technology", school.getTechView);
        // The fresh view may show that the technology is full by now. The result is then empty,
        // and the loop's own test ends it as well.
        if (const auto donation = affordableDonation(lord))
            lord.act("donate", school.donate, *donation);
    }

    GuildGiftMgr& gifts = lord.get<GuildGiftMgr>();
    if (gifts.waiting > 0) {
        lord.act("look at the guild's gifts", gifts.getGiftView);
        // Runs over a copy, so that taking a gift may change the manager's map without disturbing
        // the loop.
        for (const auto& [index, gift] : std::map<int, GuildGift>(gifts.gifts.begin(), gifts.gifts.end()))
            if (gift.waits(double(lord.me().now())))
                lord.act("guild's gift", gifts.getOneGift, {gift.type, index});
    }

    const GuildTreasureMgr& hunt = lord.get<GuildTreasureMgr>();
    if (lord.occurs("treasure"))
        lord.act("look for treasure", hunt.lotteryView);
    // Stops at the day's limit or when he can't pay. Both are read again before each try.
    while (hunt.tries->today_num < hunt.tries->max && lord.canPay({{"UPHN", treasureRules(lord.tables()).price}}))
        lord.act("treasure", hunt.lottery);
}

}
