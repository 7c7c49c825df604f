/*
 * Lets lords find, found, join and leave guilds, and sets up two prepared guild accounts. Ranking,
 * search and recommendation all draw on one list of cards, built anew for each call and sorted by
 * power. Founding and joining share the same first demands, and both answer with the guild as told
 * after the change. On entering, a member is told of his guild, while a lord without one may after
 * a day be shown one to join.
 */
#include "core/days.h"
#include "core/folded.h"
#include "core/player_text.h"
#include "server/features/guild/gifts.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/lord/lord.h"
#include "task/rules/measures.h"

// The doors of the guilds: looking for one, founding, applying, leaving.

namespace vq::server
{

namespace
{

// Made for the one who asks: join says whether he has applied here, so a card must not be kept for
// another lord.
GuildCard cardOf(Call& call, Guild& guild)
{
    const Lord& president = call.of<Lord>(presidentOf(guild));
    return {.gid = guild.gid,
            .s_id = ownWorld,
            .g_name = guild.name,
            .g_img = guild.flag,
            .lang = guild.lang,
            .g_sword = powerOf(call, guild),
            .member = int(guild.members.size()),
            .maxmember = memberLimit(call, guild),
            .cu_name = president.name,
            .cuid = president.uid,
            .img = president.img,
            .head = president.head,
            .join = guild.applicants.contains(call.uid()),
            .wait = guild.wait};
}

// The strongest first.
std::vector<GuildCard> allCards(Call& call)
{
    std::vector<GuildCard> cards;
    for (Guild* guild : allGuilds(call))
        cards.push_back(cardOf(call, *guild));
    // The sort is stable, so guilds of equal power stay in the order of allGuilds and keep their
    // ranks from call to call as long as that order holds.
    std::ranges::stable_sort(cards, std::greater(), &GuildCard::g_sword);
    for (std::size_t i = 0; i < cards.size(); ++i)
        cards[i].rank = int(i) + 1;
    return cards;
}

GuildRanking showPage(Call& call, const GuildPage& asked)
{
    constexpr int perPage = 10;
    const std::vector<GuildCard> cards = allCards(call);
    // Rounded up: 21 guilds make 3 pages. With no guilds there is still page 1, which keeps the
    // clamp's bounds in order.
    const int pages = std::max(1, (int(cards.size()) + perPage - 1) / perPage), page = std::clamp(asked.page, 1, pages);
    GuildRanking shown{.page = page, .total_page = pages, .free = foundingPrice(call).empty()};
    // Ranks 11 to 20 give 1 when divided, and so fall on page 2.
    for (const GuildCard& card : cards)
        if ((card.rank - 1) / perPage == page - 1)
            shown.rank.push_back(card);
    return shown;
}

FoundGuilds search(Call& call, const SearchGuild& asked)
{
    const std::string wanted = tidied(asked.gid);
    call.require(!wanted.empty());
    FoundGuilds found;
    // The number has to match whole, while a name is left to speaksOf. Results are keyed by
    // number, so they don't keep the order of strength.
    for (const GuildCard& card : allCards(call))
        if (const std::string number = std::to_string(card.gid); number == wanted || speaksOf(card.g_name, wanted))
            found.group_arr[number] = card;
    return found;
}

// Shared by founding and joining, so that nobody can be in two guilds through either door.
void requireFreeLord(Call& call)
{
    requireOpen(call, "UNION");
    call.require(!guildOf(call, call.uid()), "guild_tips20");
}

GuildInfo found(Call& call, const FoundGuild& wish, Texts& texts)
{
    requireFreeLord(call);
    const std::string name = tidied(wish.name);
    // Measured after tidying, and in bytes: a letter that takes two bytes in UTF-8 counts twice.
    call.require(name.size() >= shortestGuildName && name.size() <= longestGuildName, "guild_createGuildT");
    if (const std::string_view fault = whyNobodysName(call, name); !fault.empty())
        call.refuse(fault);
    // Likenesses are compared, not the names as written, so two spellings with the same likeness
    // can't both exist.
    for (const Guild* other : allGuilds(call))
        call.require(likenessOf(other->name) != likenessOf(name), "guild_name_taken");
    // Stands after the checks of the name, so a refused name costs nothing.
    call.pay(foundingPrice(call));
    Guild& guild = foundGuild(call, call.uid(), name);
    guild.notice = textFrom(call, wish.msg, longestNotice), guild.hasOwnNotice = true;
    return toldOfGuild(call, texts);
}

Joined join(Call& call, const OfGuild& wish, Texts& texts)
{
    requireFreeLord(call);
    Guild& guild = call.need(findGuild(call, wish.gid.value_or(0)), "guild_gone");
    call.require(hasRoom(call, guild), "guild_full");
    if (guild.wait != 0) {
        // Applying again keeps the time of the first application.
        guild.applicants.try_emplace(call.uid(), call.now());
        if (isInvented(presidentOf(guild)))
            answerSoon(call, presidentOf(guild), "guild.consider");
        return {};
    }
    // Has to come before toldOfGuild, which tells of the caller's guild.
    enlist(call, guild, call.uid());
    const GuildInfo own = toldOfGuild(call, texts);
    return {1, own.group, own.status, own.message};
}

void withdraw(Call& call, const OfGuild& asked)
{
    // A guild that is gone, or one he never applied to, is passed over without a refusal.
    if (Guild* guild = findGuild(call, asked.gid.value_or(0)))
        guild->applicants.erase(call.uid());
}

void quit(Call& call)
{
    Guild& guild = ownGuild(call);
    call.require(guild.members.at(call.uid()) != Post::president, "guild_president_stays");
    release(call, guild, call.uid());
}

// Since when a lord could have had a guild.
struct Alone {
    static constexpr auto block = "guild_alone";
    std::int64_t since = 0;
    static void fields(auto& f) { f("since", &Alone::since); }
};

// Who hasn't found a guild by himself after a day is shown the strongest that takes him at once.
void recommend(Call& call)
{
    if (!isFeatureOpen(call, "UNION") || guildOf(call, call.uid()))
        return;
    std::int64_t& since = call.mine<Alone>().since;
    // The first entry without a guild only starts the clock: the difference is then 0, so nothing
    // is recommended yet.
    if (since == 0)
        since = call.now();
    if (call.now() - since < secondsADay)
        return;
    // Cards come strongest first, so the first with room and without waiting is the answer. If
    // there is none, nothing is sent.
    for (const GuildCard& card : allCards(call))
        if (!card.isFull() && card.wait == 0)
            return call.answer({{"recommend_group", writeRecord(card)}});
}

// Old enough to found a guild for nothing, and without a diamond.
void beFounder(Call& call)
{
    setLordLevel(call, guildRules(call.tables()).lord_lv);
    call.pay({{"D", call.count("D")}});
}

// Leads a guild of lords whom nobody plays; three more knock at its door.
void beLeader(Call& call)
{
    beFounder(call);
    call.grant({{"D", 1000}});
    Guild& guild = foundGuild(call, call.uid(), "Evening Star");
    guild.flag = "BAN3";
    guild.wait = 1;
    guild.notice = "guild_motto_13";
    int number = 0;
    // Lords who already have a guild are skipped without being counted. Numbers 1 to 8 become
    // members, 9 and 10 managers, 11 vice president. Numbers 12 to 14 apply, 12000 to 14000
    // seconds ago, so each later one has waited longer.
    for (const std::string& uid : inventedLords()) {
        if (number == 14 || guildOf(call, uid))
            continue;
        if (++number <= 11)
            enlist(call, guild, uid, number == 11 ? Post::vicePresident : number > 8 ? Post::manager : Post::member);
        else
            guild.applicants[uid] = call.now() - 1000 * number;
    }
}

}

void addGuildEntry(Actions& actions)
{
    // One shared set of texts, held by the handlers for founding and joining that capture it.
    const auto texts = actions.common<Texts>();
    actions.onEnter([](Call& call) {
        if (const Guild* guild = guildOf(call, call.uid()))
            call.answer(
                {{GuildAtLogin::block, writeRecord(GuildAtLogin{guild->gid, guild->name, guild->members.at(call.uid()),
                                                                giftsWaiting(call)})}});
    });
    actions.onEnter(recommend);
    actions.prepared("guildFounder", beFounder);
    actions.prepared("guildLeader", beLeader);
    actions.on(action::listGuilds, showPage);
    actions.on(action::searchGuilds, search);
    actions.on(action::foundGuild, [texts](Call& call, const FoundGuild& wish) { return found(call, wish, *texts); });
    actions.on(action::joinGuild, [texts](Call& call, const OfGuild& wish) { return join(call, wish, *texts); });
    actions.on(action::withdrawFromGuild, withdraw);
    actions.on(action::leaveGuild, quit);
    // The right is demanded by ownGuild, before anything is dissolved.
    actions.on(action::dissolveGuild, [](Call& call) { dissolve(call, ownGuild(call, GuildRight::dissolve)); });
}

}
