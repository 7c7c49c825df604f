#pragma once

#include "game/features.h"
#include "game/game_scene.h"
#include "game/user.h"

namespace vq
{

class CityView;
class WeatherEftMgr;

// The player's city: its map under the weather and the overlay. A scene that stands in for another derives from it
// under a name of its own, and then nobody is told that the player has entered the city.
class CityScene : public GameScene
{
public:
    CityScene(Game& its, const ViewArgs& args, std::string sceneId = User::cityScene);

    CityView& getCityMap() { return map_; }
    WeatherEftMgr& weather() { return weather_; }

protected:
    void onEnter() override;
    void onExit() override;
    void onResize() override;
    void setBackgroundVisible(bool seen) override;

private:
    Node& world_;
    CityView& map_;
    WeatherEftMgr& weather_;
    Hold covered_, beside_;
};

void registerCityMap(Features& features);

}
