/*
 * Keeps two views of a guild's knowledge: Studies, which its members share, and in each player's
 * Donor a copy of what he was last told. Handlers reach the shared one through studiesOf, which
 * first lets the lords whom nobody plays catch up with their donations and ends a study whose time
 * is over. Donations fill a technology through credit, and once it is full, begin starts its
 * study. A player's rates follow his copy: tellStudies renews it, and learn, run before each
 * action, ends the study in it when its time comes.
 */
#include "server/engine/day.h"
#include "server/features/guild/studies.h"
#include "server/features/guild/together.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/shops.h"

// Donations and studies. No message tells a member when a study ends. His client works it out from what it was told
// last, and the server from what it has told him, so both change his city at the same second.

namespace vq::server
{

namespace
{

// A player's own record: what he has earned, how long he must rest, what his next donations cost,
// and his copy of the guild's studies.
struct Donor {
    static constexpr auto block = "guild_donor";

    std::int64_t points = 0;
    // Each donation moves this further on. It can lie ahead while he may still give; what stops
    // him is mustRest.
    std::int64_t restsUntil = 0;
    bool mustRest = false; // until then
    // By technology, then by the number of the DonationKind. Kept until a donation uses them up,
    // so asking again doesn't draw new ones.
    std::map<std::string, DonationPrices> prices;

    // What he was told of his guild's knowledge.
    TechProgresses known;
    std::string rising;
    std::int64_t risenAt = 0;

    static void fields(auto& f)
    {
        f("points", &Donor::points);
        f("restsUntil", &Donor::restsUntil);
        f("mustRest", &Donor::mustRest);
        f("prices", &Donor::prices);
        f("known", &Donor::known);
        f("rising", &Donor::rising);
        f("risenAt", &Donor::risenAt);
    }
};

// Declared ahead because the pastime below names it, while its body needs studiesOf, which in turn
// uses the pastime.
void donateNowAndThen(Call& call, Dice& dice);
const Pastime donating{.name = "guild donations", .timesADay = 5, .turn = donateNowAndThen};

// A guild that nobody has founded has come some way already: the larger, the further.
void inventStudies(Call& call, const Guild& guild, Studies& studies)
{
    // The exchange marks the guild at the first call, so this happens once, and a guild led by a
    // player at that time starts from nothing for good. The hash gives each technology a fixed
    // share from 0 to 7: with 45 members, a share of 7 makes level 52 / 10 = 5, and a share of 0
    // makes level 4.
    if (!std::exchange(studies.begun, true) && isInvented(presidentOf(guild)))
        for (const auto& [id, technology] : call.table<GuildTechnology>())
            if (technology.type == TechGroup::base)
                studies.techs[id].lv = int(guild.members.size() + std::hash<std::string>()(id) % 8) / 10;
}

void finish(Call& call, Guild& guild, Studies& studies)
{
    // Nothing runs at the moment when a study ends. It is finished here, the next time anybody
    // needs the studies; a study due this very second counts as ended.
    if (studies.rising.empty() || studies.risenAt > call.now())
        return;
    // Emptying rising while its id is handed over keeps the same study from being finished twice.
    finishStudy(studies.techs, std::exchange(studies.rising, {}));
    // The extra room follows from the technologies, so it is worked out again after each study.
    guild.extraMembers = int(effectOf(call.tables(), studies.techs, roomForMembers));
}

void credit(Call& call, Studies& studies, const std::string& technology, TechGroup group, DonationKind kind)
{
    // The number behind the kind multiplies the reward: with a score of 10, a kind numbered 3
    // would bring 30 points.
    const int points = donationRow(call.tables(), group).reward.score * int(kind);
    TechProgress& progress = studies.techs[technology];
    // Progress stops at what the next level needs, though the points below count in full: at 95 of
    // 100, a donation of 10 leaves 100 but earns 10. The technology must be below its top level,
    // as next is asked for the level after this one; both callers check that.
    progress.exp =
        std::min(progress.exp + points, call.table<GuildTechnology>().at(technology).next(progress.lv).exp_need);
    studies.points += points;
    // The day's sums are cleared by the first donation of a new day, not at midnight, so until
    // then they are those of an earlier day.
    if (isNewDay(call, studies.day))
        studies.givenToday.clear();
    studies.givenToday[call.uid()] += points;
    studies.given[call.uid()] += points;
}

void begin(Call& call, Studies& studies, const std::string& technology)
{
    // Checks neither that the technology is full nor that no other study runs; the callers must
    // have done so.
    const TechProgress& progress = studies.techs[technology];
    studies.rising = technology;
    studies.risenAt = call.now() + call.table<GuildTechnology>().at(technology).next(progress.lv).cool_time;
}

// Lords whom nobody plays give where least is missing, and those in a post begin what is ready.
void donateNowAndThen(Call& call, Dice& dice)
{
    Guild* guild = guildOf(call, call.uid());
    // Without a player among the members nothing is given or begun.
    if (!guild || !isPlayed(*guild))
        return;
    Studies& studies = studiesOf(call, *guild);
    const bool mayStudy = hasRight(guild->members.at(call.uid()), GuildRight::study);
    std::string best;
    // Starts at the greatest value, so that the first technology to pass the dice is taken. Each
    // later one must lack less, and the dice pass over three candidates in ten, so the lords don't
    // all choose the same.
    std::int64_t least = INT64_MAX;
    for (const auto& [id, technology] : call.table<GuildTechnology>()) {
        const TechProgress& progress = studies.techs[id];
        if (progress.lv >= technology.topLevel() || !isOpen(call.tables(), studies.techs, technology.type))
            continue;
        // At 500 of 500 nothing is missing, and the technology is ready for study rather than for
        // gifts. The first ready one in the table is begun, which fills rising and holds back the
        // others.
        if (const std::int64_t missing = technology.next(progress.lv).exp_need - progress.exp; missing <= 0) {
            if (mayStudy && studies.rising.empty())
                begin(call, studies, id);
        } else if (missing < least && dice.happens(0.7)) {
            best = id, least = missing;
        }
    }
    // These lords pay no price and take no rest; their gift goes straight into the guild's sums.
    if (!best.empty())
        credit(call, studies, best, call.table<GuildTechnology>().at(best).type, DonationKind::ordinary);
}

// ---- A member

// What the next donations take: a resource, and sometimes diamonds for a great one.
const DonationPrices& pricesFor(Call& call, const std::string& technology)
{
    constexpr const char* letters[] = {"G", "W", "S", "R", "I"};
    // Looking up an unknown technology adds an empty entry, and being empty is the sign that its
    // prices must still be drawn.
    DonationPrices& prices = call.mine<Donor>().prices[technology];
    if (!prices.empty())
        return prices;
    const std::string letter = letters[Call::roll(std::size(letters))];
    // At level 20 this is 2000, or 500 if the letter is I.
    const std::int64_t amount = 100 * std::int64_t(call.mine<Lord>().lv) / (letter == "I" ? 4 : 1);
    prices[int(DonationKind::ordinary)] = {letter, amount};
    // Half of the draws offer a great donation. In the others it has no entry, and donate refuses
    // that kind.
    if (Call::roll(2) == 0)
        prices[int(DonationKind::great)] = {"D", 20};
    return prices;
}

void tellStudies(Call& call, const Studies& studies)
{
    Donor& donor = call.mine<Donor>();
    // The rates are set from this copy and not from the guild's record, so what others change
    // there has no effect on him until he is told.
    donor.known = studies.techs, donor.rising = studies.rising, donor.risenAt = studies.risenAt;
    setGuildRates(call, donor.known);
}

void learn(Call& call)
{
    Donor& donor = call.mine<Donor>();
    // The same test as in finish, but on his copy, so his study ends on time even if nobody has
    // touched the guild's record.
    if (donor.rising.empty() || donor.risenAt > call.now())
        return;
    finishStudy(donor.known, std::exchange(donor.rising, {}));
    setGuildRates(call, donor.known);
}

bool mustRest(Call& call)
{
    Donor& donor = call.mine<Donor>();
    // Once the rest is over the flag falls and stays down until a donation raises it again. It
    // does not fall when the time left merely drops below the limit.
    donor.mustRest = donor.mustRest && donor.restsUntil > call.now();
    return donor.mustRest;
}

std::int64_t restLeft(Call& call)
{
    return secondsTo(call, call.mine<Donor>().restsUntil);
}

GuildStudies showStudies(Call& call)
{
    // Fetched before anything is told, as this may end a study or add donations.
    const Studies& studies = studiesOf(call, ownGuild(call));
    tellStudies(call, studies);
    GuildStudies told{.tech_list = studies.techs,
                      .score = call.mine<Donor>().points,
                      .group_score = studies.points,
                      .cool_time = restLeft(call),
                      .cool_cd = mustRest(call),
                      .up_tech_id = studies.rising,
                      .honor = call.count(guildHonour)};
    // studiesOf has finished whatever was due, so the difference is above zero.
    if (!studies.rising.empty())
        told.up_cool_time = studies.risenAt - call.now();
    for (const auto& [id, technology] : call.table<GuildTechnology>())
        told.need_item[id] = pricesFor(call, id);
    return told;
}

Donated donate(Call& call, const Donate& order)
{
    constexpr std::int64_t restForEach = 600;
    Studies& studies = studiesOf(call, ownGuild(call));
    const GuildTechnology& technology = call.need(call.table<GuildTechnology>().find(order.tech_id));
    call.require(isOpen(call.tables(), studies.techs, technology.type), "guild_tech_closed");
    // A reference to the entry that credit raises, so the answer below carries the new progress.
    const TechProgress& progress = studies.techs[order.tech_id];
    // The top level is tested first, since beyond it there is no next level whose need could be
    // compared.
    call.require(progress.lv < technology.topLevel() && !isFull(technology, progress), "guild_tech_full");
    // During a rest the answer is empty, and nothing is paid or counted.
    if (mustRest(call))
        return {};
    const DonationPrices prices = pricesFor(call, order.tech_id);
    const auto price = prices.find(int(order.type));
    call.require(price != prices.end());
    payDonation(call, price->second, technology.type, order.type);
    credit(call, studies, order.tech_id, technology.type, order.type);
    call.note("union_technology", order.tech_id);

    Donor& donor = call.mine<Donor>();
    // The same sum that credit has added to the guild's points, kept here for the donor himself.
    donor.points += donationRow(call.tables(), technology.type).reward.score * int(order.type);
    // Rests add up, but time already past doesn't count: with 400 seconds left a donation makes it
    // 1000, with none left 600. When the sum reaches the limit he must wait until all of it has
    // run down.
    donor.restsUntil = std::max(donor.restsUntil, call.now()) + restForEach;
    donor.mustRest = restLeft(call) >= donationRules(call.tables()).time_limit;
    // These prices are used up, so the call below draws new ones for the answer.
    donor.prices.erase(order.tech_id);
    return {.need_item = pricesFor(call, order.tech_id),
            .tech_id = order.tech_id,
            .tech_exp = progress.exp,
            .score = donor.points,
            .group_score = studies.points,
            .cool_time = restLeft(call),
            .honor = call.count(guildHonour)};
}

void endRest(Call& call)
{
    // Without this he could pay when there is no rest to end.
    call.require(restLeft(call) > 0);
    call.pay({{"D", restPrice(call, restLeft(call))}});
    // mustRest sees that this moment is past and lowers its flag itself.
    call.mine<Donor>().restsUntil = 0;
}

StudyBegun study(Call& call, const OfTech& asked)
{
    const std::string& id = asked.tech_id;
    Studies& studies = studiesOf(call, ownGuild(call, GuildRight::study));
    const GuildTechnology& technology = call.need(call.table<GuildTechnology>().find(id));
    // A study whose time is over doesn't stand in the way, as studiesOf has just finished it.
    call.require(studies.rising.empty(), "guild_tech_busy");
    call.require(isFull(technology, studies.techs[id]), "guild_tech_not_full");
    begin(call, studies, id);
    // He who begins the study knows of it at once; the other members have it in their copies when
    // they next look.
    tellStudies(call, studies);
    return {studies.risenAt - call.now(), id, pricesFor(call, id)};
}

DonorRanking rankDonors(Call& call, const OfDonorRanking& asked)
{
    const Studies& studies = studiesOf(call, ownGuild(call));
    // Yesterday's sums remain until somebody donates. Before that, the ranking for today must come
    // out empty, which this flag sees to.
    const bool isNew = studies.day != dayOf(call);
    DonorRanking told{.type = asked.type};
    for (const auto& [uid, points] : asked.type != DonorRanking::today ? studies.given : studies.givenToday)
        if (const Lord& lord = call.of<Lord>(uid); asked.type != DonorRanking::today || !isNew) {
            DonorRanking::Row& row = told.rank[uid];
            row.name = lord.name, row.img = lord.img, row.head = lord.head, row.num = points;
        }
    return told;
}

}

Studies& studiesOf(Call& call, Guild& guild)
{
    // Donations that were due come first and finishing last, so the caller gets studies of which
    // none is overdue.
    catchUp(call, donating);
    Studies& studies = call.of<Studies>(ownerOf(guild.gid));
    inventStudies(call, guild, studies);
    finish(call, guild, studies);
    return studies;
}

void forgetStudies(Call& call, const Guild& guild, const std::string& uid)
{
    // Reads the record directly: a departure neither brings donations up to date nor ends a study.
    // His gifts leave the rankings, while the guild keeps the points.
    Studies& studies = call.of<Studies>(ownerOf(guild.gid));
    studies.given.erase(uid);
    studies.givenToday.erase(uid);
    if (isInvented(uid))
        return;
    Donor& donor = call.of<Donor>(uid);
    // Without this, learn could later finish a study of the guild he has left and give him its
    // rates. His own points, prices and rest stay.
    donor.known.clear(), donor.rising.clear();
    call.as(uid, [](Call& his) { setGuildRates(his, {}); });
}

void addGuildTechnology(Actions& actions)
{
    // The shop's check calls ownGuild and drops the result.
    addShop(actions, {guildShop}, [](Call& call) { ownGuild(call); });
    actions.beforeEach(learn);
    actions.on(action::viewStudies, showStudies);
    actions.on(action::donate, donate);
    actions.on(action::endDonorsRest, endRest);
    actions.on(action::beginStudy, study);
    actions.on(action::rankDonors, rankDonors);
}

}
