#include "city/rules/town.h"
#include "core/player_text.h"
#include "server/engine/actions.h"
#include "server/features/chat/board.h"
#include "server/features/guild/guild.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

// Talking, by the chat's own line or by asking now and then. Who speaks, and in which guild, follows from his token.

namespace vq::server
{

namespace
{

// What this one did last in the chat.
struct ChatManners {
    static constexpr auto block = "chatManners";

    std::int64_t spoke = 0;
    int castle = 0; // its level when he was last heard of

    static void fields(auto& f) { f("spoke", &ChatManners::spoke), f("castle", &ChatManners::castle); }
};

struct CallKind {
    int type = 0;
    static void fields(auto& f) { f("type", &CallKind::type, needed); }
};

std::int64_t guildFor(Call& call)
{
    const Guild* guild = guildOf(call, call.uid());
    return guild ? guild->gid : 0;
}

// What he finds there when he comes. An older notice is no news any more, so it only stands in the list.
ChatContents contentsFor(Call& call, Texts& texts)
{
    constexpr std::int64_t news = 60'000; // milliseconds
    letTalk(call, texts);
    const std::string& language = call.mine<Reader>().language;
    const auto told = [&](std::vector<ChatLine> lines) {
        std::vector<ChatRecord> records;
        for (ChatLine& line : lines) {
            if (line.record.mtime < call.now() * 1000 - news)
                line.record.priority.reset();
            records.push_back(toldIn(language, line, &texts));
        }
        return records;
    };
    const ChatBoard& world = boardOf(call, 0);
    const std::int64_t gid = guildFor(call);
    ChatContents contents{{told(world.notices)}, told(world.words)};
    if (gid != 0) {
        const ChatBoard& guild = boardOf(call, gid);
        std::ranges::move(told(guild.notices), std::back_inserter(contents.system));
        contents.group = told(guild.words);
    }
    return contents;
}

// A castle may have been finished since his last request, so its level is compared with the one that was noted.
void lookAtCastle(Call& call)
{
    const int now = townOf(call).castleLv(), before = std::exchange(call.mine<ChatManners>().castle, now);
    if (before > 0)
        raiseReached(call, SYSTEM_MSG_TYPE::CITY_UP_LV, before, now);
}

ChatWelcome comeIn(Call& call, Texts& texts, const std::string& language)
{
    setLanguage(call, language);
    lookAtCastle(call);
    ChatContents contents = contentsFor(call, texts);
    call.shared<ChatReaders>().languages[call.uid()] = call.mine<Reader>().language;
    constexpr int closed = 2;
    return {std::move(contents), readField(call.mine<ClientData>().get("state"), "1", closed)};
}

// What a message calls others to, as the feature that owns it knows it, not as the sender's client says.
Value calledTo(Call& call, const SendContent& order, const ChatCalls& calls)
{
    const auto found = calls.find(SYSTEM_MSG_TYPE(call.read<CallKind>(order.data).type));
    call.require(found != calls.end());
    Value data = found->second(call, order.data);
    data["type"] = int(found->first);
    return data;
}

ChatRecord send(Call& call, const SendContent& order, const ChatCalls& calls)
{
    call.require(call.mine<Lord>().lv >= CHAT_SEND_LIMIT_LV, "chat_too_young");
    const bool toGuild = order.type == CHAT_CHANNEL_TYPE::GUILD;
    const Guild* guild = guildOf(call, call.uid());
    call.require(guild || !toGuild, "chat_tips4");
    std::int64_t& spoke = call.mine<ChatManners>().spoke;
    call.require(call.now() - spoke >= CHAT_SEND_LIMIT_SECOND, "chat_too_fast");

    ChatRecord record{.type = int(order.type), .vip = call.mine<ActorInfo>().user_info.vip_lv};
    record.active = checkVipEnabled(call) ? 1 : 0;
    if (guild)
        record.gid = guild->gid, record.g_name = guild->name;
    if (order.data.is_null()) {
        constexpr std::size_t mostOfALetter = 4; // bytes
        call.require(order.content.size() <= CHAT_MAX_LENGTH * mostOfALetter, "guild_text_long");
        record.content = inOneLine(textFrom(call, order.content, CHAT_MAX_LENGTH));
        call.require(!record.content.empty(), "chat_empty");
    } else {
        record.data = calledTo(call, order, calls);
    }
    spoke = call.now();
    const std::int64_t gid = toGuild ? guild->gid : 0;
    record = publish(call, gid, {.record = std::move(record)}).record;
    letComment(call, SYSTEM_MSG_TYPE::WORDS, gid);
    return record;
}

}

void addChat(Actions& actions)
{
    const auto texts = actions.common<Texts>();
    const auto calls = actions.common<ChatCalls>();
    const auto goRound = [texts, rounds = actions.common<ChatRounds>(),
                          went = std::make_shared<std::int64_t>(0)](Call& call) {
        constexpr std::int64_t pause = 30;
        if (call.now() - *went < pause)
            return;
        *went = call.now();
        for (const auto& [reader, language] : call.shared<ChatReaders>().languages)
            call.as(reader, lookAtCastle);
        letTalk(call, *texts);
        for (const Actions::Handler& look : *rounds)
            look(call);
    };
    actions.on(chat::login, [texts](Call& call, const ChatLogin& visitor) { return comeIn(call, *texts, visitor.l); });
    actions.on(chat::beat, [goRound](Call& call, const ChatBeat& beat) {
        goRound(call);
        return ChatEcho{beat.t};
    });
    actions.onHangUp(chat::line, [](Call& call) { call.shared<ChatReaders>().languages.erase(call.uid()); });
    actions.on(action::viewChat, [texts, goRound](Call& call) {
        goRound(call);
        return contentsFor(call, *texts);
    });
    actions.on(action::sayInChat, [calls](Call& call, const SendContent& order) { return send(call, order, *calls); });
    addTalk(actions);
}

}
