/*
 * Keeps a lord up to date around each request and handles his names, stamina, equipment and
 * skills. catchUp runs before a request to bring back stamina and close the day; tellChanges runs
 * after it and sends stamina or sword only if they have changed. For that, Upkeep remembers which
 * stamina the client was last told. The rest serves other features: checks of names, a server
 * level cached for all, and lords outfitted to a given level.
 */
#include "server/features/lord/lord.h"

#include "core/exp_levels.h"
#include "core/player_text.h"
#include "lord/rules/actions.h"
#include "lord/rules/power.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

#include <numeric>

namespace vq::server
{

namespace
{

// What only the server keeps of a lord.
struct Upkeep {
    static constexpr auto block = "lord_upkeep";

    std::int64_t rested = 0; // up to when stamina has come back; 0 while he has all of it
    std::int64_t day = 0;    // of his counters
    int told = 0;            // the stamina that his client knows of
    bool named = false;      // he has had the name that costs nothing

    static void fields(auto& f)
    {
        f("rested", &Upkeep::rested);
        f("day", &Upkeep::day);
        f("told", &Upkeep::told);
        f("named", &Upkeep::named);
    }
};

// The names under which the game itself speaks, in every language.
struct OwnNames {
    static constexpr auto table = "own_names";
    std::vector<std::string> names;
    static void fields(auto& f) { f("names", &OwnNames::names, needed); }
};

// One for the whole world, so that serverLevel needn't go through all lords on each request.
struct WorldLevel {
    static constexpr auto block = "world_level";

    int level = 0;
    std::int64_t until = 0;

    static void fields(auto& f)
    {
        f("level", &WorldLevel::level);
        f("until", &WorldLevel::until);
    }
};

// What time has done since his last request.
void catchUp(Call& call)
{
    Lord& lord = call.mine<Lord>();
    Upkeep& upkeep = call.mine<Upkeep>();
    if (isNewDay(call, upkeep.day))
        endLordDay(call);
    const StaminaRule& rule = staminaRule(call.tables());
    // Stamina above this mark, from food for example, is left alone; time just adds nothing to it.
    if (lord.power >= rule.power_restore) {
        upkeep.rested = 0;
    } else if (upkeep.rested == 0) {
        // The clock starts when he is first seen below the mark. As tellChanges calls this too,
        // that is right after the request that spent the stamina.
        upkeep.rested = call.now();
    } else {
        // A clock that was set back gives 0 points, not a loss.
        const std::int64_t points = std::max<std::int64_t>(0, call.now() - upkeep.rested) / rule.time;
        lord.power = static_cast<int>(std::min<std::int64_t>(rule.power_restore, lord.power + points));
        // Moves on by whole points and not to now, so the remainder isn't lost. At 300 seconds a
        // point, 700 seconds bring 2 points and leave 100 seconds for the next.
        upkeep.rested = lord.power < rule.power_restore ? upkeep.rested + points * rule.time : 0;
    }
}

// The levels may ask for less than when he earned his experience. Then he goes on from where he stands, instead of
// leaping over many levels after his next battle.
void settleLevel(Call& call)
{
    Lord& lord = call.mine<Lord>();
    const auto& levels = call.table<LordLevel>();
    // If level 11 begins at 5000 and a lord of level 10 has 9000, he is set to 4999. Level 0 is
    // passed over.
    if (lord.lv > 0 && levelAt(levels, lord.exp) > lord.lv)
        lord.exp = expAt(levels, lord.lv + 1) - 1;
}

// Whether it has changed.
bool weigh(Call& call)
{
    Lord& lord = call.mine<Lord>();
    const std::int64_t before = lord.sword;
    lord.sword = swordOf(call);
    auto& best = call.mine<ActorInfo>().his_Sword;
    // The best value only rises, even when the sword falls after he takes something off.
    best = std::max(best.get(), lord.sword.get());
    return lord.sword != before;
}

void answerStamina(Call& call)
{
    // told is set in the same step as the answer. Otherwise tellChanges would send the value
    // again.
    call.answer({{"stamina", call.mine<Upkeep>().told = call.mine<Lord>().power}});
}

void tellChanges(Call& call)
{
    Lord& lord = call.mine<Lord>();
    // Nothing is told at level 0.
    if (lord.lv == 0)
        return;
    catchUp(call);
    if (lord.power != call.mine<Upkeep>().told)
        answerStamina(call);
    if (weigh(call))
        call.answer({{"lord_sword", lord.sword.get()}});
}

void changeName(Call& call, const ChangeName& change)
{
    if (const std::string_view fault = whyNoName(call, change.name); !fault.empty())
        call.refuse(fault);
    // His first name may be the one that he came with. Later he can't pay for the name that he has already.
    call.require(change.guide_id || call.mine<Lord>().name.get() != change.name, "lord_name_taken");
    // exchange marks the free name as used, so a second one is refused. For a usual change it
    // isn't reached, and the mark stays as it is.
    call.require(!change.guide_id || !std::exchange(call.mine<Upkeep>().named, true));
    rename(call, change);
}

void addAccounts(Actions& actions)
{
    actions.newAccount([](Call& call) { call.mine<Lord>().power = staminaRule(call.tables()).power_restore; });
    actions.prepared("lord60", [](Call& call) { setLordLevel(call, 60); });
    // One book below the level that opens his skills.
    actions.prepared("lord19", [](Call& call) {
        setLordLevel(call, 19);
        call.grant({{"EXPL4", 1}, {"EXPL3", 4}, {"MT1", 120}, {"FS1", 40}, {"EQ1_1", 1}, {"D", 400}});
    });
    actions.prepared("lordTired", [](Call& call) {
        // Pays all that he has, so he stands at 0.
        call.pay({{"P", call.count("P")}});
        call.grant({{"D", 1000}});
    });
    // Well dressed, and with the means for more.
    actions.prepared("lordSmith", [](Call& call) {
        call.begin("lord60");
        outfitLord(call, 60);
        call.grant({{"FS1", 50'000}, {"MT1", 3000}, {"EQG4_2", 60}, {"EQIT4_5", 60}, {"EQIT4_6", 60}, {"EQIT4_7", 60}});
        call.grant({{"FS4", 4000}, {"FS2", 500}});
        call.mine<Vip>().svip_lv = svipToBuyMissing;
        grantTitles(call, "arena_rank", 1);
    });
}

}

std::string_view whyNobodysName(Call& call, std::string_view name)
{
    // Bytes are taken as unsigned, or letters outside ASCII would count as below a blank and be
    // refused.
    const auto isOdd = [](unsigned char sign) { return sign < ' ' || sign == 0x7f || sign == '<' || sign == '>'; };
    if (std::ranges::any_of(name, isOdd) || name != tidied(name))
        return "lord_name_odd";
    // Compares the likeness of the letters, so that signs put between them don't disguise a kept
    // name.
    const Likeness likeness = likenessOf(lettersOf(name));
    for (const auto& [speaker, own] : call.table<OwnNames>())
        if (std::ranges::count(own.names, likeness, likenessOf) > 0)
            return "lord_name_kept";
    return "";
}

std::string_view whyNoName(Call& call, std::string_view name)
{
    if (tidied(name).empty())
        return "lord_name_empty";
    // size counts bytes, so a name in a script with several bytes a letter reaches the limit
    // sooner.
    if (name.size() > NAME_MAX_LENGTH)
        return "RoleName_tips1";
    if (const std::string_view fault = whyNobodysName(call, name); !fault.empty())
        return fault;
    const auto isAnothers = [&, wanted = likenessOf(name)](const Lord& lord) {
        // His own entry is skipped, so that he can change the spelling of his present name.
        return lord.uid != call.uid() && likenessOf(lord.name.get()) == wanted;
    };
    return std::ranges::any_of(call.lords(), isAnothers) ? "lord_name_taken" : "";
}

void setLordLevel(Call& call, int level)
{
    Lord& lord = call.mine<Lord>();
    lord.lv = level;
    // at throws for a level that isn't in the table.
    lord.exp = call.table<LordLevel>().at(fmt::format("lordlv_{}", level)).exp_need;
}

std::int64_t newSword(Call& call)
{
    // Weighs first, since the stored value may be older than the last change.
    weigh(call);
    return call.mine<Lord>().sword;
}

int serverLevel(Call& call)
{
    if (call.shared<WorldLevel>().until > call.now())
        return call.shared<WorldLevel>().level;
    std::vector<int> levels;
    for (const Lord& lord : call.lords())
        levels.push_back(lord.lv);
    std::ranges::sort(levels, std::greater());
    // Sorted from the top, so this keeps the best. The minimum prevents it from filling up with
    // zeros when there are fewer lords.
    levels.resize(
        std::min(levels.size(), static_cast<std::size_t>(call.table<ServerLevelRule>().at("rule").top_player_num)));
    // Levels 50, 40 and 31 give 121 / 3 = 40. The 1 avoids a division by zero in a world without
    // lords.
    const int level = std::reduce(levels.begin(), levels.end()) / std::max(1, static_cast<int>(levels.size()));
    call.shared<WorldLevel>() = {level, call.now() + hour};
    return level;
}

void outfitLord(Call& call, int level)
{
    Lord& lord = call.mine<Lord>();
    for (int slot = 1; slot < relicSlot; ++slot) {
        LordEquip piece{.id = fmt::format("EQ1_{}", slot), .eq_idu = fmt::format("worn{}", slot)};
        // Follows the chain of advances until the next one needs this level or more, or there is
        // none.
        for (const EquipAdvance* step; (step = call.table<EquipAdvance>().find(piece.id)) && step->lord_lv < level;)
            piece.id = step->advance_eq_id;
        // Later slots lag behind by 6 each: at level 60 the first gets 60 and the fourth 42,
        // within what the piece allows.
        piece.streng = std::clamp(level + 6 - 6 * slot, 0, equipKind(call.tables(), piece.id).intensify_limit);
        lord.equip_on.set(slot, std::move(piece));
    }
    std::size_t pick = static_cast<std::size_t>(level);
    for (const SkillTier& tier : skillTiers(call.tables()))
        if (tier.lord_lv + 10 < level)
            lord.have_skill.set(tier.skills[pick++ % 3], std::min(9, (level - tier.lord_lv) / 4));
}

void addLord(Actions& actions)
{
    actions.beforeEach(catchUp);
    actions.afterEach(tellChanges);
    actions.onEnter([](Call& call) {
        // On entry both values are sent even if unchanged, because the client has nothing to
        // compare yet.
        settleLevel(call);
        weigh(call);
        answerStamina(call);
        call.answer({{"lord_sword", call.mine<Lord>().sword.get()}});
    });
    actions.block<Lord>();
    actions.on(action::viewLord);
    actions.on(action::changeName, changeName);
    actions.on(action::readBooks, weighing(readBooks));
    actions.on(action::viewServerLevel, [](Call& call) { return ServerLevel{serverLevel(call)}; });

    actions.on(action::viewStamina, answerStamina);
    actions.on(action::eat, [](Call& call, const GainStamina& food) {
        // The limit counts against the stamina of which his client knows. What has come back since then is added
        // afterwards, as far as there is room.
        Lord& lord = call.mine<Lord>();
        // If he was told 40 and has 43 by now, 3 are set aside, the food is measured against 40,
        // and the 3 come back on top up to power_max.
        const int unheard = std::max(0, lord.power - call.mine<Upkeep>().told);
        lord.power = lord.power - unheard;
        call.grant({{"P", takeStamina(call, food)}});
        lord.power = std::min(staminaRule(call.tables()).power_max, lord.power + unheard);
        answerStamina(call);
    });

    actions.on(action::wearEquip, weighing(wear));
    actions.on(action::takeOffEquip, weighing(takeOff));

    actions.on(action::learnLordSkill);
    actions.on(action::raiseLordSkill);
    actions.on(action::resetLordSkills, [](Call& call) {
        // Worked out before the reset, which clears the skills it is counted from.
        const SkillRefund refund = skillRefund(call.tables(), call.mine<Lord>());
        resetLordSkills(call, refund);
        return refund;
    });

    actions.on(action::buyFashion, weighing(buyFashion));
    actions.on(action::strengthenFashion, weighing(strengthenFashion));
    actions.on(action::wearFashion);

    addForge(actions);
    addTitles(actions);
    addProfiles(actions);
    addAccounts(actions);
}

}
