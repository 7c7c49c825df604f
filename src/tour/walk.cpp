/*
 * Walks enter a shared list as they are constructed, and all() hands out a sorted copy.
 */
#include "tour/walk.h"

namespace vq
{

namespace
{

std::vector<const Walk*>& written()
{
    static std::vector<const Walk*> walks;
    return walks;
}

}

Walk::Walk(std::string itsName, std::string itsAccount, std::function<void(Visit&)> itsScript, Size itsScreen)
    : name(std::move(itsName)), account(std::move(itsAccount)), script(std::move(itsScript)), screen(itsScreen)
{
    written().push_back(this);
}

std::vector<const Walk*> Walk::all()
{
    std::vector<const Walk*> walks = written();
    // False sorts before true, so each "is not" puts its own kind first; the name decides the
    // rest.
    std::ranges::sort(walks, {}, [](const Walk* walk) {
        return std::tuple(walk->account != atSignIn, walk->account != firstHour, walk->name);
    });
    return walks;
}

}
