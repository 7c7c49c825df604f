/*
 * Shows passing messages through two holders: one stacks notices at the right, the other slides
 * banners in from the right edge, one at a time. oneIn() finds the scene's holder or makes it at
 * first use, so stack and waiting text belong to that scene. Without a scene the message is
 * dropped.
 */
#include "ui/notices/notices.h"

#include "scene/sprite.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

// The scene's one node of this kind.
template <class Kind>
Kind& oneIn(BaseScene& scene, int level)
{
    for (const auto& child : scene.children())
        if (auto* known = dynamic_cast<Kind*>(child.get()))
            return *known;
    Kind& made = scene.add<Kind>();
    made.z(level);
    return made;
}

class Notices final : public Node
{
public:
    // The earlier notices move up before the new one is added, or it would be moved too. If all
    // are 50 high, the new one stands at 150, the one before goes to 210, and the older ones share
    // the limit of 250.
    void show(std::unique_ptr<Node> notice)
    {
        constexpr float margin = 20, lowest = 150, highest = 250, gap = 10;
        constexpr double rising = 1, reading = 5;
        constexpr int riseTag = 1;

        const float x = stage()->safeArea().right() - margin;
        float y = lowest + notice->size().height + gap;
        for (auto earlier = children().rbegin(); earlier != children().rend(); ++earlier) {
            (*earlier)->stop(riseTag);
            (*earlier)->run(ease(Ease::backOut, moveTo(rising, {x, std::min(y, highest)})), riseTag);
            y += (*earlier)->size().height + gap;
        }
        // This sequence has no tag, so stopping a rise leaves the reading time running.
        addChild(std::move(notice)).anchor(1, 0).pos(x, lowest).run(sequence(wait(reading), removal()));
    }
};

class GuildBanners final : public Node
{
public:
    // While a banner is out, one further text waits; more are dropped until that one has its turn.
    void show(const std::string& text)
    {
        if (!banner_)
            slideIn(text);
        else if (next_.empty())
            next_ = text;
    }

private:
    void slideIn(const std::string& text)
    {
        constexpr float widest = 230, height = 170, overlap = 30;
        constexpr Vec2 rim{18, 12};
        constexpr double sliding = 1, reading = 1;

        // Its right end stays beyond the screen's edge, and under what the phone covers there.
        const float edge = stage()->size().width, hidden = overlap + edge - stage()->safeArea().right();
        auto& banner = add<Sprite>("panel_wood");
        auto& words = banner.add<QERichText>(TextOptions{.text = text, .color = "white", .wrap = widest});
        const Size room = words.textSize();
        banner.size(room.width + 2 * rim.x + hidden, room.height + 2 * rim.y);
        words.pos(rim.x + room.width / 2, banner.size().height / 2);
        banner.anchor(0, 0.5f).pos(edge, height);
        // With the edge at 1000, the safe area ending at 960 and words 200 wide, `hidden` is 70
        // and the banner 306. It moves by 276 to 724, so the words end at 942, one rim inside the
        // safe area.
        const float way = banner.size().width - overlap;
        banner.run(sequence(ease(Ease::backOut, moveBy(sliding, {-way, 0})), wait(reading), moveBy(sliding, {way, 0}),
                            call([this] { goOn(); }), removal()));
        banner_ = banner;
    }

    // Runs just before the old banner is removed. next_ is emptied as its text is taken, which
    // frees the place for another.
    void goOn()
    {
        banner_ = {};
        if (!next_.empty())
            slideIn(std::exchange(next_, {}));
    }

    Weak<Node> banner_;
    std::string next_;
};

}

void showNodeMsg(Game& game, std::unique_ptr<Node> notice)
{
    if (BaseScene* scene = game.scenes.getScene())
        oneIn<Notices>(*scene, SceneManager::TOP_LEVEL_2).show(std::move(notice));
}

void showGuildMsg(Game& game, const std::string& keyOrText)
{
    if (BaseScene* scene = game.scenes.getScene())
        oneIn<GuildBanners>(*scene, SceneManager::TOP_LEVEL_1).show(keyOrText);
}

}
