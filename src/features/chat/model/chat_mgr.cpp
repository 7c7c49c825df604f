/*
 * Collects chat messages and notices from two sources, a socket and a poll, and hands them to the
 * window and the marquee. After the sign-in it waits for the first entry into the city, then
 * connects, or polls at once if no address is known. If the socket gives up, polling takes over.
 * Whatever arrives ends in add, which filters it, merges it into a channel and counts the unread.
 * Notices that may become headlines pass through take first, which remembers them so that repeated
 * polls don't announce them twice.
 */
#include "chat/model/chat_mgr.h"

#include "core/keep_newest.h"
#include "developer/model/gm_mgr.h"
#include "game/plot_event.h"
#include "game/scene_ids.h"
#include "guild/model/guild_mgr.h"
#include "hub/model/king_gift_mgr.h"
#include "lord/model/lord_mgr.h"
#include "session/model/client_data_mgr.h"

namespace vq
{

namespace
{

constexpr const char* pollTimer = "CHAT_HEART_BEAT_EVENT_NAME";
constexpr int pollEvery = 15, DEF_SOCKET_PORT = 9501;
constexpr std::size_t mostHeadlines = 100;

// Where the chat's line is, in the basic information. Without an address, that of the game's other line is taken.
struct ChatPlace {
    std::string chat_url;
    int chat_port = DEF_SOCKET_PORT;
    static void fields(auto& f) { f("chat_url", &ChatPlace::chat_url), f("chat_port", &ChatPlace::chat_port); }
};

// Somebody of the guild wants revenge, and hasn't got it yet.
bool asksForRevenge(const ChatRecord& record)
{
    return record.kind() == SYSTEM_MSG_TYPE::RES_HELP_REVENGE && record.number("win") != 1;
}

}

// clang-format off
ChatMgr::ChatMgr(Game& its)
    : MgrBase(its, "app.Mgr.ChatMgr"),
      sendContent_(*this, {.done = [this](auto& said, const ChatRecord& stored) {
          // While polling, the server's stored copy is shown at once instead of with the next
          // poll. With the line in use, nothing is added here.
          if (isPolling_)
              add(said.type, {stored});
      }, .refused = [this](auto&, auto& reply) { showRefusal(game, reply.msg); }, .silent = true}),
      setTranslation_(*this, {.refused = [this](auto& asked, auto& reply) {
          // Undoes the switch that setTranslateState made ahead of the answer: a refused "on" (fn
          // 1) gives false, a refused "off" (fn 2) gives true.
          translates = asked.fn != 1;
          showRefusal(game, reply.msg);
      }, .silent = true, .hasLapsed = [this](auto& asked) { return translates != (asked.fn == 1); }}),
      socket_(its)
// clang-format on
{
    socket_.on(*this, chat::login, [this](auto& reply) {
        // Passed as not polled, so the notices of the sign-in go to the world channel but never
        // become headlines.
        hear(reply.contents, false);
        // He may have changed his mind while the answer was under way.
        if ((reply.translate == 1 || reply.translate == 2) && translates == translatedAtLogin_)
            translates = reply.translate == 1;
    });
    socket_.on(*this, chat::message, [this](auto& record) {
        // The event comes on top of the message: the record is added to its channel below in
        // either case.
        if (asksForRevenge(record) && mayAvenge(record.uid_w, record.text("fname")))
            game.events.dispatchEvent({ASK_HELP_REVENGE,
                                       {{"info",
                                         {{"fid_w", record.text("fid")},
                                          {"uid_w", record.uid_w},
                                          {"pk_key", record.text("pk_key")},
                                          {"fname", record.text("fname")},
                                          {"fsword", record.number("fsword")},
                                          {"name", record.name}}}}});
        add(record.chat_type, {record});
    });
    socket_.on(*this, chat::notices, [this](auto& news) { take(news.contents.system); });
    socket_.givenUp.bind(*this, [this] { lose(); });
}

bool ChatMgr::mayAvenge(const std::string& robbed, const std::string& robber) const
{
    const Lord& own = game.get<UserLordMgr>().lord;
    return robbed != own.uid && robber != own.name.get();
}

void ChatMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    const auto place = readWire<ChatPlace>(blocks.info);
    host_ = place.chat_url.empty() ? game.user.actorInfo.broadcast_url : place.chat_url;
    port_ = place.chat_port;
    game.events.addTaskListener(*this, PlotEvent::EnterCity, [this](const TaskEvent& entry) {
        if (!entry.event.get<bool>("isFirst"))
            return;
        // Removed before connecting, so that connect runs once. It also binds the guild observer,
        // which a second run would bind again.
        entry.removeMe();
        connect();
    });
    rememberArena(readWire<ArenaTime>(blocks.block(ArenaTime::block), ArenaTime::block));
    // The King's gifts are announced when their time comes near, also to who has just signed in.
    game.get<KingGiftMgr>().state.bind(*this, [this](GiftState state) {
        // Minutes are rounded up: 290 seconds before the start are announced as 5. The priority of
        // 2 lets the notice reach the marquee.
        if (state.phase == GiftState::Phase::coming)
            announce({.type = int(SYSTEM_MSG_TYPE::START_KING_GIFT),
                      .priority = 2,
                      .told = {{"minutes", std::ceil((double(state.until) - game.serverTime.now()) / 60)}}});
    });
}

void ChatMgr::rememberArena(const ArenaTime& arena)
{
    constexpr double ARENA_OPEN_TIMER = 300; // seconds before it is settled
    // last_time is used as seconds still to go: 1000 gives a notice in 700 seconds, while 300 or
    // less gives none.
    const double left = double(arena.last_time) - ARENA_OPEN_TIMER;
    if (arena.fn != ArenaTime::OPEN || left <= 0)
        return;
    // The message text is copied into the timer's step, since the arena block may be gone by then.
    // The step runs once and can therefore move it out.
    game.timers.performWithDelay(
        *this,
        [this, notice = arena.msg]() mutable {
            notice.type = int(SYSTEM_MSG_TYPE::ARENA_BILL_NEAR);
            announce(std::move(notice));
        },
        left);
}

// ---- The line

void ChatMgr::connect()
{
    // Read before the line is opened, because introduce tells the server this setting.
    translates = readField<int>(game.get<ClientDataMgr>().data.get("state"), "1") == 1;
    if (host_.empty())
        startPolling();
    else
        socket_.connect(host_, port_, [this] { return introduce(); });
    // When he changes his guild, what the old one has said is dropped, and what the new one has said is asked for.
    game.get<GuildMgr>().info.group.gid.bindWrites(*this, [this](std::int64_t gid) {
        // Works on a copy and writes it back only if something was dropped, so observers aren't
        // told for nothing. With gid 0 only records without a guild remain.
        std::vector<ChatRecord> all = guild_.messages;
        if (std::erase_if(all, [gid](const ChatRecord& said) { return said.gid != gid; }) > 0)
            guild_.messages = std::move(all), guild_.unread = 0;
        // Asks by a poll even while the socket is in use. If another question is still under way,
        // poll does nothing.
        if (gid != 0)
            poll();
    });
}

ChatLogin ChatMgr::introduce()
{
    // Kept so that the login answer can be compared with it: the server's setting is taken over
    // only if the player hasn't switched since. ChatSocket calls this function for each sign-in
    // and again for each beat, so guild and language are current in both.
    translatedAtLogin_ = translates;
    const ActorInfo& info = game.user.actorInfo;
    return {{.a = info.app_id, .z = info.zone, .u = game.user.uid(), .w = info.w, .gid = game.user.gid},
            game.device.language.getNowLang(),
            translates ? 1 : 2};
}

// The line is lost. From now on the client asks for messages every few seconds, and a notice in the chat says so.
void ChatMgr::lose()
{
    // Goes straight to add and not through announce, so the notice stands in each channel but
    // stays off the marquee. The time is in milliseconds, as in the other records.
    for (const CHAT_CHANNEL_TYPE to : chatChannels)
        add(to, {{.chat_type = to,
                  .tp = CHAT_MSG_TYPE::SYSTEM_MSG,
                  .type = int(SYSTEM_MSG_TYPE::NET_ERROR),
                  .mtime = std::llround(game.serverTime.now() * 1000),
                  .gid = game.user.gid}});
    startPolling();
}

void ChatMgr::startPolling()
{
    // Nothing in this class sets the flag back, so polling lasts as long as the manager does. The
    // first question goes out now, the others every 15 seconds.
    isPolling_ = true;
    poll();
    game.timers.start(*this, pollTimer, Timers::forever, pollEvery, [this](const TimerEvent&) { poll(); });
}

// If a question gets lost, the next one makes up for it. So it is sent like a step of the sign-in, whose failure
// doesn't end the session.
void ChatMgr::poll()
{
    // Lets only one question be under way. A call that comes meanwhile is dropped and not queued.
    if (std::exchange(isAsking_, true))
        return;
    const auto over = [this](const ServerReply& reply) {
        // Cleared before the reply is looked at, so neither a failure nor unreadable contents keep
        // later polls from asking.
        isAsking_ = false;
        if (reply.success())
            guard("chat", [&] { hear(readWire<ChatContents>(reply.info), true); });
    };
    game.network.sendMsgToServer(*this, action::viewChat.name,
                                 writeRecord(ViewContent{game.user.gid, game.user.actorInfo.app_id}), over,
                                 {.loading = false, .isWayIn = true});
}

// ---- What comes

void ChatMgr::hear(const ChatContents& contents, bool isPolled)
{
    add(CHAT_CHANNEL_TYPE::WORLD, contents.world);
    add(CHAT_CHANNEL_TYPE::GUILD, contents.group);
    // Polled notices go through take and may become headlines; take puts them in the world channel
    // as well.
    if (isPolled)
        take(contents.system);
    else
        add(CHAT_CHANNEL_TYPE::WORLD, contents.system);
}

// Some notices, such as the call to a guild war, are only for members of a guild.
bool ChatMgr::concerns(const ChatRecord& record) const
{
    // Ordinary messages, and notices that the tables don't know, have no kind here and so concern
    // everybody.
    const NoticeKind* kind = record.isNotice() ? findNotice(game.device.tables, record.kind()) : nullptr;
    return !kind || !kind->forMembers || game.user.gid != 0;
}

void ChatMgr::add(CHAT_CHANNEL_TYPE to, std::vector<ChatRecord> batch)
{
    std::erase_if(batch, [this](const ChatRecord& record) { return !concerns(record); });
    // The target channel overrides whatever the record carried, so the stored type matches the
    // list it is in.
    for (ChatRecord& record : batch)
        record.chat_type = to;
    // The merge is done on a copy, which is written back only if addMessages took something new.
    std::vector<ChatRecord> all = at(to).messages;
    const std::size_t added = addMessages(all, batch);
    if (added == 0)
        return;
    at(to).messages = std::move(all);
    // Only new records count: a batch of five with three already there adds 2. Nothing is counted
    // while the window is open on this very channel.
    if (!getView(window) || channel != to)
        at(to).unread = at(to).unread + int(added);
}

void ChatMgr::take(const std::vector<ChatRecord>& notices)
{
    for (const ChatRecord& notice : notices) {
        // A notice without a priority, or one met before, is no headline. It still goes to the
        // world channel below, where add sorts out what is new.
        if (!notice.priority || std::ranges::find(known_, notice) != known_.end())
            continue;
        known_.push_back(notice);
        headlines_.push_back(notice);
    }
    add(CHAT_CHANNEL_TYPE::WORLD, notices);
    // The smallest priority number comes first, and equal ones keep their order of arrival because
    // the sort is stable. Cutting the list afterwards therefore drops the largest numbers, and
    // among equals the latest.
    std::ranges::stable_sort(headlines_, {}, &ChatRecord::priority);
    headlines_.resize(std::min(headlines_.size(), CHAT_MAX_STORE_MSG));
    // This list outlives the headlines, since a notice already taken for the marquee may come
    // again with the next poll. Its length is limited to keep the search short.
    keepNewest(known_, mostHeadlines);
}

void ChatMgr::announce(ChatRecord notice)
{
    notice.tp = CHAT_MSG_TYPE::SYSTEM_MSG;
    // Stamped with the server's time in milliseconds, which takeHeadline needs to judge the
    // notice's age.
    notice.mtime = std::llround(game.serverTime.now() * 1000);
    notice.gid = game.user.gid;
    if (notice.chat_type == CHAT_CHANNEL_TYPE::GUILD)
        add(CHAT_CHANNEL_TYPE::GUILD, {std::move(notice)});
    else
        take({std::move(notice)});
}

std::optional<ChatRecord> ChatMgr::takeHeadline()
{
    constexpr double staysNews = 300; // seconds
    // Converted to milliseconds like mtime: at second 1000 the limit is 700000, and anything older
    // is dropped.
    const double oldest = (game.serverTime.now() - staysNews) * 1000;
    std::erase_if(headlines_, [this, oldest](const ChatRecord& notice) {
        // Checked again here, because the player may have left his guild while the notice was
        // waiting.
        return double(notice.mtime) < oldest || !concerns(notice);
    });
    if (headlines_.empty())
        return {};
    ChatRecord first = std::move(headlines_.front());
    headlines_.erase(headlines_.begin());
    return first;
}

// From a battle no link leads away.
void ChatMgr::onLinkClicked(const ChatRecord& record)
{
    const std::string here = game.unlocks.placeOf(game.scenes.getScene()->getSceneId());
    const NoticeKind* kind = findNotice(game.device.tables, record.kind());
    if (!kind || !isHome(here))
        return;
    Value params = Value::object();
    // The table names the fields that the route needs, so a new kind of notice can pass others
    // without a change here.
    for (const std::string& name : kind->tells)
        params[name] = record.field(name);
    if (kind->closes)
        removeView(window);
    game.routes.goTo(kind->route, params);
}

// ---- Talking

std::string ChatMgr::whyNot(CHAT_CHANNEL_TYPE to) const
{
    if (game.get<UserLordMgr>().lord.lv < CHAT_SEND_LIMIT_LV)
        return tr("chat_tips3", CHAT_SEND_LIMIT_LV);
    return to == CHAT_CHANNEL_TYPE::GUILD && game.user.gid == 0 ? "chat_tips4" : "";
}

void ChatMgr::send(CHAT_CHANNEL_TYPE to, const std::string& words, Owner& owner, std::function<void()> sent)
{
    // A line that command accepts isn't said in the chat, and neither the pause nor `sent`
    // follows.
    if (!command(words))
        sendContent_({to, words}, owner, [this, sent = std::move(sent)](auto&) {
            // Set only after success, so a refused message costs the player no waiting time.
            pauseEnds = game.serverTime.now() + CHAT_SEND_LIMIT_SECOND;
            sent();
        });
}

// An administrator can raise a notice by hand: "@testSysNotice 7 10".
bool ChatMgr::command(const std::string& words)
{
    constexpr std::string_view keyword = "@testSysNotice";
    const std::size_t at = words.find(keyword);
    if (at == std::string::npos || !game.get<GmMgr>().isAdministrator())
        return false;
    SendSystemMessage order;
    // Skips the keyword and one character after it: in "@testSysNotice 7 10" it starts at 15 and
    // leaves "7 10", so type is 7 and id is 10. The minimum keeps substr from throwing when
    // nothing follows the keyword.
    std::istringstream rest(words.substr(std::min(words.size(), at + keyword.size() + 1)));
    // Without two readable values the words count as ordinary chat and are sent as such.
    if (!(rest >> order.type >> order.id))
        return false;
    sendSystemMessage_(order);
    return true;
}

void ChatMgr::setTranslateState(bool on)
{
    if (on == translates)
        return;
    // Must be set before the request goes out: its hasLapsed compares this value with the one
    // asked for.
    translates = on;
    setTranslation_({.type = "1", .fn = on ? 1 : 2});
}

}
