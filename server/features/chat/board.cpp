/*
 * Puts lines on the board of the world or of one guild and pushes them to the readers on the line.
 * raiseReached picks a row and hands it to raiseNotice, which builds the record; publish then
 * stamps it, stores it and has it told to each reader. Lines with a key are stored without their
 * text, which toldIn fills in by the reader's language.
 */
#include "server/features/chat/board.h"

#include "core/keep_newest.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"

namespace vq::server
{

namespace
{

// What a guild alone hears stands among its talk, unless it is for the marquee.
bool isNews(const ChatRecord& record)
{
    return record.isNotice() && (record.chat_type == CHAT_CHANNEL_TYPE::WORLD || record.priority);
}

void tell(Call& call, const std::string& uid, const std::string& language, const ChatLine& said, Texts* texts)
{
    const ChatRecord record = toldIn(language, said, texts);
    if (isNews(said.record))
        call.push(uid, chat::notices, {{.system = {record}}});
    else
        call.push(uid, chat::message, record);
}

}

ChatBoard& boardOf(Call& call, std::int64_t gid)
{
    return gid == 0 ? call.shared<ChatBoard>() : call.of<ChatBoard>(ownerOf(gid));
}

ChatRecord toldIn(const std::string& language, const ChatLine& said, Texts* texts)
{
    ChatRecord record = said.record;
    record.told = said.matter;
    if (texts && !said.key.empty()) {
        record.content = texts->get(language, said.key);
        // Only the first {1} is filled.
        if (const std::size_t place = record.content.find("{1}"); place != std::string::npos)
            record.content.replace(place, 3, said.about);
    }
    return record;
}

const ChatLine& publish(Call& call, std::int64_t gid, ChatLine said, Texts* texts)
{
    ChatRecord& record = said.record;
    ChatBoard& board = boardOf(call, gid);
    // Milliseconds, but at least one more than the last: two lines in second 5 get 5000 and 5001.
    board.last = record.mtime = std::max(board.last + 1, call.now() * 1000);
    // Set before isNews is asked, which reads it: a guild's notice without priority belongs among
    // the words.
    record.chat_type = gid == 0 ? CHAT_CHANNEL_TYPE::WORLD : CHAT_CHANNEL_TYPE::GUILD;
    if (gid != 0)
        record.gid = gid;
    if (!call.uid().empty()) {
        record.uid_w = call.uid();
        record.name = call.mine<Lord>().name;
    }
    auto& lines = isNews(record) ? board.notices : board.words;
    lines.push_back(std::move(said));
    // The new line is the last one, so lines.back() below is still this one after older lines have
    // gone.
    keepNewest(lines, CHAT_MAX_STORE_MSG);

    const auto& readers = call.shared<ChatReaders>().languages;
    const Guild* guild = gid == 0 ? nullptr : findGuild(call, gid);
    // If the guild isn't found, the line is stored but nobody is told.
    for (const auto& [uid, language] : readers)
        if (gid == 0 || (guild && guild->members.contains(uid)))
            tell(call, uid, language, lines.back(), texts);
    return lines.back();
}

void raiseNotice(Call& call, const Notice& notice)
{
    const NoticeKind& kind = call.need(findNotice(call.tables(), notice.type));
    // The record takes the row's own id, since notice.id may be 0.
    const auto& [id, row] = kind.row(notice.id);
    publish(call, notice.gid,
            {.record = {.tp = CHAT_MSG_TYPE::SYSTEM_MSG,
                        .type = int(notice.type),
                        .id = id,
                        .priority = row.roll == 1 ? std::optional(row.priority) : std::nullopt},
             .matter = notice.fields});
    letComment(call, notice.type, notice.gid);
}

void raiseReached(Call& call, SYSTEM_MSG_TYPE type, std::int64_t before, std::int64_t now, Value fields)
{
    if (const auto* row = call.need(findNotice(call.tables(), type)).reached(before, now))
        raiseNotice(call, {.type = type, .id = row->first, .fields = std::move(fields)});
}

}
