#include "city/model/city_mgr.h"
#include "core/time_text.h"
#include "game/game_scene.h"
#include "guild/model/help_mgr.h"
#include "guild/view/parts.h"
#include "ui/icons/player_head.h"
#include "ui/notices/notices.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/progress_bar.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/spend_diamonds.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

// What she does, and how much of it at each of her levels.
std::vector<std::string> goddessRules(Tables& tables)
{
    std::vector<std::string> lines{"goddess_tips1", "goddess_tips2", "goddess_tips3", "goddess_tips4", "goddess_tips5"};
    for (int level = 1; level <= highestGoddess(tables); ++level) {
        const GoddessLevel& row = goddessLevel(tables, level);
        lines.push_back(tr("goddess_tips6", level, row.help_num, row.time_reduce));
    }
    return lines;
}

// What members of the guild have asked help for, with a button for each and one for all; the player's own requests come
// first. Beside them the goddess, what she does, and how she rises.
class GuildAssistView final : public GuildView
{
public:
    explicit GuildAssistView(Game& its) : GuildView(its, "guild_help"), helps_(its.get<GuildHelpMgr>()) {}

    void build() override
    {
        list("requests")
            .show(
                rows_, [this](ListRow& row, const Asked& it) { showRequest(row, it); },
                [](const Asked& a, const Asked& b) { return a.isOwn && !b.isOwn; });
        helps_.help.bind(*this, [this](const GuildHelp& it) {
            showGoddess(it);
            showRequests(it);
        });
        helps_.goddessRests.bind(*this, [this](double end) { showRest(end); });
        button("rules").onClicked([this] { showRules(game, goddessRules(game.device.tables)); });
        button("raise").onClicked([this] { guild.checkRight(GuildRight::raiseGoddess, *this, [this] { raise(); }); });
        button("help_all").onClicked([this] {
            if (helps_.othersWaiting() > 0)
                helps_.helpAll();
            else
                game.prompts->showMsg("guild_help_tips1");
        });
        button("record").onClicked([this] { helps_.openView(GuildHelpMgr::LOG); });
    }

private:
    struct Asked : HelpRequest {
        std::string person;
        bool isOwn = false;
    };

    void showGoddess(const GuildHelp& it)
    {
        Tables& tables = game.device.tables;
        const GoddessLevel& now = goddessLevel(tables, it.god_lv);
        const bool isHighest = it.god_lv >= highestGoddess(tables);
        label("level").tr("lord_level", it.god_lv);
        const int need = isHighest ? 1 : goddessLevel(tables, it.god_lv + 1).exp_need;
        auto& bar = part<QEProgressBar>("exp");
        bar.updateScale(isHighest ? 1 : float(it.god_exp) / float(need));
        bar.setRate(it.god_exp, need, isHighest);
        label("helps").plain(std::to_string(now.help_num));
        label("saves").plain(getTimeString(now.time_reduce, TimeForm::minuteSecond));
    }

    void showRest(double end)
    {
        const bool isResting = end > game.serverTime.now();
        button("raise").visible(!isResting);
        label("rests").visible(isResting);
        if (isResting)
            part<QECountdown>("rests").until(game.serverTime, end, [this] { showRest(0); });
    }

    void showRequests(const GuildHelp& it)
    {
        std::map<std::string, Asked> fresh;
        for (const auto& [uid, requests] : it.help_list)
            for (const HelpRequest& request : requests)
                fresh[fmt::format("{}_{}_{}", uid, request.type, request.idu)] = {request, uid, uid == game.user.uid()};
        rows_.updateTo(std::move(fresh));
        label("empty").visible(rows_.empty());
        button("help_all").setIsEnabled(!rows_.empty());
    }

    void showRequest(ListRow& row, const Asked& it)
    {
        const std::int64_t age = std::int64_t(game.serverTime.now()) - it.start_time;
        const int blessed = it.isOwn ? goddessHelps(goddessLevel(game.device.tables, helps_.help->god_lv), age) : 0;
        row.picture("back").picture(it.isOwn ? "row_selected" : "row");
        row.part<QEPlayerHead>("head").show(game, it);
        row.label("name").plain(it.name);
        row.label("event").plain(tr("goddess_helpBuild", nameOf(it)));
        auto& bar = row.part<QEProgressBar>("progress");
        bar.updateScale(float(it.current + blessed) / float(std::max(1, it.max)));
        bar.label().plain(fmt::format("{}/{}", it.current + blessed, it.max));
        row.button("help")
            .onClicked([this, it = HelpOne{{it.type, it.idu}, it.person}] { helps_.helpOne(it); })
            .visible(!it.isOwn);
    }

    void raise()
    {
        if (validVipLevel(game.books) < raisesGoddess) {
            createMsgBox(game, {.text = tr("word_activationVip", raisesGoddess)});
            return;
        }
        const auto offer = [this] {
            return Spending{.num = goddessLevel(game.device.tables, helps_.help->god_lv).need_diamond,
                            .tips = "goddess_goddessCost",
                            .promptKey = "unionGod_upgrade_prompt_key",
                            .about = helps_.help->god_lv};
        };
        spendDiamonds(game, offer, *this, [this] { helps_.lvUpGoddess(); });
    }

    GuildHelpMgr& helps_;
    BindableArray<Asked> rows_; // by lord and job
};

// Who has helped the player, the latest first, under how long ago that was.
class GuildAssistLogView final : public GuildView
{
public:
    explicit GuildAssistLogView(Game& its) : GuildView(its, "guild_help_log") {}

    void build() override
    {
        button("back").onClicked([this] { closeView(); });
    }
    void show(const ViewArgs&) override
    {
        game.get<GuildHelpMgr>().checkHelpLog({}, *this, [this](const HelpLog& told) { showLog(told); });
    }

private:
    struct Line {
        std::string heading; // how long ago the entries below it were; empty in the row of an entry
        HelpLog::Entry entry;
    };

    static std::string ageOf(std::int64_t seconds)
    {
        struct Bucket {
            std::int64_t below, unit;
            const char* text;
        };
        constexpr std::int64_t minute = 60, hour = 3600, day = 86400;
        static constexpr Bucket buckets[] = {{minute, 1, "company_second_time"},
                                             {hour, minute, "guild_minutes_ago"},
                                             {day, hour, "island_hoursAgo"},
                                             {INT64_MAX, day, "guild_days_ago"}};
        const auto bucket = std::ranges::find_if(buckets, [&](const Bucket& it) { return seconds < it.below; });
        return tr(bucket->text, seconds / bucket->unit);
    }

    void showLog(HelpLog told)
    {
        const auto now = std::int64_t(game.serverTime.now());
        std::ranges::stable_sort(told.help_log, std::greater(), &HelpLog::Entry::time);
        std::vector<Line> lines;
        std::string last;
        const Town town = game.get<CityMgr>().town();
        for (HelpLog::Entry& entry : told.help_log) {
            if (const Building* helped = town.at(entry.idu); helped && entry.build_id.empty())
                entry.build_id = helped->build_id; // the log knows only where it stands
            if (const std::string age = ageOf(std::max<std::int64_t>(1, now - entry.time)); age != last)
                lines.push_back({.heading = last = age});
            lines.push_back({.entry = entry});
        }
        label("empty").visible(lines.empty());
        list("log").show(std::move(lines), [this](ListRow& row, const Line& line) {
            const bool isHeading = !line.heading.empty();
            row.size(row.size().width, isHeading ? 34 : 66);
            row.picture("back").picture(isHeading ? "row_dark" : "row");
            row.label("age").plain(line.heading);
            row.part<Node>("entry").visible(!isHeading);
            if (isHeading)
                return;
            row.part<QEPlayerHead>("head").show(game, line.entry);
            row.label("name").plain(line.entry.name);
            const bool isKnown = !line.entry.subject().empty();
            row.label("event").plain(isKnown ? tr("goddess_helpYouBuild", nameOf(line.entry)) : "");
        });
    }
};

// All about the goddess, in a sheet of its own.
class GuildAssInsView final : public GuildView
{
public:
    explicit GuildAssInsView(Game& its) : GuildView(its, "rules") {}

    void build() override
    {
        QEScrollList& lines = list("paragraphs");
        lines.show(
            goddessRules(game.device.tables), [width = lines.size().width](ListRow& row, const std::string& text) {
                row.widget<QERichText>(TextOptions{.color = "brown", .wrap = width, .align = "left"}).setString(text);
            });
    }
};

// On the main screen while a member waits for help: one tap helps them all.
class HelpAllButton final : public View
{
public:
    explicit HelpAllButton(Game& its) : View(its, "guild_help_all") {}

    void build() override
    {
        auto& helps = game.get<GuildHelpMgr>();
        helps.help.bind(*this, [this, &helps](const GuildHelp&) { visible(helps.othersWaiting() > 0); });
        button("help_all_members").onClicked([&helps] { helps.helpAll(); });
    }
};

}

void registerGuildHelp(Features& features)
{
    features.manager<GuildHelpMgr>(true);
    features.view<GuildAssistView>(GuildHelpMgr::HELP);
    features.view<GuildAssistLogView>(GuildHelpMgr::LOG);
    features.view<GuildAssInsView>("app.View.Guild.GuildAssInsView");
    features.view<HelpAllButton>("app.View.Guild.HelpAllButton");
    features.target("view_ask_help", [](Game& game, const Value& params) {
        game.get<GuildHelpMgr>().askFor(readRecord<AskHelp>(params));
    });
    features.target("view_guild_assist", forMembers([](Game& game) { game.get<GuildHelpMgr>().openHelp(); }));
    features.target("guild_help_all", [](Game& game, const Value&) { game.get<GuildHelpMgr>().helpAll(); });
    features.inEveryScene.push_back([](GameScene& scene) {
        scene.game.get<GuildHelpMgr>().news.bind(
            scene, [&game = scene.game](const std::string& news) { showGuildMsg(game, news); });
    });
}

}
