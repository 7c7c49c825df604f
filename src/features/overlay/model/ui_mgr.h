#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "game/module_base.h"
#include "game/unlocks.h"
#include "overlay/model/tracked_tasks.h"
#include "scene/node.h"

namespace vq
{

// What an icon of the overlay does, under the key of its row in the unlock table, which says where and from when on it
// stands and gives its picture.
struct MainIcon {
    static constexpr auto table = "main_icon";

    struct Dot {
        RedDot id = RedDot::OTHER;
        std::string extId;
        static void fields(auto& f)
        {
            f("id", &Dot::id, needed);
            f("extId", &Dot::extId);
        }
    };

    std::string route;
    Value params = Value::object();
    bool offered = false; // it stands only while its feature has something on offer
    std::string channel;  // only builds for this store have it
    std::string controlId;
    std::vector<Dot> red_dots;

    static void fields(auto& f)
    {
        f("route", &MainIcon::route, needed);
        f("params", &MainIcon::params);
        f("offered", &MainIcon::offered);
        f("channel", &MainIcon::channel);
        f("controlId", &MainIcon::controlId);
        f("red_dots", &MainIcon::red_dots);
    }
};

// What a feature says of its icon while it has something on offer.
struct IconOffer {
    std::optional<double> until; // counted down on the icon; on the server's clock
    std::string picture, text;   // in place of its own
};

// What the overlay of every scene shares, and how other features speak to it.
class CommunicateUIMgr final : public MgrBase
{
public:
    static constexpr const char* key = "uiMgr";
    explicit CommunicateUIMgr(Game& its);

    // By the icon's key, such as "GIFT". The icon comes and goes with its entry.
    BindableArray<IconOffer> offers;
    // For a plain one, which is only there or not.
    void offer(const std::string& icon, bool isThere);

    // The tasks write what is next, and hear of a tap on it.
    Observable<TrackedTasks> tracked;
    Signal<const TrackedTask&> taskTapped;
    Observable<bool> trackerOut{true};
    void showTaskQuickGuide(bool show) { trackerOut = show; }

    // The overlay is out of sight while anybody keeps one of these.
    [[nodiscard]] Hold hide() { return hiding_.take(); }
    Observable<bool> hidden{false};

    // The second row of icons is up. What stands above the first one makes room.
    Observable<bool> moreOpen{false};
    static constexpr double moreSlide = 0.3; // seconds in which it comes and goes
    // Puts the second row away for something on the map. `then` shows that, once the row is gone and what made room for
    // it is back.
    void clearMore(Node& whose, std::function<void()> then);

    // An icon by its key in small letters: "lord", "pack". Null while it doesn't stand.
    Node* getIcon(std::string_view name) const;
    // A new icon was announced: the bars are folded as at first, so that it is seen.
    void addNewIcon() const { announced.raise(); }
    Signal<> announced;

    // ---- For the overlay itself

    // The keys of the icons that stand in a bar of a scene now, in their order.
    std::vector<std::string> getCfgByDir(IconBar bar, std::string_view sceneId) const;

    std::map<std::string, Weak<Node>, std::less<>> icons;
    std::set<std::string> tapped; // these shine no more
    bool overflowTold = false;

private:
    bool stands(const std::string& iconKey) const;

    Holds hiding_;
};

}
