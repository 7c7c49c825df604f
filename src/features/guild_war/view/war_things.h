#pragma once

#include "guild_war/model/war_mgr.h"
#include "scene/progress.h"
#include "walking/view/camelot_actor.h"

// What stands and walks on the field of the guild war.

namespace vq
{

// A guild's, by its group; white for one that has no part in the war. On dark ground the second is easier to read.
Color warColour(int group);
Color lightWarColour(int group);

// A lord with the name and the health of his army, in his guild's colour; above him his blessings, and a ring that
// closes while he takes a tower.
class GuildWarActor final : public CamelotActor
{
public:
    static constexpr const char* EVENT_ON_CLICK = "event_on_click_guildwar_actor";
    GuildWarActor(Game& its, const ActorOptions& options);

    void show(const WarField::Lord& lord, int group);
    // Since when he has been taking a tower, and how long that takes; none when he isn't.
    void showSeizing(std::optional<double> since, double seconds);

    // The war knows no titles.
    void setTitle(const std::string&) override {}
    void setPeerage(const PeerageInfo&) override {}

protected:
    void placeLabels() override;

private:
    void showBlessings(const std::set<std::string>& ids);
    void showSafety(double until);

    Game& game_;
    Node &bar_, &health_;
    QELabel& guild_;
    Sprite& flag_;
    Node& blessings_;
    std::set<std::string> worn_;
    Weak<Node> safety_, ring_;
};

// A tower in the colours of who holds it, under its name.
class GuildTower final : public MapObject
{
public:
    static constexpr const char* EVENT_ON_CLICK = "event_on_click_guild_tower";
    GuildTower(Game& its, int tower, int group);

    void updateGid(int group);
    static std::string pictureOf(int tower, int group);

private:
    int group_;
    Sprite& walls_;
};

// A blessing that lies there for whoever comes first.
class GuildWarBuff final : public MapObject
{
public:
    static constexpr const char* EVENT_ON_CLICK = "event_on_click_guildwar_buff";
    GuildWarBuff(Game& its, int place, const std::string& id);
};

// A guard that can be fought for points.
class GuildWarNPC final : public MapObject
{
public:
    static constexpr const char* EVENT_ON_CLICK = "event_on_click_guildwar_npc";
    GuildWarNPC(Game& its, int place, const std::string& id);
};

// The light in the middle of a camp that leads out of it.
class GuildWarPortal final : public MapObject
{
public:
    static constexpr const char* EVENT_ON_CLICK = "event_on_click_guildwar_portal";
    GuildWarPortal(Game& its, int group);
};

}
