/*
 * Masks the first three characters of a uid and decides which ranks show their amount.
 */
#include "welfare/rules/top_ups.h"

namespace vq
{

std::string maskedUid(const std::string& uid)
{
    constexpr std::size_t hidden = 3;
    return "***" + (uid.size() > hidden ? uid.substr(hidden) : std::string());
}

bool showsAmount(int own, int rank)
{
    constexpr int top = 5, last = 10;
    if (own >= 1 && own <= top)
        return true;
    // With own at 7, ranks from 5 on show it; with 0, only rank 10.
    return rank == last || (own > top && rank >= top);
}

}
