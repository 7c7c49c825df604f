#include "server/engine/records.h"

namespace vq::server
{

Database::Rows Records::find(std::string_view block)
{
    return database_.ask("SELECT data FROM kept WHERE owner = ? AND block = ?", owner_, block);
}

namespace
{

// What leads from one value to another: null for what has gone.
Value changes(const Value& before, const Value& after)
{
    if (!before.is_object() || !after.is_object())
        return after;
    Value all = Value::object();
    for (const auto& [key, value] : after.items())
        if (const auto old = before.find(key); old == before.end())
            all[key] = value;
        else if (*old != value)
            all[key] = changes(*old, value);
    for (const auto& [key, value] : before.items())
        if (!after.contains(key))
            all[key] = nullptr;
    return all;
}

}

Value Records::save()
{
    Value all = Value::object();
    for (auto& [block, kept] : kept_) {
        std::string text = kept->text();
        if (text == kept->saved)
            continue;
        database_.run("INSERT OR REPLACE INTO kept (owner, block, data) VALUES (?, ?, ?)", owner_, block, text);
        all[std::string(block)] = changes(Value::parse(kept->saved), Value::parse(text));
        kept->saved = std::move(text);
    }
    return all;
}

}
