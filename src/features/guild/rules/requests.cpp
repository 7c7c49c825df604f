/*
 * Undoes AnswerApplicants::of by splitting at each comma; "7,,9" yields an empty uid in between.
 */
#include "guild/rules/requests.h"

#include <ranges>

namespace vq
{

std::vector<std::string> AnswerApplicants::uids() const
{
    std::vector<std::string> all;
    for (const auto part : std::views::split(fid_arr, ','))
        all.emplace_back(part.begin(), part.end());
    return all;
}

}
