#pragma once

#include "scene/particles.h"
#include "scene/sprite.h"
#include "scene/text/label.h"

// Stock effects: each starts at once on the node it is given and ends with it. Durations are seconds, distances design
// units. What is said to go on runs until the node leaves or its actions are stopped.

namespace vq
{

// ---- Those that the game uses

void bigEffect(Node& node, double duration = 0.2);
void floating(Node& node, bool upFirst, float distance, double duration, bool loop);
void rotateEffect(Node& node, double duration, bool forEver, float turns = 1);
void fadeForever(Node& node, double duration = 0.5, float low = 50, float high = 255);
void rotateAndFade(Node& node, double period = 8, bool reverse = false);

// ---- Nothing uses the others yet: coming and going

void popEffectSlow(Node& node);
void toBigEffect(Node& node);
void toLongEffect(Node& node, double duration);
void popStayRiseDisappear(Node& node);
void riseAndDisappear(Node& node, float distance = 100, double duration = 1);
void removeSelfDelay(Node& node, double delay);
void shrinkEffect(Node& node, Vec2 to, std::function<void()> done = {});
// Falls from large in the middle of the screen to its own place, as a stamp does.
void printEffect(double delay, Node& node, float factor = 1, std::function<void()> shown = {});
void popFromLeftAndDisappear(Node& node);
void popFromRight(Node& node);
void popToLeftAndDisappear(Node& node, int side = 1);
void pageTurnEffect(Node& node, bool back);
void moveWaitMove(Node& node, Vec2 first, double firstDuration, double stay, Vec2 second, double secondDuration,
                  std::function<void()> done = {});
// One after the other, `interval` apart.
void orderPop(const std::vector<Node*>& nodes, double interval);
void orderPopFromRight(const std::vector<Node*>& nodes, double interval);

// ---- Once, in place

void ScaleEffect2(Node& node, float first, float second);
void scaleEffect(Node& node, int times);
void scaleAndOpacityChange(Node& node, int times = 3, float low = 100, float high = 200);
void rotationShake(Node& node);
void shakeNode(Node& node, double duration = 1, float angle = 10);

// ---- On and on

void pendulumEffect(Node& node, double duration, float angle);
void rotateAndScale(Node& node);
void scaleAndOpacity(Node& node, float up = 1.2f, float down = 1);
void ScaleChangeEffect(Node& node);
void shakeVertical(Node& node);
void alarmClockEffect(Node& node, float angle = 10);
void frameBlink(Node& node);
void biggerAndFade(Node& node, float factor = 1.5f);
void tintEffectRedWhite(Node& node, double duration = 0.7, int tag = Node::noTag);
void tintEffectRedGreen(Node& node, double duration = 0.7, int tag = Node::noTag);

// ---- Numbers

// Counts the number that the label shows up by an amount, in sixteen steps.
void dynamicAdd(Label& label, std::int64_t amount);
void dynamicAddOrder(const std::vector<Label*>& labels, double interval, std::int64_t amount);

// ---- Over a whole view

std::unique_ptr<Particles> getParticleEffect(std::string_view name);
std::unique_ptr<Sprite> beatenAnimation(std::string_view key);
void inkEffect(Node& parent);
void redInkEffect(Node& parent, int times = 2);
// `bang` is called with each rocket, for its sound.
void firework(Node& parent, int count, std::function<void()> bang = {});
// A shot flies into the screen; one that strikes comes out of it on one of three paths.
void shootAnimation(Node& parent, std::function<void()> hit = {});
void shotAnimation(Node& parent, int path, std::function<void()> hit = {});

}
