/*
 * Names jobs for the help lists and counts the goddess's helps from a request's age alone, so
 * nothing about them is stored here; nextGoddessHelp relies on goddessHelps for the count.
 */
#include "guild/rules/help.h"

namespace vq
{

namespace
{

constexpr std::int64_t firstHelp = 6;

}

HelpedJob helpedJob(const Job& job, const std::string& building)
{
    HelpedJob it;
    it.type = rowOf(job.kind).help;
    it.idu = job.slot;
    it.build_id = building;
    // subject() and level() choose by type, so only the fields of the job's own kind are filled.
    if (job.kind == JobKind::build)
        it.lv = job.amount;
    else if (job.kind == JobKind::research)
        it.tech_id = job.subject, it.tech_lv = job.amount;
    else
        it.soldier_id = job.subject, it.soldier_lv = job.amount;
    return it;
}

std::optional<JobKind> kindOfHelp(int type)
{
    for (const JobKind kind : {JobKind::build, JobKind::research, JobKind::soldierUpgrade})
        if (rowOf(kind).help == type)
            return kind;
    return {};
}

const GoddessLevel& goddessLevel(Tables& tables, int level)
{
    return tables.get<GoddessLevel>().at(std::to_string(std::clamp(level, 1, highestGoddess(tables))));
}

int highestGoddess(Tables& tables)
{
    // Needs rows numbered from "1" without gaps, as goddessLevel uses this size as a key.
    return int(tables.get<GoddessLevel>().size());
}

int goddessHelps(const GoddessLevel& goddess, std::int64_t age)
{
    // Ages 6 to 305 give 1, and 306 gives 2. Without the check age 5 would give 1 too, as division
    // rounds towards zero.
    const std::int64_t given = age < firstHelp ? 0 : (age - firstHelp) / GoddessLevel::pace + 1;
    return int(std::min<std::int64_t>(given, goddess.help_num));
}

std::optional<std::int64_t> nextGoddessHelp(const GoddessLevel& goddess, std::int64_t age)
{
    const int given = goddessHelps(goddess, age);
    return given < goddess.help_num ? std::optional(firstHelp + given * std::int64_t(GoddessLevel::pace))
                                    : std::nullopt;
}

}
