/*
 * Shows the rankings in two tabs, one for the player's own world and one for those that make war
 * on each other. A tab holds a page of its own, in which the choice of a kind makes the list ask
 * the server page by page. The answers become rows through the chosen kind, which knows the
 * column's title and how to write the value. Rows of guilds also lead to their members and offer
 * to join.
 */
#include "ranking/view/ranking.h"

#include "guild/model/guild_mgr.h"
#include "ranking/model/rank_list_mgr.h"
#include "ui/lists/ranked_list.h"
#include "ui/named.h"
#include "ui/view.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

// What a ranking counts, and how its last column says it.
struct Kind {
    Ranking type;
    const char *name, *column;
    std::string (*value)(const Ranked& it);
};

// A level that the server leaves out is shown as 1.
std::string levelText(std::optional<int> level)
{
    return tr("lord_level", level.value_or(1));
}

// The first index is the outer tab and the second the tab of the kind, so the order here is the
// order on the screen. Views keep pointers into this table, which lasts as long as the program.
const std::array<std::vector<Kind>, 2> kinds{{
    {{Ranking::power, "boss_fightingCapacity", "word_fightingF",
      [](const Ranked& it) { return std::to_string(it.sword.value_or(0)); }},
     {Ranking::lordLevel, "word_lordGrade1", "word_grade", [](const Ranked& it) { return levelText(it.lv); }},
     {Ranking::castleLevel, "word_castleClass", "word_grade", [](const Ranked& it) { return levelText(it.cityLv); }}},
    {{Ranking::warGuilds, "guild_fightingCapacity", "word_fightingF",
      [](const Ranked& it) { return std::to_string(it.g_sword.value_or(0)); }},
     {Ranking::warPower, "boss_fightingCapacity", "word_fightingF",
      [](const Ranked& it) { return std::to_string(it.sword.value_or(0)); }},
     {Ranking::warLordLevel, "word_lordGrade1", "word_grade", [](const Ranked& it) { return levelText(it.lv); }},
     {Ranking::warCastleLevel, "word_castleClass", "word_grade",
      [](const Ranked& it) { return levelText(it.cityLv); }}},
}};

// The rankings of one tab: at the left what lords can be compared by, at the right who is ahead in that.
class RankServiceView final : public View
{
public:
    RankServiceView(Game& its, bool ofAllRealms)
        : View(its, "ranking_page"), ofAllRealms_(ofAllRealms), kinds_(kinds.at(ofAllRealms))
    {
    }

    void build() override
    {
        std::vector<std::string> names;
        for (const Kind& kind : kinds_)
            names.emplace_back(kind.name);
        auto& tabs = part<QETabBar>("kinds");
        tabs.setTabs(names);
        // The handler comes before the first selection, for the first ranking is shown through it.
        tabs.onTabClicked(*this, [this](int index) { choose(kinds_.at(std::size_t(index))); });
        tabs.setSelectIndex(0);
    }

private:
    void choose(const Kind& kind)
    {
        // The rows are written by the chosen kind, so it has to be set before the list asks for
        // its first page.
        chosen_ = &kind;
        auto& ranks = part<RankedList>("ranks");
        ranks.setTitle(1, kind.column);
        // The list decides which page it needs and calls this for it; the answer goes back to it
        // as rows.
        ranks.show(game, [this, &ranks, &kind](int page, Owner& asking) {
            game.get<RankListMgr>().getRankList(
                {kind.type, page}, asking, [this, &ranks](const RankingAnswer& told) { ranks.addPage(pageOf(told)); });
        });
    }

    RankedPage pageOf(const RankingAnswer& told)
    {
        RankedPage page{.page = told.page, .pages = told.page_max};
        // Without a rank in the answer the player's own place is left as it is. "0" goes through
        // ownPlace(), and another text such as "153" is shown as it came.
        if (told.my_rank)
            page.mine = *told.my_rank == "0" ? ownPlace(0) : *told.my_rank;
        // On the first page places count from 1, whatever number the server gives to the first.
        for (const Ranked& it : told.rank_list)
            page.add(told.page > 1 ? it.rank : 0, chosen_->type == Ranking::warGuilds ? guildRow(it) : lordRow(it));
        return page;
    }

    // The world's name is added just where lords of several worlds meet. An entry is itself a
    // PlayerPicture, so it serves as the head.
    RankedRow lordRow(const Ranked& it) const
    {
        return {.uid = it.uid_w,
                .name = ofAllRealms_ ? nameWithWorld(it.name, it.uid_w, it.s_id) : it.name,
                .note = named("word_guild", it.gname ? *it.gname : tr("lord_no_guild")),
                .head = it,
                .cells = {{.text = chosen_->value(it)}}};
    }

    // It leads to the guild's members, and into the guild.
    RankedRow guildRow(const Ranked& it)
    {
        // Copied into the actions below, since the entry belongs to the answer and a tap comes
        // much later.
        const OfGuild guild{it.gid, it.s_id};
        const GuildInfo& own = game.get<GuildMgr>().info;
        RankedRow row{
            .name = nameWithWorld(it.g_name.value_or(""), "", it.s_id),
            .note = named("rank_leader", it.cu_name.value_or("")),
            .cells = {{.note = chosen_->value(it), .button = "rank_join", .act = [this, guild] { join(guild); }}},
            .own = own.isMember == 1 && own.group.gid == it.gid.value_or(0)};
        if (it.g_img)
            row.flag = "flag_big_" + *it.g_img;
        row.look = [this, guild] { game.scenes.getScene()->views.open(GuildMgr::MEMBERS, guild); };
        return row;
    }

    void join(const OfGuild& guild)
    {
        auto& mgr = game.get<GuildMgr>();
        // A member gets a message and nothing is sent. For others, the guild's home opens if the
        // answer lets them in at once; with another answer the rankings stay as they are.
        if (mgr.isMember())
            return game.prompts->showMsg("guild_tips20");
        mgr.joinGuild(guild, *this, [this](const Joined& answer) {
            if (answer.pass == 1)
                game.scenes.getScene()->views.open(GuildMgr::HOME);
        });
    }

    bool ofAllRealms_;
    const std::vector<Kind>& kinds_;
    // Null until the first tab is selected.
    const Kind* chosen_ = nullptr;
};

// Who is ahead in this realm and in all of them. A tab that was left is found again as it was.
class RankListView final : public View
{
public:
    explicit RankListView(Game& its) : View(its, "ranking") {}

    void build() override
    {
        auto& tabs = part<QETabBar>("tabs");
        tabs.onTabClicked(*this, [this](int index) { turnTo(std::size_t(index)); });
        tabs.setSelectIndex(0);
    }

private:
    void turnTo(std::size_t tab)
    {
        // A page is made at the first visit and afterwards just hidden or shown, so it keeps its
        // kind and its rows. The second tab, index 1, is the one of all realms.
        if (!pages_.at(tab))
            pages_[tab] = &addPage(part<Node>("page"), std::make_unique<RankServiceView>(game, tab == 1));
        for (std::size_t i = 0; i < pages_.size(); ++i)
            if (pages_[i])
                pages_[i]->visible(i == tab);
    }

    // Null for a tab that wasn't visited yet. The pages belong to the node they were added to.
    std::array<View*, 2> pages_{};
};

}

void registerRankings(Features& features)
{
    features.manager<RankListMgr>();
    features.view<RankListView>("app.View.rank.RankListView");
}

}
