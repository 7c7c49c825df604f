#include "core/exp_levels.h"
#include "hero/rules/actions.h"
#include "hero/rules/ranks.h"
#include "hero/rules/skills.h"
#include "hero/rules/team.h"
#include "server/engine/actions.h"
#include "server/engine/chance.h"
#include "server/features/chat/notices.h"
#include "server/features/rest.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

namespace vq::server
{

namespace
{

struct SkillRest : Rest {
    static constexpr auto block = "skillCoolDown";
};

// The rest that skills need after being raised; from some VIP level on there is none.
SkillRest& restOf(Call& call)
{
    auto& rest = call.mine<SkillRest>();
    return vipEffects(call).non_skill_upgrade_cool_time == 1 ? rest = {} : rest;
}

void tellHeroes(Call& call)
{
    const SkillRest& rest = restOf(call);
    Value block = writeRecord(call.mine<Heroes>());
    block["skill_cd"] = rest.left(call.now());
    block["clean"] = rest.locks(call.now()) ? 1 : 0;
    call.answer({{Heroes::block, block}});
}

// The handler of a step that makes a hero stronger, made of its rule.
template <class Asked>
auto growing(Hero& (*rule)(Ledger&, const Asked&))
{
    return [rule](Call& call, const Asked& asked) { return HeroPower{rule(call, asked).sword}; };
}

Summoned summon(Call& call, const SummonHero& asked)
{
    const Hero& hero = summonHero(call, asked);
    const Value all = writeRecord(hero);
    Value told{{"pos", hero.hero_pos}, {"soul_stone", soulStonesOf(call, hero.id).held}};
    for (const char* field : {"id", "lv", "max_star", "soldier_id", "soldier_lv", "soldier_max_num", "soldier_num",
                              "star", "sword", "military_lv"})
        told[field] = all[field];
    return {{{hero.id, told}}};
}

SkillRaised raiseOneSkill(Call& call, const OfSkill& asked)
{
    call.require(!restOf(call).locks(call.now()), "hero_skills_rest");
    const Hero& hero = raiseSkill(call, asked);
    const SkillUpgrade& step = *nextUpgrade(call.tables(), asked.skill_id, hero.skillLevel(asked.skill_id) - 1);
    restOf(call).grow(call.now(), step.cool_time, step.time_limit);
    return {hero.sword, restOf(call).left(call.now())};
}

void endCoolDown(Call& call)
{
    SkillRest& rest = restOf(call);
    call.require(rest.left(call.now()) > 0, "hero_skills_rested");
    call.pay({{"D", skillRestPrice(rest.left(call.now()))}});
    rest = {};
}

RankRisen rise(Call& call, const OfHero& asked)
{
    const Hero& hero = riseInRank(call, asked);
    RankRisen risen{.sword = hero.sword, .military_lv = hero.military_lv};
    for (int position = 1; position <= rankSlots; ++position) {
        const std::string& item = rankOf(call.tables(), hero).item(position);
        risen.military[slotKey(position)] = {{"state", MitState::NO_ITEM}, {item, call.count(item)}};
    }
    return risen;
}

// A rapid training goes on until the stage ends, the stones run out, or he breaks through.
Trained train(Call& call, const TrainHero& order)
{
    const Hero& hero = call.need(call.mine<Heroes>().had.find(order.hero_id));
    const TrainingStage& stage = call.need(trainingOf(call.tables(), hero).stage);
    call.require(hero.star >= hero.max_star, "H_Breach_tip8");

    Trained outcome{hero.quality};
    int trained = hero.brech;
    const auto canPay = [&] {
        return std::ranges::all_of(stage.train_consume, [&](const auto& each) {
            return call.count(each.first) >= outcome.del_item_list[each.first] + each.second;
        });
    };
    call.require(canPay(), "msg_code_202");
    do {
        for (const auto& [stone, each] : stage.train_consume)
            outcome.del_item_list[stone] += each;
        trained += stage.train_add;
        outcome.break_flag = trained >= stage.train_limit || happens(stage.direct_advance_odds);
    } while (order.type == TrainingKind::rapid && !outcome.break_flag && trained <= stage.upper_limit && canPay());

    if (outcome.break_flag)
        ++outcome.quality, trained = 0;
    outcome.brech = trained;
    outcome.sword = endTraining(call, order, outcome).sword;
    if (outcome.break_flag)
        raiseNotice(call, {.type = SYSTEM_MSG_TYPE::HERO_QLT_BREAK,
                           .fields = {{"hero", order.hero_id}, {"quality", outcome.quality}}});
    return outcome;
}

// The hero gets no soldiers: the formation decides who leads whom.
Hero& addGrown(Call& call, const std::string& id, int level)
{
    Hero hero = grownHero(call.tables(), id, level);
    hero.quality = std::max(hero.quality, call.table<HeroKind>().at(id).quality);
    hero.sword = heroPower(call.tables(), hero);
    hero.soldier_id = Hero::noSoldiers, hero.soldier_lv = hero.soldier_num = 0;
    call.mine<Heroes>().had.set(id, hero);
    return *call.mine<Heroes>().had.find(id);
}

// All heroes: the six of his army at his own level, the others on their way.
void prepareArmy(Call& call)
{
    int level = 1;
    for (const auto& [id, kind] : call.table<HeroKind>())
        if (kind.sort == 1)
            addGrown(call, id, std::exchange(level, level % 50 + 7));
    for (const char* id : {"H2", "H3", "H4", "H5", "H14", "H15"})
        addGrown(call, id, 60);
}

// A lord of level 45 with a hero for each step: H5 can train, H2 gain a star, H1 dress for rank 2, H14 compose, and H7
// can be called.
void prepareCollector(Call& call)
{
    Lord& lord = call.mine<Lord>();
    lord.lv = 45;
    lord.exp = expAt(call.table<LordLevel>(), lord.lv);
    for (const auto& [id, level] : {std::pair{"H5", 45}, {"H2", 30}, {"H14", 33}, {"H9", 18}})
        addGrown(call, id, level);
    Hero& novice = addGrown(call, "H1", 1);
    novice.skill_m.clear();
    call.grant({{"G", 190'000}, {"D", 5000}, {"EXPH1", 20}, {"EXPH2", 1}, {"EXPH3", 6}, {"MT2", 2000}, {"HS2", 900}});
    call.grant({{"H2S", 250}, {"H7S", 20}, {"H3S", 85}, {"H12S", 12}, {"H1S", 31}});
    call.grant({{"MR1_1", 1}, {"MR1_3", 1}, {"MR1_4", 1}, {"MR1_5", 1}, {"MR1_17", 1}, {"MR1_15", 2}, {"MR1_16", 1}});
    call.grant({{"MRIT2_1", 9}, {"MRIT2_3", 2}, {"MRIT2_7", 3}, {"MRIT3_1", 4}, {"MRIT3_6", 2}, {"MR3_7", 1}});
}

// A lord of level 19 whose H21 is ready for each thing that the hints teach: a skill, a rank, a star, a troop skill.
void prepareApprentice(Call& call)
{
    call.begin("lord19");
    Hero& pupil = addGrown(call, "H21", 19);
    pupil.star = pupil.military_lv = 1;
    pupil.skill_m.clear();
    for (auto& [skill, level] : pupil.skills)
        level = 1;
    for (auto& [key, slot] : pupil.military)
        slot.state = MitState::HAS_USER;
    pupil.sword = heroPower(call.tables(), pupil);
    call.grant({{"G", 100'000}, {"MT2", 2000}, {"HS2", 900}, {"H21S", 60}});
}

// The collector with what comes late: he may buy what a recipe lacks, a VIP card would give him level 2, H5 has all his
// skills still to raise, and H2 is dressed for rank 8.
void prepareVeteran(Call& call)
{
    call.begin("collector");
    call.mine<Vip>().svip_lv = svipOfBuying;
    call.mine<ActorInfo>().user_info.vip_lv = 2;
    call.grant({{"MT2", 20'000}, {"VIPA1", 1}});
    for (auto& [skill, level] : addGrown(call, "H5", 45).skills)
        level = 1;
    Hero& dressed = addGrown(call, "H2", 45);
    dressed.military_lv = 7;
    for (auto& [key, slot] : dressed.military)
        slot.state = MitState::HAS_USER;
}

}

void addHeroes(Actions& actions)
{
    actions.keep<Heroes>();
    actions.onEnter(tellHeroes);
    actions.on(action::summonHero, summon);
    actions.on(action::feedHero, growing(feedHero));
    actions.on(action::raiseStar, growing(raiseStar));
    actions.on(action::trainHero, train);
    actions.on(action::raiseSkill, raiseOneSkill);
    actions.on(action::endSkillRest, endCoolDown);
    actions.on(action::activateTeamSkill);
    actions.on(action::wearItem, growing(wearItem));
    actions.on(action::wearAll, growing(wearAll));
    actions.on(action::riseInRank, rise);
    actions.on(action::composeItem);
    actions.on(action::composeAll);

    actions.newAccount([](Call& call) { gainHero(call, "H1"); });
    actions.prepared("schooled", [](Call& call) { gainHero(call, "H21"); });
    actions.prepared("lord60", prepareArmy);
    actions.prepared("collector", prepareCollector);
    actions.prepared("apprentice", prepareApprentice);
    actions.prepared("veteran", prepareVeteran);
}

}
