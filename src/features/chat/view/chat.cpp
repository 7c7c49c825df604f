/*
 * Shows what ChatMgr holds of each channel and hands it the player's words. ChatView is the window
 * with the input and the send button; its two tabs are pages that differ only in their channel.
 * Each page watches its channel's messages and lays them out on the next frame, and opening it
 * makes that channel the current one and clears its unread count. Draft, pause and current channel
 * live in ChatMgr, so they outlast the window. letSpeak() follows the same lists for the speech
 * over the heads on a map, and registerChat() makes all of it known by name.
 */
#include "chat/view/chat.h"

#include "chat/model/chat_mgr.h"
#include "chat/view/invite.h"
#include "chat/view/notice_text.h"
#include "core/player_text.h"
#include "core/time_text.h"
#include "scene/text/plain_text.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/text_input.h"
#include "ui/widgets/vip_sign.h"
#include "ui/windows/tabbed_window.h"
#include "walking/view/walking_map.h"

namespace vq
{

namespace
{

// The tabs and registerChat() both take the dot's name from here, so the two agree: the world's is
// "channel_1", the guild's "channel_2".
std::string dotOf(CHAT_CHANNEL_TYPE channel)
{
    return fmt::format("channel_{}", int(channel));
}

// What was said in one channel, the newest at the bottom.
class ChatTabView : public View
{
public:
    ChatTabView(Game& its, CHAT_CHANNEL_TYPE channel)
        : View(its, "chat_channel"), chat_(its.get<ChatMgr>()), channel_(channel)
    {
    }

    void build() override
    {
        showAll(chat_.at(channel_).messages);
        // However much comes at once, it is laid out once.
        chat_.at(channel_).messages.bindWrites(*this, [this](auto&) { hasNews_ = true; });
        // The flag is cleared before the list is laid out, so a write during the layout would show
        // on the next frame.
        onFrame([this](float) {
            if (std::exchange(hasNews_, false))
                showAll(chat_.at(channel_).messages);
        });
    }

    void show(const ViewArgs&) override
    {
        // ChatView opens at this channel next time, and the line on the main screen follows it.
        // Setting `unread` to 0 puts out the tab's red dot.
        chat_.channel = channel_;
        chat_.at(channel_).unread = 0;
    }

private:
    // A player who has scrolled up to older messages stays there when a new one comes, unless it is his own.
    void showAll(const std::vector<ChatRecord>& all)
    {
        // The world can always be heard; only the guild's channel has a second reason to be empty,
        // that the player has no guild.
        const bool hasGuild = channel_ == CHAT_CHANNEL_TYPE::WORLD || game.user.gid != 0;
        part<Node>("silent").visible(all.empty());
        label("why").setString(hasGuild ? "chat_silent" : "chat_no_guild");
        label("hint").setString(hasGuild ? "chat_silent_hint" : "chat_no_guild_hint");
        QEScrollList& said = list("said");
        const ChatRecord newest = all.empty() ? ChatRecord() : all.back();
        // True only if the newest message has changed since the last layout and is the player's
        // own. So a second layout of the same list doesn't count as speaking.
        const bool speaks = !(std::exchange(newest_, newest) == newest) && newest.uid_w == game.user.uid();
        const bool reads = said.isSideBottom() && !speaks;
        // Taken before show() fills the list again, because scrollTo() returns to it afterwards.
        const Vec2 place = said.scrolled();
        said.show(all, [this](ListRow& row, const ChatRecord& record) { fill(row, record); });
        reads ? said.scrollTo(place) : said.toBottom();
    }

    void fill(ListRow& row, const ChatRecord& record)
    {
        constexpr float edge = 8, gap = 2, signRoom = 62;
        const FormattedNotice words = getData(game, record);
        // A lost line is a notice, but gets a head like a lord's message, with its title in place
        // of a name.
        const bool isLost = record.kind() == SYSTEM_MSG_TYPE::NET_ERROR, hasHead = !record.isNotice() || isLost;
        auto& head = row.part<QERichText>("head");
        auto& body = row.part<QERichText>("body");
        auto& vip = row.part<VipSign>("vip");
        vip.visible(!record.isNotice() && record.vip > 0);
        if (vip.visible())
            vip.setVip(record.vip), vip.setGray(record.active == 0);
        const float left = vip.visible() ? signRoom : 0, width = row.size().width;

        head.visible(hasHead);
        if (hasHead)
            head.setString(isLost ? "<color=grassgreen>" + words.title + "</color>" : nameOf(record));
        body.wrap(width - edge);
        const std::string color =
            !record.isNotice() || isLost || channel_ == CHAT_CHANNEL_TYPE::GUILD ? "ricewhite" : "coppergold";
        // The link keeps a copy of the record, since the channel's list may have changed by the
        // time it is tapped.
        showWithLink(body, hasHead ? words.content : titleOf(words) + words.content, {.size = "qe_18", .color = color},
                     words.link, [&chat = chat_, record] { chat.onLinkClicked(record); });

        // The texts must be set and wrapped before this, as the row takes its height from them.
        // Places count from the row's lower edge: a head of 20 and a body of 40 make a row of 62,
        // with the head at 62 and the body at 40.
        const float headHeight = hasHead ? head.size().height + gap : 0;
        row.size(width, headHeight + body.size().height);
        head.pos(left, row.size().height);
        vip.pos(0, row.size().height - head.size().height / 2);
        body.pos(hasHead ? edge : 0, row.size().height - headHeight);
    }

    std::string titleOf(const FormattedNotice& words) const
    {
        return channel_ == CHAT_CHANNEL_TYPE::GUILD ? "<color=lightblue>【" + words.title + "】</color>"
                                                    : "【" + words.title + "】";
    }

    // The name of the lord's guild is left out in the guild's own channel.
    std::string nameOf(const ChatRecord& record) const
    {
        std::string name;
        if (channel_ == CHAT_CHANNEL_TYPE::WORLD && !record.g_name.empty())
            name = "<color=lightblue>【" + plainText(record.g_name) + "】</color>";
        // Names go through plainText() because they are joined with colour tags here. `mtime` is
        // in milliseconds, and the time text takes seconds.
        return name + "【" + plainText(record.name) + "】<color=gray>" +
               getTimeString(double(record.mtime) / 1000, TimeForm::dateClock) + "</color>";
    }

    ChatMgr& chat_;
    CHAT_CHANNEL_TYPE channel_;
    bool hasNews_ = false;
    ChatRecord newest_;
};

// Fixes the channel, so that the page can be made from the game alone, like the other registered
// views.
class ChatTabWorldView final : public ChatTabView
{
public:
    explicit ChatTabWorldView(Game& its) : ChatTabView(its, CHAT_CHANNEL_TYPE::WORLD) {}
};

class ChatTabGuildView final : public ChatTabView
{
public:
    explicit ChatTabGuildView(Game& its) : ChatTabView(its, CHAT_CHANNEL_TYPE::GUILD) {}
};

// Talking to the world and to the guild.
class ChatView final : public TabbedWindow
{
public:
    explicit ChatView(Game& its) : TabbedWindow(its, "chat"), chat_(its.get<ChatMgr>()) {}

    void build() override
    {
        // The tabs stand in the order of CHAT_CHANNEL_TYPE, because show() finds the tab by the
        // channel's number. The page names must match those in registerChat().
        setTabs({{.text = "word_world",
                  .page = "app.View.chat.ChatTabWorldView",
                  .redDots = {{RedDot::CHAT_MSG, dotOf(CHAT_CHANNEL_TYPE::WORLD)}}},
                 {.text = "word_guild",
                  .page = "app.View.chat.ChatTabGuildView",
                  .redDots = {{RedDot::CHAT_MSG, dotOf(CHAT_CHANNEL_TYPE::GUILD)}}}});
        auto& input = part<QETextInput>("words");
        // Brings back what was typed but not sent when the window was last open.
        input.setText(chat_.draft);
        input.onEdit(*this, [this, &input](QETextInput::Edit) { chat_.draft = input.getText(); });
        button("send").onClicked([this] { send(); });
        auto& translate = part<QECheckBoxGroup>("translate");
        chat_.translates.bind(*this, [&translate](bool on) { translate.setCheckedAt(0, on); });
        translate.onSelectChanged(*this, [this](int, bool on) { chat_.setTranslateState(on); });
        onFrame([this](float) { showPause(); });
        showPause();
    }

    // It opens where the player was last.
    void show(const ViewArgs& args) override
    {
        // Channels count from 1 and tabs from 0, so GUILD, which is 2, opens tab 1. Arguments that
        // name a tab go first.
        TabbedWindow::show(args.empty() ? ViewArgs(AtTab{int(chat_.channel.get()) - 1}) : args);
    }

private:
    // Refused words stay where they are.
    void send()
    {
        auto& input = part<QETextInput>("words");
        const std::string words = tidied(input.getText());
        if (words.empty())
            return;
        if (const std::string why = chat_.whyNot(chat_.channel); !why.empty())
            return game.prompts->showMsg(why);
        // The input and the draft are emptied only in the callback, so the words remain until
        // then. The callback also holds the button's rest for as long as it lives.
        chat_.send(chat_.channel, words, *this, [this, &input, rest = button("send").rest()] {
            input.setText("");
            chat_.draft.clear();
        });
    }

    void showPause()
    {
        // Rounded up, so 2.1 seconds show as 3 and the button opens only when the pause is really
        // over. An end in the past gives 0.
        const int left = int(std::ceil(std::max(0.0, chat_.pauseEnds - game.serverTime.now())));
        // This runs on each frame, but the button is touched only when the number changes. The
        // first call always gets through, as `pause_` starts at -1.
        if (std::exchange(pause_, left) == pause_)
            return;
        button("send").setIsEnabled(pause_ == 0).setLabelString(pause_ == 0 ? "word_send" : tr("chat_seconds", pause_));
    }

    ChatMgr& chat_;
    int pause_ = -1; // the seconds that the button shows
};

}

void letSpeak(WalkingMap& map)
{
    ChatMgr& chat = map.game.get<ChatMgr>();
    for (const CHAT_CHANNEL_TYPE channel : chatChannels) {
        const auto& held = chat.at(channel).messages;
        // What is already held when the map opens counts as said, so nobody repeats old words.
        const ChatRecord before = held->empty() ? ChatRecord() : held->back();
        // Each channel's callback keeps its own `said`. When several messages come in one write,
        // only the last is spoken.
        held.bindWrites(map, [&map, channel, said = before](const std::vector<ChatRecord>& all) mutable {
            if (all.empty() || all.back() == said)
                return;
            const ChatRecord& last = said = all.back();
            // Guild talk is heard only by a player who is in the guild that the message names.
            const bool isHeard =
                channel == CHAT_CHANNEL_TYPE::WORLD || (map.game.user.gid != 0 && last.gid == map.game.user.gid);
            // The speaker may not be on this map, and then nothing is shown.
            if (CamelotActor* speaker = map.crowd.find(last.uid_w); speaker && isHeard && !last.isNotice())
                speaker->say(plainWords(getData(map.game, last).content));
        });
    }
}

void registerChat(Features& features)
{
    features.manager<ChatMgr>(true);
    features.view<ChatView>(ChatMgr::window);
    features.view<ChatTabWorldView>("app.View.chat.ChatTabWorldView");
    features.view<ChatTabGuildView>("app.View.chat.ChatTabGuildView");
    for (const CHAT_CHANNEL_TYPE channel : chatChannels)
        features.redDots.push_back(
            {RedDot::CHAT_MSG, dotOf(channel),
             [channel](Game& game) { return game.get<ChatMgr>().at(channel).unread > 0; },
             [channel](Game& game, RedDotWatch& watch) { watch.on(game.get<ChatMgr>().at(channel).unread); }});
    registerHeadlines(features);
    registerInvite(features);
}

}
