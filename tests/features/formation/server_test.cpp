/*
 * Plays a standard battle against a test server and checks which formations and battle records it
 * takes. The fixture asks for a battle's starting info, lets the simulator work the record out
 * from the tables, and sends that record back, either as it came or changed in one spot. A record
 * belongs to the battle whose info it was built from, so the info has to be fetched first.
 * Refusals are told by the message in the answer.
 */
#include "serverlib/test_server.h"
#include "sim/battle.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

struct BattleServer : testing::Test {
    Visit visit{Visit::Options()}; // for its tables
    TestServer server;
    TestPlayer lord{server, "lord60"};
    // Reads its rows through visit, so it has to stay declared after it: members are built in the
    // order they are written.
    const sim::BattleTables tables{[this](std::string_view name) { return visit.device().tables.rows(name); }};

    // Form fields are text. A string goes as it is and anything else as its JSON, so 999 becomes
    // "999"; dumping strings too would wrap them in quotes.
    Value ask(const std::string& action, const Value& params)
    {
        TestPlayer::Params form;
        for (const auto& [name, value] : params.items())
            form[name] = value.is_string() ? value.get<std::string>() : value.dump();
        return lord.call(action, form);
    }
    Value begin() { return ask("AttackAction.attackPreInfo", {{"pk_type", 999}, {"b_id", "2"}}).at("info"); }
    Value end(const std::string& record)
    {
        return ask("AttackAction.attack", {{"pk_type", 999}, {"attack_json", record}});
    }
};

TEST_F(BattleServer, RefusesFormationsThatNobodyCanHave)
{
    const auto teams = [](std::initializer_list<std::pair<const char*, const char*>> placed) {
        Value all = Value::object();
        for (const auto& [slot, hero] : placed)
            all[slot] = {{"heroidu", hero}};
        return all;
    };
    const Value seven =
        teams({{"1", "H1"}, {"2", "H2"}, {"3", "H3"}, {"4", "H4"}, {"5", "H5"}, {"6", "H6"}, {"7", "H7"}});
    for (const auto& [form, json] :
         std::initializer_list<std::pair<int, Value>>{{1, teams({})},
                                                      {1, seven},
                                                      {7, teams({{"1", "H1"}})},
                                                      {1, teams({{"10", "H1"}})},
                                                      {1, teams({{"1", "CH1"}})},
                                                      {1, teams({{"1", "H1"}, {"2", "H1"}})},
                                                      {1, R"({"1": {"heroidu": "H1", "hero_pos": 3}})"_json},
                                                      {1, R"({"1": {"heroidu": "H1", "soldier_id": "C1"}})"_json}})
        EXPECT_NE(ask("AttackAction.setFormation", {{"type", 0}, {"form", form}, {"form_json", json}})["msg"],
                  "success")
            << json;
}

TEST_F(BattleServer, LetsNobodyFightWithMoreHeroesThanHeMayHaveByNow)
{
    // The account starts from lord60 and differs in its level alone, so a refusal here is due to
    // level 30. It has to be prepared before TestPlayer asks for it by name.
    server.extend([](server::Actions& actions) {
        actions.prepared("fallen", [](server::Call& call) {
            call.begin("lord60");
            call.mine<Lord>().lv = 30;
        });
    });
    TestPlayer fallen(server, "fallen");
    EXPECT_EQ(fallen.call("AttackAction.attackPreInfo", {{"pk_type", "999"}, {"b_id", "2"}})["msg"], "wall_tips22");
}

TEST_F(BattleServer, PaysOnceAndOnlyForTheBattleAsItWent)
{
    const std::string record = sim::verification(tables, begin());
    Value forged = Value::parse(record);
    // The wrong records go before the honest one, which shows that a refusal does not use the
    // battle up; the accepted record does, and sending it again gets battle_expired.
    forged["1"]["soldierDead"]["9"] = 1;
    for (const std::string& wrong : {sim::writeExact(forged), std::string("null"), std::string("{")})
        EXPECT_EQ(end(wrong)["msg"], "battle_record_refused");

    const Value result = end(record);
    EXPECT_EQ(result["info"]["win"], 1);
    EXPECT_EQ(end(record)["msg"], "battle_expired");
    EXPECT_EQ(ask("LordAction.LordInfo", Value::object())["info"]["base"]["win"], 1);
    // The stored data, run through the simulator again, must give the very text that was sent.
    const Value stored = ask("AttackAction.playBack", {{"type", 999}, {"pk_key", result["info"]["pk_key"]}});
    EXPECT_EQ(sim::verification(tables, stored["info"]["pk_data"]), record);
}

TEST_F(BattleServer, RefusesUsesOfSkillsThatCouldNotBeMade)
{
    const Value start = begin();
    const Value honest = Value::parse(sim::verification(tables, start));
    for (const char* use :
         {R"({"frameIndex": 1, "teamId": "H5"})", R"({"frameIndex": -5, "lordId": "SK1", "target": "H7"})",
          R"({"frameIndex": 1e300, "teamId": "H5"})", R"({"frameIndex": [], "teamId": {}})",
          R"({"frameIndex": 90, "lordId": "SK3", "target": {"p": {"x": 2147483647, "y": 0}}})", "7", "[[[]]]"}) {
        // A fresh copy of the honest record for each case, so that its one replay entry is the
        // sole reason for the refusal.
        Value forged = honest;
        forged["replay"]["1"] = Value::parse(use);
        EXPECT_EQ(end(sim::writeExact(forged))["msg"], "battle_record_refused") << use;
    }
    EXPECT_EQ(end(sim::writeExact(honest))["msg"], "success");
}

TEST_F(BattleServer, ForgetsABattleAfterAnHour)
{
    const std::string record = sim::verification(tables, begin());
    // One second past the hour. The record is honest, so only its age can have it turned down.
    ask("TestAction.pass", {{"seconds", 3601}});
    EXPECT_EQ(end(record)["msg"], "battle_expired");
}

}

}
