#include "chat/rules/chat.h"
#include "places.h"
#include "server/features/guild/together.h"
#include "server/features/guild_war/field.h"
#include "server/features/invented_lords/lords.h"
#include "serverlib/test_server.h"

#include <gmock/gmock.h>

namespace vq::server
{

namespace
{

using testing::ElementsAre;

// ---- What both sides say

std::string bytesOf(std::string_view hex)
{
    std::string bytes;
    for (std::size_t i = 0; i + 1 < hex.size(); i += 2)
        bytes += char(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
    return bytes;
}

TEST(WarMessages, APurchaseTellsDiamondsBlessingAndWait)
{
    const auto bought = readBytes<WarBuffBought>(bytesOf("00000000006406") + "BF_252" + bytesOf("1E"));
    EXPECT_EQ(bought.diamond, 100);
    EXPECT_EQ(bought.buff_id, "BF_252");
    EXPECT_EQ(bought.buff_cd, 30);
    EXPECT_EQ(readBytes<WarBuffBought>(bytesOf("03F3")).langid, 1011) << "a refusal carries nothing else";
    EXPECT_EQ(writeBytes(WarAnswer{1007}), bytesOf("03EF"));
}

TEST(WarRules, TheGuildWithMostPointsStandsFirstAndOfTwoEqualOnesThatListedFirst)
{
    EXPECT_THAT(warOrder({{1, 30}, {2, 10}, {3, 10}}), ElementsAre(1, 2, 3));
    EXPECT_THAT(warOrder({{1, 10}, {2, 10}, {3, 30}, {4, 20}}), ElementsAre(3, 4, 1, 2));
}

TEST(WarRules, LordsStopOnTheirOwnSideOfATower)
{
    WalkGrid grid({20001, 35, 35, 60, 60, 2100, 2100});
    EXPECT_EQ(approachCell(grid, {5, 30}, {30, 30}), (Cell{26, 30}));
    EXPECT_EQ(approachCell(grid, {30, 5}, {30, 30}), (Cell{30, 27}));
    grid.set({26, 30}, GridState::NO_WALKING);
    EXPECT_EQ(approachCell(grid, {5, 30}, {30, 30}), (Cell{25, 30}));
    for (int column = 1; column <= 60; ++column)
        grid.set({column, 30}, GridState::NO_WALKING);
    EXPECT_EQ(approachCell(grid, {5, 30}, {30, 30}), (Cell{30, 30}));
}

// ---- The war itself, without a screen

class Wars : public testing::Test
{
protected:
    // Runs inside the server, as something that the player does.
    void within(TestPlayer& player, std::function<void(Call&, War&)> step)
    {
        server.extend([&](Actions& actions) {
            host->premises = actions.common<Premises>();
            actions.on("Test.war", [this, step](Call& call) { step(call, ownWar(call, *host)); });
        });
        EXPECT_EQ(player.call("Test.war")["msg"], "success");
    }
    void pass(int seconds) { leader.call("TestAction.pass", {{"seconds", std::to_string(seconds)}}); }
    Value view(TestPlayer& player) { return player.call("GroupResAction.view")["info"]; }
    // The wars' notices that somebody finds in the chat, by their rows.
    static std::vector<int> heard(TestPlayer& player)
    {
        std::vector<int> rows;
        const Value chat = player.call("ChatAction.viewContent")["info"];
        for (const char* list : {"system", "world", "group"})
            for (const Value& notice : chat[list])
                if (notice["type"] == int(SYSTEM_MSG_TYPE::GUILD_WAR_ATV))
                    rows.push_back(notice["id"]);
        return rows;
    }
    // Fights the next war with so many points; 0 only stands there. Gives what the letter brings.
    Value fight(int score)
    {
        const Value before = view(leader);
        if (before["time_part"] != 4) // the vote comes first
            pass(before["timer"].get<int>() + 1), pass(view(leader)["timer"].get<int>() + 1);
        pass(view(leader)["timer"].get<int>() + 1);
        within(leader, [score](Call& call, War& war) {
            Warrior& own = war.warriors.at(call.uid());
            own.isHere = true, own.score = score;
        });
        pass(1201);
        view(leader);
        return prizeOf(leader);
    }
    // What his newest letter from a war brings.
    static Value prizeOf(TestPlayer& player)
    {
        const Value letters = player.call("MailAction.getAllMail")["info"]["mail"]["3"];
        std::string newest;
        for (const auto& [key, letter] : letters.items())
            if (letter["preview"] == "guild_war_letter" && (newest.empty() || std::stoi(key) > std::stoi(newest)))
                newest = key;
        return player.call("MailAction.readMail", {{"mail", newest}, {"type", "3"}})["info"]["reward"];
    }

    TestServer server;
    std::shared_ptr<WarHost> host = std::make_shared<WarHost>();
    TestPlayer leader{server, "warLeader"};
};

TEST_F(Wars, AFirstWarComesWithinMinutesAndGoesOnByItself)
{
    const Value before = view(leader);
    EXPECT_EQ(before["time_part"], 4);
    EXPECT_EQ(before["index"], 1);
    EXPECT_EQ(before["group_list"].size(), 4u);
    EXPECT_NEAR(before["timer"].get<int>(), 300, 30);
    EXPECT_EQ(leader.call("GroupResAction.checkLogin")["msg"], "activity_alreadyEnd");

    pass(301);
    EXPECT_EQ(view(leader)["time_part"], 5);
    EXPECT_EQ(leader.call("GroupResAction.checkLogin")["msg"], "success");
    const Value roster = leader.call("GroupResAction.checkWarriors")["info"];
    for (const auto& [uid, place] : roster["warrios"].items())
        EXPECT_EQ(roster["member"][uid]["online"], 1) << "who rides beside him is there: " << uid;
    pass(900);
    const Value standings = leader.call("GroupResAction.ranking")["info"];
    int withPoints = 0;
    for (const Value& guild : standings["group_ranking"])
        withPoints += guild["g_score"].get<int>() > 0;
    EXPECT_GE(withPoints, 3);
    within(leader, [](Call&, War& war) {
        EXPECT_GE(std::ranges::count_if(war.towers, [](const auto& tower) { return tower.second > 0; }), 6);
        for (const auto& [uid, warrior] : war.warriors)
            EXPECT_EQ(warrior.hp() == 0, warrior.isDead()) << uid;
    });

    pass(301);
    const Value after = view(leader);
    EXPECT_EQ(after["time_part"], 1);
    EXPECT_EQ(after["index"], 2);
    EXPECT_EQ(after["last_rank"].size(), 4u);
}

TEST_F(Wars, WhoFightsHearsItBeginAndEndAndNobodyElse)
{
    TestPlayer ally(server, "warAlly"), putOut(server, "warAlly"), enemy(server, "warEnemy"), alone(server, "lord60"),
        late(server, "lord60");
    EXPECT_EQ(leader.call("GroupAction.doKick", {{"fid", putOut.info["lord"]["uid"]}})["msg"], "success");
    leader.call("GroupAction.setWait", {{"wait", "0"}});
    EXPECT_THAT(heard(leader), ElementsAre());
    pass(331);
    for (TestPlayer* fights : {&leader, &ally, &enemy})
        EXPECT_THAT(heard(*fights), ElementsAre(40));
    for (TestPlayer* other : {&putOut, &alone, &late})
        EXPECT_THAT(heard(*other), ElementsAre());
    const int gid = leader.call("GroupAction.myGroup")["info"]["group"]["gid"];
    late.call("GroupAction.join", {{"gid", std::to_string(gid)}, {"s_id", "1"}});
    EXPECT_THAT(heard(late), ElementsAre(40)) << "it is his now";
    pass(1201);
    for (TestPlayer* fights : {&leader, &ally, &enemy, &late})
        EXPECT_THAT(heard(*fights), ElementsAre(40, 41));
    EXPECT_THAT(heard(alone), ElementsAre());
}

TEST_F(Wars, NobodyIsCalledAgainstNobody)
{
    within(leader, [](Call& call, War& war) {
        std::erase_if(war.sides, [&](const auto& side) { return side.second.gid != ownGuild(call).gid; });
    });
    pass(331);
    EXPECT_EQ(view(leader)["time_part"], 5);
    EXPECT_THAT(heard(leader), ElementsAre());
}

TEST_F(Wars, WhoeverFoundsGuildAfterGuildFindsEnemiesAndHasOnePrizeInAPause)
{
    const Value first = fight(0);
    EXPECT_GE(first["UWC"], 20);
    EXPECT_TRUE(first.contains("FS1"));
    for (const char* name : {"Second", "Third", "Fourth", "Fifth"}) {
        pass(1501); // another war goes by
        leader.call("GroupAction.doDismiss");
        ASSERT_EQ(leader.call("GroupAction.create", {{"name", name}, {"msg", ""}})["msg"], "success");
        EXPECT_EQ(view(leader)["group_list"].size(), 4u) << name;
    }
    EXPECT_EQ(fight(40), (Value{{"UWC", 10}})) << "his own deeds always pay";
    for (int war = 0; war < 2; ++war)
        EXPECT_GE(fight(40)["UWC"], 30) << "and who stays loses nothing";
}

TEST_F(Wars, ItsLetterBringsWhatTheHubsCardPromises)
{
    pass(301);
    within(leader, [](Call& call, War& war) { war.warriors.at(call.uid()).score = 1; });
    pass(1201);
    view(leader);
    const Value letters = leader.call("MailAction.getAllMail")["info"]["mail"]["3"];
    ASSERT_EQ(letters.size(), 1u);
    const std::string letter =
        leader.call("MailAction.readMail", {{"mail", letters.begin().key()}, {"type", "3"}})["info"].dump();
    for (const char* thing : {"UWC", "FS1", "RES17", "RES2"})
        EXPECT_NE(letter.find(thing), std::string::npos) << thing << letter;
}

// The first war to end clears up after guilds that have gone, but not before they are paid.
TEST_F(Wars, WhoseGuildHasGoneIsPaidThoughAnotherWarEndsInTheSameSecond)
{
    pass(301);
    TestPlayer other(server, "guildLeader");
    view(other);
    std::int64_t start = 0;
    const auto fights = [](Call& call, War& war) {
        Warrior& own = war.warriors.at(call.uid());
        own.score = 40, own.isHere = true, own.goneSince = call.now();
        keepGoing(call, war);
    };
    within(leader, [&](Call& call, War& war) { fights(call, war), start = war.start; });
    within(other, [&](Call&, War& war) {
        ASSERT_GT(war.start, start);
        war.start = start;
    });
    within(other, fights);
    ASSERT_EQ(other.call("GroupAction.doDismiss")["msg"], "success");
    pass(1201);
    for (TestPlayer* player : {&leader, &other})
        EXPECT_GE(prizeOf(*player)["UWC"], 30);
}

TEST_F(Wars, EachPairOfBootsLastsAMinuteThatBeginsOutsideTheCamp)
{
    // Seconds for which they last, from the opening of the exits on and from now on.
    std::int64_t outside = 0, fromNow = 0;
    const auto bless = [&](const char* id) {
        within(leader, [&](Call& call, War& war) {
            WarField field(call, war, *host);
            field.bless(call.uid(), id);
            const std::int64_t until = field.of(call.uid()).blessings.at(id);
            outside = until - war.start - warCampTime, fromNow = until - field.now();
        });
    };
    pass(301);
    for (const int pairs : {1, 2}) {
        bless(boughtBlessing);
        EXPECT_EQ(outside, 60 * pairs);
    }
    pass(warCampTime + 10);
    bless(boughtBlessing);
    EXPECT_EQ(outside, 180) << "nor is one lost that is bought before those are worn out";
    pass(200);
    bless(boughtBlessing);
    EXPECT_EQ(fromNow, 60);
    const std::int64_t first = outside; // the clock may have gone on before the next one
    bless(boughtBlessing);
    EXPECT_EQ(outside, first + 60);
    for (int time = 0; time < 2; ++time) {
        bless("BF_251");
        EXPECT_EQ(fromNow, 60) << "any other blessing begins anew";
    }
}

// Attackers and defenders of the same strength. Nobody lends his heroes a hand, so both have the same chance.
TEST_F(Wars, WhoStrikesFirstHasLittleAdvantage)
{
    pass(301 + warCampTime);
    within(leader, [this](Call& call, War& war) {
        WarField field(call, war, *host);
        field.appear(call.uid());
        std::vector<std::pair<std::int64_t, std::string>> lords;
        for (const auto& [uid, warrior] : war.warriors)
            if (isInvented(uid))
                lords.emplace_back(warrior.sword, uid);
        std::ranges::sort(lords);
        ASSERT_GT(lords.size(), 20u);
        for (auto& [tower, group] : war.towers)
            group = 0; // each strengthens its guild
        constexpr std::size_t fights = 200;
        int won = 0;
        for (std::size_t fight = 0; fight < fights; ++fight) {
            // Each two meet twice, and the stronger one strikes first once.
            const std::size_t pair = fight / 2 % (lords.size() - 1);
            const std::string &attacker = lords[pair + fight % 2].second,
                              &defender = lords[pair + 1 - fight % 2].second;
            Warrior &one = field.of(attacker), &other = field.of(defender);
            one.health = other.health = 1, one.safeUntil = other.safeUntil = 0;
            one.group = 1, other.group = 2;
            one.path.clear(), other.path.clear(), one.x = other.x, one.y = other.y;
            ASSERT_EQ(field.strike(attacker, defender), 0);
            won += !one.isDead();
        }
        EXPECT_NEAR(double(won) / fights, 0.5, 0.15);
    });
}

TEST_F(Wars, WhoComesLateTakesThePlaceOfTheWeakestAndFromNoStrongerPlayer)
{
    TestPlayer ally(server, "warAlly");
    pass(301);
    within(leader, [this, &ally](Call& call, War& war) {
        WarField field(call, war, *host);
        const int group = field.of(call.uid()).group;
        const std::string him = ally.info["lord"]["uid"];
        const auto weakest = [&] {
            std::vector<std::pair<std::int64_t, std::string>> lords;
            for (const auto& [uid, warrior] : war.warriors)
                if (warrior.group == group && isInvented(uid))
                    lords.emplace_back(warrior.sword, uid);
            return std::ranges::min(lords).second;
        };
        const auto own = [&] {
            return std::ranges::count(war.warriors, group, [](const auto& it) { return it.second.group; });
        };
        war.warriors.erase(him);
        for (const std::string& uid : inventedLords())
            if (!war.warriors.contains(uid) && own() < warriorPlaces)
                ASSERT_TRUE(field.enlist(uid, group));
        ASSERT_EQ(own(), warriorPlaces);

        field.of(call.uid()).place = std::exchange(field.of(weakest()).place, field.of(call.uid()).place);
        for (const std::string& player : {him, std::string("late")}) {
            const std::string loser = weakest();
            EXPECT_TRUE(field.enlist(player, group));
            EXPECT_FALSE(war.warriors.contains(loser));
        }
        for (const std::string& uid : {call.uid(), him})
            EXPECT_TRUE(war.warriors.contains(uid)) << "players stay while there is anybody else";

        for (auto& [uid, warrior] : std::map(war.warriors))
            if (warrior.group == group && isInvented(uid)) {
                war.warriors["player " + uid] = warrior;
                war.warriors.erase(uid);
            }
        field.of("late").sword = 1;
        EXPECT_FALSE(field.enlist("weaker", group));
        war.warriors.erase(him);
        ASSERT_TRUE(field.enlist("newest", group));
        EXPECT_TRUE(field.enlist(him, group));
        EXPECT_FALSE(war.warriors.contains("newest"));
        EXPECT_EQ(own(), warriorPlaces);
    });
}

// One fights as others see it: with the armies that both have.
TEST_F(Wars, LossesLastAndTheFallenRestInTheirCamp)
{
    pass(301 + warCampTime);
    within(leader, [this](Call& call, War& war) {
        WarField field(call, war, *host);
        const std::string me = call.uid();
        field.appear(me);
        const auto found = std::ranges::find_if(
            war.warriors, [&](const auto& it) { return it.second.group != field.of(me).group && !it.second.isDead(); });
        const std::string foe = found->first;
        Warrior &own = field.of(me), &other = field.of(foe);
        other.safeUntil = other.watchesUntil = 0;
        EXPECT_EQ(field.strike(me, foe), field.isNear(own, field.placeOf(other), 10) ? 0 : tooFar);
        own.x = other.x, own.y = other.y, own.path.clear(), other.path.clear();
        EXPECT_EQ(field.strike(me, foe), 0);
        const bool isWon = field.shown.win == ownCamp;
        Warrior &winner = isWon ? own : other, &loser = isWon ? other : own;
        EXPECT_EQ(loser.hp(), 0);
        EXPECT_TRUE(field.isInCamp(loser));
        EXPECT_GT(winner.hp(), 0);
        EXPECT_LT(winner.health, 1);
        EXPECT_EQ(field.strike(me, foe), isWon ? targetDead : hasFallen);
        EXPECT_FALSE(field.isHeard(own)) << "he watches, and a tap that was under way changes nothing";
        field.pass(field.now() + 5);
        EXPECT_TRUE(field.isHeard(own));
    });
}

}

}
