#include "game/game_scene.h"
#include "guild/view/parts.h"
#include "mail/model/mail_mgr.h"
#include "ui/named.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/red_dot.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// Something that a guild has to offer, and the route there.
struct GuildWay {
    const char *route, *title, *icon;
    RedDotId dot = {};
    bool BuildConfig::*closed = nullptr; // the build option that leaves it out
    bool hasBossTime = false;
};

const std::vector<GuildWay> activities{
    {"guild_daily", "word_dailyActivity", "guild_daily_img"},
    {"guildBoss", "word_guildBoss", "guild_main_boss_img", {}, &BuildConfig::IS_CLOSE_UNION_BOSS, true},
    {"guild_war", "word_chaoticBattlefield", "guild_war_img", {}, &BuildConfig::IS_CLOSE_UNIONWAR},
    {"guild_technology", "guild_TechnologyDonation", "guild_tech_img"},
    {"guild_gifts", "union_gift", "guild_gift_icon", {RedDot::GUILD_TIP, "guild_gift_tip"}},
};
const std::vector<GuildWay> services{
    {"guild_shop", "word_Shop", "guild_shop_img"},       {"guild_members", "word_members", "guild_members_img"},
    {"city_guild_help", "word_gHelp", "guild_help_img"}, {"guild_log", "word_journal", "guild_log_img"},
    {"guild_mail", "word_mail", "guild_mail_img"},       {"guild_manage", "word_administration", "guild_manage_img"},
};

// The home of the guild: who it is and what its leader has to say, all that its members do together, and below that
// what serves them.
class GuildMainView final : public GuildView
{
public:
    explicit GuildMainView(Game& its) : GuildView(its, "guild_home") {}

    void build() override
    {
        const OwnGuild& group = info.group;
        group.g_img.bind(*this, [this](const std::string& flag) { picture("flag").picture(flagPicture(game, flag)); });
        group.g_name.bind(*this, [this](const std::string& name) { label("name").plain(name); });
        group.gid.bind(*this, [this](std::int64_t gid) { label("id").plain(named("word_gId", gid)); });
        group.g_sword.bind(*this, [this](std::int64_t power) { part<QEAtlasNum>("power").number(power); });
        group.cu_name.bind(*this, [this](const std::string& name) { label("president").plain(name); });
        group.lang.bind(*this,
                        [this](const std::string& code) { label("language").plain(languageOf(game, code).name); });
        for (const Observable<int>* count : {&group.member, &group.maxmember})
            count->bind(*this, [this, &group](int) {
                label("members").plain(fmt::format("{}/{}", group.member.get(), group.maxmember.get()));
            });
        info.message.bind(*this, [this](const std::string& message) { showNotice(message); });
        info.status.bind(*this, [this](Post) { button("advertise").visible(guild.may(GuildRight::advertise)); });

        button("advertise").onClicked([this] {
            if (info.group.recruit_num > 0)
                guild.openView("app.View.Guild.GuildRecruitView");
            else
                game.prompts->showMsg("union_activity_tips8");
        });
        button("choose_language").onClicked([this] {
            openFor(GuildRight::chooseLanguage, "app.View.Guild.GuildSelectLangView");
        });
        button("write_notice").onClicked([this] {
            openFor(GuildRight::writeNotice, "app.View.Guild.GuildNoticeView");
        });
        showWays("activities", activities);
        guild.bossEnds.bindWrites(*this, [this](double) { list("activities").refresh(); });
        showWays("services", services);
    }

private:
    void openFor(GuildRight right, const char* view)
    {
        guild.checkRight(right, *this, [this, view] { guild.openView(view); });
    }

    void showNotice(const std::string& message)
    {
        QELabel& notice = label("notice").plain(message);
        auto& board = part<UIScrollView>("board");
        board.contentSize({board.size().width, std::max(board.size().height, notice.size().height + 8)});
        notice.pos(4, board.content().size().height - 4);
        board.scrollTo({});
        label("no_notice").visible(message.empty());
    }

    void showWays(const char* name, const std::vector<GuildWay>& all)
    {
        std::vector<GuildWay> open = all;
        std::erase_if(open,
                      [&config = game.device.config](const GuildWay& way) { return way.closed && config.*way.closed; });
        list(name).show(open, [this](ListRow& row, const GuildWay& way) {
            row.picture("icon").picture(way.icon);
            row.label("title").setString(way.title);
            auto& dot = row.part<QERedDot>("dot");
            dot.reSet();
            if (!way.dot.extId.empty())
                dot.bindRdId(way.dot);
            if (row.findPart("left"))
                showBossTime(row, way.hasBossTime);
            row.onClicked([this, route = way.route] { game.routes.goTo(route); });
        });
    }

    // While the boss is there, its row tells how long it stays.
    void showBossTime(ListRow& row, bool hasBossTime)
    {
        const double end = guild.bossEnds.get();
        const bool isThere = hasBossTime && end > game.serverTime.now();
        row.label("title").pos(row.label("title").pos().x, row.size().height / 2 + (isThere ? 12 : 0));
        for (const char* part : {"note", "clock", "left"})
            row.part<Node>(part).visible(isThere);
        if (isThere)
            row.part<QECountdown>("left").until(game.serverTime, end, [this] { list("activities").refresh(); });
    }
};

// Asks the server first: he may have been let in, or have lost his guild, without having heard of it.
void openGuild(Game& game, const Value&)
{
    auto& guild = game.get<GuildMgr>();
    guild.refreshGuildMainInfo({}, guild, [&guild](auto&) {
        const bool wasAdmitted = guild.info.isAgree == 1;
        guild.info.isAgree = 0;
        guild.openView(guild.isMember() ? GuildMgr::HOME : GuildMgr::LIST);
        if (wasAdmitted && guild.isMember())
            createMsgBox(guild.game, {.text = "guild_joinAss"});
    });
}

// To everybody in the guild at once.
void writeToGuild(Game& game, const Value&)
{
    game.get<MailMgr>().writeTo({.id = game.user.uid(), .fname = tr("mail_tips7"), .type = 2});
}

}

void registerGuildHome(Features& features)
{
    features.view<GuildMainView>(GuildMgr::HOME);
    features.target("view_guild", openGuild);
    features.target("view_guild_mail", writeToGuild);
    features.target("func_join_guild", [](Game& game, const Value& params) {
        const Value guild{{"gid", params.value("gid", Value())}, {"s_id", params.value("group_world", Value())}};
        game.get<GuildMgr>().handleQuickJoinByChat(readWire<OfGuild>(guild));
    });
    features.inEveryScene.push_back([](GameScene& scene) {
        scene.game.get<GuildMgr>().removed.bind(scene,
                                                [&game = scene.game] { createMsgBox(game, {.text = "guild_tips1"}); });
    });
}

}
