/*
 * Leads a lord to a guild of his own: a form that takes name and notice, a hint above the list of
 * guilds, and a short text with a button. The hint and the text both end at the form, which checks
 * the name, asks for consent and only then has GuildMgr create the guild. The form and the text
 * take the price from diamondsToFound(), where 0 means that founding is free.
 */
#include "core/player_text.h"
#include "guild/view/parts.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/text_input.h"
#include "ui/windows/message_box.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// An empty price gives 0. A price that isn't empty must hold the entry read here, as at() has
// nothing to fall back on.
std::int64_t diamondsToFound(Game& game)
{
    const Items price = foundingPrice(game.books);
    return price.empty() ? 0 : price.at("D");
}

// Founds a guild: its name, a word for its notice board, and what it costs a lord who is still young.
class CreateGuildView final : public View
{
public:
    explicit CreateGuildView(Game& its) : View(its, "guild_create"), guild_(its.get<GuildMgr>()) {}

    void build() override
    {
        // This price is only for display; confirm() works it out again, as it may have changed
        // while the form was open.
        const std::int64_t price = diamondsToFound(game);
        picture("flag").picture("flag_big_" + guildRules(game.device.tables).img);
        picture("coin").visible(price > 0);
        label("price").visible(price > 0);
        label("price").plain(std::to_string(price));
        button("found").onClicked([this] { confirm(); });
    }

private:
    void confirm()
    {
        const std::string name = tidied(part<QETextInput>("name").getText());
        if (name.empty())
            return game.prompts->showMsg("guild_input1");
        // The length is that of the tidied name and is counted in bytes, so a letter such as é
        // takes two in UTF-8. Both limits are themselves allowed.
        if (name.size() < shortestGuildName || name.size() > longestGuildName)
            return game.prompts->showMsg("guild_createGuildT");
        const auto offer = [this] { return Spending{int(diamondsToFound(game)), "guild_tips4"}; };
        // Both ways ask with the same text, and found() runs only after consent; a free founding
        // leaves out the diamonds.
        if (diamondsToFound(game) > 0)
            spendDiamonds(game, offer, *this, [this, name] { found(name); });
        else
            askToConfirm(game, {.text = "guild_tips4"}, *this, [this, name] { found(name); });
    }

    void found(const std::string& name)
    {
        // The name goes along with the request, because the message is written only when the
        // answer comes. A refusal doesn't reach this callback, so the form stays open with what
        // was typed.
        guild_.createGuild({name, tidied(part<QETextInput>("notice").getText())}, *this, [this, name](auto&) {
            createMsgBox(game, {.text = tr("guild_becomePresident", name)});
            closeView();
        });
    }

    GuildMgr& guild_;
};

// Above the list of guilds: whoever may found one for nothing hears of it. The list can be used meanwhile.
class GuildFreeCreateTipsView final : public View
{
public:
    explicit GuildFreeCreateTipsView(Game& its) : View(its, "guild_free"), guild_(its.get<GuildMgr>()) {}

    void build() override
    {
        button("found").onClicked([this] { guild_.openView(GuildMgr::CREATE); });
        // Whoever has joined or founded a guild meanwhile no longer needs the hint.
        guild_.info.isMember.bindWrites(*this, [this](int isMember) {
            if (isMember)
                closeView();
        });
        // The list may not be open, and then there is nothing to follow. If it is, the hint goes
        // when the list is cleaned up and isn't left standing alone.
        if (BaseView* list = guild_.getView(GuildMgr::LIST))
            list->life().bind(*this, [this](Life life) {
                if (life == Life::cleanup)
                    closeView();
            });
    }

private:
    GuildMgr& guild_;
};

// A word about founding, with the way there.
class GuildTipsView final : public View
{
public:
    explicit GuildTipsView(Game& its) : View(its, "guild_tips") {}

    void show(const ViewArgs& args) override
    {
        // The argument has to be a std::string with the key of the text.
        part<QERichText>("text").setString(args.as<std::string>());
        // With a price of 0 the button keeps the label it already has.
        if (const std::int64_t price = diamondsToFound(game))
            button("found").setLabelString(std::to_string(price));
        button("found").onClicked([this] {
            // The manager is fetched before the window closes, so that opening the form needs
            // nothing more of this window.
            GuildMgr& guild = game.get<GuildMgr>();
            closeView();
            guild.openView(GuildMgr::CREATE);
        });
    }
};

}

void registerGuildFounding(Features& features)
{
    features.view<CreateGuildView>(GuildMgr::CREATE);
    features.view<GuildFreeCreateTipsView>("app.View.Guild.GuildFreeCreateTipsView");
    features.view<GuildTipsView>("app.View.Guild.GuildTipsView");
}

}
