#pragma once

#include "chat/model/chat_socket.h"
#include "chat/rules/actions.h"
#include "game/server_action.h"
#include "session/rules/actions.h"

namespace vq
{

// What is said in the world and in the player's guild, and what happens in the kingdom. It comes over the chat's own
// line, or, when that is lost, every few seconds by asking.
class ChatMgr final : public MgrBase
{
public:
    static constexpr const char* key = "chatMgr";
    static constexpr const char* window = "app.View.chat.ChatView";
    static constexpr const char* ASK_HELP_REVENGE = "ask_help_revenge"; // info: who of the guild wants it, and on whom
    explicit ChatMgr(Game& its);

    // ---- What was said, the newest last. A batch is told of once, and only if it brings anything new.

    struct Channel {
        Observable<std::vector<ChatRecord>> messages;
        Observable<int> unread{0};
    };
    Channel& at(CHAT_CHANNEL_TYPE type) { return type == CHAT_CHANNEL_TYPE::WORLD ? world_ : guild_; }

    // A notice that this client makes by itself.
    void announce(ChatRecord notice);
    // The marquee's next notice. A notice that had to wait for more than five minutes is left out: it is no news any
    // more, and stands in the chat.
    std::optional<ChatRecord> takeHeadline();

    // Whether the player can avenge a robbed member of his guild: he is neither the robbed nor the robber. `robber` is
    // a name.
    bool mayAvenge(const std::string& robbed, const std::string& robber) const;
    // Leads to what a notice speaks of.
    void onLinkClicked(const ChatRecord& record);

    // ---- Talking

    // The key of the text that says why not; empty when the player may talk there.
    std::string whyNot(CHAT_CHANNEL_TYPE to) const;
    // `sent` follows once the server has it. He has to pause after each.
    void send(CHAT_CHANNEL_TYPE to, const std::string& words, Owner& owner, std::function<void()> sent);
    Observable<double> pauseEnds{0}; // on the server's clock

    // ---- How the player has left the window, until the game starts anew

    Observable<CHAT_CHANNEL_TYPE> channel{CHAT_CHANNEL_TYPE::WORLD};
    std::string draft;
    // Whether the server is to translate for him; it keeps that.
    Observable<bool> translates{false};
    void setTranslateState(bool on);

    // ---- The line

    const Observable<int>& ping() const { return socket_.ping; }
    int port() const { return port_; }

private:
    void onLogin(const LoginBlocks& blocks, Hold) override;
    void connect();
    ChatLogin introduce();
    void hear(const ChatContents& contents, bool isPolled);
    bool concerns(const ChatRecord& record) const;
    void add(CHAT_CHANNEL_TYPE to, std::vector<ChatRecord> batch);
    void take(const std::vector<ChatRecord>& notices);
    void lose();
    void startPolling();
    void poll();
    bool command(const std::string& words);
    void rememberArena(const ArenaTime& arena);

    const Request<action::sayInChat> sendContent_;
    const Request<action::raiseNotice> sendSystemMessage_{*this};
    const Request<action::keepEntry> setTranslation_;
    ChatSocket socket_;
    std::string host_;
    int port_ = 0;
    bool isPolling_ = false, isAsking_ = false;
    bool translatedAtLogin_ = false; // whether he wanted translations when the line last signed in
    Channel world_, guild_;
    std::vector<ChatRecord> headlines_, known_; // notices that wait for the marquee; the latest that ever did
};

}
