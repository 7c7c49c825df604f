/*
 * Gives the guild's windows their common way of closing, and a fallback for flags, languages and
 * players that don't fit.
 */
#include "guild/view/parts.h"

namespace vq
{

void GuildView::prepare()
{
    View::prepare();
    info.isMember.bindWrites(*this, [this](int isMember) {
        if (!isMember)
            closeView();
    });
}

std::string flagPicture(Game& game, const std::string& flag)
{
    // A flag without an entry in the prices becomes flag_big_BAN1.
    return "flag_big_" + (guildRules(game.device.tables).flag_price.contains(flag) ? flag : "BAN1");
}

std::function<void(Game&, const Value&)> forMembers(std::function<void(Game&)> open)
{
    return [open = std::move(open)](Game& game, const Value&) {
        // Membership is asked at each call, not when the route is made.
        if (game.get<GuildMgr>().isMember())
            open(game);
        else
            game.routes.goTo("guild");
    };
}

const Language& languageOf(Game& game, const std::string& code)
{
    const auto& languages = game.device.tables.get<Language>();
    const Language* known = languages.find(code);
    // The table must have "en", or at() fails.
    return known ? *known : languages.at("en");
}

}
