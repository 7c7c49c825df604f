#pragma once

#include "hub/rules/gifts.h"
#include "walking/view/map_object.h"

// What the lord goes to in the hub.

namespace vq
{

// One of the town's people, under his name, his title and the mark of his tasks. Now and then he waves.
class CamelotNPC final : public MapObject
{
public:
    static constexpr const char* EVENT_ON_CLICK = "event_on_click_npc";
    CamelotNPC(Game& its, int npc, const NpcRow& person);

    // To the left, as at first, or to the right.
    void turnTo(bool right);

private:
    void addSigns(int npc, const NpcRow& person);
    void autoAction();
};

// What every portal is made of: a ring that turns on the ground, and light above it.
void addPortalLight(Node& body, std::string_view ring, Color light);

// A ring of light that leads out of the hub.
class CamelotPortal final : public MapObject
{
public:
    static constexpr const char* EVENT_ON_CLICK = "event_on_click_portal";
    static constexpr const char *DUNGEON = "DUNGEON", *CITY = "CITY";
    CamelotPortal(Game& its, const std::string& key);
};

// A gift of the king, with the number of lords who wait at it.
class CamelotGif final : public MapObject
{
public:
    static constexpr const char* EVENT_ON_CLICK = "event_on_click_camelot_gif";
    CamelotGif(Game& its, int bid, const KingBox& box);
};

// The Lost Sword. The stone itself belongs to the town, and stays when the sword is gone.
class CamelotLostSword final : public MapObject
{
public:
    CamelotLostSword(Game& its, int weapon);

    void showSword(bool shown) { sword_.visible(shown); }
    void showCharge(bool on);
    void showTakeEft();

private:
    Node& sword_;
    Weak<Node> charge_;
};

}
