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
        std::string text = kept->text();
        if (text == kept->saved)
            continue;
        database_.run("INSERT OR REPLACE INTO kept (owner, block, data) VALUES (?, ?, ?)", owner_, block, text);
        kept->saved = std::move(text);
    }
}

}
