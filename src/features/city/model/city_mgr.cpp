/*
 * Carries out what the player orders in his city and keeps push notices, requests for help and
 * news of attacks in step with it. Most orders read the town from the books, describe the job they
 * expect and go through Inside::ask, whose follow-up hands that job to the JobWatch. The signals
 * for started, ended and collected jobs lead back into Inside, which renews notices and asks the
 * server for what has changed. Attacks take a path of their own, from the login log or a push to a
 * window or to the device.
 */
#include "city/model/city_mgr.h"

#include "city/model/city_actions.h"
#include "city/model/harvests.h"
#include "city/model/job_watch.h"
#include "city/rules/attack_log.h"
#include "city/rules/works.h"
#include "core/days.h"
#include "game/plot_event.h"
#include "game/pushes.h"
#include "setting/model/push_notices.h"

namespace vq
{

namespace
{

// Attacks on the player's island that the server told of while he wasn't in his city. They are kept on the device until
// he is there again, be it days later, as the server may not tell of them twice.
struct Untold {
    std::vector<IslandAttack> attacks;
    static void fields(auto& f) { f("attacks", &Untold::attacks); }
};

}

// What the player does in his city takes this way:
//
//   Inside::ask        holds the request back until
//   Harvests::flush    has sent what he has harvested: he was given it at once, and may be paying with it
//   CityActions        asks the server, and changes the books by the action's rule
//   `then`             is the window that asked
//   JobWatch::review   compares the jobs that now run with those before, and tells of each that has begun or ended
//   `follow`           is the rest: a job that was bought whole has ended without having run, and so has one whose
//                      answer came too late
//
// Time passes without requests: then JobWatch wakes by itself when the next job ends.
struct CityMgr::Inside {
    // Runs while CityMgr is still being constructed. The game can be read from it already, because
    // the base class is complete by then.
    explicit Inside(CityMgr& manager)
        : city(manager), game(manager.game), send(manager), watch(manager), harvests(manager)
    {
    }

    // Sends a request after the harvests that wait. On success `follow` is done in any case, and then the asker's
    // `then`.
    template <class Asked, class Answer>
    void ask(const ServerAction<Asked, Answer>& action, const std::type_identity_t<Asked>& asked, Owner& owner,
             Then then, Then follow = {})
    {
        // The signal is shared because two nested callbacks need it after this call has returned.
        // It stays unbound when the caller has nothing to be told.
        const auto asker = std::make_shared<Signal<>>();
        if (then)
            asker->bind(owner, std::move(then));
        // The action is captured by reference and used only when the flush is through, so it must
        // be a lasting one, such as a member of `send`. The order and the callbacks are copied.
        harvests.flush([this, &action, asked, asker, follow] {
            action(asked, city, [this, asker, follow](const Answer&) {
                // The asker hears first, then the running jobs are compared, and `follow` comes
                // last. So doneAtOnce, answered and collected find a watch that has already seen
                // the new books.
                asker->raise();
                watch.review();
                if (follow)
                    follow();
            });
        });
    }

    // What follows the order of a job, which may be bought whole.
    Then end(bool atOnce, const Job& job)
    {
        // The time is taken when the order is given, not when the answer comes. An order given at
        // 100 and answered at 130 hands 100 to the watch, which can then tell a job that ended in
        // between.
        return [this, atOnce, job, ordered = city.town().now] {
            atOnce ? watch.doneAtOnce(job) : watch.answered(job, ordered);
        };
    }

    // What waits in a producer is fetched before it is raised or pulled down.
    void reap(int slot)
    {
        // A producer that isn't ripe yet is left alone.
        if (const auto made = city.productionAt(slot); made && made->ripe)
            city.harvest(slot);
    }

    // Fetches a finished batch or cure, or buys its end, depending on `type`. Without a type the
    // field is left out of the order.
    void fetch(const Job& job, std::optional<int> type, Owner& owner, Then then)
    {
        ask(job.kind == JobKind::train ? send.finishTrain : send.finishCure, {job.slot, type}, owner, std::move(then),
            [this, job] { watch.collected(job); });
    }

    void ended(const Job& job);
    void collected(const Job& job);
    void followNotices();
    void renewNotices(JobKind kind);
    void followAttacks();
    bool inCity() const;
    Untold untold() const;
    void keep(const Untold& attacks) { game.device.local.writeData(untoldPlace(), writeRecord(attacks)); }
    // The player's id is part of the key, so two accounts on one device don't hear of each other's
    // attacks.
    std::string untoldPlace() const { return "untoldAttacks" + game.user.uid(); }
    void announce(const IslandAttack& attack);

    CityMgr& city;
    Game& game;
    CityActions send;
    JobWatch watch;
    Harvests harvests;
    Patients patients;
    AttackLog island_tips_log;
    bool fireCity = false; // an attack has been told of since the player came in
    // Jobs for which help has been asked. An entry goes when its job ends or when canAskAgain
    // clears the list.
    std::vector<Job> helped;
    std::int64_t dayEnd = 0; // of the day on which he came in; 0 when nobody has told it
};

CityMgr::CityMgr(Game& its) : MgrBase(its, "app.city.CityMgr"), inside_(std::make_unique<Inside>(*this))
{
    keep(city);
    keep(soldiers);
    keep(research);
    keepLater(buffs);
    keepLater(inside_->patients);
    // A job that starts or ends changes the list of moments worth a notice, so both signals lead
    // to renewNotices.
    jobStarted.bind(*this, [this](const Job& job) { inside_->renewNotices(job.kind); });
    jobEnded.bind(*this, [this](const Job& job) { inside_->ended(job); });
    jobCollected.bind(*this, [this](const Job& job) { inside_->collected(job); });
    // At the end of the day the stores lose what they can't hold. Any answer tells what is left.
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) { refresh(); });
    inside_->followNotices();
    inside_->followAttacks();
}

CityMgr::~CityMgr() = default;

void CityMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    guard("the log of attacks", [&] { blocks.read(inside_->island_tips_log); });
    // A field that is missing gives 0, which storesSpill takes as not told.
    inside_->dayEnd = readField(blocks.info, dayEndField, std::int64_t(0));
    // The same step as the rule of getMainCity, so the buffs on production are in the books before
    // the notices are reckoned from them.
    game.books.change([](Ledger& me) { takeProductionBuffs(me); });
    inside_->watch.begin();
    inside_->renewNotices(JobKind::build);
    inside_->renewNotices(JobKind::train);
    game.get<PushNoticeHelp>().push(PnId::RES_PRODUCE_F);
}

void CityMgr::Inside::ended(const Job& job)
{
    // Once the job is gone from the list, help can be asked for a later one of the same kind.
    std::erase_if(helped, [&](const Job& one) { return one.is(job); });
    renewNotices(job.kind);
    // What the army is worth has changed, and only an answer brings the lord's new power.
    if (!rowOf(job.kind).collected)
        city.requestSoldierAddition();
}

// Only a cure needs more here: the healed are back in the army, so the soldiers are asked for
// anew.
void CityMgr::Inside::collected(const Job& job)
{
    if (job.kind != JobKind::cure)
        return;
    city.sendGetUserSoldierMsgToServer();
    game.prompts->showMsg("hospital_treatmentC");
}

// Builders are told apart by their crew, recruits by their kind.
static Notice noticeOf(const Job& job)
{
    // The crew's number serves as the notice's id, so two buildings under way get a notice each.
    // Recruits take the number of their kind and bring words that name the soldier.
    if (job.kind == JobKind::build)
        return {job.queue, double(job.end)};
    return {job.kindNumber(), double(job.end), tr("remind_tips4", tr("arms_name_" + job.subject))};
}

// The moment when the last of his farms and mines is full.
static std::vector<Notice> whenAllIsRipe(const Town& town)
{
    // Works out for each producer when it reaches its limit, and keeps the latest moment. With a
    // limit of 1000, 400 made and a speed of 0.5 + 0.1, that is 600 / 0.6 = 1000 seconds from now.
    // Buildings without a base speed are passed over, which also keeps the division from zero.
    double full = 0;
    for (const auto& [slot, building] : town.city.building_list)
        if (const auto made = town.productionAt(slot); made && made->base_speed > 0)
            full = std::max(full, double(town.now) +
                                      double(made->h_limit - made->amount) / (made->base_speed + made->extra_speed()));
    // Gives one notice, or an empty list when nothing in the city produces.
    return std::vector<Notice>(full > 0 ? 1 : 0, {1, full});
}

// Registers how the due moments are found. The functions read the town when they are called, so
// they give the jobs of that moment and not those of the registration.
void CityMgr::Inside::followNotices()
{
    for (const auto& [id, kind] :
         {std::pair{PnId::BUILD_FREE, JobKind::build}, {PnId::SOLDIER_RECRUIT, JobKind::train}})
        game.get<PushNoticeHelp>().follow(id, [this, kind] {
            std::vector<Notice> due;
            for (const Job& job : city.town().jobs())
                if (job.kind == kind)
                    due.push_back(noticeOf(job));
            return due;
        });
    game.get<PushNoticeHelp>().follow(PnId::RES_PRODUCE_F, [this] { return whenAllIsRipe(city.town()); });
    // A harvest empties a producer and so moves the moment when all is full.
    game.events.addTaskListener(city, CityEvent::COLLECT_RES,
                                [this](const TaskEvent&) { game.get<PushNoticeHelp>().push(PnId::RES_PRODUCE_F); });
}

void CityMgr::Inside::renewNotices(JobKind kind)
{
    // Only building and training have notices to renew here. The old ones are cancelled before the
    // new are pushed, or a job whose end has moved could be announced at its former time too.
    if (kind != JobKind::build && kind != JobKind::train)
        return;
    const PnId id = kind == JobKind::build ? PnId::BUILD_FREE : PnId::SOLDIER_RECRUIT;
    game.get<PushNoticeHelp>().cancel(id);
    game.get<PushNoticeHelp>().push(id);
}

// An attack is told at once when the player is in his city, and otherwise kept until he enters it.
// On entering, the worst attack of the login log may join those that were kept.
void CityMgr::Inside::followAttacks()
{
    game.events.addTaskListener(city, PlotEvent::EnterCity, [this](const TaskEvent&) {
        const IslandAttack* worst = island_tips_log.worst();
        std::vector<IslandAttack> all = untold().attacks;
        // The store is emptied before anything is announced, so the next visit doesn't tell the
        // same attacks again.
        if (!all.empty())
            keep({});
        // The log has its say only while no attack has been announced, and only from the lord
        // level that "ISRES" asks for.
        if (!fireCity && worst && game.unlocks.reaches(Fact::lordLevel, game.unlocks.getConfigById("ISRES").lord_lv)) {
            // Two attacks count as one when their written records are equal. With A and B kept and
            // B the worst, B is taken out and put in front, so the player hears of B and then of
            // A.
            std::erase_if(all, [&](const IslandAttack& attack) {
                return writeRecord(attack) == writeRecord(*worst); // the log has it, too
            });
            all.insert(all.begin(), *worst);
        }
        for (const IslandAttack& attack : all)
            announce(attack);
    });
    onPush(city, push::islandAttacked, [this](const auto& attacks) {
        for (const auto& [number, attack] : attacks)
            if (attack.isNews() && inCity()) {
                announce(attack);
            } else if (attack.isNews()) {
                // Read, extended and written back for each attack, so several in one push add up
                // and those kept earlier stay.
                Untold all = untold();
                all.attacks.push_back(attack);
                keep(all);
            }
    });
}

Untold CityMgr::Inside::untold() const
{
    Untold kept;
    // The list is assigned only when the whole record has been read, so a half-read one isn't
    // returned.
    guard("untold attacks", [&] { kept = readRecord<Untold>(game.device.local.getData(untoldPlace())); });
    return kept;
}

bool CityMgr::Inside::inCity() const
{
    // While there is no scene yet he counts as being elsewhere, and attacks are kept.
    return game.scenes.getScene() && game.scenes.getScene()->getSceneId() == User::cityScene;
}

void CityMgr::Inside::announce(const IslandAttack& attack)
{
    // From here on, entering the city no longer brings up the worst attack of the log.
    fireCity = true;
    if (attack.hasCost())
        city.reslandIsAttacked = true;
    game.scenes.openSeq("app.city.view.AttacedTipView", attack);
}

// Made anew from the books at each call. A Town held across a change, as in `upgrade`, should be
// used for what was true before it.
Town CityMgr::town() const
{
    return townOf(game.books);
}

std::optional<Job> CityMgr::workAt(int slot) const
{
    const Town now = town();
    auto work = now.workAt(slot);
    // While a composition time is set, the diamond factory shows its composition in place of any
    // other work. The last value is the time still left: an end at 500 seen at 200 gives 300.
    if (compositionTime > 0 && now.at(slot) && now.at(slot)->build_id == BuildId::diamondFactory)
        work = Job{JobKind::composition, slot, BuildId::diamondFactory, 0, compositionTime, compositionTime - now.now};
    return work ? std::optional(inside_->watch.withLength(*work)) : std::nullopt;
}

std::optional<Production> CityMgr::productionAt(int slot) const
{
    // What the harvests know of a tap on this slot goes into the reckoning, so a producer just
    // tapped isn't shown as still full while its request waits.
    return town().productionAt(slot, inside_->harvests.tappedAt(slot));
}

void CityMgr::build(int slot, const std::string& kind, bool atOnce, Owner& owner, Then then)
{
    // With no crew free, crew 1 is named all the same, so the order carries a number of at least
    // 1. The job that is bought whole has queue 0, since no crew works on it.
    const int queue = std::max(town().getUnusedQueue(), 1);
    inside_->ask(inside_->send.add, {kind, slot, queue, atOnce}, owner, std::move(then),
                 inside_->end(atOnce, {.slot = slot, .subject = kind, .amount = 1, .queue = atOnce ? 0 : queue}));
}

void CityMgr::upgrade(int slot, bool atOnce, Owner& owner, Then then)
{
    const Town now = town();
    // The lines below read the building at this slot, so an empty slot must stop the order here.
    require(now.at(slot), "nothing stands there");
    if (!harvestOverflows(slot)) // what the stores can't hold stays where it is
        inside_->reap(slot);
    // The amount of a building job is the level it leads to: a building at level 4 gives a job
    // with amount 5.
    Job job{.slot = slot, .subject = now.at(slot)->build_id, .amount = now.getBuildLvByIdu(slot) + 1};
    if (atOnce)
        return inside_->ask(inside_->send.immediatelyBuildingUpgrade, {slot, upgradeAtOnce}, owner, std::move(then),
                            inside_->end(true, job));
    job.queue = std::max(now.getUnusedQueue(), 1);
    inside_->ask(inside_->send.buildingUpgrade, {slot, job.queue}, owner, std::move(then), inside_->end(false, job));
}

void CityMgr::move(int slot, int to, Owner& owner, Then then)
{
    inside_->ask(inside_->send.move, {slot, to}, owner, std::move(then), [this] { moved.raise(); });
}

void CityMgr::demolish(int slot, Owner& owner, Then then)
{
    // Unlike an upgrade, this doesn't ask whether the stores can hold the harvest, for nothing can
    // stay in a building that is pulled down. `ask` then sends the harvest ahead of the order.
    inside_->reap(slot);
    inside_->ask(inside_->send.agreeDelete, {slot}, owner, std::move(then));
}

void CityMgr::train(int slot, const std::string& soldier, int count, bool atOnce, Owner& owner, Then then)
{
    // For training, the job's amount is the number of recruits and its subject their kind.
    inside_->ask(inside_->send.trainSoldier, {slot, soldier, count, atOnce}, owner, std::move(then),
                 inside_->end(atOnce, {JobKind::train, slot, soldier, count}));
}

void CityMgr::cure(const Items& wounded, bool atOnce, Owner& owner, Then then)
{
    // The job names the hospital and not the wounded; who is to be healed stands only in the
    // order.
    const int slot = town().slotOf(BuildId::hospital);
    inside_->ask(inside_->send.cureSoldier, {slot, wounded, atOnce}, owner, std::move(then),
                 inside_->end(atOnce, {JobKind::cure, slot, BuildId::hospital}));
}

void CityMgr::upgradeSoldier(const std::string& soldier, bool atOnce, Owner& owner, Then then)
{
    const int slot = town().slotOf(BuildId::trainingGround);
    const Job job{JobKind::soldierUpgrade, slot, soldier, town().soldierLv(soldier) + 1};
    // The order names the payment only when the upgrade is bought whole. The message comes in both
    // cases, before the watch is told of the job.
    inside_->ask(inside_->send.soldierLvUp, {slot, soldier, atOnce ? std::optional(forDiamonds) : std::nullopt}, owner,
                 std::move(then), [this, soldier, end = inside_->end(atOnce, job)] {
                     game.prompts->showMsg(tr("barracks_tips3", tr("arms_name_" + soldier)));
                     end();
                 });
}

void CityMgr::dismiss(const std::string& soldier, int count, bool wounded, Owner& owner, Then then)
{
    // Dismissing starts no job, so the follow-up just shows a message. The mark for the wounded is
    // 1 or left out.
    inside_->ask(
        inside_->send.fireSoldier, {soldier, count, wounded ? std::optional(1) : std::nullopt}, owner, std::move(then),
        [this, soldier, count] { game.prompts->showMsg(tr("barracks_tips2", count, tr("arms_name_" + soldier))); });
}

void CityMgr::study(const std::string& technology, bool atOnce, Owner& owner, Then then)
{
    const int slot = town().slotOf(BuildId::institute);
    // Both actions have the same type, so the choice gives a reference to a member and no
    // temporary copy. `ask` relies on that, as it uses the action later.
    inside_->ask(atOnce ? inside_->send.immediatelyStudyTech : inside_->send.studyTech, {slot, technology}, owner,
                 std::move(then),
                 inside_->end(atOnce, {JobKind::research, slot, technology, town().techLv(technology) + 1}));
}

void CityMgr::buySecondQueue()
{
    // The order takes its number from the first row of the table, so there must be one and its id
    // must be numeric.
    inside_->ask(inside_->send.buySecondQueue, {std::stoi(town().tables.secondQueue.begin()->id)}, *this, {});
}

void CityMgr::finishFree(const Job& job)
{
    // The order names only the crew, so the job has to be one that a crew works on.
    inside_->ask(inside_->send.freeBuild, {job.queue}, *this, {});
}

void CityMgr::finishNow(const Job& job, Owner& owner, Then then)
{
    // The window may have held its job for a while. If that job is over, or another runs in its
    // place, nothing is sent and `then` isn't called, so nobody pays for the wrong one.
    const auto still = town().job(job.kind, job.slot);
    if (!still || !still->is(job))
        return;
    const CityActions& send = inside_->send;
    switch (job.kind) {
    case JobKind::build:
        // Near enough to its end, a building is finished for nothing; this is checked first so
        // that he doesn't pay for it.
        if (town().canFinishFree(*still))
            return inside_->ask(send.freeBuild, {job.queue}, owner, std::move(then));
        return inside_->ask(send.immediatelyBuildingUpgrade, {job.slot}, owner, std::move(then));
    // Soldier upgrades and research use the finishing actions rather than those that start a job,
    // because these check for a job already over before they are sent.
    case JobKind::soldierUpgrade:
        return inside_->ask(send.finishSoldierLvUp, {job.slot, job.subject, forDiamonds}, owner, std::move(then));
    case JobKind::research:
        return inside_->ask(send.finishStudy, {job.slot, job.subject}, owner, std::move(then));
    default:
        return inside_->fetch(job, forDiamonds, owner, std::move(then));
    }
}

void CityMgr::collect(const Job& job)
{
    // A cure is fetched with type 0, a batch of recruits without any. Neither is the value for
    // diamonds that finishNow passes.
    inside_->fetch(job, job.kind == JobKind::cure ? std::optional(0) : std::nullopt, *this, {});
}

void CityMgr::speedUp(const Job& job, const std::string& item, int count, Owner& owner, Then then)
{
    // The crew is named only when the job has one; its number tells two buildings under way apart.
    const UseOnCity order{item, int(job.kind), count, job.slot,
                          job.queue > 0 ? std::optional(job.queue) : std::nullopt};
    inside_->ask(inside_->send.buildUseItem, order, owner, std::move(then), [this, job, item, count] {
        game.tracking.useItem(item, count);
        // The end has moved, so notices set for the old one no longer fit.
        inside_->renewNotices(job.kind);
        // Recruits who are ready because of the items are fetched right away, so the player
        // needn't tap once more. The batch is read anew, as the answer has changed the books.
        if (const auto batch = town().job(JobKind::train, job.slot); batch && batch->left(town().now) == 0)
            collect(*batch);
    });
}

// Help is open to a kind of job that has a help number, once the alliance is unlocked, and once
// for each job.
bool CityMgr::canGetHelp(const Job& job) const
{
    return rowOf(job.kind).help != 0 && game.unlocks.whyLocked("UNION").empty() &&
           std::ranges::none_of(inside_->helped, [&](const Job& one) { return one.is(job); });
}

void CityMgr::askForHelp(const Job& job)
{
    hasAskedForHelp(job);
    game.routes.goTo("askHelp", {{"build_idu", job.slot}, {"type", rowOf(job.kind).help}});
}

void CityMgr::hasAskedForHelp(const Job& job)
{
    // Checked here as well, so a second call neither adds the job twice nor raises `changed`.
    if (!canGetHelp(job))
        return;
    inside_->helped.push_back(job);
    changed.raise();
}

void CityMgr::canAskAgain()
{
    inside_->helped.clear();
    changed.raise();
}

// Moves the end in the books without asking the server: an end at 1000 less 300 seconds becomes
// 700. A job that no longer runs is left alone, but the notices are renewed in any case.
void CityMgr::decreaseColdTime(const Job& job, std::int64_t seconds)
{
    game.books.change([&](Ledger& me) {
        if (const auto running = townOf(me).job(job.kind, job.slot))
            setEnd(me, job.kind, job.slot, running->end - seconds);
    });
    inside_->renewNotices(job.kind);
}

bool CityMgr::harvestOverflows(int slot) const
{
    const auto made = productionAt(slot);
    // With 900 in store and 300 made, a limit of 1000 overflows. Reaching the limit exactly
    // doesn't count.
    return made && made->amount + game.user.getItem(made->letter) > town().getStoreLimit(made->letter);
}

std::int64_t CityMgr::storesSpill() const
{
    const std::int64_t told = inside_->dayEnd, now = game.books.now();
    if (told == 0)
        return nextDayStart(double(now));
    // Once the told moment has passed, whole days are added until the result lies after now. Two
    // days and an hour later, the division gives 2 and three days are added; exactly at the told
    // moment, one day is.
    return told > now ? told : told + ((now - told) / secondsADay + 1) * secondsADay;
}

void CityMgr::harvest(int slot)
{
    inside_->harvests.pushHarvestRequestToQueue(slot);
}

void CityMgr::refresh()
{
    // The city is asked for after the waiting harvests, so its answer takes them into account. The
    // soldiers don't depend on harvests and are asked for directly.
    inside_->ask(inside_->send.getMainCity, {}, *this, {});
    sendGetUserSoldierMsgToServer();
}

void CityMgr::sendGetUserSoldierMsgToServer()
{
    inside_->send.getUserSoldier();
}

void CityMgr::requestInstituteData()
{
    inside_->send.techView();
}

void CityMgr::requestSoldierAddition()
{
    inside_->send.getSoldierAddition({}, *this, [this](const SoldierAdditions& told) {
        // Built anew from the answer, so an addition that the server no longer names isn't carried
        // over.
        std::map<std::string, Properties> fresh;
        for (const auto& [id, addition] : told)
            fresh[id] = addition.property;
        additions.updateTo(std::move(fresh));
    });
}

void CityMgr::openResProduct()
{
    inside_->send.viewBuilding({castleSlot, viewProduction}, *this,
                               [this](const CastleReport& report) { openView("view.ResThroughputView", report); });
}

void CityMgr::openBuffs(const std::string& firstIndex)
{
    // The window opens only when the answer has come. It gets just the index to begin with, not
    // the report.
    inside_->send.viewBuilding({castleSlot, viewBuffs}, *this, [this, firstIndex](const CastleReport&) {
        openView("view.MainBuildingGainView", firstIndex);
    });
}

void CityMgr::useBuff(const std::string& item, std::int64_t count, Owner& owner, Then then)
{
    // A count of 0 or less leaves the number out of the order, and the tracking then counts one
    // item.
    const UseOnCity order{.item_id = item, .num_item = count > 0 ? std::optional(count) : std::nullopt};
    inside_->ask(inside_->send.buildUseItem, order, owner, std::move(then),
                 [this, order] { game.tracking.useItem(order.item_id, order.num_item.value_or(1)); });
}

void CityMgr::viewExpPool()
{
    inside_->send.expPoolView();
}

// Goes past Inside::ask, so neither harvests are flushed nor jobs compared. The asker hears of
// both outcomes: true after success, false after a refusal.
void CityMgr::pour(const std::string& hero, std::int64_t exp, Owner& owner, std::function<void(bool)> over)
{
    const auto asker = std::make_shared<Signal<bool>>();
    asker->bind(owner, std::move(over));
    inside_->send.expPoolUse(
        {hero, exp}, *this,
        [this, asker](const Poured&) {
            // The event goes out before the asker is told, so its listeners have run by the time
            // the window goes on.
            game.events.dispatchEvent({CityEvent::USE_ALTAR});
            asker->raise(true);
        },
        [asker] { asker->raise(false); });
}

void CityMgr::sendEvaluateGameToServer(int answer)
{
    inside_->send.statIos({answer, textOf(game.device.config.PKG_VERSION)});
}

void CityMgr::openLackResView(const std::string& letter, std::int64_t amount)
{
    // The packs in ItemType must follow P_G in the same order as the letters: the first letter
    // gives P_G, the third P_G + 2. An unknown letter gives a place equal to the size and so an
    // empty item type.
    const auto place = std::ranges::find(resourceLetters, letter) - resourceLetters.begin();
    const ItemType packs = place < std::ssize(resourceLetters) ? ItemType(int(ItemType::P_G) + place) : ItemType{};
    openView("view.UseItemView", UseItemArgs{.itemType = packs, .id = letter, .num = amount});
}

void CityMgr::openBuildSelectView(const Value& kindOrSlot)
{
    // A number is taken as a slot, anything else as the id of a kind of building.
    game.routes.goTo("city_building", {{kindOrSlot.is_number() ? "slot" : "id", kindOrSlot}, {"arrow", true}});
}

void CityMgr::openSpeedUpView(const Job& job)
{
    openView("view.UseItemView", UseItemArgs{.mode = UseItemArgs::Mode::speedUp,
                                             .itemType = rowOf(job.kind).speedUp,
                                             .job = job.kind,
                                             .build_idu = job.slot});
}

}
