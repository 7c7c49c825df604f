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
    return "flag_big_" + (guildRules(game.device.tables).flag_price.contains(flag) ? flag : "BAN1");
}

const Language& languageOf(Game& game, const std::string& code)
{
    const auto& languages = game.device.tables.get<Language>();
    const Language* known = languages.find(code);
    return known ? *known : languages.at("en");
}

}
