/*
 * Runs two or three clients against one server and checks that what one does reaches the others.
 * The player of the Visit mostly taps through windows, while a Companion mostly acts through its
 * managers. The waits go through the Visit, also for things that happen in a companion's game. A
 * test usually lets one side act, waits until the other side's game shows it, and then compares
 * what both hold. The helpers before the tests take a Game where they serve either side.
 */
#include "chat/model/chat_mgr.h"
#include "city/model/city_mgr.h"
#include "guild/model/boss_mgr.h"
#include "guild/model/guild_mgr.h"
#include "guild/model/help_mgr.h"
#include "guild/model/tech_mgr.h"
#include "hero/rules/team.h"
#include "island/model/journal_mgr.h"
#include "lord/model/lord_mgr.h"
#include "mail/model/mail_mgr.h"
#include "server/engine/server.h"
#include "server/features/battle/formations.h"
#include "server/features/guild/guild.h"
#include "server/features/island/journal.h"
#include "tour/arena_steps.h"
#include "tour/companion.h"
#include "tour/island_steps.h"
#include "tour/war_steps.h"
#include "ui/lists/list.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/text_input.h"

#include <gtest/gtest.h>

// Two people play on one server. Whatever one of them does to the other or with him, the other one sees. At the end the
// books of both agree with the server's.

namespace vq
{

namespace
{

constexpr double atOnce = 2; // seconds after which the other one has seen what somebody did

std::string nameOf(Game& game)
{
    return game.get<UserLordMgr>().getLordName();
}

// Exactly one such message must be there, so words that arrive twice fail as well as words that
// never come.
bool hasHeard(Game& game, CHAT_CHANNEL_TYPE channel, const std::string& words)
{
    return std::ranges::count(game.get<ChatMgr>().at(channel).messages.get(), words, &ChatRecord::content) == 1;
}

void say(Game& game, CHAT_CHANNEL_TYPE channel, const std::string& words)
{
    game.get<ChatMgr>().send(channel, words, game, [] {});
}

// Gives those whom the player sees there, the other among them.
Crowd& meetInHub(Visit& visit, Game& other)
{
    // The crowd belongs to the map of the hub scene, so the reference is good only while the
    // player stays there.
    Crowd& crowd = enterHub(visit).map().crowd;
    other.routes.goTo("camelot");
    // The crowd gives null for somebody it doesn't show. After this wait the callers can use what
    // find returns for him.
    visit.waitFor("him", [&] { return crowd.find(other.user.uid()) != nullptr; });
    return crowd;
}

constexpr double soon = 2; // seconds until one sees what the other has done
constexpr auto attackNews = "app.city.view.AttacedTipView";

bool isTold(Game& game, std::string_view news)
{
    // Only the scene he is in now is searched, so news that waits for another scene doesn't count
    // as told.
    return game.scenes.getScene()->getViewEx(news) != nullptr;
}

// What a lord's journal says of a raid by another.
std::optional<IslandLogRecord> raidBy(Visit& visit, Game& victim, const std::string& raider)
{
    // Filled by the answer to the request below. If the raider comes up more than once, the last
    // entry of the page stays.
    std::optional<IslandLogRecord> raid;
    victim.get<IslandJournalMgr>().read({}, victim, [&](const IslandLogPage<IslandLogRecord>& page) {
        for (const auto& [number, each] : page.island_log)
            if (each.offensive.uid == raider)
                raid = each;
    });
    // The callback writes into a local of this function, so the answer must have come before it
    // returns.
    visit.wait();
    return raid;
}

}

TEST(TwoPlayers, newcomersFindEachOtherAndWrite)
{
    Visit visit{std::string()};
    Companion other(visit);
    const std::string me = visit.game().user.uid(), him = other.game.user.uid();
    std::string name = nameOf(other.game);
    // The search and the tap below go by name, and equal names could lead to the wrong lord.
    ASSERT_NE(name, nameOf(visit.game()));

    visit.game().routes.goTo("mail");
    visit.wait();
    visit.tap("letters/shelf2");
    // Searching in capitals shows that the search doesn't mind the case. The unsigned char is
    // needed because toupper isn't defined for negative values. The name is spoilt by this, so it
    // is asked for again when the result is tapped.
    std::ranges::transform(name, name.begin(), [](unsigned char letter) { return char(std::toupper(letter)); });
    visit.part<QETextInput>("search").typed(name);
    visit.wait();
    visit.tapText(nameOf(other.game));
    visit.part<QETextInput>("words_input").setText("Shall we build side by side?");
    visit.tap("send");

    MailMgr& his = other.get<MailMgr>();
    // The letters are kept by the other person's id, so the box must now have an entry for the
    // sender.
    visit.waitFor("the letter", [&] { return his.box.of(MSG_TYPE::MAIL).contains(me); });
    EXPECT_TRUE(other.game.redDots.state(RedDot::MAIL, "mail_msg_1").get());
    his.readMail({me});
    visit.wait();
    // The place of a talk is made from the other person's id, in the same way as when it was
    // opened for reading.
    const MailContent* talk = his.opened.find(MailMgr::placeOf({me}));
    ASSERT_TRUE(talk);
    EXPECT_EQ(talk->con.back().content, "Shall we build side by side?");
    his.writeMail({.content = "Gladly!", .fid = me});
    // Two lines: what the player wrote himself and the answer to it. The window is still open and
    // must grow without being opened again.
    visit.waitFor("the answer", [&] { return visit.part<QEScrollList>("said").getCounts() == 2; });
    EXPECT_TRUE(visit.findText("Gladly!"));
}

TEST(TwoPlayers, whoTalksInCamelotIsSeenAndHeard)
{
    Visit visit("lord60");
    Companion other(visit, "lord60");
    meetInHub(visit, other.game);
    say(other.game, CHAT_CHANNEL_TYPE::WORLD, "Over here!");
    // First the words must stand on the screen, and then be in the chat's record just once.
    visit.waitFor("his words", [&] { return visit.findText("Over here!") != nullptr; });
    EXPECT_TRUE(hasHeard(visit.game(), CHAT_CHANNEL_TYPE::WORLD, "Over here!"));
}

TEST(TwoPlayers, whoIsCarriedToAPortalIsSeenThere)
{
    Visit visit("lord60");
    Companion other(visit, "lord60");
    const Crowd& crowd = meetInHub(visit, other.game);
    const std::string him = other.game.user.uid();
    // Kept as a copy, since his place in the crowd changes with the jump.
    const Cell before = crowd.find(him)->getGridPos();
    bool isThere = false;
    HubPlace::current(other.game)->jumpToDungeon([&] { isThere = true; });
    visit.waitFor("the portal", [&] { return isThere; });
    // His own game says where he stands, and the player's crowd is measured against that. The cast
    // to a reference throws if he has left Camelot.
    const Cell portal = dynamic_cast<CamelotScene&>(*other.game.scenes.getScene()).map().getLordActor()->getGridPos();
    // If the portal were where he stood already, the wait below would hold without any movement
    // being passed on.
    EXPECT_NE(portal, before);
    visit.waitFor("him at the portal", [&] { return crowd.find(him)->getGridPos() == portal; });
}

TEST(TwoPlayers, aCallToAGiftOfTheKingBringsTheOther)
{
    Visit visit("lord60");
    Companion other(visit, "lord60");
    enterHub(visit);
    awaitGifts(visit, GiftState::Phase::running);
    tapGift(visit, 2);
    visit.tap("world", 2);
    std::optional<ChatRecord> call;
    // Others may write in the world's channel too, so the call is picked out by its kind. It is
    // copied, because the messages may change before it is used.
    visit.waitFor("the call", [&] {
        for (const ChatRecord& each : other.get<ChatMgr>().at(CHAT_CHANNEL_TYPE::WORLD).messages.get())
            if (each.kind() == SYSTEM_MSG_TYPE::GRAB_SHARE_GIFT)
                call = each;
        return call.has_value();
    });
    // Follows the call as a click on it in the chat would.
    other.get<ChatMgr>().onLinkClicked(*call);
    const auto stands = [&] { return other.game.scenes.getScene()->getViewEx(HeldBox::view) != nullptr; };
    // He has to get to the gift before its view opens, which is why this may take far longer than
    // the other waits.
    visit.waitFor("him at the gift", stands, 120);
}

TEST(TwoPlayers, inOneGuildTheyTalkAndHelpEachOther)
{
    Visit visit("guildLeader");
    Companion other(visit, "city_busy");
    GuildMgr &mine = visit.get<GuildMgr>(), &his = other.get<GuildMgr>();
    const std::string him = other.game.user.uid();
    // Said before the other belongs to the guild, so that it can be seen later whether a newcomer
    // is given the earlier talk.
    say(visit.game(), CHAT_CHANNEL_TYPE::GUILD, "Who brings the bread?");

    // The other finds the guild and applies; the leader lets him in.
    his.search({"evening"}, other.game, [&](const FoundGuilds& found) {
        // This leaves only the callback when it fails. He then never applies, and the wait for his
        // admission fails in turn.
        ASSERT_EQ(found.group_arr.size(), 1u);
        his.joinGuild({found.group_arr.begin()->second.gid, 1});
    });
    visit.wait();
    visit.tap("union");
    visit.tapText("word_administration");
    visit.tapText("word_examine");
    // Each applicant's row is named by his id, so the right one is marked even if others have
    // applied.
    visit.tap("applicants/" + him);
    visit.tap("admit");
    visit.waitFor("the good news", [&] { return his.isMember(); });
    EXPECT_EQ(his.info.group.gid, mine.info.group.gid.get());
    visit.tidy();

    // He hears what was said before he came, and both hear what follows.
    visit.waitFor("the guild's talk",
                  [&] { return hasHeard(other.game, CHAT_CHANNEL_TYPE::GUILD, "Who brings the bread?"); });
    say(other.game, CHAT_CHANNEL_TYPE::GUILD, "I do!");
    visit.waitFor("his answer", [&] { return hasHeard(visit.game(), CHAT_CHANNEL_TYPE::GUILD, "I do!"); });
    visit.tap("chat");
    visit.tapTab("word_guild");
    EXPECT_TRUE(visit.findText("I do!"));
    visit.tap("frame_close");

    // He asks for help with his building, and gets it.
    CityMgr& city = other.get<CityMgr>();
    // A copy of the jobs. The iterator taken from it below stays good while the city changes, and
    // keeps the old end for the comparison.
    const std::vector<Job> jobs = city.town().jobs();
    const auto job = std::ranges::find_if(jobs, [&](const Job& each) { return city.canGetHelp(each); });
    ASSERT_NE(job, jobs.end());
    city.askForHelp(*job);
    // The call must have reached the helper before he can answer it.
    visit.waitFor("his call", [&] { return visit.get<GuildHelpMgr>().help->help_list.contains(him); });
    visit.wait();
    std::string thanked;
    // Bound before the help is given, so that the thanks can't slip by unheard.
    other.get<GuildHelpMgr>().news.bind(other.game, [&](const std::string& news) { thanked = news; });
    visit.tap("help_all_members");
    visit.waitFor("his thanks", [&] { return !thanked.empty(); });
    const std::vector<Job> now = city.town().jobs();
    const auto same = std::ranges::find_if(now, [&](const Job& each) { return each.is(*job); });
    // Help may have finished the job altogether, and then it is no longer in the list. Otherwise
    // it must end earlier than before.
    EXPECT_TRUE(same == now.end() || same->end < job->end);

    // The leader sends him away. What the guild has said isn't his any more.
    mine.doKick({him});
    visit.waitFor("the end", [&] { return !his.isMember(); });
    // It was heard once before, so this shows that the talk is taken from him when he has to go.
    EXPECT_FALSE(hasHeard(other.game, CHAT_CHANNEL_TYPE::GUILD, "I do!"));
    EXPECT_EQ(other.game.user.gid, 0);
}

// The other has opened no window of the guild since he came.
TEST(TwoPlayers, whatAMemberDoesIsSeenByTheOtherAtOnce)
{
    Visit visit("guildLife");
    Companion other(visit, "lord60");
    GuildMgr &mine = visit.get<GuildMgr>(), &his = other.get<GuildMgr>();
    GuildBossMgr &myBoss = visit.get<GuildBossMgr>(), &hisBoss = other.get<GuildBossMgr>();
    const std::string me = visit.game().user.uid(), him = other.game.user.uid();
    // With this setting his request below makes him a member without the leader admitting him.
    mine.setWait({0});
    visit.wait();
    his.joinGuild({mine.info.group.gid.get(), 1});
    visit.wait();
    ASSERT_TRUE(his.isMember());

    // The leader summons the boss; the other hears of it, fights, and its wounds are seen.
    myBoss.summonGroupBoss({1});
    visit.waitFor(
        "the boss", [&] { return hisBoss.isUp(); }, atOnce);
    // Taken before the fight, as the measure for the wounds that the leader must see without
    // asking.
    const std::int64_t whole = myBoss.boss->boss_hp;
    bool isOver = false;
    // The battle runs unseen, so its end is known only from this callback.
    other.get<UserBattleMgr>().startBattleToServer({.order = {.battle_type = BattleType::pveBoss},
                                                    .done = [&](auto&, auto&) { isOver = true; },
                                                    .unwatched = true});
    visit.waitFor(
        "his fight", [&] { return isOver; }, 60);
    visit.waitFor(
        "the boss's wounds", [&] { return myBoss.boss->boss_hp < whole; }, atOnce);

    // A letter calls from behind "More", and what the guild says calls until it is looked at.
    other.get<MailMgr>().writeMail({.content = "I did my part.", .fid = me});
    visit.waitFor(
        "the letter", [&] { return getBindRedDot(visit.part("reduceMore"))->visible(); }, atOnce);
    say(other.game, CHAT_CHANNEL_TYPE::GUILD, "Who is next?");
    // A reference to the live state. It is asked again after the chat has been opened and closed.
    const auto& guildCalls = visit.game().redDots.state(RedDot::CHAT_MSG, "channel_2");
    visit.waitFor(
        "his words", [&] { return guildCalls.get(); }, atOnce);
    visit.tap("chat");
    visit.tap("frame_close");
    // The chat opens with the world's talk, and a look at that must not silence the call of the
    // guild's.
    EXPECT_TRUE(guildCalls.get()) << "the world's talk was open";

    // The leader sends him away from the guild's store.
    other.get<GuildTechMgr>().shop.open();
    const auto isShopping = [&] { return other.get<GuildTechMgr>().getView(GuildTechMgr::STORE) != nullptr; };
    // The shop must be open before he is sent away, or its closing would prove nothing.
    visit.waitFor("his shopping", isShopping);
    mine.doKick({him});
    // He does nothing himself. Losing his membership has to close the store by itself.
    visit.waitFor(
        "its end", [&] { return !isShopping(); }, atOnce);
}

// After a sign-in nobody has told him yet that there is one.
TEST(TwoPlayers, whoComesBackGoesStraightToTheGuildsBoss)
{
    Visit visit("guildLife");
    visit.get<GuildBossMgr>().summonGroupBoss({1});
    visit.wait();
    visit.comeBack(60);
    // The case depends on this: the boss was summoned above, but the client that has just come
    // back doesn't know it yet. The route below must get there all the same.
    ASSERT_FALSE(visit.get<GuildBossMgr>().isUp());
    visit.game().routes.goTo("guild_boss_fight");
    visit.wait();
    EXPECT_FALSE(visit.findText("msg_code_237"));
    // The button that begins the fight is there, so the way wasn't cut short by what the client
    // didn't know.
    EXPECT_TRUE(visit.find("duel"));
}

TEST(TwoPlayers, aDuelInTheArenaCountsForBoth)
{
    Visit visit("gladiator");
    Companion other(visit, "gladiator");
    ArenaMgr &mine = visit.get<ArenaMgr>(), &his = other.get<ArenaMgr>();
    const std::string me = visit.game().user.uid(), him = other.game.user.uid();
    openArena(visit);
    // Gives 0 while he isn't among the opponents on offer, so 0 must never be taken for a place.
    const auto placeOfHim = [&] {
        for (const auto& [place, fighter] : mine.opponents.get())
            if (fighter.uid == him)
                return place;
        return 0;
    };
    // The opponents change only from time to time, so this looks again until he turns up, at most
    // 40 times. If the next renewal is 30 seconds away, it passes 31; if it is already due, just
    // 1.
    for (int looks = 0; placeOfHim() == 0 && looks < 40; ++looks) {
        visit.pass(std::max(0., mine.renewal->value_or(0) - visit.game().serverTime.now()) + 1);
        mine.refreshRank();
        visit.wait();
    }
    // Both places are noted before the fight, because a win may change them.
    const int place = placeOfHim(), before = mine.ownRank();
    ASSERT_GT(place, 0);
    tapFighter(visit, place);
    startFight(visit);
    watchResult(visit);
    const bool won = visit.get<UserBattleMgr>().last()->result->won();
    visit.tap("close");
    awaitView(visit, arenaMain);

    his.look();
    his.readNews();
    visit.waitFor("his news", [&] { return !his.log->arenaLog.empty(); });
    const ArenaBattle& battle = his.log->arenaLog.front();
    EXPECT_EQ(battle.offensive.uid, me);
    EXPECT_EQ(battle.defensive.uid, him);
    EXPECT_EQ(battle.win == 1, won);
    // A win swaps the two places only if the winner stood lower. From 12 against 8 the player gets
    // 8 and the other 12; from 5 against 8 both stay where they are. A defeat changes nothing.
    EXPECT_EQ(mine.ownRank(), won ? std::min(before, place) : before);
    EXPECT_EQ(his.ownRank(), won ? std::max(before, place) : place);
    // He can watch how it went.
    his.PlayBack(battle.pk_key);
    visit.waitFor("the film", [&] { return other.game.scenes.getScene()->getSceneId() == battleScene; });
}

TEST(TwoPlayers, aRaidOnTheIslandsIsFeltAndAvenged)
{
    Visit visit("islander");
    // The account must be known to the server before a companion can begin with it, so this comes
    // first.
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("weaker", [](server::Call& call) {
            call.begin("islander");
            for (const char* id : {"H2", "H3", "H4", "H5", "H14", "H15"}) {
                // Heroes of the account it starts from are overwritten under the same ids, which
                // makes this lord the weaker copy of the same beginning.
                Hero hero = grownHero(call.tables(), id, 50);
                hero.battle_on = 1;
                call.mine<Heroes>().had.set(id, hero);
            }
        });
    });
    Companion other(visit, "weaker");
    ResIslandMgr& islands = visit.get<ResIslandMgr>();
    const std::string me = visit.game().user.uid(), name = nameOf(other.game);
    // One of the gold points is a castle of his, at the latest once the player has looked for another rival there.
    std::string castle;
    const auto look = [&] {
        islands.view();
        visit.wait();
        // A rival's castle is recognised by the name of its lord. Points that nobody holds have no
        // occupier and are skipped.
        for (const auto& [id, point] : islands.island.builds)
            if (point.occupy && point.occupy->name == name)
                castle = id;
        return !castle.empty();
    };
    // Another rival is looked for only once. If his castle still isn't there, the test can't go
    // on.
    if (!look()) {
        islands.changeRival(pointOf(visit, OCCUPIED_BY::eOther, true));
        visit.wait();
        ASSERT_TRUE(look());
    }
    sailToIslands(visit);
    tapPoint(visit, castle);
    visit.tap("island_attack", 1.5);
    visit.tap("duel", 6);
    visit.waitFor(
        "the result", [&] { return visit.views().get(UserBattleMgr::resultView) != nullptr; }, 200);
    const bool won = visit.get<UserBattleMgr>().last()->result->won();
    // He must be told whether or not the raid succeeded; only the mark in his city below depends
    // on the outcome.
    visit.waitFor(
        "his news", [&] { return isTold(other.game, attackNews); }, soon);
    EXPECT_EQ(other.get<CityMgr>().reslandIsAttacked, won);
    visit.wait(6);
    visit.tap("close", 3);

    // Read from the victim's own journal. The same record serves him for the revenge below.
    const std::optional<IslandLogRecord> raid = raidBy(visit, other.game, me);
    ASSERT_TRUE(raid);
    EXPECT_EQ(raid->win == 1, won);
    // A failed raid took nothing, and the rest of the test needs a loss.
    ASSERT_TRUE(won) << "there is nothing to avenge";
    EXPECT_FALSE(raid->res.empty());

    // He takes revenge, and the first raider reads of it.
    BattleRequest revenge = other.get<IslandJournalMgr>().revengeFor(*raid);
    revenge.unwatched = true;
    bool isOver = false;
    // Must be set before the request is moved away below.
    revenge.done = [&](auto&, auto&) { isOver = true; };
    other.get<UserBattleMgr>().startBattleToServer(std::move(revenge));
    visit.waitFor("his revenge", [&] { return isOver; });
    // The parts are now reversed: this reads the first raider's journal and looks for the other as
    // the one who attacked.
    const std::optional<IslandLogRecord> paidBack = raidBy(visit, visit.game(), other.game.user.uid());
    ASSERT_TRUE(paidBack);
    // He was on the islands, and is told at home, though he has looked about there and closed the game. Nothing burns
    // unless he has lost something.
    EXPECT_FALSE(isTold(visit.game(), attackNews));
    islands.view();
    visit.wait();
    visit.comeBack();
    visit.waitFor("the news at home", [&] { return isTold(visit.game(), attackNews); });
    // The revenge may have been lost, so what is expected follows from the journal instead of
    // being fixed.
    EXPECT_EQ(visit.get<CityMgr>().reslandIsAttacked, !paidBack->res.empty());
}

TEST(TwoPlayers, whoHasRobbedAGuildMateIsNotAskedToAvengeHim)
{
    Visit visit("islandAlly");
    visit.server().extend([](server::Actions& actions) {
        // Begins an account like the islander's, puts it into the guild of that name and gives the
        // id of the guild's president. Without such a guild the id is empty.
        const auto join = [](server::Call& call) -> std::string {
            call.begin("islander");
            for (server::Guild* guild : server::allGuilds(call))
                if (guild->name == "Gulls of the Bay") {
                    server::enlist(call, *guild, call.uid());
                    return server::presidentOf(*guild);
                }
            return {};
        };
        actions.prepared("mate", [join](server::Call& call) { join(call); });
        // The server keeps these actions beyond this block, so join and fightOut are captured by
        // value.
        actions.prepared("robbed", [join, fightOut = server::autoFightOf(actions)](server::Call& call) {
            const std::string robber = join(call);
            const auto army = [](server::Call& his) { return server::armyOf(his, FormationProxyType::PRESET); };
            server::BattleSide few = army(call);
            // Only the first of his teams is kept for the defence. There must be at least one.
            few.teams.erase(few.teams.begin() + 1, few.teams.end());
            const server::Fight fight =
                fightOut(call, server::startOf(BattleType::pveRes, call.as(robber, army), few, 1));
            // The robbery is written into the journals directly, with a loss of 4000 G, so no raid
            // has to be played through the windows.
            server::enterJournals(call,
                                  {.time = call.now(),
                                   .build_id = "IS_C",
                                   .res = {{"G", 4000}},
                                   .offensive = server::sideOf(call, robber),
                                   .defensive = server::sideOf(call, call.uid())},
                                  fight);
        });
    });
    Companion mate(visit, "mate"), robbed(visit, "robbed");
    const std::string him = robbed.game.user.uid();
    // The robber is the player of this visit, the guild's president. If the record is found under
    // his id, the preparation has worked.
    const std::optional<IslandLogRecord> raid = raidBy(visit, robbed.game, visit.game().user.uid());
    ASSERT_TRUE(raid);
    robbed.get<IslandJournalMgr>().askGuild({raid->pk_key});
    const auto& asked = mate.get<IslandJournalMgr>().asked;
    // Once the mate has the call it has gone out, so the checks below that two others were not
    // asked come late enough to mean something.
    visit.waitFor(
        "the call", [&] { return asked->has_value(); }, soon);
    EXPECT_EQ(asked.get()->uid_w, him);
    EXPECT_EQ(asked.get()->fname, nameOf(visit.game()));
    EXPECT_EQ(asked.get()->fsword, visit.get<UserLordMgr>().lord.sword) << "all of it, as he knows his own";
    // Neither the robber nor the one who was robbed may get the call, though both belong to the
    // guild.
    EXPECT_FALSE(visit.get<IslandJournalMgr>().asked->has_value());
    EXPECT_FALSE(robbed.get<IslandJournalMgr>().asked->has_value());

    // Should his client ask all the same, it is refused.
    std::optional<bool> tookPlace;
    visit.game().events.addTaskListener(visit.game(), IslandJournalMgr::helped, [&](const TaskEvent& end) {
        tookPlace = end.event.get<bool>("isHelpRevenge");
    });
    visit.get<IslandJournalMgr>().helpRevenge(*asked.get());
    visit.wait();
    // An empty value isn't equal to false, so this fails also when the client never hears how it
    // ended.
    EXPECT_EQ(tookPlace, false);
}

TEST(TwoPlayers, enemiesMeetInTheGuildWar)
{
    Visit visit("warLeader");
    Companion enemy(visit, "warEnemy");
    visit.pass(301);
    // Both must stand on the field before time goes on, since each sees the other only through his
    // own game.
    for (Game* game : {&visit.game(), &enemy.game}) {
        game->get<GuildWarMgr>().enter();
        awaitField(visit, *game);
    }
    // The time in camp has to be over before anybody can march.
    visit.pass(warCampTime);
    marchToEnemy(visit, enemy.game);
    const std::string me = visit.game().user.uid(), him = enemy.game.user.uid();
    // A touch on the enemy's figure in the player's own field begins the fight. The enemy himself
    // does nothing.
    visit.tap(fieldOf(visit.game())->map().crowd.find(him)->touchArea());
    // The fight must open for both, also for the one who was attacked.
    for (const Game* game : {&visit.game(), &enemy.game})
        visit.waitFor(
            "the fight", [&] { return game->scenes.getScene()->getSceneId() == battleScene; }, 30);
    // The health is compared only when both are back on the field, after the outcome has reached
    // either game.
    awaitField(visit, visit.game());
    awaitField(visit, enemy.game);
    const WarField &here = visit.get<GuildWarMgr>().field, &there = enemy.get<GuildWarMgr>().field;
    for (const std::string& uid : {me, him})
        EXPECT_EQ(here.lords.get(uid).hp, there.lords.get(uid).hp) << "both see the same";
    // Two unhurt lords with 100 each make 200. Less than that means that at least one was wounded,
    // whoever has won: 100 and 35, say, give 135.
    EXPECT_LT(here.lords.get(me).hp + here.lords.get(him).hp, 200);
}

}
