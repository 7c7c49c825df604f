/*
 * Declares the island scene and the argument it is opened with. IslandEntry names a point by its
 * id; the scene keeps it unchanged and selects it on entering, while an empty id leaves the map at
 * the castle.
 */
#pragma once

#include "game/game_scene.h"
#include "game/scene_ids.h"

namespace vq
{

class ResIslandMap;

struct IslandEntry {
    std::string selected_build_id; // the point to look at

    static void fields(auto& f) { f("selected_build_id", &IslandEntry::selected_build_id); }
};

// The resource islands: their map under the overlay.
class ResIslandScene : public GameScene
{
public:
    static constexpr const char* id = islandScene;

    ResIslandScene(Game& its, const ViewArgs& args);

    ResIslandMap& getMap() { return map_; }
    void selectBuildByBuildId(const std::string& point);

protected:
    void onEnter() override;
    void onResize() override;
    void setBackgroundVisible(bool seen) override;

private:
    ResIslandMap& map_;
    const std::string shown_;
    Hold covered_;
};

}
