/*
 * Fills the backing list with sixty blank entries the first time the grid fits, and afterwards
 * just shows or hides it.
 */
#include "ui/lists/free_places.h"

namespace vq
{

void showFreePlaces(QEScrollList& places, QEScrollList& grid)
{
    constexpr std::size_t moreThanSeen = 60;
    grid.getCounts(); // brings the list up to date
    const bool fits = grid.isSideTop() && !grid.isSideBottom();
    if (fits && places.getCounts() == 0)
        places.show(std::vector<int>(moreThanSeen), [](ListRow&, const int&) {});
    places.setScrollEnabled(false);
    places.visible(fits);
}

}
