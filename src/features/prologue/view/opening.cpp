/*
 * Plays a film told in paintings, as a view that runs on timed actions. show() reads the film's
 * row and lets the foreword pass, and the curtain then opens on the first painting. From there the
 * end of a caption calls nextShot(), which brings the next painting and its caption until finish()
 * closes the view and tells who opened it. A tap takes the same path sooner, so it must first stop
 * the actions that would have gone there by themselves. shot_, rest_ and canTurn_ tell what a tap
 * may do at the moment.
 */
#include "prologue/view/opening.h"

#include "prologue/model/story.h"
#include "scene/figure.h"
#include "scene/particles.h"
#include "task/model/task_mgr.h"
#include "ui/look.h"
#include "ui/view.h"
#include "ui/widgets/rich_text.h"

#include <numbers>

namespace vq
{

namespace
{

constexpr Size canvas{1140, 640};
constexpr double fade = 0.5;

// The tables count y downwards from the painting's top, the nodes upwards from the bottom: {100,
// 40} becomes {100, 600}.
Vec2 onCanvas(StoryPair place)
{
    return {place[0], canvas.height - place[1]};
}

Node& addThing(Node& parent, const PaintingLayer& layer)
{
    // A figure goes before particles, and particles before a picture. Size, glow and pivot don't
    // reach a figure. Its place sets where its movement starts, so that neighbours don't move in
    // step: x 340 skips 2.
    if (!layer.figure.empty())
        return parent.add<Figure>(layer.figure).loop(layer.move).speed(layer.pace).skip(layer.at[0] / 170);
    Node& thing = layer.particles.empty()
                      ? parent.add<Sprite>(layer.picture).glowing(layer.glow).anchor(layer.pivot[0], layer.pivot[1])
                      : static_cast<Node&>(parent.add<Particles>(layer.particles));
    return layer.size ? thing.size((*layer.size)[0], (*layer.size)[1]) : thing;
}

// Where a layer is follows from the time alone.
void addLayer(Node& painting, const PaintingLayer& layer)
{
    // The holder takes place, turn and opacity, the thing inside it scale and colour. So a
    // mirrored layer still drifts and turns the way its row says.
    Node& holder = painting.add<Node>();
    addThing(holder, layer)
        .setScale(layer.mirrored ? -layer.scale : layer.scale, layer.scale)
        .color(colorOf(layer.colour));
    // The pose keeps references to the holder and to the table's row, so both must outlive it. The
    // holder owns the frame handler that uses it.
    const auto pose = [&holder, &layer](float time) {
        // One full wave in a period, but the leap is half a sine made positive, so it lands once
        // in a period. With period 4 at time 1 the wave is 1 and the leap 0.71 of hop.
        const float wave = std::sin(2 * std::numbers::pi_v<float> * time / layer.period);
        // A delayed layer comes within half a second: with delay 3 it is unseen until 3, half
        // there at 3.25 and whole at 3.5.
        const float come = layer.delay > 0 ? std::clamp(2 * (time - layer.delay), 0.0f, 1.0f) : 1;
        const float leap = layer.hop * std::abs(std::sin(std::numbers::pi_v<float> * time / layer.period));
        holder.pos(onCanvas(layer.at) + Vec2{layer.drift[0] * time, layer.bob * wave + leap - layer.drift[1] * time});
        holder.rotation(layer.turn + layer.spin * time + layer.sway * wave);
        // The pulse takes its full share at the wave's top and nothing at its bottom: pulse 0.4
        // swings the opacity between 0.6 and 1 of its value.
        holder.opacity(layer.opacity * come * (1 - layer.pulse * (1 + wave) / 2));
    };
    // Without this the layer would have no pose of its own before the first frame.
    pose(0);
    holder.onFrame([pose, time = 0.0f](float seconds) mutable { pose(time += seconds); });
}

const std::string& pictureOf(const std::string& id, const PaintingRow& row)
{
    return row.picture.empty() ? id : row.picture;
}

// It covers its parent, and the camera moves over it for so many seconds.
Node& addPainting(Node& parent, const std::string& id, const PaintingRow& row, double seconds)
{
    const Size& room = parent.size();
    Node& frame = parent.add<Node>().name(id).size(canvas).pos(room.vec() * 0.5f);
    // The larger ratio wins, so the painting covers the room and may reach beyond it: a room of
    // 1140 by 1280 gives 2, and the width is cut at both sides.
    frame.setScale(std::max(room.width / canvas.width, room.height / canvas.height));
    const Vec2 focus = onCanvas(row.focus);
    // Anchor and position are the same point of the canvas, so the focus stays where it is while
    // the scale changes. A focus of {570, 320} zooms about the middle.
    Node& painting = frame.add<Node>().size(canvas).anchor(focus.x / canvas.width, focus.y / canvas.height).pos(focus);
    painting.setScale(row.zoom[0]).run(ease(Ease::sineOut, scaleTo(seconds, row.zoom[1])));
    painting.add<Sprite>(pictureOf(id, row)).size(canvas).anchor(0, 0);
    for (const PaintingLayer& layer : row.layers)
        addLayer(painting, layer);
    return frame;
}

// The story in paintings: a foreword, then painting after painting with its caption, and a button to skip it. Who has
// read what stands there turns to what follows with a tap.
class OpeningView : public View
{
public:
    explicit OpeningView(Game& its) : View(its, "opening") {}

    void build() override
    {
        // A tap anywhere on the view turns on. The skip button tells the shot it was pressed at,
        // counted from 0, before finish() closes the view.
        onClick([this](const Touch&) { turnOn(); });
        part<Node>("skip").touchMargin(25).onClick([this](const Touch&) {
            if (args_.passed)
                args_.passed(shot_);
            finish();
        });
    }

    void show(const ViewArgs& args) override
    {
        args_ = args.as<OpeningArgs>();
        film_ = &game.device.tables.get<FilmRow>().at(args_.film);
        require(!film_->shots.empty(), "a film has shots");
        part<Node>("skip").visible(!film_->skipsLate);
        part<Node>("band").visible(false);
        countDown();
        // The first painting is loaded while the foreword is read.
        prepareShot(0);
        playForeword();
    }

private:
    // Only the film's end or its button close it, for somebody waits to hear of that.
    bool onCloseView() override { return true; }

    void countDown()
    {
        left_ = film_->countdown;
        showLeft();
        schedule(
            [this] {
                // The clock stops at 0, even if the film runs longer than its row says.
                left_ = std::max(0, left_ - 1);
                showLeft();
            },
            1);
    }

    void showLeft()
    {
        // 75 seconds read 01:15 with minutes, and 75 without.
        label("left").plain(film_->minutes ? fmt::format("{:02}:{:02}", left_ / 60, left_ % 60)
                                           : fmt::format("{:02}", left_));
    }

    void turnOn()
    {
        // One tap does one thing: it ends the foreword, or brings a caption's second half, or
        // turns to the next shot. While the curtain opens there is no caption yet, and a tap does
        // nothing.
        if (readsForeword_)
            return endForeword(0);
        if (!rest_.empty()) {
            // The timed change to the second half must not come after the tapped one.
            english_->stopAll();
            return sayRest();
        }
        if (!caption_ || !canTurn_)
            return;
        // The caption's sequence ends in a call of nextShot(). It goes with the caption, or the
        // film would turn twice.
        caption_->removeNow();
        painting_->stopAll();
        painting_->run(sequence(fadeOut(fade), removal()));
        sound_.stop();
        nextShot();
        // The clock is set anew from the shots that remain, this one included. Two shots of 4
        // seconds with linger 1 make 2 * (4 + 1 + 1) = 12. After the last shot it is 0.
        double left = 0;
        for (int shot = shot_; shot < std::ssize(film_->shots); ++shot)
            left += film_->shots[shot].seconds + film_->linger + 2 * fade;
        left_ = int(left);
        showLeft();
    }

    void playForeword()
    {
        constexpr float lineHeight = 62;
        Node& page = part<Node>("foreword");
        // The lines are centred as a block: three of them stand 62 above the middle, on it and 62
        // below.
        Vec2 at = page.size().vec() * 0.5f + Vec2{0, lineHeight * float(film_->foreword.size() - 1) / 2};
        double time = 0;
        for (const std::string& key : film_->foreword) {
            auto& line = page.add<QELabel>(QELabel::Options{
                .text = key, .size = "qe_35", .face = "title", .paint = "paint_gold", .shrink = size().width - 100});
            line.pos(at).opacity(0).run(sequence(wait(time), fadeIn(fade)));
            at.y -= lineHeight;
            // A line waits for those before it. With reading 2, three lines come at 0, 2.5 and 5,
            // and the foreword ends at 7.5.
            time += fade + film_->reading;
        }
        endForeword(time);
    }

    void endForeword(double after)
    {
        Node& page = part<Node>("foreword");
        // A tap calls this again with 0. Dropping the earlier sequence keeps the curtain from
        // opening twice. The page fades only after that call, so it goes while the curtain parts.
        page.stopAll();
        page.run(sequence(wait(after), call([this] {
                              readsForeword_ = false;
                              openCurtain();
                          }),
                          fadeOut(fade), removal()));
    }

    void openCurtain()
    {
        const double opening = film_->curtain + film_->curtainRest, seconds = film_->shots.front().seconds;
        // The painting already lies behind the curtain and has to last until its caption is
        // through. With curtain 2, rest 1 and 5 seconds, the caption comes at 3 and ends at 8.5,
        // just when the painting begins to fade.
        showPainting(0, opening + fade + seconds);
        for (const auto& [name, side] : {std::pair{"upper", 1.0f}, {"lower", -1.0f}})
            part<Node>(name).run(
                sequence(ease(Ease::sineInOut, moveBy(film_->curtain, {0, side * size().height / 2})), removal()));
        performWithDelay(
            [this, seconds] {
                part<Node>("skip").visible(true);
                showCaption(seconds, 0);
            },
            opening);
    }

    void nextShot()
    {
        // This is told before the count goes up: a film of three shots reports 1, 2 and, at its
        // end, 3.
        if (args_.began)
            args_.began(shot_ + 1);
        if (++shot_ == std::ssize(film_->shots))
            return finish();
        const double seconds = film_->shots[shot_].seconds + film_->linger;
        // The caption takes a fade, the seconds and another fade, which is as long as the painting
        // waits. Both must change together, or the next painting comes too early or too late.
        showPainting(shot_, 2 * fade + seconds).opacity(0).run(fadeIn(fade));
        showCaption(seconds, fade);
    }

    // It begins to fade after so many seconds, while the next one comes.
    Node& showPainting(int shot, double seconds)
    {
        const std::string& id = film_->shots[shot].painting;
        // The camera moves on through the last fade, so the picture doesn't halt while it goes.
        Node& shown = addPainting(part<Node>("paintings"), id, paintingOf(shot), seconds + fade);
        shown.run(sequence(wait(seconds), fadeOut(fade), removal()));
        canTurn_ = false;
        // By then the painting before has faded and been removed, so its pictures can be released.
        // Until the next one has been asked for, a tap can't turn.
        shown.performWithDelay(
            [this, shot] {
                prepareShot(shot + 1);
                canTurn_ = true;
            },
            2 * fade);
        painting_ = shown;
        return shown;
    }

    const PaintingRow& paintingOf(int shot) const
    {
        return game.device.tables.get<PaintingRow>().at(film_->shots[shot].painting);
    }

    // No more than two paintings are in memory at a time, and none is decoded in the frame that needs it.
    void prepareShot(int shot)
    {
        // Release comes before loading, to make room for the next. After the last shot there is
        // just the release.
        Pictures::current().releaseUnused();
        if (shot == std::ssize(film_->shots))
            return;
        const PaintingRow& next = paintingOf(shot);
        std::vector<std::string> names{pictureOf(film_->shots[shot].painting, next)};
        for (const PaintingLayer& layer : next.layers)
            if (layer.particles.empty())
                names.push_back(layer.picture + layer.figure);
        Pictures::current().preload(*this, names, [](int, int) {});
    }

    void showCaption(double seconds, double fadingOut)
    {
        const FilmShot& shot = film_->shots[shot_];
        if (!shot.sound.empty())
            sound_ = game.device.music.playEffect(shot.sound);
        Node& caption = part<Node>("band").visible(true).add<Node>().name("caption").pos(size().width / 2, 30);
        caption_ = caption;
        // A half that was left from the shot before would catch the next tap.
        rest_.clear();
        writeCaption(caption, shot);
        caption.opacity(0).run(
            sequence(fadeIn(fade), wait(seconds), fadeOut(fadingOut), call([this] { nextShot(); }), removal()));
    }

    // Who reads another language has his own words above the English ones.
    void writeCaption(Node& caption, const FilmShot& shot)
    {
        const auto addLine = [&](const std::string& markup, float y) -> QERichText& {
            auto& line = caption.add<QERichText>(
                QERichText::Options{.size = "qe_25", .outline = "darkbrown", .outlineWidth = 2});
            say(line, markup);
            line.anchor(0.5f, 0).pos(0, y);
            return line;
        };
        constexpr std::string_view lineBreak = "<br/>";
        const LangManager& language = game.device.language;
        const TextArgs breaks{Markup{std::string(lineBreak)}};
        const std::string whole = language.getDefaultLangData(shot.caption, breaks);
        // Without a swap time, or without a break, the caption stays whole. Otherwise
        // "A<br/>B<br/>C" is cut at the first break into "A" and "B<br/>C".
        const std::size_t cut = shot.swap > 0 ? whole.find(lineBreak) : std::string::npos;
        QERichText& english = addLine(whole.substr(0, cut), 0);
        // The comparison is with the whole caption, not its first half, so a player who has the
        // default language doesn't see it twice. The other line stands 10 above the English one
        // and isn't swapped.
        if (const std::string own = language.get(shot.caption, breaks); own != whole)
            addLine(own, english.textSize().height + 10);
        if (cut == std::string::npos)
            return;
        english_ = english;
        rest_ = whole.substr(cut + lineBreak.size());
        english.run(sequence(wait(shot.swap), call([this] { sayRest(); })));
    }

    void say(QERichText& line, const std::string& markup) const { line.setString(markup).wrap(size().width - 100); }

    // The second half of a caption, in place of the first.
    void sayRest()
    {
        // rest_ is emptied at once, not after the fade, so a tap during the fade turns to the next
        // shot instead of saying the half again.
        english_->run(sequence(fadeOut(0.2), call([this, rest = std::exchange(rest_, {})] { say(*english_, rest); }),
                               fadeIn(0.2)));
    }

    void finish()
    {
        // The callback is taken out first: it is called once even if finish() comes twice, and it
        // doesn't depend on the view after close().
        const auto over = std::exchange(args_.over, {});
        sound_.stop();
        game.scenes.getScene()->views.close(*this);
        if (over)
            over();
    }

    OpeningArgs args_;
    const FilmRow* film_ = nullptr;
    // Index into the film's shots; it equals their number once the last is over.
    int shot_ = 0;
    int left_ = 0; // seconds
    bool readsForeword_ = true;
    bool canTurn_ = false; // the next painting is ready
    // Weak, for both nodes remove themselves when their sequences end.
    Weak<Node> painting_, caption_;
    Weak<QERichText> english_;
    std::string rest_; // of the caption that stands there
    Sound sound_;
};

// The film at the end of the story.
class EndingView final : public OpeningView
{
public:
    using OpeningView::OpeningView;

    // Whatever it is opened with, it plays its own film and reports to nobody.
    void show(const ViewArgs&) override { OpeningView::show(OpeningArgs{.film = "ending"}); }
};

}

void registerOpening(Features& features)
{
    features.view<OpeningView>(openingView);
    features.view<EndingView>(TaskMgr::endingView);
}

}
