#pragma once

#include "ui/lists/list.h"

namespace vq
{

// Faint places behind a grid of icons, for as long as it needn't scroll. `places` is a list with the grid's measures
// and the rows "free_place".
void showFreePlaces(QEScrollList& places, QEScrollList& grid);

}
