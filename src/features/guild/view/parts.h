#pragma once

#include "core/language.h"
#include "guild/model/guild_mgr.h"
#include "ui/view.h"

// What several windows of the guild share.

namespace vq
{

// A window for members: it closes when the player's time in the guild ends, however that comes.
class GuildView : public View
{
public:
    GuildView(Game& its, std::string layoutName) : View(its, std::move(layoutName)), guild(its.get<GuildMgr>()) {}
    void prepare() override;

protected:
    GuildMgr& guild;
    const GuildInfo& info = guild.info;
};

// The picture of a flag; a newer server may have some that this program doesn't know.
std::string flagPicture(Game& game, const std::string& flag);
// A guild's language as its speakers call it; English for one that nobody knows.
const Language& languageOf(Game& game, const std::string& code);
// A route for members. It leads anybody else to the list of guilds.
std::function<void(Game&, const Value&)> forMembers(std::function<void(Game&)> open);

void registerGuildHome(Features& features);
void registerGuildOffice(Features& features);
void registerGuildNotes(Features& features);
void registerGuildList(Features& features);
void registerGuildFounding(Features& features);
void registerGuildInvitations(Features& features);
void registerGuildApplications(Features& features);
void registerGuildMembers(Features& features);
void registerGuildHelp(Features& features);
void registerGuildTechnology(Features& features);
void registerGuildGifts(Features& features);
void registerGuildBoss(Features& features);
void registerGuildTreasure(Features& features);

}
