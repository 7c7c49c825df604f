/*
 * Finds out which jobs began or ended by comparing two snapshots of what runs. A change in a
 * watched record, or the alarm at the next known end, leads to review(), which swaps running_ for
 * a new snapshot and tells of the differences. doneAtOnce() and answered() cover jobs that may
 * begin and end between two snapshots. over_ remembers ended jobs, so that a late reply can't
 * revive them. Nothing is compared before begin() has taken the first snapshot.
 */
#include "city/model/job_watch.h"

#include "city/model/city_mgr.h"
#include "game/call_at.h"
#include "game/game.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

namespace
{

// The match ignores the end time, so a job that was sped up is still the same one. The pointer
// leads into `jobs` and is good only until that vector changes.
const Job* among(const std::vector<Job>& jobs, const Job& wanted)
{
    const auto found = std::ranges::find_if(jobs, [&](const Job& job) { return job.is(wanted); });
    return found == jobs.end() ? nullptr : &*found;
}

std::vector<std::string> unlockedTechnologies(const Town& town)
{
    std::vector<std::string> ids;
    for (const auto& [key, row] : town.tables.technologies)
        if (row.lv == 1 && town.techIsUnlocked(row.id))
            ids.push_back(row.id);
    return ids;
}

}

JobWatch::JobWatch(CityMgr& manager) : city_(manager)
{
    const auto soon = [this](const auto&...) { reviewSoon(); };
    city_.city.building_list.bindUpdate(*this, soon);
    city_.city.queue.bindUpdate(*this, soon);
    city_.soldiers.bindUpdate(*this, soon);
    city_.research.tech.bindUpdate(*this, soon);
    city_.buffs.gain_list.bindUpdate(*this, soon);
    city_.buffs.guild.bindUpdate(*this, soon);
    city_.compositionTime.bindWrites(*this, soon);
    city_.game.get<UserLordMgr>().lord.lv.bindWrites(*this, soon);
    // Training that is over but still among the town's jobs is told again on each entry into the
    // city.
    city_.game.events.addTaskListener(*this, PlotEvent::EnterCity, [this](const TaskEvent&) {
        const Town town = city_.town();
        for (const Job& job : town.jobs())
            if (job.kind == JobKind::train && job.left(town.now) == 0)
                tell(PlotEvent::TrainComplete, {{"id", job.subject}});
    });
}

void JobWatch::begin()
{
    // Both snapshots must be there before begun_ is set, or the first review would report
    // everything that runs or is unlocked as new.
    running_ = runningNow();
    unlocked_ = unlockedTechnologies(city_.town());
    begun_ = true;
    setAlarm();
}

std::vector<Job> JobWatch::runningNow() const
{
    const Town town = city_.town();
    std::vector<Job> jobs = town.getTimeQueue();
    for (const auto& [slot, building] : town.city.building_list)
        if (const auto work = city_.workAt(slot); work && work->end > town.now)
            jobs.push_back(*work);
    // If the end of a job was noticed at 1000, a reply that puts its end at 990 or 1000 is stale
    // and dropped. An end at 1300 means that the same kind of work was ordered anew, and it counts
    // as running.
    std::erase_if(jobs, [this](const Job& job) {
        const Job* before = among(over_, job);
        return before && job.end <= before->end;
    });
    return jobs;
}

Job JobWatch::withLength(Job job) const
{
    // If a job was seen with a total of 600 and now reads 400, it keeps 600. One that isn't in
    // running_ keeps its own total.
    if (const Job* seen = among(running_, job))
        job.total = std::max(job.total, seen->total);
    return job;
}

void JobWatch::reviewSoon()
{
    // Shares alarm_ with the clock's alarm. Ending it merges several changes within a frame into
    // one review, and review() sets the clock's alarm again.
    alarm_.end();
    city_.game.timers.performWithDelay(
        alarm_, [this] { review(); }, 0);
}

void JobWatch::setAlarm()
{
    const Town town = city_.town();
    std::vector<std::int64_t> moments{town.now + town.getQueueFinishTime()};
    for (const Job& job : running_)
        moments.push_back(job.end);
    for (const auto& [item, gain] : town.buffs.gain_list)
        moments.push_back(gain.end_time);
    // With no time left in the queue, the first moment equals now and goes too. A moment that has
    // passed would otherwise be the smallest and hide the next real one.
    std::erase_if(moments, [&](std::int64_t moment) { return moment <= town.now; });
    callAt(city_.game, alarm_, moments.empty() ? 0 : double(std::ranges::min(moments)), [this] { review(); });
}

void JobWatch::review()
{
    if (!begun_)
        return;
    // running_ is replaced before anybody is told, so a listener that comes back here meets the
    // new state and the same difference isn't told twice.
    const std::vector<Job> running = runningNow(), before = std::exchange(running_, running);
    setAlarm();
    city_.changed.raise();
    for (const Job& job : before)
        if (!among(running, job))
            ended(job);
    for (const Job& job : running)
        if (!among(before, job))
            started(job);
    tellOfUnlocks();
}

void JobWatch::doneAtOnce(const Job& job)
{
    // The review comes first, so listeners to `changed` have heard of the new records before the
    // end is told.
    review();
    ended(job);
    if (rowOf(job.kind).collected)
        collected(job);
}

void JobWatch::answered(const Job& job, std::int64_t ordered)
{
    const Town town = city_.town();
    const auto work = town.job(job.kind, job.slot);
    const Job* over = among(over_, job);
    // A job that still has time left is for review() to tell. For an order at 100, an end noticed
    // at 103 has been told already, while one at 90 belongs to an earlier job. In that last case
    // the new job came and went unseen, so both its start and its end are told here.
    if ((work && work->left(town.now) > 0) || (over && over->end >= ordered))
        return;
    started(job);
    ended(job);
}

void JobWatch::started(const Job& job)
{
    if (job.kind == JobKind::train)
        tell(PlotEvent::StartTrain, {{"id", job.subject}});
    if (job.kind == JobKind::cure)
        tell(CityEvent::START_CURE);
    city_.jobStarted.raise(job);
}

void JobWatch::ended(const Job& job)
{
    // Keeps one entry for each job. Its end becomes the moment of notice, which answered()
    // compares with the moment of the order.
    std::erase_if(over_, [&](const Job& before) { return before.is(job); });
    over_.push_back(job);
    over_.back().end = city_.town().now;
    city_.jobEnded.raise(job);
    const Value risen{{"id", job.subject}, {"lv", job.amount}};
    switch (job.kind) {
    case JobKind::build:
        // The amount of a building job is the level reached: 1 means newly built, 2 or more an
        // upgrade.
        tell(job.amount == 1 ? CityEvent::BUILDING_BUILD : CityEvent::BUILDING_LVUP,
             {{"building", job.subject}, {"build_idu", job.slot}, {"lv", job.amount}});
        if (job.amount == 1)
            tell(PlotEvent::BuildComplete, {{"build", job.subject}});
        return;
    case JobKind::train:
        return tell(PlotEvent::TrainComplete, {{"id", job.subject}});
    case JobKind::soldierUpgrade:
        return tell(CityEvent::SOLDIER_LV_UP, risen);
    case JobKind::research:
        return tell(CityEvent::TECHNOLOGY_LVUP, risen);
    // These have no event of their own on the bus; jobEnded is all that tells of them.
    case JobKind::cure:
    case JobKind::composition:
        return;
    }
}

void JobWatch::collected(const Job& job)
{
    city_.jobCollected.raise(job);
    if (job.kind != JobKind::train)
        return;
    tell(CityEvent::TRAIN_SOLDIER, {{"id", job.subject}, {"num", job.amount}});
    tell(PlotEvent::HarvestSoldiers, {{"id", job.subject}});
}

void JobWatch::tellOfUnlocks()
{
    const std::vector<std::string> open = unlockedTechnologies(city_.town()), before = std::exchange(unlocked_, open);
    for (const std::string& id : open)
        if (std::ranges::count(before, id) == 0)
            tell(CityEvent::TECHNOLOGY_UNLOCK, {{"id", id}});
}

void JobWatch::tell(const char* event, Value fields) const
{
    city_.game.events.dispatchEvent({event, std::move(fields)});
}

}
