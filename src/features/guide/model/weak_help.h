#pragma once

#include "guide/model/guide_rows.h"

namespace vq
{

class BaseView;
class Game;

// Answers for the weak guide where the player is, and whether a hint is of use to him now.
class GuideWeakHelp
{
public:
    explicit GuideWeakHelp(Game& its) : game(its) {}

    Game& game;

    // What the tabbed window on top has said of itself.
    struct HeroTabInfo {
        std::string cur_h_id;
        std::optional<int> cur_tab_idx; // from 1
    } heroTab;
    // The card of news that is on the screen; all empty without one.
    struct FloatMsgData {
        std::string id, item;
        bool operator==(const FloatMsgData&) const = default;
    } floatMsg;

    // He is in the city, the hub, on the island or in a battle, and no view is open. It notes the scene.
    bool bolOnScene();
    const std::string& getCurSceneId() const { return sceneId_; }
    // The path of the view on top; empty without any.
    std::string topView() const;

    static bool knows(std::string_view checkMethod);
    bool passes(const std::string& id, const WeakRow& row);

private:
    std::string sceneId_;
};

}
