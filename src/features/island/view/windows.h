#pragma once

#include "island/rules/island.h"
#include "ui/view.h"
#include "ui/widgets/score_bar.h"

// What the windows of the islands share.

namespace vq
{

// The day's victories with their chests, which open by a tap.
ScoreBar::Score dailyVictories(Game& game);

// What stands on a point, as its holder has it.
std::string pictureOfPoint(Game& game, const std::string& id, const IslandPoint& point);
// Shows the same in a square with sides of `room`, for a list. An id that is no point's stands for a castle.
void showPlace(Game& game, Sprite& picture, const std::string& id, float room, bool ofLord = false);

// "Iron ×39.0k and Rice ×12.5k"
std::string lootText(const Items& loot);

// A higher VIP level allows more of something: the question, and the way there.
void offerVip(Game& game, Owner& owner, const char* question);

}
