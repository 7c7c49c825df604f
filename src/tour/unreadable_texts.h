#pragma once

#include <string>
#include <vector>

namespace vq
{

class Stage;

// What nobody can read on the screen as it is: texts that are cut off, letters that had to shrink too much for their
// place, lines that run over one another or out of the screen. Only what lies in front counts. For languages whose
// words are longer, or higher, than the English ones that a screen was drawn for.
std::vector<std::string> unreadableTexts(Stage& stage);

}
