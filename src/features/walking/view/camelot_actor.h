#pragma once

#include "core/observable.h"
#include "scene/figure.h"
#include "scene/sound.h"
#include "walking/rules/messages.h"
#include "walking/view/map_object.h"

#include <deque>

namespace vq
{

class QELabel;

struct ActorOptions {
    AvatarLook look;
    std::string name;
    std::string title; // its id
    int vip = 0;
    bool isPlayer = false; // the player's own lord: his name is blue, his steps are heard, and taps pass through him
};

// A lord on a map: his figure with mount, wings and weapon, his shadow, his name and title. He runs along paths at one
// speed. Without a map he can stand in any window.
class CamelotActor : public MapThing
{
public:
    static constexpr float moveSpeed = lordPace;
    enum State { STATE_STAND, STATE_RUN };

    CamelotActor(Game& game, const ActorOptions& options);

    const bool isPlayer;
    const int vip;
    Observable<bool> bbHaveMounts;

    // ---- His look. While its figures load, a pale stand-in is shown.

    void change(const AvatarLook& look);
    const AvatarLook& look() const { return look_; }
    void setName(const std::string& name);
    virtual void setTitle(const std::string& id);
    virtual void setPeerage(const PeerageInfo& peerage);
    // For filters, and for moves of a scene's own.
    Figure& figure() { return figure_; }
    QELabel& nameLabel() { return name_; }
    // Takes no touches until somebody listens to it.
    Node& touchArea() { return touchArea_; }
    // A bubble above his name for five seconds, in place of the one before. The words are never taken for markup.
    void say(const std::string& words);

    State getState() const { return state_; }
    void changeState(State state);
    Direction getDirection() const { return direction_; }
    void setDirection(Direction direction);

    // ---- Out of sight, for either reason: the map has too many, or the player doesn't want to see him.

    void setFiltered(bool filtered);
    bool getFiltered() const { return filtered_; }
    void checkHide(bool sameGuild, const Observable<bool>& needShow);

    // Grey, and no tap sends him anywhere.
    void setDead(bool dead);
    bool isDead() const { return dead_; }

    // ---- Running. He doesn't look at the grid: the path has.

    // His speed, as a multiple of moveSpeed.
    void setPace(float pace) { pace_ = pace; }

    struct Run {
        bool lookAt = false;        // the camera follows him
        float hurry = 1;            // times his pace
        Hold meanwhile;             // let go when the run is over, however it ends
        std::function<void()> done; // only when he arrives
    };
    float hurry() const { return run_.hurry; }
    // From wherever he is, in place of the run before. An empty path does nothing.
    void mapRunPath2(const Path& path, Run run);
    void mapRunPath2(const Path& path) { mapRunPath2(path, Run()); }
    // After the paths that were queued before.
    void mapRunQueuePath(const Path& path);
    // Where he will stand when all his running is done; where a path that is queued now begins.
    Cell destination() const { return path_.empty() ? getGridPos() : path_.back(); }
    Cell queueEnd() const { return queued_ ? destination() : getGridPos(); }
    // Ends the run, and he stands.
    void mapMoveTo(Cell cell) override;

    // He stops, and light carries him off. `done` is the moment to put him elsewhere.
    void showTransferEffect(std::function<void()> done);

protected:
    void onEnter() override { updateRunSound(); }
    void onExit() override { steps_.stop(); }
    // Whenever he has become higher or lower.
    virtual void placeLabels();

private:
    void dress();
    void advance(float way);
    void stopRun();
    void updateRunSound();

    Game& game_;
    Node& shadow_;
    Figure& figure_;
    Node& placeholder_;
    Node& touchArea_;
    Node &title_, &titleWords_; // apart, since the words are drawn with all names
    QELabel& name_;
    Weak<Node> peerage_, bubble_;
    AvatarLook look_;
    Owner dressing_;
    State state_ = STATE_STAND;
    Direction direction_ = DIR_SOUTH;
    bool filtered_ = false, needHide_ = false, dead_ = false;
    float pace_ = 1;

    std::deque<Cell> path_; // what is left of it
    Run run_;
    bool queued_ = false;
    Sound steps_;
};

}
