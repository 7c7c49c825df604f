#pragma once

#include "hero/rules/attributes.h"
#include "ui/icons/icon.h"
#include "ui/widgets/stars.h"
#include "ui/widgets/upgrade_panel.h"

// How heroes look in all their windows.

namespace vq
{

class QEProgressBar;
struct SoulStones;

// His head in the frame of his rank.
IconData portraitOf(const Hero& hero);
// The model of his whole figure, for showing large.
std::string largeModelOf(const std::string& id);

// Each in its colour; the label needs an outline or a dark ground.
void showQuality(QELabel& label, int quality);
void showRank(QELabel& label, int rank);
std::string rankEmblem(int rank);
// The light around one who is presented.
Color lightOfQuality(int quality);

// After a rise in level the bar first fills up, and then begins anew.
void showExp(QEProgressBar& bar, const Hero& hero, int levelsGained = 0);

// How far the soul stones for his next step have been gathered.
void showGathered(QEProgressBar& bar, const SoulStones& stones);

// 0.15 and -0.15 are "15%".
std::string percentOf(double share);
// What a team skill does, with its figure in a colour; empty for one that does nothing.
std::string teamSkillEffect(const std::string& skill, std::string_view color);

// Before and after, a line each: the five points that a level adds, and the attributes that have risen.
std::vector<Upgrade::Line> growthLines(const Hero& before, const Hero& after);
std::vector<Upgrade::Line> risenLines(const Attributes& before, const Attributes& after);

// Gives the guide a part of a list's row under a name, until the row is filled anew.
void markInRow(Game& game, Node& part, const std::vector<std::string>& controlIds);

}
