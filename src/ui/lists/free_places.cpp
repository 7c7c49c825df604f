#include "ui/lists/free_places.h"

namespace vq
{

void showFreePlaces(QEScrollList& places, QEScrollList& grid)
{
    constexpr std::size_t moreThanSeen = 60;
    if (places.getCounts() == 0)
        places.show(std::vector<int>(moreThanSeen), [](ListRow&, const int&) {});
    places.setScrollEnabled(false);
    grid.getCounts(); // it has heard of everything now
    places.visible(grid.isSideTop() && !grid.isSideBottom());
}

}
