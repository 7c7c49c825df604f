/*
 * Works out from the city's data what a building offers at the moment: the buttons of its ring,
 * the bubble above it, its lock and whether it is idle or can be upgraded. Nothing is remembered
 * here; each question reads the town again for the given slot, which has to hold a building, as
 * its entry is used without a check. The answers carry callbacks that run later, so these hold the
 * game or the city by reference and a job as a copy. offerOf() picks a single offer by rank, and
 * offerLasts() tells the caller when to ask again.
 */
#include "city/view/map/building_offers.h"

#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"
#include "city/view/dialogs/jobs.h"
#include "game/game.h"

namespace vq
{

namespace
{

void openForge(Game& game, int tab)
{
    // The tab travels as the route's "type": the table below uses 1 for strengthening and 2 for
    // advancing.
    game.routes.goTo("forging", {{"type", tab}});
}

void openBarracks(Game& game, int slot)
{
    // Hands the slot to the view, which the plain view entries of the table don't do. That is why
    // barracks go through a function.
    game.get<CityMgr>().openView("view.BarracksView", slot);
}

void openFairies(Game& game, int)
{
    // The button is there whatever the lord's level. The level is only checked on the tap, and a
    // lord below it gets a message naming the level he needs.
    const int level = game.unlocks.getConfigById("ELF").lord_lv;
    if (game.unlocks.reaches(Fact::lordLevel, level))
        game.routes.goTo("city_fairies");
    else
        game.prompts->showMsg(tr("word_unlockL", level));
}

// A button that only one kind of building has. It opens a view of the city, follows a route, or does something else.
struct OwnEntry {
    std::string_view kind;
    const char *name, *picture, *text;
    // Each entry sets exactly one of view, route and run. entryOf() tries them in this order and
    // calls run without a check, so an entry with none of them would call a null pointer.
    const char* view = nullptr;
    const char* route = nullptr;
    void (*run)(Game&, int slot) = nullptr;
    bool needsBuilding = false; // not while builders are at it
    bool keepsRing = false;
};

constexpr OwnEntry barracks(std::string_view kind)
{
    // Four kinds share this entry and differ in nothing but the kind. The last value hides the
    // button during construction.
    return {kind, "train", "icon_train_soldier", "word_gI", nullptr, nullptr, openBarracks, true};
}

// clang-format off
constexpr OwnEntry ownEntries[] = {
    {"B1", "production", "icon_res_product", "word_resource", {}, {}, [](Game& game, int) { game.get<CityMgr>().openResProduct(); }},
    {"B1", "gains", "icon_city_gain", "word_gain", {}, {}, [](Game& game, int) { game.get<CityMgr>().openBuffs(); }},
    {"B2", "defence", "icon_defence", "build_name_B2", {}, "city_defence"},
    barracks("B7"), barracks("B8"), barracks("B9"), barracks("B10"),
    {"B12", "synthesis", "diamond_gift", "word_synthesis", {}, "city_diamonds"},
    {"B14", "army", "icon_tran_soldier", "warChariot_armyDetails", "view.ArmyCountView"},
    {"B16", "practice", "icon_exscise", "word_practice", "view.UnitingView"},
    {"B17", "treatment", "B17Curing", "hospital_treatment", "view.HospitalView", {}, {}, true},
    {"B18", "help", "icon_team_help", "word_gHelp", {}, "city_guild_help"},
    {"B19", "study", "icon_study", "word_study", {}, "city_study", {}, true},
    {"B21", "fairies", "icon_sprite_tower", "build_name_B21", {}, {}, openFairies, false, true},
    {"B22", "strengthen", "streng_eq_icon", "word_strengthen", {}, {}, [](Game& game, int) { openForge(game, 1); }},
    {"B22", "advance", "lvup_eq_icon", "word_advanced", {}, {}, [](Game& game, int) { openForge(game, 2); }},
    {"B23", "training", "icon_upgrade_soldier", "word_training", "view.TrainingGroundView", {}, {}, true},
};
// clang-format on

bool isOffered(Game& game, const OwnEntry& own, int slot)
{
    const Town town = game.get<CityMgr>().town();
    if (own.needsBuilding && town.constructionAt(slot))
        return false;
    // Treatment is offered only with wounded soldiers and no job in the hospital. A finished job
    // that hasn't been collected counts as one, too.
    if (own.kind == BuildId::hospital)
        return town.woundedSoldiers() > 0 && !town.workAt(slot);
    // Of the remaining kinds only the fairy tower depends on a switch in the configuration.
    return own.kind != BuildId::fairyTower || game.device.config.OPEN_SPRITE;
}

RingEntry entryOf(Game& game, const OwnEntry& own, int slot)
{
    // The entry is captured by reference, which holds because the table lives as long as the
    // program. Don't pass an entry built on the fly.
    const auto act = [&game, &own, slot] {
        if (own.view)
            game.get<CityMgr>().openView(own.view);
        else if (own.route)
            game.routes.goTo(own.route);
        else
            own.run(game, slot);
    };
    return {own.name, own.picture, own.text, act, false, own.keepsRing};
}

RingEntry byItems(CityMgr& city, const Job& job)
{
    return {"speedUp_item", "icon_item_acc", "castle_acceleration", [&city, job] { city.openSpeedUpView(job); }};
}

RingEntry byDiamonds(Game& game, const Job& job)
{
    return {"speedUp_imme", "D_80_80", rowOf(job.kind).finish, [&game, job] { askToFinish(game, job); }};
}

std::optional<Offer> offerOfJob(Game& game, const Town& town, const Job& job)
{
    CityMgr& city = game.get<CityMgr>();
    // Asked before anything else, so a job that can be finished free is never offered for help.
    const bool free = town.canFinishFree(job);
    if (free && game.get<CitySigns>().guided) // he couldn't tap it, and the guide's first jobs are over in seconds
        return std::nullopt;
    if (free)
        return Offer{.name = "free", .text = "word_freeofcharge", .back = "100x100_free", .callback = [&city, job] {
                         city.finishFree(job);
                     }};
    // A job that still runs has at most a call for help to offer. Below this, the job is over and
    // waits to be collected.
    if (job.left(town.now) > 0) {
        if (!city.canGetHelp(job))
            return std::nullopt;
        return Offer{.name = "help", .picture = "icon_team_help", .callback = [&city, job] { city.askForHelp(job); }};
    }
    // Its gains are fetched in a window and not here, so a tap on the building itself isn't taken
    // for one on the bubble.
    if (job.kind == JobKind::composition)
        return Offer{.name = "collect", .picture = "D_80_80", .takesBuildingTap = false, .callback = [&game] {
                         game.routes.goTo("city_diamonds");
                     }};
    return Offer{.name = "collect",
                 .picture = job.kind == JobKind::cure ? "B17Finished" : pictureOf(job),
                 .callback = [&city, job] { city.collect(job); }};
}

// Those that only lead to a window.
std::optional<Offer> invitationOf(Game& game, const Town& town, int slot)
{
    CityMgr& city = game.get<CityMgr>();
    const CitySigns& signs = game.get<CitySigns>();
    const std::string& kind = town.at(slot)->build_id;
    // These bubbles leave the tap on the building alone, so pressForBuilding() reports false and
    // the caller can treat it as an ordinary tap.
    const auto offer = [](const char* name, const char* picture, std::function<void()> act,
                          const char* back = "100x100") {
        return Offer{
            .name = name, .picture = picture, .back = back, .takesBuildingTap = false, .callback = std::move(act)};
    };
    // Only the pointer to the key is captured. That is enough for the string literals passed
    // below, but not for a string built at run time.
    const auto route = [&game](const char* key) { return [&game, key] { game.routes.goTo(key); }; };
    const auto view = [&city](const char* path) { return [&city, path] { city.openView(path); }; };

    // Each case asks for a different kind, so their order doesn't matter.
    if (kind == BuildId::hospital && town.woundedSoldiers() > 0 && !town.workAt(slot))
        return offer("cure", "B17Curing", view("view.HospitalView"));
    if (kind == BuildId::expPool && town.expPool().full())
        return offer("pour", "icon_exscise", view("view.UnitingView"), "100x100_full");
    if (kind == BuildId::tavern && signs.freeSummon)
        return offer("summon", "free_summon", route("summon"), "100x100_free");
    if (kind == BuildId::embassy && signs.helpWanted)
        return offer("helpAll", "icon_invitation_acc", route("city_help_all"));
    if (kind == BuildId::diamondFactory && signs.giftsWaiting)
        return offer("gifts", "diamond_gift", route("city_diamond_gifts"));
    return std::nullopt;
}

}

std::vector<RingEntry> ringOf(Game& game, int slot)
{
    CityMgr& city = game.get<CityMgr>();
    const Town town = city.town();
    const std::optional<Job> building = town.constructionAt(slot);
    std::optional<Job> work = town.workAt(slot);
    // Work is dropped while builders are at the house and once it is over, as the bubble is what
    // collects it. With a finished training the ring therefore shows the upgrade again and no
    // buttons for speeding up.
    if (building || (work && work->left(town.now) == 0))
        work.reset();

    std::vector<RingEntry> ring{{"buildingInfo", "icon_build_desc", "word_explain",
                                 [&city, slot] { city.openView("view.QEBuildInfo", slot); }}};
    const BuildingRow* row = town.rowAt(slot);
    // Construction puts its two buttons right after the explanation, while running work puts them
    // at the end and in the other order. The fullest ring is that of B1 under construction:
    // explanation, diamonds, items, production and gains make five.
    if (building)
        ring.insert(ring.end(), {byDiamonds(game, *building), byItems(city, *building)});
    else if (!work && row && row->upgrade)
        ring.push_back({"upgrade", "upgrade_icon", "word_upgrade",
                        [&city, slot] { city.openView("view.BuildLvUpCommonView", slot); },
                        buildingLvUp(game, slot) != CanUpgrade::no});
    for (const OwnEntry& own : ownEntries)
        if (own.kind == town.at(slot)->build_id && isOffered(game, own, slot))
            ring.push_back(entryOf(game, own, slot));
    if (work)
        ring.insert(ring.end(), {byItems(city, *work), byDiamonds(game, *work)});
    return ring;
}

std::optional<Offer> offerOf(Game& game, int slot)
{
    CityMgr& city = game.get<CityMgr>();
    const Town town = city.town();
    // A locked building offers nothing, not even a job's result.
    if (lockOf(game, slot))
        return std::nullopt;
    // What is ready to be fetched can be had while builders are at the house, too, and comes before asking for help.
    const auto building = town.constructionAt(slot), work = city.workAt(slot);
    const bool isReady = work && work->left(town.now) == 0;
    // Finished work goes first, otherwise construction does. With a training that is over and
    // builders at the house the bubble says "collect"; while the training still runs, the
    // builders' free finish or call for help comes before its own.
    for (const auto& job : isReady ? std::array{work, building} : std::array{building, work})
        if (auto offer = job ? offerOfJob(game, town, *job) : std::nullopt)
            return offer;
    // Under construction there is neither a harvest nor an invitation, even if the job itself had
    // nothing to offer.
    if (building)
        return std::nullopt;
    // The back changes once the store is full. As the bubble is rebuilt when name or back differ,
    // that change shows although the name stays "harvest".
    if (const auto production = city.productionAt(slot); production && production->ripe)
        return Offer{.name = "harvest",
                     .picture = production->letter + "_80_80",
                     .back = production->full() ? "100x100_full" : "100x100",
                     .swept = true,
                     .callback = [&game, slot] { askToHarvest(game, slot); }};
    return invitationOf(game, town, slot);
}

double offerLasts(Game& game, int slot)
{
    constexpr double longest = 60; // rates may change meanwhile
    CityMgr& city = game.get<CityMgr>();
    const Town town = city.town();
    double seconds = longest;
    if (const auto building = town.constructionAt(slot)) {
        // Waits for the moment when the rest of the job fits into the free time: with 340 s left
        // and 300 s free that is 40 s. If it is free already, the longest wait will do.
        if (!town.canFinishFree(*building))
            seconds = static_cast<double>(building->left(town.now) - town.vip.free_time);
    } else if (const auto made = city.productionAt(slot); made && !made->full()) {
        const double speed = made->base_speed + made->extra_speed();
        // The next change is the full store if the harvest is ripe, and otherwise the amount at
        // which it becomes so.
        const double wanted = made->ripe ? static_cast<double>(made->h_limit) : speed * Production::harvestWait;
        // Only half the remaining time is waited, so the moment is approached in shrinking steps:
        // with 100 missing at a speed of 2 it asks after 25 s and not 50. A speed of 0 would
        // divide by zero and gets the longest wait.
        seconds = speed > 0 ? (wanted - static_cast<double>(made->amount)) / speed / 2 : longest;
    } else if (town.at(slot)->build_id == BuildId::expPool) {
        if (const ExpPool pool = town.expPool(); !pool.full() && pool.speed > 0)
            seconds = static_cast<double>(pool.exp_limit - pool.produce) / (pool.speed * (1 + pool.bonus));
    }
    // The lower bound keeps the caller's timer from firing without pause when the time is nearly
    // up or already past, which makes the result zero or negative.
    return std::clamp(seconds, 1.0, longest);
}

std::optional<Lock> lockOf(Game& game, int slot)
{
    const Town town = game.get<CityMgr>().town();
    const std::string& kind = town.at(slot)->build_id;
    // The castle can't depend on its own level, and a building under construction counts as open.
    if (kind == BuildId::castle || town.constructionAt(slot))
        return {};
    const BuildingRow* first = town.tables.building(kind);
    Lock lock;
    // Just one of the two levels is set. The other stays 0 and so bars nobody.
    if (kind == BuildId::forge)
        lock.lord = game.unlocks.getConfigById("INTENSIFY").lord_lv;
    else if (kind == BuildId::diamondFactory && first)
        lock.lord = first->lord_lv;
    else
        lock.castle = town.tables.getUnlockLv(kind);
    // With a castle at 4 and a lock of 5, the lock is returned with 5 and 0; once the castle
    // reaches 5, there is none.
    return town.castleLv() < lock.castle || town.lordLv < lock.lord ? std::optional(lock) : std::nullopt;
}

std::string whatOpens(const Lock& lock)
{
    // Relies on lockOf() setting only one level: a lord's level above 0 means that the castle
    // isn't the reason.
    return lock.lord > 0 ? tr("copy_lordUnlock", lock.lord) : tr("unlock_build", tr("build_name_B1"), lock.castle);
}

bool isIdle(Game& game, int slot)
{
    CityMgr& city = game.get<CityMgr>();
    const Town town = city.town();
    const std::string& kind = town.at(slot)->build_id;
    // Work that is finished but not collected also counts as work, so the sign for idling doesn't
    // stand beside a bubble that says "collect".
    if (town.constructionAt(slot) || city.workAt(slot) || lockOf(game, slot))
        return false;
    // Barracks are idle only if they have a soldier to train. The kinds below need no such test,
    // and the rest are never idle.
    if (std::ranges::find(BARRACK_BUILD, kind) != BARRACK_BUILD.end())
        return town.canTrainSoldier(kind);
    return kind == BuildId::institute || kind == BuildId::trainingGround || kind == BuildId::diamondFactory;
}

CanUpgrade buildingLvUp(Game& game, int slot)
{
    const Town town = game.get<CityMgr>().town();
    // A building under construction gets no plan and so answers "no", as does one for which the
    // town has none.
    const std::optional<Plan> plan = town.constructionAt(slot) ? std::nullopt : town.planUpgrade(slot);
    if (!plan)
        return CanUpgrade::no;
    // Anything unmet but resources rules the upgrade out. What is still unmet after this check can
    // only be a resource, so firstUnmet() is enough to tell "lacking" from "yes".
    const auto bars = [](const Requirement& each) { return !each.met && each.kind != Requirement::Kind::resource; };
    if (std::ranges::any_of(plan->requirements, bars))
        return CanUpgrade::no;
    return plan->firstUnmet() ? CanUpgrade::lacking : CanUpgrade::yes;
}

}
