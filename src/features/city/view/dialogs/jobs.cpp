/*
 * Prices and finishes jobs, and holds the dialogs for the second crew of builders and for a
 * harvest that overflows. A job passed in is a snapshot, so pricing first looks up what stands in
 * its kind and slot now. spendDiamonds gets the price as one function and the deed as another.
 * followJob stands apart: it works from its own copy of the job and the server's clock, without
 * the town.
 */
#include "city/view/dialogs/jobs.h"

#include "city/view/dialogs/dialog.h"
#include "core/time_text.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

namespace
{

// As it stands now: shorter, if the guild has helped.
std::optional<Job> stillRunning(const Town& town, const Job& job)
{
    const auto now = town.job(job.kind, job.slot);
    // The slot may hold another job by now; is() tells them apart, and the result is then empty.
    return now && now->is(job) ? now : std::nullopt;
}

}

Spending priceToFinish(Game& game, const Job& job)
{
    const Town town = game.get<CityMgr>().town();
    const auto running = stillRunning(town, job);
    const bool isFree = running && town.canFinishFree(*running);
    // The job as it stands now sets the price; the one passed in serves only when that has gone.
    const int price = isFree ? 0 : int(town.getNeedDiamond(running.value_or(job)));
    const JobRow& row = rowOf(job.kind);
    return {.num = price,
            .tips = tr(row.question, price),
            .promptKey = row.promptKey,
            .about = running && running->left(town.now) > 0};
}

void askToFinish(Game& game, const Job& job)
{
    CityMgr& city = game.get<CityMgr>();
    const auto offer = [&game, job] { return priceToFinish(game, job); };
    const auto finish = [&city, job] { city.finishNow(job, city); };
    // Goes by the price of this moment: zero finishes without a question. Otherwise a job that has
    // left its slot is dropped silently.
    if (offer().num == 0)
        finish();
    else if (stillRunning(city.town(), job))
        spendDiamonds(game, offer, city, finish);
}

void openBuyQueueView(Game& game, bool withTimeLeft)
{
    CityMgr& city = game.get<CityMgr>();
    if (city.town().getMaxQueueNum() > 1 && !withTimeLeft)
        return game.prompts->showMsg("castle_name_B3");
    const auto offer = [&city, withTimeLeft] {
        const Town town = city.town();
        // Needs at least one row in the table; the first is the one on offer. A duration_time of
        // 172800 is told as 172800 / 86400 = 2 days.
        const SecondQueueOffer& crew = town.tables.secondQueue.begin()->row;
        Spending spending{.num = int(crew.price),
                          .tips = tr(withTimeLeft ? "queue_tips2" : "queue_tips1", double(crew.duration_time) / 86400),
                          .promptKey = "build_second_queue"};
        if (withTimeLeft)
            spending.moreTips = named("remaining_time", getTimeString(double(town.getQueueFinishTime())));
        return spending;
    };
    spendDiamonds(game, offer, city, [&city] { city.buySecondQueue(); });
}

void askToHarvest(Game& game, int slot)
{
    constexpr auto question = "app.city.view.StoreFull";
    CityMgr& city = game.get<CityMgr>();
    if (!city.harvestOverflows(slot))
        return city.harvest(slot);
    // Another tap while the question is open does nothing. A slot that fits has been harvested
    // above, open question or not.
    if (game.scenes.getScene()->views.get(question))
        return;
    askToConfirm(game, {.text = "castle_tips7", .viewId = question}, city, [&city, slot] { city.harvest(slot); });
}

std::string pictureOf(const Job& job)
{
    switch (job.kind) {
    case JobKind::build:
        return job.amount > 1 ? "upgrade_icon" : "build_icon";
    case JobKind::train:
    case JobKind::soldierUpgrade: {
        constexpr int types = 5; // "S1" to "S5" are of the types 1 to 5, "S6" is of type 1 again
        // The number 5 gives (5 - 1) % 5 + 1 = 5, and 7 gives 6 % 5 + 1 = 2; anything below 1
        // counts as 1.
        return fmt::format("{}_trainFinish", barracksFor((std::max(job.kindNumber(), 1) - 1) % types + 1));
    }
    case JobKind::cure:
        return "B17Curing";
    case JobKind::research:
        return "icon_study";
    case JobKind::composition:
        return "D_80_80";
    }
    return {};
}

void followJob(QEProgressBar& bar, Game& game, const std::optional<Job>& job, BarRuns runs)
{
    constexpr int tickTag = 9103;
    const bool running = job && job->left(std::int64_t(game.serverTime.now())) > 0;
    bar.visible(running);
    // Stopped even when no new job runs, or the old tick would go on under the hidden bar.
    bar.stop(tickTag);
    if (!running)
        return;
    const auto tick = [&bar, &clock = game.serverTime, job = *job, runs] {
        const auto done = float(job.done(clock.now()));
        bar.updateScale(runs == BarRuns::filling ? done : 1 - done);
        bar.setTime(double(job.left(std::int64_t(clock.now()))));
    };
    tick();
    bar.schedule(tick, 0.25, 0, tickTag);
}

}
