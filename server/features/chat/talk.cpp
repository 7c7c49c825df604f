#include "hero/rules/attributes.h"
#include "server/features/chat/board.h"
#include "server/features/guild/guild.h"
#include "server/features/guild/together.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/invented_lords/nature.h"

// What the lords whom nobody plays say: a few lines an hour, and a word to what happens. Their lines stand in the texts
// lord_talk_OCCASION_NUMBER; an occasion is a kind of notice, "any", "guild" for what is said among members, or
// "advert".

namespace vq::server
{

namespace
{

constexpr auto commentJob = "chat.comment";
constexpr int epicQuality = 3;

// A line for an occasion that nobody reads there yet; empty when all of them have been said.
std::string freshLine(Texts& texts, const std::vector<ChatLine>& said, const std::string& occasion, std::size_t choice)
{
    const std::string begins = "lord_talk_" + occasion + "_";
    std::vector<std::string> lines;
    const Texts::Lines& all = texts.english();
    for (auto line = all.lower_bound(begins); line != all.end() && line->first.starts_with(begins); ++line)
        if (std::ranges::find(said, line->first, &ChatLine::key) == said.end())
            lines.push_back(line->first);
    return lines.empty() ? "" : lines[choice % lines.size()];
}

void speak(Call& call, Texts& texts, std::int64_t gid, const std::string& occasion, std::size_t choice,
           const std::string& about = {})
{
    const std::string key = freshLine(texts, boardOf(call, gid).words, occasion, choice);
    if (key.empty())
        return;
    ChatRecord record{.type = int(gid == 0 ? SYSTEM_MSG_TYPE::WORDS : SYSTEM_MSG_TYPE::GUILD_WORDS)};
    if (const Guild* guild = guildOf(call, call.uid()))
        record.gid = guild->gid, record.g_name = guild->name;
    publish(call, gid, {.record = std::move(record), .key = key, .about = about}, &texts);
}

// Whoever leads a guild with room in it calls for members.
void callForMembers(Call& call, Texts& texts, const Guild& guild, std::size_t choice)
{
    const std::string key = freshLine(texts, boardOf(call, 0).notices, "advert", choice);
    if (!key.empty() && guild.wait == 0 && hasRoom(call, guild))
        publish(call, 0,
                {.record = {.tp = CHAT_MSG_TYPE::SYSTEM_MSG, .type = int(SYSTEM_MSG_TYPE::GUILD_RECRUIT_ADV)},
                 .matter = {{"gid", guild.gid}, {"group_world", ownWorld}},
                 .key = key,
                 .about = guild.name},
                &texts);
}

// He has built so far that others hear of it, or somebody great has come to his castle.
void makeNews(Call& call, Dice& dice)
{
    const int level = call.mine<Lord>().lv;
    const NoticeKind& castles = call.need(findNotice(call.tables(), SYSTEM_MSG_TYPE::CITY_UP_LV));
    if (castles.reached(castleOf(call, level - 1), castleOf(call, level)))
        return raiseReached(call, SYSTEM_MSG_TYPE::CITY_UP_LV, castleOf(call, level - 1), castleOf(call, level));
    std::vector<std::string> epic;
    for (const Companion& hero : companionsOf(call.tables(), call.uid(), level))
        if (call.table<HeroKind>().at(hero.id).quality >= epicQuality)
            epic.push_back(hero.id);
    if (!epic.empty())
        raiseNotice(call,
                    {.type = SYSTEM_MSG_TYPE::GAIN_EPIC_HERO, .fields = {{"hero", epic[dice.roll(epic.size())]}}});
}

void takeTurn(Call& call, Dice& dice, Texts& texts)
{
    constexpr double news = 0.06, adverts = 0.3, amongMembers = 0.7;
    if (dice.happens(news))
        return makeNews(call, dice);
    const Guild* guild = guildOf(call, call.uid());
    if (guild && presidentOf(*guild) == call.uid() && dice.happens(adverts))
        return callForMembers(call, texts, *guild, dice.roll(1000));
    const bool toGuild = guild && isPlayed(*guild) && dice.happens(amongMembers);
    speak(call, texts, toGuild ? guild->gid : 0, toGuild ? "guild" : "any", dice.roll(1000));
}

// Whoever comes into a world that has just opened finds some lords talking already.
void greetEachOther(Call& call, Texts& texts)
{
    constexpr std::int64_t anHour = 3600, pause = anHour / 6;
    if (boardOf(call, 0).last != 0)
        return;
    const std::vector<std::string> lords = inventedLords();
    for (std::int64_t before = anHour; before > 0; before -= pause) {
        const auto moment = call.now() - before + std::int64_t(Call::roll(pause));
        call.as(lords[Call::roll(lords.size())], moment,
                [&](Call& his) { speak(his, texts, 0, "any", Call::roll(1000)); });
    }
}

struct CommentOn {
    int about = 0;
    std::int64_t gid = 0;
    std::string name;

    static void fields(auto& f)
    {
        f("about", &CommentOn::about, needed), f("gid", &CommentOn::gid), f("name", &CommentOn::name);
    }
};

void comment(Call& call, Texts& texts)
{
    constexpr std::int64_t pause = 60'000; // milliseconds: not everybody speaks at once
    const auto on = call.read<CommentOn>();
    const Guild* guild = guildOf(call, call.uid());
    if (on.gid != 0 && (!guild || guild->gid != on.gid))
        return;
    const auto& words = boardOf(call, on.gid).words;
    if (words.empty() || words.back().key.empty() || words.back().record.mtime < call.now() * 1000 - pause)
        speak(call, texts, on.gid, std::to_string(on.about), Call::roll(1000), on.name);
}

}

void letTalk(Call& call, Texts& texts)
{
    const Pastime talking{
        .name = "chat", .timesADay = 0.4, .turn = [&texts](Call& his, Dice& dice) { takeTurn(his, dice, texts); }};
    catchUp(call, talking);
    greetEachOther(call, texts);
}

// Nobody comments on news of the lords whom nobody plays: those arise in their pastimes, which must not use Call::roll.
void letComment(Call& call, SYSTEM_MSG_TYPE about, std::int64_t gid)
{
    constexpr std::size_t oneIn = 2, soonest = 15, latest = 120; // seconds
    if (isInvented(call.uid()) || Call::roll(oneIn) != 0)
        return;
    std::vector<std::string> lords;
    if (gid == 0)
        lords = inventedLords();
    else if (const Guild* guild = findGuild(call, gid))
        lords = inventedMembers(*guild);
    if (lords.empty())
        return;
    const std::string name = call.uid().empty() ? "" : call.mine<Lord>().name.get();
    call.as(lords[Call::roll(lords.size())], [&](Call& his) {
        his.later(std::int64_t(soonest + Call::roll(latest - soonest)), commentJob,
                  {{"about", int(about)}, {"gid", gid}, {"name", name}});
    });
}

void addTalk(Actions& actions)
{
    actions.job(commentJob, [texts = actions.common<Texts>()](Call& call) { comment(call, *texts); });
}

}
