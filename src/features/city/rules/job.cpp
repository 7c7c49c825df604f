/*
 * Keeps one table of what sets the kinds of job apart and answers from it, reads the number in a
 * soldier's name, and finds what still holds up a planned job.
 */
#include "city/rules/job.h"

#include "core/parsing.h"

namespace vq
{

int Job::kindNumber() const
{
    // Drops the leading letter, so "S7" gives 7. The check for empty comes first because substr(1)
    // throws on an empty string.
    return subject.empty() ? 0 : int(numberIn(subject.substr(1)).value_or(0));
}

const JobRow& rowOf(JobKind kind)
{
    using enum JobKind;
    static constexpr JobRow rows[] = {
        {build, ItemType::SPDB, 1, false, "castle_cImmediately", "word_uI", "build_upgrade_finished_immed"},
        {train, ItemType::SPDS, 0, true, "castle_cImmediately", "word_cI", "barracks_soldiers_finish_immed"},
        {cure, ItemType::TAP, 0, true, "hospital_Itreatment", "word_cI", "hospitalBuilding_finish_immed"},
        {soldierUpgrade, ItemType::SPD, 3, false, "castle_cImmediately", "word_cI", "traning_soldier_immed"},
        {research, ItemType::SPDR, 2, false, "castle_cImmediately", "word_cI", "insituteBuilding_finish_immed"},
        {composition, ItemType{}, 0, true, "", "", ""}, // it can't be hurried
    };
    const auto row = std::ranges::find(rows, kind, &JobRow::kind);
    require(row != std::end(rows), "there is no such kind of job");
    return *row;
}

const Requirement* Plan::firstUnmet(bool forDiamonds) const
{
    // The order of the conditions decides which one is reported. The pointer leads into this
    // plan's own vector, so it mustn't outlive the plan.
    const auto found = std::ranges::find_if(
        requirements, [&](const Requirement& one) { return !one.met && !(forDiamonds && one.canBeBought()); });
    return found == requirements.end() ? nullptr : &*found;
}

}
