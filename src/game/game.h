#pragma once

#include "core/global_event.h"
#include "core/timers.h"
#include "game/books.h"
#include "game/controls.h"
#include "game/device.h"
#include "game/motion_tracking.h"
#include "game/network.h"
#include "game/prompt_keys.h"
#include "game/prompts.h"
#include "game/red_dots.h"
#include "game/routes.h"
#include "game/scene_manager.h"
#include "game/unlocks.h"
#include "game/user.h"
#include "net/socket.h"
#include "scene/stage.h"

namespace vq
{

// One game, from the sign-in to the next start: the session with its managers, the scenes, and all that calls back.
// Starting anew means that this object goes and another one comes.
class Game : public Owner
{
public:
    explicit Game(Device& device);
    ~Game();

    Device& device;

    // Each needs some of those before it, and is destroyed before them.
    GlobalEvent events;
    Timers timers;
    ServerTime serverTime;
    MotionTracking tracking;
    Stage stage;
    std::unique_ptr<Prompts> prompts;
    PromptKeys promptKeys; // questions that the player doesn't want to hear again
    Holds loading;         // while anybody holds it, the player waits behind a mask
    GameNetworkEx network;
    SocketBase broadcast;
    Books books; // the records that the server keeps too
    Controls controls;
    SceneManager scenes;
    User user;
    Unlocks unlocks; // which features the player has
    RedDots redDots;
    Routes routes;

    // The manager of a class, made when it is first asked for.
    template <class M>
    M& get()
    {
        return user.get<M>();
    }

    // Brings the game up to date and shows the sign-in.
    void start();
    void signIn();
    // Lets one frame pass.
    void update(double seconds);

    void enterBackground();
    void enterForeground();

    // The game ends with this frame, and another one starts. There the player is told why, if he didn't ask for it.
    void restart(std::string why = {}) { over_ = true, why_ = std::move(why); }
    bool over() const { return over_; }
    const std::string& whyOver() const { return why_; }

private:
    void watchDay();

    std::optional<std::int64_t> day_; // none until the server has told its time
    bool over_ = false;
    std::string why_;
};

}
