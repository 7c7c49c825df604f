/*
 * Keeps the player's membership, his post and his guild's data in step with the server. Requests
 * change the books through their rules, and pushes either start a silent new reading or, when he
 * is removed, lead to leave(). The other managers of the guild hang on info.isMember, so writing
 * it sets off their clearing or loading. The moments of the boss's end and of the war are worked
 * out from seconds left whenever the main info is read. Checks of rights go by the post known here
 * and ask the server before they refuse.
 */
#include "guild/model/guild_mgr.h"

#include "game/pushes.h"
#include "lord/model/lord_mgr.h"
#include "mail/rules/actions.h"
#include "session/rules/session.h"
#include "setting/model/push_notices.h"

namespace vq
{

namespace
{

OwnGuild& guildIn(Ledger& me)
{
    return me.mine<GuildInfo>().group;
}

// Shared by founding and joining, so that both leave the books in the same state.
void enter(Ledger& me, const OwnGuild& group, Post post, const std::string& message)
{
    GuildInfo& info = me.mine<GuildInfo>();
    info.isMember = 1;
    info.status = post;
    info.message = message;
    takeOver(info.group, group);
}

}

// clang-format off
GuildMgr::GuildMgr(Game& its)
    : MgrBase(its, "app.Mgr.GuildMgr"),
      refreshGuildMainInfo(*this, {.done = [this](auto&, auto&) {
          const double now = game.serverTime.now();
          const int stays = info.group.boss_time, untilWar = info.group.timer;
          bossEnds = stays > 0 ? now + stays : 0;
          // The notice is pushed if no war was known before. With the clock at 1000 and 600
          // seconds to go, warBegins_ goes from 0 to 1600; the next reading finds 1600 there and
          // pushes nothing.
          if (std::exchange(warBegins_, untilWar > 0 ? now + untilWar : 0) == 0)
              game.get<PushNoticeHelp>().push(PnId::GUILD_WAR_S);
      }}),
      createGuild(*this, {.rule = [](Ledger& me, auto&, const GuildInfo& it) {
          me.pay(foundingPrice(me));
          enter(me, it.group, it.status, it.message);
      }}),
      joinGuild(*this, {.rule = [](Ledger& me, auto&, const Joined& it) {
          // Any other value of pass leaves him outside for now, so the books stay as they are.
          if (it.pass == 1)
              enter(me, it.group, it.status, it.message);
      }, .done = [this](auto&, const Joined& it) {
          if (it.pass == 1)
              game.prompts->showMsg("guild_joinAss");
      }}),
      doQuit(*this, {.done = [this](auto&, auto&) { leave(); }}),
      doDisMiss(*this, {.done = [this](auto&, auto&) { leave(); }}),
      doTransfer(*this, {.rule = [](Ledger& me, auto&, auto&) {
          // He has given the guild away, so his own rights shrink at once, before the new reading
          // brings the rest.
          me.mine<GuildInfo>().status = Post::member;
      }, .done = [this](auto&, auto&) { refreshGuildMainInfo(); }}),
      doKick(*this, {.rule = [](Ledger& me, auto&, auto&) {
          guildIn(me).member = std::max(0, guildIn(me).member - 1);
      }}),
      agreeJoin(*this, {.rule = [](Ledger& me, auto&, const Admitted& now) {
          // The answer may leave out the number of members; then the old one stands.
          guildIn(me).member = now.member.value_or(guildIn(me).member);
      }}),
      setWait(*this, {.rule = [](Ledger& me, auto& order, auto&) { guildIn(me).wait = order.wait; }}),
      setGroupImg(*this, {.rule = [](Ledger& me, auto& flag, auto&) { guildIn(me).g_img = flag.id; }}),
      setLang(*this, {.rule = [](Ledger& me, auto& order, auto&) { guildIn(me).lang = order.lang; }}),
      setMessage(*this, {.rule = [](Ledger& me, auto&, auto& now) {
          // The text is taken from the answer and not from the order, unlike the flag and the
          // language above.
          me.mine<GuildInfo>().message = now.message;
      }}),
      sendRecruitAdv(*this, {.rule = [](Ledger& me, auto&, auto&) {
          guildIn(me).recruit_num = std::max(0, guildIn(me).recruit_num - 1);
      }}),
      learn_(*this, {.silent = true})
// clang-format on
{
    keepLater(info);
    follow();
    game.get<PushNoticeHelp>().follow(PnId::GUILD_WAR_S, [this] {
        return isMember() && warBegins_ > 0 ? std::vector<Notice>{{1, warBegins_}} : std::vector<Notice>{};
    });
}

void GuildMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    const auto told = readWire<GuildAtLogin>(blocks.block(GuildAtLogin::block), GuildAtLogin::block);
    // An empty block leaves the recommended guild as it was.
    if (const Value& card = blocks.block("recommend_group"); !card.empty())
        recommended = readWire<GuildCard>(card, "recommend_group");
    game.books.change([&](Ledger& me) {
        GuildInfo& now = me.mine<GuildInfo>();
        // The sign-in has no flag for membership: a guild number other than 0 stands for it. Of
        // the guild itself just the number and the name are set here, and the rest has to come
        // with a later reading.
        now.isMember = told.gid != 0;
        now.status = told.status;
        now.group.gid = told.gid;
        now.group.g_name = told.g_name;
    });
}

void GuildMgr::follow()
{
    // The next broadcast line and the hub tell others whose member he is.
    info.group.gid.bind(*this, [this](std::int64_t gid) { game.user.gid = gid; });
    info.group.g_name.bind(*this, [this](const std::string& name) { game.get<UserLordMgr>().guildName = name; });

    // He can use the guild's chat and its help from now on. He is told that he was admitted when he next opens his
    // guild.
    onPush(*this, push::admittedToGuild, [this](auto&) {
        info.isAgree = 1;
        learn_();
    });
    // The server tells of a new post only by a letter.
    onPush(*this, push::newMail, [this](const MailNews& letter) {
        // Letters of this type are a mere hint that his post may have changed, so the guild is
        // read again whatever the letter says.
        if (letter.type == MSG_TYPE::GROUP && isMember())
            learn_();
    });
    onPush(*this, push::kickedOut, [this](const KickedOut& who) {
        // The push names who was removed, and it may be another member.
        if (who.u != game.user.uid())
            return;
        // This comes before the signal, so that its listeners already find him without a guild.
        leave();
        removed.raise();
    });
}

void GuildMgr::leave()
{
    // Taking over an empty GuildInfo resets isMember too, and that makes the boss, the gifts and
    // the help clear themselves.
    game.books.change([](Ledger& me) { takeOver(me.mine<GuildInfo>(), {}); });
    info.isAgree = 0;
    // Back at 0, the war of his next guild counts as newly known and gets its notice.
    warBegins_ = 0;
    game.get<PushNoticeHelp>().cancel(PnId::GUILD_WAR_S); // that war is none of his any more
}

void GuildMgr::checkRight(GuildRight what, Owner& owner, std::function<void()> then) const
{
    // If the known post is enough, `then` runs before this method returns. Otherwise it runs
    // later, from the answer, so callers can't rely on either order.
    if (may(what))
        return then();
    // The answer has renewed info by the time may() is asked again. A refusal shows the text that
    // belongs to this right.
    refreshGuildMainInfo({}, owner, [this, what, then = std::move(then)](auto&) {
        if (may(what))
            then();
        else
            game.prompts->showMsg(rightRow(what).refusal);
    });
}

void GuildMgr::handleQuickJoinByChat(const OfGuild& guild)
{
    // An empty reason means that guilds are unlocked. This and the membership are tested first, so
    // that no request goes out in vain.
    if (!game.unlocks.whyLocked("UNION").empty())
        return game.prompts->showMsg(tr("guild_Unlock", game.unlocks.getConfigById("UNION").lord_lv));
    if (isMember())
        return game.prompts->showMsg("guild_tips20");
    // On success the request's own handler shows its message as well; this one adds just the way
    // to the guild.
    joinGuild(guild, *this, [this](const Joined& it) {
        if (it.pass == 1)
            game.routes.goTo("guild");
        else
            game.prompts->showMsg("guild_tips19");
    });
}

}
