/*
 * Shows the guild's technologies in groups, with the chosen one in detail, and ranks those who
 * gave. show() asks for the studies, and the bindings set in build() redraw the window when they
 * or the end of a study change. spread_ and chosen_ decide which group is unfolded and which
 * technology the detail, the prices and the buttons speak of. A gift goes through give(), which
 * first offers to end a rest that is due and then takes the price before it donates. The ranking
 * is a window of its own that asks anew for each tab.
 */
#include "core/time_text.h"
#include "guild/model/tech_mgr.h"
#include "guild/view/parts.h"
#include "shop/view/shop.h"
#include "ui/lists/ranked_list.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/tips/tips_items.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/stars.h"
#include "ui/widgets/tab_bar.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// Groups count from 1, so a name is found at the group's number less one. The length of this array
// also sets how many groups are listed and counted.
constexpr const char* groupNames[] = {"guild_bTechnology", "word_ombatTechnology", "guild_AT"};

// A number between 0 and 1 is a share and becomes a percentage, 0.125 giving +12.5 for
// inPercent(). From 1 upwards it is shown as it is, so 20 gives +20. Four significant digits are
// kept.
std::string effectWords(double number)
{
    if (number > 0 && number < 1)
        return "+" + inPercent(fmt::format("{:.4g}", number * 100));
    return number == 0 ? "0" : fmt::format("+{:.4g}", number);
}

// All that the guild knows, in three groups, of which the later ones open with the stars of those before. Beside them
// the chosen technology: what it does, how far it is, and below that what there is to do for it: give, begin its study,
// or wait.
class GuildDonateView final : public GuildView
{
public:
    explicit GuildDonateView(Game& its) : GuildView(its, "guild_technology"), tech_(its.get<GuildTechMgr>()) {}

    void build() override
    {
        list("technologies").show(lines_, [this](ListRow& row, const Line& it) { showLine(row, it); });
        for (const auto& [name, kind] : kinds)
            button(name).onClicked([this, kind = kind] { give(kind); });
        // The request goes out from the callback of checkRight(), so it depends on the right to
        // study. It names the technology chosen at that moment.
        button("study").onClicked(
            [this] { guild.checkRight(GuildRight::study, *this, [this] { tech_.techUpgrade({chosen_}); }); });
        button("ranking").onClicked([this] { tech_.openView(GuildTechMgr::DONORS); });
        for (const char* id : {"UPSC", "UPHN", "UUSC"})
            picture(id).onClick([this, id](const Touch&) { showTips(picture(id), ItemTips{id}); });
        bindHeld(game, *this, guildHonour, [this](std::int64_t held) { label("honour").plain(std::to_string(held)); });

        tech_.studies.bind(*this, [this](const GuildStudies&) { showAll(); });
        // The end of a study decides between the button and the countdown, so it redraws
        // everything. The end of a rest changes nothing but its own part.
        tech_.studyEnds.bindWrites(*this, [this](double) { showAll(); });
        tech_.restEnds.bind(*this, [this](double) { showRest(); });
    }

    void show(const ViewArgs&) override { tech_.getTechView(); }

private:
    struct Line {
        TechGroup group = TechGroup::base;
        std::string technology; // none: the group's own line
    };
    static constexpr std::pair<const char*, DonationKind> kinds[] = {{"ordinary", DonationKind::ordinary},
                                                                     {"great", DonationKind::great}};

    Tables& tables() const { return game.device.tables; }
    const GuildTechnology& technology(const std::string& id) const { return tables().get<GuildTechnology>().at(id); }
    // A technology missing from the list gets a default progress, so callers needn't tell it from
    // one that has just begun.
    TechProgress progressOf(const std::string& id) const
    {
        const auto found = tech_.studies->tech_list.find(id);
        return found == tech_.studies->tech_list.end() ? TechProgress() : found->second;
    }
    int starsAt(const std::string& id) const
    {
        const GuildTechnology& it = technology(id);
        const TechProgress progress = progressOf(id);
        // At the top level there is no further level to measure against, so the stars are simply
        // full. Below it they come from the exp gathered towards the next one.
        return progress.lv >= it.topLevel() ? GuildTechnology::stars
                                            : starsOf(tables(), it.next(progress.lv), progress.exp);
    }

    void showAll()
    {
        const GuildStudies& it = tech_.studies.get();
        label("points").plain(std::to_string(it.score));
        label("guild_points").plain(std::to_string(it.group_score));
        label("value").plain(named("word_sV", getTechValue(tables(), it.tech_list)));
        showLines();
        showDetail();
    }

    // ---- The list

    void showLines()
    {
        // Keys put a group before its technologies: the second group has 2000, and a technology of
        // it that stands fifth in the table has 2005. There must be fewer than a thousand
        // technologies, or they would run into the next group.
        constexpr int room = 1000; // between the places of two groups
        std::map<int, Line> fresh;
        for (int group = 1; group <= int(std::size(groupNames)); ++group)
            fresh[group * room] = {TechGroup(group)};
        int place = 0;
        // Places are counted over the whole table, folded groups included, so a technology has the
        // same key whenever it is shown.
        for (const auto& [id, it] : tables().get<GuildTechnology>())
            if (++place; it.type == spread_)
                fresh[int(it.type) * room + place] = {it.type, id};
        lines_.updateTo(std::move(fresh));
    }

    void showLine(ListRow& row, const Line& it)
    {
        const bool isGroup = it.technology.empty();
        row.part<Node>("group").visible(isGroup);
        row.part<Node>("technology").visible(!isGroup);
        // Must return here, because a group's line has no id that technology() could look up.
        if (isGroup)
            return showGroup(row, it.group);
        const GuildTechnology& shown = technology(it.technology);
        const bool isStudied = tech_.studies->up_tech_id == it.technology;
        row.picture("back").picture(it.technology == chosen_ ? "row_selected" : "row");
        row.picture("icon").picture(shown.icon + "_80_80");
        row.label("name").setString("Research_name_" + it.technology);
        row.label("level").tr("lord_level", progressOf(it.technology).lv);
        showStars(row.part<Node>("stars"), starsAt(it.technology), GuildTechnology::stars);
        row.picture("studied").visible(isStudied);
        row.onClicked([this, id = it.technology] { choose(id); });
    }

    void showGroup(ListRow& row, TechGroup group)
    {
        const TechProgresses& all = tech_.studies->tech_list;
        const int need = donationRow(tables(), group).need_star;
        // A closed group shows the stars reached in the groups before it against those it needs,
        // such as 12/30. An open one shows neither the numbers nor the star.
        const bool open = isOpen(tables(), all, group);
        row.label("title").setString(groupNames[int(group) - 1]);
        row.label("stars_needed").plain(open ? "" : fmt::format("{}/{}", starsBefore(tables(), all, group), need));
        row.picture("star").visible(!open);
        row.picture("arrow").rotation(group == spread_ ? 90 : 0);
        // Unfolding a group also chooses its first technology in the table, so the detail changes
        // along with the list. choose() does the redrawing; a group with no technologies wouldn't
        // be redrawn.
        row.onClicked([this, group] {
            spread_ = group;
            for (const auto& [id, it] : tables().get<GuildTechnology>())
                if (it.type == group)
                    return choose(id);
        });
    }

    void choose(const std::string& id)
    {
        chosen_ = id;
        showLines();
        // showLines() changes which rows there are, but a new choice within the same group leaves
        // them the same. The refresh moves the mark.
        list("technologies").refresh();
        showDetail();
    }

    // ---- The chosen one

    void showDetail()
    {
        const GuildTechnology& it = technology(chosen_);
        const TechProgress progress = progressOf(chosen_);
        const bool isTop = progress.lv >= it.topLevel();
        // Level 0 has no effect and no entry to look up. A level above the top one is read as the
        // top one.
        const auto effectAt = [&](int level) {
            return level == 0 ? 0 : it.levels.at(std::min(level, it.topLevel())).effect.number;
        };
        picture("icon").picture(it.icon + "_80_80");
        label("name").tr("city_at_level", tr("Research_name_" + chosen_), progress.lv);
        label("about").setString("Research_desc_" + chosen_);
        label("now").plain(
            fmt::format("{} {}", tr(isTop ? "word_max" : "forging_currentEf"), effectWords(effectAt(progress.lv))));
        label("next").plain(
            isTop ? "" : fmt::format("{} {}", tr("guild_tech_next"), effectWords(effectAt(progress.lv + 1))));

        const int stars = starsAt(chosen_);
        showStars(part<Node>("chosen_stars"), stars, GuildTechnology::stars);
        const GuildTechLevel& next = it.next(progress.lv);
        // The bar covers the stretch from the last star gained to the next. With full stars it
        // stays on the last stretch, so from + 1 doesn't go past the number of stars. If that
        // stretch runs from 200 to 300 and the exp is 250, start is 200, span 100 and filled 50:
        // half a bar.
        const int from = std::min(stars, GuildTechnology::stars - 1);
        const std::int64_t start = expForStars(tables(), next, from);
        const std::int64_t span = expForStars(tables(), next, from + 1) - start;
        // Held to the span, so surplus exp doesn't push the bar over its end. At the top level it
        // is full whatever the exp.
        const std::int64_t filled = isTop ? span : std::min(span, progress.exp - start);
        auto& bar = part<QEProgressBar>("exp");
        bar.updateScale(float(filled) / float(span));
        bar.setRate(double(filled), double(span), isTop);
        showWhatToDo(it, progress, isTop);
    }

    void showWhatToDo(const GuildTechnology& it, const TechProgress& progress, bool isTop)
    {
        const GuildStudies& all = tech_.studies.get();
        // Giving needs an open group and a technology that is neither at its top nor full; a full
        // one is ready for study instead. The line for nothing to do gives the reason: the top is
        // reached, or stars are missing.
        const bool open = isOpen(tables(), all.tech_list, it.type), full = isFull(it, progress);
        // Concerns the guild's running study, which may be of another technology. That is why the
        // text names up_tech_id and the study button disappears here too.
        const bool isBusy = tech_.studyEnds > game.serverTime.now();
        part<Node>("giving").visible(open && !isTop && !full);
        part<Node>("studying").visible(open && full);
        label("nothing").visible(!open || isTop);
        label("nothing").setString(isTop ? "institute_tips3"
                                         : tr("guild_tech_stars", donationRow(tables(), it.type).need_star,
                                              starsBefore(tables(), all.tech_list, it.type)));
        if (open && full) {
            label("takes").plain(isBusy
                                     ? tr("guild_tech_under_way", tr("Research_name_" + all.up_tech_id))
                                     : tr("guild_tech_takes", getTimeString(double(it.next(progress.lv).cool_time))));
            label("left").visible(isBusy);
            if (isBusy)
                part<QECountdown>("left").until(game.serverTime, tech_.studyEnds);
            button("study").visible(!isBusy);
        }
        for (const auto& [name, kind] : kinds) {
            const auto price = priceOf(kind);
            const auto& reward = donationRow(tables(), it.type).reward;
            part<CostRow>(fmt::format("{}_price", name)).show(game, price ? Items{{price->id, price->num}} : Items());
            // The number behind the kind is also the factor for points and honour. If a kind stood
            // for 3, a reward of 10 would read +30.
            label(fmt::format("{}_points", name)).plain(fmt::format("+{}", reward.score * int(kind)));
            label(fmt::format("{}_honour", name)).plain(fmt::format("+{}", reward.honor * int(kind)));
            // A kind with no price can't be given: its price row is empty and its button disabled.
            button(name).setIsEnabled(price.has_value());
        }
        label("no_great").visible(!priceOf(DonationKind::great));
    }

    // Prices are kept by technology and then by the number of the kind. Either may be missing, and
    // both cases give an empty result.
    std::optional<DonationPrice> priceOf(DonationKind kind) const
    {
        const auto prices = tech_.studies->need_item.find(chosen_);
        if (prices == tech_.studies->need_item.end())
            return {};
        const auto price = prices->second.find(int(kind));
        return price == prices->second.end() ? std::nullopt : std::optional(price->second);
    }

    void showRest()
    {
        const bool rests = tech_.restEnds > game.serverTime.now();
        part<Node>("rest").visible(rests);
        if (!rests)
            return;
        auto& left = part<QECountdown>("rest_left");
        // When the time is up the countdown calls this method again, which then finds no rest and
        // hides the part.
        left.until(game.serverTime, tech_.restEnds, [this] { showRest(); });
        // A rest can be running while giving is still allowed; red marks the one that must be
        // waited out.
        left.color(colorOf(tech_.mustRest() ? "red" : "darkgreen"));
    }

    void give(DonationKind kind)
    {
        const auto price = priceOf(kind);
        if (!price)
            return;
        // A rest that is due comes before the payment. The tap then leads to the offer to end it,
        // and nothing is given; the player has to tap again afterwards.
        if (tech_.mustRest())
            return endRest();
        // Keeps the id from the moment of the tap, so a choice made during the payment doesn't
        // redirect the gift.
        const auto send = [this, kind, id = chosen_] {
            // Counted just before sending and compared in the callback: if one group was open and
            // now there are two, the gift has opened one and the player is told.
            const int opened = openGroups();
            tech_.donate({id, kind}, *this, [this, opened](auto&) {
                showRest();
                if (openGroups() > opened)
                    game.prompts->showMsg("Interface_Unlock_tips2");
            });
        };
        const char* promptKey =
            kind == DonationKind::great ? "greate_diamond_donate_prompt_key" : "dimona_donate_prompt_key";
        const auto offer = [this, kind, promptKey] {
            // The price is looked up when the offer is called. If it has gone by then, a default
            // one stands in, as an empty optional must not be read.
            const DonationPrice now = priceOf(kind).value_or(DonationPrice());
            return Spending{.num = int(now.num), .tips = "guild_tips9", .promptKey = promptKey, .about = now.id};
        };
        // Diamonds go through spendDiamonds(), which gets send as its last step. Any other item is
        // checked first, and too few of it means that nothing is sent.
        if (price->id == "D")
            spendDiamonds(game, offer, *this, send);
        else if (checkPrice(*this, game, {{price->id, price->num}}))
            send();
    }

    int openGroups() const
    {
        int count = 0;
        for (int group = 1; group <= int(std::size(groupNames)); ++group)
            count += isOpen(tables(), tech_.studies->tech_list, TechGroup(group));
        // An open group adds one, a closed one nothing.
        return count;
    }

    void endRest()
    {
        const auto offer = [this] {
            // A begun second counts in full, so 59.2 seconds left are priced as 60. The offer
            // works this out when it is called, so the price follows the time that is left then.
            const auto left = std::int64_t(std::ceil(tech_.restEnds - game.serverTime.now()));
            return Spending{.num = int(restPrice(game.books, left)),
                            .tips = "guild_rest_over",
                            .promptKey = "build_upgrade_immed",
                            .about = tech_.mustRest()};
        };
        spendDiamonds(game, offer, *this, [this] { tech_.cancelDonateTime(); });
    }

    GuildTechMgr& tech_;
    // The keys from showLines() give the order.
    BindableArray<Line, int> lines_; // in their order
    TechGroup spread_ = TechGroup::base;
    // Shown before anything is chosen, so the table must have it: technology() looks it up with
    // at().
    std::string chosen_ = "UT1";
};

// Who has given most: today, and ever since he came.
class GuildDonateListView final : public GuildView
{
public:
    explicit GuildDonateListView(Game& its) : GuildView(its, "guild_donors") {}

    void build() override
    {
        auto& tabs = part<QETabBar>("tabs");
        tabs.onTabClicked(*this, [this](int tab) { rank(tab == 0 ? DonorRanking::today : DonorRanking::ever); });
        // Comes after the handler is set, so that the first tab can bring up its ranking.
        tabs.setSelectIndex(0);
    }

private:
    void rank(int type)
    {
        // The page number is ignored, since the whole ranking arrives in one answer and becomes a
        // single page. The request belongs to the owner that the list hands in, not to this
        // window.
        part<RankedList>("ranks").show(game, [this, type](int, Owner& asking) {
            game.get<GuildTechMgr>().getDonateRank({type}, asking, [this](const DonorRanking& told) {
                RankedPage page;
                // The rank is the number of rows so far plus one, so the first gets 1. It relies
                // on sorted() for the order.
                for (const DonorRanking::Row& it : told.sorted())
                    page.add(int(page.rows.size()) + 1,
                             {.name = it.name, .head = it, .cells = {{.text = std::to_string(it.num)}}});
                part<RankedList>("ranks").addPage(page);
            });
        });
    }
};

}

void registerGuildTechnology(Features& features)
{
    features.manager<GuildTechMgr>(true);
    features.view<GuildDonateView>(GuildTechMgr::TECHNOLOGY);
    features.view<GuildDonateListView>(GuildTechMgr::DONORS);
    registerShopWindow(features, GuildTechMgr::STORE);
    // The shop is opened inside forMembers(), so a player without a guild is led to the guild
    // route instead.
    features.target("view_guildShop", forMembers([](Game& game) { game.get<GuildTechMgr>().shop.open(); }));
}

}
