/*
 * Reads a record's fields, those of the notice in `data` before its own, merges new messages into
 * a channel's list, and picks a notice's row by its id or by the condition just reached.
 */
#include "chat/rules/chat.h"

#include "core/keep_newest.h"

namespace vq
{

SYSTEM_MSG_TYPE ChatRecord::kind() const
{
    return SYSTEM_MSG_TYPE(readField(data, "type", keyTp == 1 ? feedType : type));
}

Value ChatRecord::field(std::string_view name) const
{
    // A null in `data` counts as absent; the written record then offers its own fields together
    // with those kept in `told`.
    const Value called = readField<Value>(data, name);
    return called.is_null() ? readField<Value>(writeRecord(*this), name) : called;
}

std::string ChatRecord::text(std::string_view name) const
{
    return readField(data, name, readField<std::string>(writeRecord(*this), name));
}

std::int64_t ChatRecord::number(std::string_view name, std::int64_t otherwise) const
{
    return readField(data, name, readField(writeRecord(*this), name, otherwise));
}

std::size_t addMessages(std::vector<ChatRecord>& held, const std::vector<ChatRecord>& batch)
{
    const std::vector<ChatRecord> before = held;
    for (const ChatRecord& record : batch)
        if (std::ranges::find(held, record) == held.end())
            held.push_back(record);
    // Messages of the same time keep the order in which they were added.
    std::ranges::stable_sort(held, {}, &ChatRecord::mtime);
    keepNewest(held, CHAT_MAX_STORE_MSG);
    // Counted after the trimming, so new messages that were too old to stay don't count.
    return std::size_t(std::ranges::count_if(
        held, [&](const ChatRecord& record) { return std::ranges::find(before, record) == before.end(); }));
}

const std::pair<const int, NoticeRow>& NoticeKind::row(int id) const
{
    const auto found = rows.find(id);
    return found == rows.end() ? *rows.begin() : *found;
}

const std::pair<const int, NoticeRow>* NoticeKind::reached(std::int64_t before, std::int64_t now) const
{
    const std::pair<const int, NoticeRow>* highest = nullptr;
    // With conditions 10, 20 and 30, going from 5 to 25 gives the row of 20; going from 20 to 25
    // gives null.
    for (const auto& each : rows)
        if (each.second.condition > before && each.second.condition <= now &&
            (!highest || each.second.condition > highest->second.condition))
            highest = &each;
    return highest;
}

const NoticeKind* findNotice(Tables& tables, SYSTEM_MSG_TYPE type)
{
    return tables.get<NoticeKind>().find(std::to_string(int(type)));
}

}
