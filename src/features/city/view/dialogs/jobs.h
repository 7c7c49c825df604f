#pragma once

#include "city/rules/job.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

class QEProgressBar;

// What it costs to finish a job now. The question ends with the job.
Spending priceToFinish(Game& game, const Job& job);
// Asks whether the player will spend the diamonds that finish a job now, if it costs any, and has it done.
void askToFinish(Game& game, const Job& job);

// Offers the second crew of builders, or says that it is there already. `withTimeLeft` is for a crew that would leave
// before the work is done.
void openBuyQueueView(Game& game, bool withTimeLeft = false);

// Harvests a producer; asks first when the store can't take it all.
void askToHarvest(Game& game, int slot);

// The small picture on a job's bar.
std::string pictureOf(const Job& job);

// Lets a bar fill towards a job's end, or drain, with the time left on it. Without a job that runs it is hidden.
enum class BarRuns { filling, draining };
void followJob(QEProgressBar& bar, Game& game, const std::optional<Job>& job, BarRuns runs = BarRuns::filling);

}
