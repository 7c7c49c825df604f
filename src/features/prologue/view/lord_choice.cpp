/*
 * Lets the player choose a lord in two ways, both of which end in LoginStoryMgr::chooseLord.
 * LordChoiceView drops three portraits, keeps one of them chosen and, once confirmed, zooms in on
 * it while the account loads; it holds PrePlayStory back until the zoom is over, and deals the
 * portraits anew when the login fails. HeroSelectView moves three figures along an ellipse: stops_
 * tells who stands where, place sets them by an angle, and rotate turns them until arrive writes
 * the new order.
 */
#include "prologue/view/lord_choice.h"

#include "core/chance.h"
#include "game/plot_event.h"
#include "prologue/model/story_mgr.h"
#include "scene/effects.h"
#include "scene/figure.h"
#include "scene/gpu/filters.h"
#include "ui/view.h"

#include <numbers>

namespace vq
{

namespace
{

std::string modelOf(int lord)
{
    return fmt::format("large_Actor_{}", lord);
}

// A lord in his painted frame. He is grey unless he is the chosen one.
class Portrait final : public Node
{
public:
    explicit Portrait(int its) : lord(its), glow_(add<Sprite>("HeroSelectNormal").glowing(true)), look_(add<Node>())
    {
        name(fmt::format("lord_{}", lord)).size(270, 437);
        const Vec2 middle = size().vec() * 0.5f;
        fadeForever(glow_.pos(middle), 0.9, 130);
        // Frame, figure and name all hang under look_, so the one filter in choose greys them
        // together. The glow stays outside it.
        look_.add<Sprite>(fmt::format("LordFrame_{}", lord)).pos(middle);
        figure_ = &look_.add<Figure>(modelOf(lord));
        figure_->pos(middle.x + 8, 84).setScale(0.82f);
        look_
            .add<QELabel>(QELabel::Options{.text = fmt::format("lord_look_{}", lord),
                                           .size = "qe_22",
                                           .face = "title",
                                           .outline = "darkbrown",
                                           .outlineWidth = 2,
                                           .shrink = 190})
            .pos(middle.x, 40);
    }

    const int lord;

    // Calls choose with the value it already has: nothing changes but landed_, so the glow of a
    // chosen portrait appears and no attack is played.
    void land()
    {
        look_.add<Particles>("story_motes").size(220, 300).pos(size().vec() * 0.5f);
        landed_ = true;
        choose(chosen_);
    }

    void choose(bool chosen)
    {
        // Asked before chosen_ is overwritten, so the attack plays only when the choice moves to
        // this portrait. Picking the same one twice doesn't repeat it, and the middle one, picked
        // while it still falls, lands without it.
        if (chosen && !chosen_ && landed_)
            figure_->play("attack", [this] { figure_->loop("stand"); });
        chosen_ = chosen;
        look_.filter(chosen ? Filter() : greyFilter({0.22f, 0.36f, 0.12f, 0}));
        glow_.visible(chosen && landed_);
    }

    void cheer() { figure_->loop("cheer"); }

private:
    Sprite& glow_;
    Node& look_;
    Figure* figure_;
    bool chosen_ = false, landed_ = false;
};

// Three portraits fall from above. The player picks one and confirms, and it grows while his account is loaded.
class LordChoiceView final : public View
{
public:
    explicit LordChoiceView(Game& its) : View(its, "lord_choice") {}

    void build() override
    {
        z(SceneManager::GUIDE_LEVEL);
        stopTouches();
        picture("back").visible(game.scenes.getScene()->getSceneId() != User::storyScene);
        button("choose").onClicked([this] { choose(); });
        fadeForever(picture("light").glowing(true), 0.6, 40, 200);
        // The hold is taken only while the zoom runs. If the account is loaded later than that,
        // nothing keeps the city waiting.
        game.events.addTaskListener(*this, PlotEvent::PrePlayStory, [this](const TaskEvent& loaded) {
            if (zooming_)
                cityWaits_ = loaded.wait();
        });
        // When the account can't be loaded, he has been told why, and chooses again.
        game.events.addTaskListener(*this, "M_HandleLoginError", [this](const TaskEvent&) { offer(); });
    }

    void show(const ViewArgs&) override
    {
        game.get<LoginStoryMgr>().setTask("MQ_2");
        game.user.taskLog("select_lord", 1);
        if (game.device.music.bgMusic().empty())
            game.device.music.playMusic("castle");
        offer();
    }

private:
    static constexpr std::array lords{2001, 1001, 3001}; // from left to right
    static constexpr std::size_t middle = 1;

    // Measured from the centre node: slots 0, 1 and 2 stand at x = -295, 0 and 295.
    static Vec2 placeOf(std::size_t slot) { return {295 * (static_cast<float>(slot) - 1), 20}; }

    bool onCloseView() override { return true; }

    // Serves the first showing and the return after a failed login. By then the centre may be
    // growing or stand at twice its size, with old portraits and rays in it, so its scale, actions
    // and children are all reset first.
    void offer()
    {
        Node& centre = part<Node>("centre").setScale(1);
        centre.stopAll();
        centre.removeAllChildren();
        part<Node>("words").visible(true);
        for (std::size_t slot = 0; slot < lords.size(); ++slot) {
            Portrait& portrait = centre.add<Portrait>(lords[slot]);
            portraits_[slot] = &portrait;
            portrait.pos(placeOf(slot).x, size().height / 2 + 230).onClick([this, slot](const Touch&) {
                game.device.music.playEffect("click_formation");
                pick(slot);
            });
            // Each slot starts 0.2 seconds after the one before, falls for 0.4 and hops for 0.4,
            // so the three land after 0.8, 1.0 and 1.2 seconds. The sequence runs on the portrait
            // that it captures.
            portrait.run(sequence(wait(0.2 * static_cast<double>(slot)), ease(Ease::sineIn, moveTo(0.4, placeOf(slot))),
                                  jumpBy(0.4, {}, 50), call([&portrait] { portrait.land(); })));
        }
        // This has to follow the loop, because pick goes through the whole of portraits_, which
        // must point to the new portraits by then.
        pick(middle);
    }

    void pick(std::size_t slot)
    {
        index_ = slot;
        for (Portrait* portrait : portraits_)
            portrait->choose(portrait == portraits_[slot]);
        Node& confirm = part<Node>("confirm");
        // The button is placed in the view and not in the centre node, so half the width is added:
        // in a view 1140 wide, slot 0 puts it at 570 - 295 = 275.
        confirm.pos(size().width / 2 + placeOf(slot).x, confirm.pos().y);
    }

    void choose()
    {
        Portrait& chosen = *portraits_[index_];
        part<Node>("words").visible(false);
        // Touches are switched off on all three, so that no other lord can be picked during the
        // zoom.
        for (Portrait* portrait : portraits_)
            portrait->enableTouch(false).visible(portrait == &chosen);
        // The player may confirm while the portrait still falls, and its old moves would pull
        // against the one that follows.
        chosen.stopAll();
        chosen.run(ease(Ease::sineInOut, moveTo(0.5, placeOf(middle))));
        chosen.cheer();
        Node& centre = part<Node>("centre");
        rotateAndFade(centre.add<Sprite>("rays_gold").glowing(true).size(1100, 1100).z(-1));
        // Set before chooseLord is called below, since the listener for PrePlayStory takes its
        // hold only if this is true. The zoom ends after 1.5 + 2 = 3.5 seconds and lets the hold
        // go.
        zooming_ = true;
        centre.run(sequence(wait(1.5), ease(Ease::sineIn, scaleTo(2, 2)), call([this] {
                                zooming_ = false;
                                cityWaits_.release();
                            })));
        game.device.music.playEffect("lord_chosen");
        game.user.taskLog("select_lord", 2);
        game.get<LoginStoryMgr>().chooseLord(chosen.lord);
    }

    std::array<Portrait*, 3> portraits_{};
    std::size_t index_ = middle;
    bool zooming_ = false;
    Hold cityWaits_;
};

// The three lords on a carousel that taps and drags turn. The one in front can be chosen.
class HeroSelectView final : public View
{
public:
    explicit HeroSelectView(Game& its) : View(its, "hero_select") {}

    void build() override
    {
        const bool firstInFront = anyFrom(0, 1) == 0;
        // Either 1001 or 3001 begins in front, and 2001 never does. The order round the circle is
        // the same in both cases.
        stops_ = firstInFront ? std::array{3001, 1001, 2001} : std::array{2001, 3001, 1001};
        for (const int lord : stops_) {
            Figure& figure = part<Node>("ring").add<Figure>(modelOf(lord));
            // The touch is passed on, so a drag that begins on a figure still reaches the
            // background. The handler compares with stops_ at the time of the click, and so stays
            // right after any number of turns.
            figure.name(fmt::format("lord_{}", lord)).swallowTouch(false).onClick([this, lord](const Touch&) {
                if (lord != stops_[front])
                    rotate(lord == stops_.front() ? 1 : -1);
            });
            figures_[lord] = &figure;
        }
        place(0);
        picture("back").onTouch([this](Touch& touch) { return drag(touch); });
        button("choose").onClicked([this] { game.get<LoginStoryMgr>().chooseLord(stops_[front]); });
    }

private:
    static constexpr std::size_t front = 1;
    static constexpr float quarter = 90, degreesASecond = 400;

    // All stand so many degrees past their stops. In a turn, who changes sides goes round the back.
    void place(float turned, int way = 0)
    {
        turned_ = turned;
        for (std::size_t stop = 0; stop < stops_.size(); ++stop) {
            // The stops lie at 180, 270 and 360 degrees: left, front and right. The one who
            // changes sides is shifted by 270: with way 1 and 45 degrees turned, the right figure
            // stands at 360 + 45 - 270 = 135, behind the others and bound for 180 on the left.
            const bool wraps = way != 0 && stop == (way > 0 ? 2 : 0);
            const float theta = 180 + quarter * static_cast<float>(stop) + turned - (wraps ? 270 * float(way) : 0);
            const float angle = theta * std::numbers::pi_v<float> / 180;
            const Vec2 at{200 * std::cos(angle), 50 * std::sin(angle) - 140};
            // In front, at 270, the scale is 1; at either side it is 1 - 90 / 250 = 0.64. A lower
            // place gives a higher z, so the front figure covers the others.
            figures_[stops_[stop]]->pos(at).setScale(1 - std::abs(270 - theta) / 250).z(static_cast<int>(-at.y));
        }
    }

    // 1 brings the left lord to the front, -1 the right one.
    void rotate(int way)
    {
        // A turn already under way wins and the new one is dropped. busy_ stays set until the
        // attack in arrive has ended.
        if (std::exchange(busy_, true))
            return;
        button("choose").setIsEnabled(false);
        // The turn goes on from turned_, so a drag that is let go halfway continues from there.
        // From rest, passing 85 degrees at 400 a second takes about 0.21 seconds.
        onFrame([this, way](float seconds) {
            place(turned_ + static_cast<float>(way) * degreesASecond * seconds, way);
            if (turned_ * static_cast<float>(way) > quarter - 5)
                arrive(way);
        });
    }

    void arrive(int way)
    {
        // From left to right a, b, c become c, a, b for way 1, and b, c, a for way -1. Then
        // place(0) sets everyone exactly on the new stops, which takes away the last degrees of
        // the turn.
        std::ranges::rotate(stops_, stops_.begin() + (way > 0 ? 2 : 1));
        place(0);
        button("choose").setIsEnabled(true);
        Figure& first = *figures_[stops_[front]];
        first.play("attack", [this, &first] {
            busy_ = false;
            first.loop("stand");
        });
        // The empty handler ends the turning, which would otherwise go on in the next frame.
        onFrame({});
    }

    bool drag(const Touch& touch)
    {
        const float way = touch.at().x - touch.finger.start.x;
        // Up to 10 units from its start the finger counts as tapping, which is left to the
        // figures' own clicks.
        if (busy_ || std::abs(way) <= 10)
            return true;
        // Each move turns the ring by 0.8 degrees towards the finger, however far it went. The
        // limit of 85 keeps a drag from passing the point where a turn counts as done; only
        // letting go starts rotate, whose direction depends on the whole way since the start.
        if (touch.moved())
            place(std::clamp(turned_ + std::copysign(0.8f, touch.at().x - touch.finger.before.x), -85.0f, 85.0f));
        else if (touch.ended())
            rotate(way > 0 ? 1 : -1);
        return true;
    }

    std::array<int, 3> stops_{}; // who stands left, in front and right
    std::map<int, Figure*> figures_;
    float turned_ = 0;
    bool busy_ = false;
};

}

void registerLordChoice(Features& features)
{
    features.view<LordChoiceView>(User::lordChoice);
    features.view<HeroSelectView>(heroSelectView);
}

}
