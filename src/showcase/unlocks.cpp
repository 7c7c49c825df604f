/*
 * Shows how open, locked and announced features look in a list, next to red dots and guide arrows.
 * unlockRooms registers the view under its path first, since the first stop opens it by that path.
 * build then sets up the fixed widgets and hands each list row to feature, which asks game.unlocks
 * for the texts and the look. The two later stops make the same calls as a click on the GIFT icon
 * and on the "waiting" button.
 */
#include "showcase.h"

#include "scene/gpu/filters.h"
#include "ui/view.h"
#include "ui/widgets/red_dot.h"

namespace vq
{

namespace
{

constexpr const char* unlocksPath = "showcase.unlocks";

class UnlocksView final : public View
{
public:
    explicit UnlocksView(Game& its) : View(its, "showcase_unlocks") {}

    void build() override
    {
        list("features")
            .show(std::vector<std::string>{"LORD", "TASK", "GIFT", "MOUNT", "ELF"},
                  [this](ListRow& row, const std::string& key) { feature(row, key); });

        for (const char* name : {"waiting", "closed", "german", "thai"})
            bindRedDot(button(name), {}).setShow(true);
        // Without setShow, unlike the four above, this dot stays as bindRedDot leaves it.
        bindRedDot(button("calm"), {});
        button("waiting").onClicked([this] { game.routes.goTo("task"); });

        using Side = GuideArrow::Side;
        for (const auto& [name, side] : {std::pair{"above", Side::above}, std::pair{"right", Side::right},
                                         std::pair{"below", Side::below}, std::pair{"left", Side::left}})
            bindRedDot(picture(name), {.arrow = side}).setShow(true);
        auto& flying = content().add<GuideArrow>(
            GuideArrow::Options{.target = picture("target").size(), .picture = "guide_arrow_green"});
        flying.setShow(true);
        flying.flyTo(picture("below").pos());
        flying.flyTo(picture("target").pos());
    }

private:
    void feature(ListRow& row, const std::string& key)
    {
        const FunctionUnlock& feature = game.unlocks.getConfigById(key);
        const std::string why = game.unlocks.whyLocked(key);
        const bool announced = feature.open == FunctionUnlock::State::announced;
        row.label("name").setString(feature.name);
        row.label("state").setString(announced ? "notUnlock_activity" : why);

        Node& place = row.part<Node>("icon");
        // A row that was filled before still holds its old icon, and a second one would lie on top
        // of it.
        place.removeAllChildren();
        auto& icon = place.add<QEButton>(QEButton::Options{.image = feature.click_icon});
        icon.pos(place.size().width / 2, place.size().height / 2);
        // The key is captured by value, because a click comes long after this call and its
        // reference have ended. Locked icons get the handler too, as it is set before the return
        // below.
        icon.onClicked([this, key] { game.unlocks.boolUnlock(key); });
        // An empty reason means unlocked, and the icon stays in colour. An announced feature turns
        // grey, and any other locked one gets the lock as well.
        if (why.empty())
            return;
        icon.filter(greyFilter());
        if (!announced)
            place.add<Sprite>("icon_lock").pos(place.size().width - 10, 12);
    }
};

void unlockRooms(Visit& visit)
{
    visit.features.view<UnlocksView>(unlocksPath);
    visit.stop(
        "unlocks", [](Game& game) { game.scenes.getScene()->views.open(unlocksPath); }, 2);
    visit.stop("unlocks_locked", [](Game& game) { game.unlocks.boolUnlock("GIFT"); });
    visit.stop("unlocks_soon", [](Game& game) { game.routes.goTo("task"); });
}

const Walk unlocksWalk = showcase("unlocks", unlockRooms);

}

}
