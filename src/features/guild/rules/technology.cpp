/*
 * Reads a guild's progress against the technology tables: its stars and the groups they open, its
 * total experience and its effects. Progress is a level plus experience towards the next, so the
 * counts add finished levels to the part under way. These sums skip ids without a table row.
 * setGuildRates carries the effects into a member's city, and inCity decides which of them count
 * there.
 */
#include "guild/rules/technology.h"

#include "city/rules/town.h"
#include "city/rules/works.h"

#include <cmath>

namespace vq
{

namespace
{

// The city counts two of the effects under other numbers, and has no use for some.
std::optional<TechType> inCity(int effect)
{
    constexpr int troopLimit = 58, hospital = 60, lastShared = 45;
    if (effect == troopLimit)
        return TechType::troopLimit;
    if (effect == hospital)
        return TechType::hospital;
    // Others, such as roomForMembers with 47, give nothing and stay out of the city's rates.
    return effect >= 1 && effect <= lastShared ? std::optional(TechType(effect)) : std::nullopt;
}

// Calls step(effect, number) for each technology that has a level.
void eachEffect(Tables& tables, const TechProgresses& all, auto step)
{
    for (const auto& [id, progress] : all)
        if (const GuildTechnology* it = tables.get<GuildTechnology>().find(id); it && progress.lv > 0) {
            // A level beyond the table counts as the top one. Only that level's number is used,
            // not the sum of those below.
            const GuildTechLevel& level = it->levels.at(std::min(progress.lv, it->topLevel()));
            step(level.effect.type, level.effect.number);
        }
}

}

std::vector<DonorRanking::Row> DonorRanking::sorted() const
{
    std::vector<Row> rows;
    for (const auto& [key, row] : rank)
        rows.push_back(row);
    std::ranges::sort(rows,
                      [](const Row& a, const Row& b) { return a.num != b.num ? a.num > b.num : a.name < b.name; });
    return rows;
}

const DonationRow& donationRow(Tables& tables, TechGroup group)
{
    return tables.get<DonationRow>().at(std::to_string(int(group)));
}

const DonationRules& donationRules(Tables& tables)
{
    return tables.get<DonationRules>().at("all");
}

int starsIn(Tables& tables, const TechProgresses& all, TechGroup group)
{
    int sum = 0;
    // Level 2 with three stars lit gives 2 * 5 + 3 = 13. At the top next() returns the last level
    // again, which must not count twice.
    for (const auto& [id, progress] : all)
        if (const GuildTechnology* it = tables.get<GuildTechnology>().find(id); it && it->type == group)
            sum += progress.lv * GuildTechnology::stars +
                   (progress.lv < it->topLevel() ? starsOf(tables, it->next(progress.lv), progress.exp) : 0);
    return sum;
}

int starsBefore(Tables& tables, const TechProgresses& all, TechGroup group)
{
    int sum = 0;
    for (int before = int(TechGroup::base); before < int(group); ++before)
        sum += starsIn(tables, all, TechGroup(before));
    return sum;
}

bool isOpen(Tables& tables, const TechProgresses& all, TechGroup group)
{
    return starsBefore(tables, all, group) >= donationRow(tables, group).need_star;
}

bool isFull(const GuildTechnology& technology, const TechProgress& progress)
{
    // Never full at the top, where next() would repeat the last level.
    return progress.lv < technology.topLevel() && progress.exp >= technology.next(progress.lv).exp_need;
}

std::int64_t getTechValue(Tables& tables, const TechProgresses& all)
{
    constexpr std::int64_t unit = 10'000;
    std::int64_t sum = 0;
    for (const auto& [id, progress] : all)
        if (const GuildTechnology* it = tables.get<GuildTechnology>().find(id))
            sum += it->expBefore(progress.lv) + progress.exp;
    // Divided once at the end, so two technologies with 6000 each still make 1.
    return sum / unit;
}

void finishStudy(TechProgresses& all, const std::string& technology)
{
    TechProgress& it = all[technology];
    ++it.lv;
    // Experience beyond what the level needed is not carried over.
    it.exp = 0;
}

double effectOf(Tables& tables, const TechProgresses& all, int effect)
{
    double sum = 0;
    eachEffect(tables, all, [&](int type, double number) { sum += type == effect ? number : 0; });
    return sum;
}

void setGuildRates(Ledger& me, const TechProgresses& all)
{
    // Starts empty, and technologies with the same city type add up in it.
    std::map<int, double> rates;
    eachEffect(me.tables(), all, [&](int effect, double number) {
        if (const auto type = inCity(effect))
            rates[int(*type)] += number;
    });
    // Runs while the old rates still stand, before updateTo brings in the new ones.
    measurePool(me);
    me.mine<CityBuffs>().guild.updateTo(std::move(rates));
}

void payDonation(Ledger& me, const DonationPrice& price, TechGroup group, DonationKind kind)
{
    me.pay({{price.id, price.num}});
    me.grant({{guildHonour, donationRow(me.tables(), group).reward.honor}}, int(kind));
}

std::int64_t restPrice(Ledger& me, std::int64_t seconds)
{
    // The fraction is cut off: a city price of 15 at 0.5 gives 7.
    return std::int64_t(double(townOf(me).getNeedDiamond({}, seconds)) * donationRules(me.tables()).remove_cool_coff);
}

}
