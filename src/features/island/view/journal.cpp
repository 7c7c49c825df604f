/*
 * Shows the log of island battles and lets the player act on it. IslandJournalView asks
 * IslandJournalMgr for pages, keeps battles and calls for help in two arrays that feed its lists,
 * and opens the detail with a copy of the tapped battle. From there the way leads to the report,
 * the replay, a request to the guild, or a spy report for the revenge itself. Journal and detail
 * hold separate copies of a battle, so both listen to leftToGuild and mark their own. The attack
 * notice and the button for helping don't need the journal to be open.
 */
#include "chat/model/chat_mgr.h"
#include "guild/model/guild_mgr.h"
#include "island/model/island_mgr.h"
#include "island/model/journal_mgr.h"
#include "island/rules/contest.h"
#include "island/view/map/island_map.h"
#include "island/view/pages.h"
#include "island/view/windows.h"
#include "lord/model/lord_mgr.h"
#include "ui/icons/icon.h"
#include "ui/icons/player_head.h"
#include "ui/lists/list.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/tab_bar.h"
#include "ui/windows/message_box.h"
#include "ui/windows/rules_view.h"

namespace vq
{

namespace
{

// What the detail is opened with.
struct JournalEntry {
    IslandLog log = IslandLog::defence;
    IslandLogRecord battle;
    // Counted when the battle was tapped; the detail shows this number and hands it on without
    // asking again.
    int revengesLeft = 0;
};

// A lord with his level, or the guards whom nobody leads.
std::string nameOf(const IslandLogSide& side)
{
    return side.uid == IslandLogSide::npc ? tr("island_fI") : tr("city_at_level", side.name, side.lv);
}

// Adds up one kind of loss, chosen by the member pointer, over all soldiers of a side. Negative
// values count as nothing: 5, -2 and 3 give 8.
int sumOf(const IslandLogSide& side, int SoldiersLost::*what)
{
    int sum = 0;
    for (const auto& [key, lost] : side.d_soldier)
        sum += std::max(0, lost.*what);
    return sum;
}

// The player may avenge somebody of his guild, if he is strong enough and hasn't done so too often today.
void offerRevenge(Game& game, const RevengeCall& call)
{
    // The tries are checked before the strength, so a player with none left is told of that first.
    // Equal strength is enough, as only a greater fsword is turned away. The call is captured by
    // value, because the player's answer comes after this function has returned.
    IslandJournalMgr& journal = game.get<IslandJournalMgr>();
    if (journal.helpsLeft() == 0)
        return game.prompts->showMsg("revenge_tips3");
    if (call.fsword > game.get<UserLordMgr>().lord.sword)
        return game.prompts->showMsg("revenge_tips4");
    askToConfirm(game, {.text = tr("allianceBattle_tips53", call.name, journal.helpsLeft())}, journal,
                 [&journal, call] { journal.helpRevenge(call); });
}

// The journal at the left edge of the map: how others have attacked the player, and he them. A tap on a battle leads
// the map to its place, and tells more of it.
class IslandJournalView final : public View
{
public:
    explicit IslandJournalView(Game& its) : View(its, "island_journal"), journal_(its.get<IslandJournalMgr>()) {}

    void build() override
    {
        Node& panel = part<Node>("panel");
        panel.stopTouches();
        // The laid-out position is where the panel ends up: it is first put one panel width to the
        // left and then slides in.
        const Vec2 home = panel.pos();
        panel.pos(home.x - panel.size().width, home.y).run(moveTo(slide, home));
        // ResIslandScene::onEnter reads this flag and opens the journal again. slideOut() clears
        // it, so a journal that goes away without sliding out comes back with the scene.
        journal_.isOpen = true;
        button("back").onClicked([this] { slideOut(); });
        button("help").onClicked([this] {
            showRules(game, {"world_RefreshRule_tips", "world_TrophyRule_tips", "world_protect_tips"});
        });
        part<QECheckBoxGroup>("news")
            .setCheckedAt(0, journal_.withoutNews)
            .onSelectChanged(*this, [this](int, bool selected) {
                // Nothing is asked for here: showLog() only filters anew what has already come.
                // The filter may leave no rows or bring some back, so the note about an empty list
                // has to be looked at again afterwards.
                journal_.withoutNews = selected;
                showLog();
                tellIfEmpty();
            });
        for (const char* name : {"log", "calls"})
            list(name).onPage(*this, [this](QEScrollList::Page end) {
                // Further pages come only when the end of a list is reached, and not after the
                // last one.
                if (end == QEScrollList::Page::PAGE_BOTTOM && !isWhole_)
                    ask(page_ + 1);
            });
        list("calls").show(
            calls_, [this](ListRow& row, const RevengeCall& call) { fillCall(row, call); },
            [](const RevengeCall& a, const RevengeCall& b) { return a.time > b.time; });
        auto& tabs = part<QETabBar>("tabs");
        tabs.setTabs({"word_defense", "territory_assist", "word_attack2"});
        tabs.onTabClicked(*this, [this](int tab) {
            // The order here must be that of the tab titles above, since a tab is known only by
            // its index. An index beyond the three makes at() throw.
            choose(std::array{IslandLog::defence, IslandLog::help, IslandLog::attack}.at(std::size_t(tab)));
        });
        game.events.addTaskListener(*this, IslandJournalMgr::helped, [this](const TaskEvent&) {
            // Someone's help changes the calls, so that tab is emptied and read again from its
            // first page. The other tabs don't show calls and stay as they are.
            if (log_ == IslandLog::help)
                choose(log_);
        });
        journal_.leftToGuild.bind(*this, [this](const std::string& pk_key) {
            // Goes over a copy, because set() writes to the very array that is being searched.
            for (auto [number, battle] : std::map(battles_.begin(), battles_.end()))
                if (battle.pk_key == pk_key) {
                    battle.ask_help = 1;
                    battles_.set(number, battle);
                }
        });
        tabs.setSelectIndex(0);
    }

private:
    static constexpr double slide = 0.3;

    void slideOut()
    {
        // Cleared before the slide rather than after it, so that a scene entered meanwhile doesn't
        // reopen a journal that is on its way out.
        journal_.isOpen = false;
        closeDetail();
        if (ResIslandMap* map = ResIslandMap::current(game))
            map->removeSelected();
        // The view closes itself only at the end of the slide; closed at once, it would take the
        // moving panel with it.
        Node& panel = part<Node>("panel");
        panel.run(sequence(moveTo(slide, {panel.pos().x - panel.size().width, panel.pos().y}),
                           call([this] { closeView(); })));
    }

    void closeDetail() { game.scenes.getScene()->views.close(IslandJournalMgr::detailView); }

    // Starts a tab afresh. log_ has to be set first, since the filter, the rows and ask() all read
    // it. The old battles and the detail go before anything new is asked for, and the note about
    // an empty list stays hidden until an answer shows whether it is true.
    void choose(IslandLog log)
    {
        log_ = log;
        isWhole_ = true; // until the first page tells of others
        chosen_.clear();
        battles_.updateTo({});
        closeDetail();
        part<Node>("news").visible(log == IslandLog::defence);
        const bool isHelp = log == IslandLog::help;
        list("log").visible(!isHelp);
        list("calls").visible(isHelp);
        label("empty").visible(false);
        if (isHelp)
            return showCalls();
        showLog();
        ask(1);
    }

    // Only a guild avenges its members.
    void showCalls()
    {
        calls_.updateTo({});
        // Without a guild no page is asked for. isWhole_ is still true from choose(), so scrolling
        // doesn't ask for one either.
        if (!game.get<GuildMgr>().isMember())
            return label("empty").setString("allianceBattle_tips61").visible(true), void();
        ask(1);
    }

    void fillCall(ListRow& row, const RevengeCall& call)
    {
        row.part<QEPlayerHead>("head").show(game, call);
        row.part<QERichText>("text").tr("revenge_tips15", call.name, call.fname);
        row.label("power").plain(std::to_string(call.fsword));
        row.label("time").plain(ago(double(now_ - call.time)));
        // Age is measured against the time that came with the page. A call exactly as old as the
        // limit still counts as open. The state and the help button exclude each other: the button
        // is there only for a call that is neither over nor won, and one that is both reads as
        // expired.
        const bool over = now_ - call.time > RevengeCall::lasts;
        row.label("state").setString(over ? "word_Expired" : "island_avenged").visible(over || call.win == 1);
        row.button("help")
            .setIsEnabled(game.get<ChatMgr>().mayAvenge(call.uid_w, call.fname))
            .onClicked([this, call] { offerRevenge(game, call); })
            .visible(!over && call.win != 1);
    }

    void ask(int page)
    {
        // add() doesn't check which tab an answer was meant for, so the request before must end
        // first. Otherwise a late page of the tab just left could set page_ and isWhole_ for the
        // new one.
        asking_.end();
        const AskIslandLog order{.page = page, .type = log_};
        if (log_ == IslandLog::help)
            return journal_.readCalls(order, asking_, [this](const auto& told) { add(told, calls_); });
        journal_.read(order, asking_, [this](const auto& told) {
            // A page may come without this number; the one known before is then kept.
            revengesLeft_ = told.can_revenge_num.value_or(revengesLeft_);
            add(told, battles_);
        });
    }

    template <class Entry>
    void add(const IslandLogPage<Entry>& told, BindableArray<Entry, int>& all)
    {
        // The page's time is taken over before its entries, because the rows work out their ages
        // from now_.
        page_ = told.page, now_ = told.nowtime;
        // Page 1 of 3 leaves more to ask for, page 3 of 3 does not. An empty page ends the log as
        // well, whatever total it names, so that scrolling doesn't go on asking for nothing.
        isWhole_ = told.page >= told.total_page || told.island_log.empty();
        for (const auto& [number, entry] : told.island_log)
            all.set(number, entry);
        tellIfEmpty();
    }

    // The list is empty, too, when it leaves out points with a new holder and there was no battle.
    void tellIfEmpty()
    {
        const bool isHelp = log_ == IslandLog::help;
        // While pages are still missing nothing is said, since the next one may bring rows.
        label("empty")
            .setString(isHelp ? "island_no_calls" : "island_journal_empty")
            .visible(isWhole_ && list(isHelp ? "calls" : "log").getCounts() == 0);
    }

    void showLog()
    {
        list("log").show(
            battles_, [this](ListRow& row, const IslandLogRecord& battle) { fill(row, battle); },
            [](const IslandLogRecord& a, const IslandLogRecord& b) { return a.time > b.time; },
            [this](const IslandLogRecord& battle) {
                // Only the defence tab leaves anything out, and only with the box checked: then
                // just battles whose refresh is 0 remain. The attack tab shows all of its battles
                // even so.
                return log_ != IslandLog::defence || !journal_.withoutNews || battle.refresh == 0;
            });
    }

    void fill(ListRow& row, const IslandLogRecord& battle)
    {
        // The row's key is the battle's number as text. chosen_ holds the same text, and the tap
        // below turns the key back into the number under which battles_ keeps the battle.
        row.picture("back").picture(row.key() == chosen_ ? "row_selected" : "row");
        showPlace(game, row.picture("place"), battle.build_id, 62,
                  log_ == IslandLog::attack && battle.defensive.uid != IslandLogSide::npc);
        // The row tells of the opponent: the defender where the player attacked, the attacker
        // where he was attacked.
        const IslandLogSide& other = log_ == IslandLog::attack ? battle.defensive : battle.offensive;
        row.part<QERichText>("text").tr(textFor(battle), nameOf(other), battle.name);
        row.label("guild").plain(other.group_name);
        row.label("time").plain(ago(double(now_ - battle.time)));
        row.onClicked([this, number = std::stoi(row.key())] { select(number); });
    }

    // Chooses the sentence for a row. win is seen from the attacker's side, so on the defence tab
    // `won` means that the player has lost. An attack made for a guild member has one text for
    // both outcomes. In defence, refresh comes before the outcome: with refresh 1 the result isn't
    // looked at.
    const char* textFor(const IslandLogRecord& battle) const
    {
        const bool won = battle.win == ownCamp; // the attacker
        const bool forMate = battle.group_revenge == 1;
        if (log_ == IslandLog::attack)
            return forMate ? "revenge_tips8" : won ? "battlefield_tips8" : "island_attack_lost";
        if (battle.refresh == 1)
            return "battlefield_tips3";
        return !won ? "battlefield_tips2" : forMate ? "revenge_tips7" : "battlefield_tips18";
    }

    void select(int number)
    {
        const IslandLogRecord battle = battles_.get(number);
        // Set before the refresh, as fill() compares each row with it to mark the chosen one.
        chosen_ = std::to_string(number);
        list("log").refresh();
        if (ResIslandMap* map = ResIslandMap::current(game))
            map->lookAtByResId(battle.build_id, {.finger = false, .selected = true});
        const IslandLogSide& attacker = battle.offensive;
        // Guards may be marked in the uid or in the name, so an attacker counts as a player only
        // if neither holds the mark.
        const bool isPlayers = attacker.uid != IslandLogSide::npc && attacker.name != IslandLogSide::npc;
        // An own attack can always be opened, a defence only if a player attacked and refresh is
        // 0. For any other battle the detail is closed, or it would go on showing the one chosen
        // before.
        if (log_ == IslandLog::attack || (battle.refresh == 0 && isPlayers))
            game.scenes.getScene()->views.open(IslandJournalMgr::detailView, JournalEntry{log_, battle, revengesLeft_});
        else
            closeDetail();
    }

    IslandJournalMgr& journal_;
    IslandLog log_ = IslandLog::defence;
    BindableArray<IslandLogRecord, int> battles_;
    BindableArray<RevengeCall, int> calls_;
    Owner asking_;
    // page_ is the last page received, not the last one asked for. Until an answer comes, reaching
    // the end again asks for the same page.
    int page_ = 1, revengesLeft_ = 0;
    bool isWhole_ = true; // no page is missing
    std::int64_t now_ = 0;
    std::string chosen_;
};

// The mine that has changed hands with a battle; empty where none was at stake, or its holder has won.
std::string mineTaken(Game& game, const IslandLogRecord& battle)
{
    // The table has no row for every id: null means that no mine was at stake, and
    // IslandAttackedView takes it for the player's castle.
    const IslandProduce* place = game.device.tables.get<IslandProduce>().find(battle.build_id);
    const bool isMine = place && place->is_type != IslandType::eGold;
    return isMine && battle.win == ownCamp ? tr(fmt::format("island_IS_{}", letterOf(place->is_type))) : "";
}

// One battle: whom it was against, what it has brought or cost, and the ways to its report, its replay and to revenge.
class IslandJournalDetailView final : public View
{
public:
    explicit IslandJournalDetailView(Game& its)
        : View(its, "island_journal_detail"), journal_(its.get<IslandJournalMgr>())
    {
    }

    // The buttons are wired once and read entry_ only when tapped, so they act on the battle that
    // show() was last given.
    void build() override
    {
        part<Node>("panel").stopTouches();
        button("back").onClicked([this] { closeView(); });
        button("report").onClicked(
            [this] { game.scenes.getScene()->views.open(IslandJournalMgr::reportView, entry_.battle); });
        button("watch").onClicked([this] { journal_.watch(entry_.battle.pk_key); });
        button("avenge").onClicked([this] { avenge(); });
        button("more").onClicked([this] { offerVip(game, *this, "island_revenge_vip"); });
        button("ask_help").onClicked([this] { askForHelp(); });
        journal_.leftToGuild.bind(*this, [this](const std::string& pk_key) {
            // Keeps this copy in step with the journal's, so that avenge() turns the player away
            // once the battle is left to the guild.
            if (entry_.battle.pk_key == pk_key)
                entry_.battle.ask_help = 1;
        });
    }

    void show(const ViewArgs& args) override
    {
        entry_ = args.as<JournalEntry>();
        const IslandLogRecord& battle = entry_.battle;
        // win tells whether the attacker has won, and comparing it with `attacked` turns it into
        // the player's own result. If he was raided and the attacker lost, false == false gives
        // true: he has won.
        const bool attacked = entry_.log == IslandLog::attack, won = (battle.win == ownCamp) == attacked;
        const IslandLogSide& other = attacked ? battle.defensive : battle.offensive;
        part<QEPlayerHead>("head").show(game, other);
        label("name").plain(nameOf(other));
        label("medals").plain(std::to_string(other.medal));
        label("result").setString(won ? "island_won" : "island_lost").color(colorOf(won ? "darkgreen" : "red"));
        showGoods(attacked);
        label("protected").visible(!attacked && battle.is_world_protect == 1);
        part<Node>("army").visible(attacked);
        part<Node>("revenge").visible(!attacked);
        button("watch").setIsEnabled(!attacked || other.uid != IslandLogSide::npc); // who raids guards can't watch it
        if (attacked)
            showLosses(battle.offensive);
        else
            showRevenge();
    }

private:
    // The flag passed in is whether the player was the attacker, not how the battle ended. It
    // makes the goods green with a plus, and otherwise red with a minus.
    void showGoods(bool won)
    {
        const Items& goods = entry_.battle.res;
        const std::string mine = mineTaken(game, entry_.battle), title = won ? "word_OR" : "battlefield_tips4";
        label("goods_title").plain(mine.empty() ? tr(title) : named(title, mine));
        label("no_goods")
            .setString(!goods.empty() || !mine.empty() ? ""
                       : won                           ? "battlefield_tips9"
                                                       : "battlefield_tips5");
        // The goods are copied into a vector of pairs for the list. An item's id names its
        // picture, except for medals, which have one of their own.
        list("goods").show(std::vector(goods.begin(), goods.end()), [won](ListRow& cell, const Items::value_type& it) {
            cell.picture("icon")
                .picture(it.first == IslandLogRecord::medals ? "medal_logo" : it.first + "_28_28")
                .size(28, 28);
            cell.label("amount")
                .plain((won ? "+" : "-") + convertNumber(double(it.second)))
                .color(colorOf(won ? "darkgreen" : "red"));
        });
    }

    void showLosses(const IslandLogSide& own)
    {
        label("losses").plain(named("word_defensiveSide", sumOf(own, &SoldiersLost::dead)) + "   " +
                              named("word_wSoldier", sumOf(own, &SoldiersLost::hurt)));
        // Several entries may be of the same soldier, so the dead are added up by soldier_id: 3
        // and 4 of one kind make a single row with -7. Kinds that lost nobody get no row.
        std::map<std::string, int> dead;
        for (const auto& [key, lost] : own.d_soldier)
            if (lost.dead > 0)
                dead[lost.soldier_id] += lost.dead;
        list("soldiers")
            .show(std::vector<std::pair<std::string, int>>(dead.begin(), dead.end()),
                  [](ListRow& cell, const std::pair<std::string, int>& it) {
                      cell.picture("soldier").picture("avatar_" + it.first);
                      cell.label("dead").plain(fmt::format("-{}", it.second));
                  });
    }

    // Shows either the countdown with the ways to revenge or the reason why there are none. When
    // the countdown runs out it calls this method again, which then finds the time over and swaps
    // the one for the other.
    void showRevenge()
    {
        const std::int64_t ends = revengeEnds(entry_.battle);
        // With an end at 1000, revenge is open at 999 and over at 1000. The tries left only colour
        // their label; the button depends on the time alone.
        const bool runs = ends > game.books.now();
        label("tries").plain(named("battlefield_tips14", entry_.revengesLeft));
        label("tries").color(colorOf(entry_.revengesLeft > 0 ? "brown" : "red"));
        button("avenge").setIsEnabled(runs);
        button("ask_help").visible(runs);
        part<QECountdown>("left").visible(runs);
        label("over").visible(!runs);
        // A revenge already taken is named first, then a time that has passed; an end of 0 means
        // that there was never anything to avenge.
        label("over").setString(entry_.battle.have_revenge == 1 ? "battlefield_tips25"
                                : ends > 0                      ? "battlefield_tips13"
                                                                : "island_nothing_to_avenge");
        if (runs)
            part<QECountdown>("left").until(game.serverTime, double(ends), [this] { showRevenge(); });
    }

    // Who has no guild is led to those that would take him.
    void askForHelp()
    {
        if (!game.get<GuildMgr>().isMember())
            return void(game.scenes.getScene()->views.open(GuildMgr::LIST));
        // With 5 requests allowed and 2 made, 3 are left. A count above the limit gives a negative
        // number, which is refused just like 0.
        const int left = helpRules(game.device.tables).request_revenge_num - game.user.actorInfo.island_group_help;
        if (left <= 0)
            return game.prompts->showMsg("msg_code_313");
        askToConfirm(game, {.text = tr("revenge_tips1", left)}, *this, [this] {
            journal_.askGuild({entry_.battle.pk_key}, *this,
                              [this](auto&) { game.prompts->showMsg("island_help_asked"); });
        });
    }

    void avenge()
    {
        const IslandLogRecord& raid = entry_.battle;
        // Once left to the guild, the battle is no longer the player's own to avenge.
        if (raid.ask_help == 1)
            return game.prompts->showMsg("msg_code_326");
        journal_.spyOnLord({.fid_w = raid.offensive.uid, .type = SpyOn::revenge}, *this, [this](const SpyReport& told) {
            // The answer is const, while understand() works on the report in place, so a copy is
            // made. It must be worked on before it is moved into the window's arguments.
            SpyReport report = told;
            understand(game.device.tables, report, 1, game.books.now());
            game.scenes.getScene()->views.open(
                IslandPath::scanGuard, ScanGuardArgs{.revenge = Revenge{.guardData = std::move(report),
                                                                        .battle = journal_.revengeFor(entry_.battle),
                                                                        .until = revengeEnds(entry_.battle),
                                                                        .canRevengeNum = entry_.revengesLeft}});
        });
    }

    IslandJournalMgr& journal_;
    JournalEntry entry_;
};

// A place of the player's was attacked, and the way there.
class IslandAttackedView final : public View
{
public:
    explicit IslandAttackedView(Game& its) : View(its, "island_notice") {}

    void show(const ViewArgs& args) override
    {
        const auto news = args.as<IslandAttackNews>();
        const IslandProduce* row = game.device.tables.get<IslandProduce>().find(news.build_id);
        showPlace(game, picture("place"), news.build_id, 130);
        part<QERichText>("text").tr(news.refresh == 1 ? "island_place_changed" : "battlefield_tips15",
                                    row ? tr(fmt::format("island_IS_{}", letterOf(row->is_type))) : tr("word_myCastle"),
                                    news.offensive.name);
        // This is already an age and goes to ago() as it is, unlike the time of a journal entry,
        // which is first subtracted from now_.
        label("time").plain(ago(double(news.intervalTime)));
        button("go").onClicked([this, id = news.build_id] { goTo(id); });
    }

private:
    void goTo(const std::string& id)
    {
        // On the island map it is enough to move there. From elsewhere the id travels with the
        // route under the name that IslandEntry reads, and the scene selects the point on
        // entering.
        if (ResIslandMap* map = ResIslandMap::current(game))
            map->lookAtByResId(id, {.finger = false, .selected = true});
        else
            game.routes.goTo("island_entry", {{"selected_build_id", id}});
        closeView();
    }
};

// Both sides of a battle: who fought, who fell.
class IslandJournalReportView final : public View
{
public:
    explicit IslandJournalReportView(Game& its) : View(its, "island_report") {}

    void show(const ViewArgs& args) override
    {
        const auto battle = args.as<IslandLogRecord>();
        // The attacker must come first: fill() knows the sides only by the row's key, where "0" is
        // the attacker.
        list("sides").show(std::vector{battle.offensive, battle.defensive},
                           [this](ListRow& half, const IslandLogSide& side) { fill(half, side); });
    }

private:
    void fill(ListRow& half, const IslandLogSide& side)
    {
        const bool attacks = half.key() == "0";
        half.part<QEPlayerHead>("head").show(game, side);
        half.label("side")
            .setString(attacks ? "word_oSide" : "word_dSide")
            .color(colorOf(attacks ? "darkgreen" : "red"));
        half.label("name").plain(nameOf(side));
        half.label("dead").plain(named("word_defensiveSide", sumOf(side, &SoldiersLost::dead)));
        half.label("hurt").plain(named("word_wSoldier", sumOf(side, &SoldiersLost::hurt)));
        std::vector<HeroFared> heroes;
        for (const auto& [key, hero] : side.d_hero)
            heroes.push_back(hero);
        half.list("heroes").show(heroes, [](ListRow& cell, const HeroFared& hero) {
            cell.widget<QEIcons>(QEIcons::Options{.style = IconType::HERO})
                .show({.id = hero.heroid, .grey = hero.alive == 0})
                .size(80, 80);
        });
    }
};

// On the main screen while somebody of the guild waits for revenge.
class HelpRevengeButton final : public View
{
public:
    explicit HelpRevengeButton(Game& its) : View(its, "help_revenge") {}

    void build() override
    {
        // The handlers below keep a reference to the manager's own value, so the manager has to
        // outlive this view.
        const auto& asked = game.get<IslandJournalMgr>().asked;
        asked.bind(*this, [this](const std::optional<RevengeCall>& call) { visible(call.has_value()); });
        button("help_revenge").onClicked([this, &asked] {
            // Read anew at the tap and copied, since the call may have been withdrawn or replaced
            // since the button appeared.
            if (const std::optional<RevengeCall> call = asked)
                offerRevenge(game, *call);
        });
    }
};

}

void registerIslandJournal(Features& features)
{
    features.view<HelpRevengeButton>("app.View.resIsland.HelpRevengeButton");
    features.target("func_help_revenge", [](Game& game, const Value& params) {
        // offerRevenge() doesn't ask whether the player may avenge this lord. The journal disables
        // its button for that; here the check has to come before the call.
        if (const auto call = readWire<RevengeCall>(params); game.get<ChatMgr>().mayAvenge(call.uid_w, call.fname))
            offerRevenge(game, call);
    });
    features.manager<IslandJournalMgr>();
    features.view<IslandJournalView>(IslandJournalMgr::journalView);
    features.view<IslandJournalDetailView>(IslandJournalMgr::detailView);
    features.view<IslandJournalReportView>(IslandJournalMgr::reportView);
    features.view<IslandAttackedView>(IslandPath::attacked);
    features.target("view_isl_journal", [](Game& game, const Value&) {
        game.get<IslandJournalMgr>().openView(IslandJournalMgr::journalView);
    });
}

}
