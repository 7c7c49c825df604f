/*
 * Keeps each block of an owner as one row of JSON text in the table `kept`, and writes back only
 * what differs from the text last read or saved.
 */
#include "server/engine/records.h"

namespace vq::server
{

Database::Rows Records::find(std::string_view block)
{
    return database_.ask("SELECT data FROM kept WHERE owner = ? AND block = ?", owner_, block);
}

void Records::save()
{
    for (auto& [block, kept] : kept_) {
        if (!kept->isOpen)
            continue;
        std::string text = kept->text();
        // Comparing whole texts finds a change without callers having to report it.
        if (text == kept->saved)
            continue;
        database_.run("INSERT OR REPLACE INTO kept (owner, block, data) VALUES (?, ?, ?)", owner_, block, text);
        kept->saved = std::move(text);
        kept->hasChanged = true;
    }
}

void Records::settle()
{
    std::erase_if(kept_, [](const auto& entry) { return entry.second->hasChanged; });
    for (auto& [block, kept] : kept_)
        kept->isOpen = false;
}

}
