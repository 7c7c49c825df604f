/*
 * Answers what a post allows, how many seats there are, and what founding a guild or choosing a
 * flag costs. Rights come from the fixed list here, seats and prices from the table. Prices are
 * only worked out, not paid, and empty Items mean that it is free.
 */
#include "guild/rules/guild.h"

#include "lord/rules/lord.h"

#include <numeric>

namespace vq
{

namespace
{

constexpr auto notAllowed = "guild_jurisdiction";

// Every right needs a row here, because rightRow uses what it finds without checking.
constexpr GuildRightRow rights[] = {
    {GuildRight::admit, Post::vicePresident, notAllowed},
    {GuildRight::chooseFlag, Post::vicePresident, notAllowed},
    {GuildRight::writeNotice, Post::president, notAllowed},
    {GuildRight::chooseLanguage, Post::vicePresident, notAllowed},
    {GuildRight::advertise, Post::vicePresident, notAllowed},
    {GuildRight::givePosts, Post::vicePresident, notAllowed},
    {GuildRight::remove, Post::vicePresident, notAllowed},
    {GuildRight::transfer, Post::president, notAllowed},
    {GuildRight::dissolve, Post::president, notAllowed},
    {GuildRight::summonBoss, Post::vicePresident, "union_boss_tips6"},
    {GuildRight::raiseGoddess, Post::vicePresident, "goddess_operatingAuthority"},
    {GuildRight::study, Post::manager, notAllowed},
    {GuildRight::voteForWar, Post::vicePresident, "allianceBattle_tips21"},
};

}

const PostGroup& groupOf(Post post)
{
    // The number may come from the server, so an unknown one such as 5 or 10 gets the last group,
    // plain members.
    const auto group = std::ranges::find(postGroups, post, &PostGroup::post);
    return group == postGroups.end() ? postGroups.back() : *group;
}

const GuildRightRow& rightRow(GuildRight what)
{
    return *std::ranges::find(rights, what, &GuildRightRow::what);
}

bool hasRight(Post post, GuildRight what)
{
    // Compares the numbers of the posts, so a higher post must keep a higher number. Going through
    // groupOf keeps an unknown 10 from outranking the president.
    return groupOf(post).post >= rightRow(what).lowest;
}

int GuildRules::baseMembers() const
{
    return std::accumulate(member.begin(), member.end(), 0,
                           [](int sum, const auto& seats) { return sum + seats.second; });
}

const GuildRules& guildRules(Tables& tables)
{
    return tables.get<GuildRules>().at("all");
}

std::optional<int> seatsOf(Tables& tables, Post post)
{
    const auto& seats = guildRules(tables).member;
    const auto found = seats.find(static_cast<int>(post));
    // Plain members get no limit even if the table has a number for them.
    return post == Post::member || found == seats.end() ? std::nullopt : std::optional(found->second);
}

Items foundingPrice(Ledger& me)
{
    const GuildRules& rules = guildRules(me.tables());
    return me.mine<Lord>().lv >= rules.lord_lv ? Items() : Items{{"D", rules.diamond}};
}

Items flagPrice(Tables& tables, const std::string& flag)
{
    const auto& prices = guildRules(tables).flag_price;
    const auto price = prices.find(flag);
    // A flag that the table doesn't list costs nothing, like one listed at 0.
    return price == prices.end() || price->second == 0 ? Items() : Items{{"D", price->second}};
}

}
