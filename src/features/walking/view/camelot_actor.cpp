/*
 * Shows a lord on a map and moves him along paths. A change of look goes through dress, which
 * dresses the figure or shows the placeholder and then has placeLabels set the labels to the new
 * height. A run lives in path_ and run_: mapRunPath2 fills them, advance uses them up frame by
 * frame, and stopRun empties them, whether he has arrived or is put elsewhere. Sight and sound are
 * each worked out in one place from several conditions, which is called again whenever one of
 * these changes.
 */
#include "walking/view/camelot_actor.h"

#include "game/game.h"
#include "lord/view/parts.h"
#include "scene/animation.h"
#include "scene/gpu/filters.h"
#include "scene/particles.h"
#include "ui/widgets/label.h"
#include "walking/model/actor_animation.h"
#include "walking/view/walking_map.h"

namespace vq
{

namespace
{

// Counts on from each given number, so the figure is at 11, above the shadow layer, and the touch
// area at 100, above the light of a transfer.
enum { Z_SHADOW = 10, Z_ACTOR, Z_TRANSFER_EFF = 99, Z_UI };

constexpr Size touchSize{120, 180};
constexpr double bubbleSeconds = 5, transferSeconds = 0.8;
constexpr int transferTag = 65674;
constexpr float titleScale = 0.7f;

}

CamelotActor::CamelotActor(Game& game, const ActorOptions& options)
    : isPlayer(options.isPlayer), vip(options.vip), bbHaveMounts(options.look.m != 0), game_(game),
      shadow_(drawnWith(Pass::shadows).add<Sprite>("common_actor_shadow")), figure_(add<Figure>()),
      placeholder_(add<Sprite>("default_hero").anchor(0.5f, 0).z(Z_ACTOR).name("placeholder")),
      touchArea_(add<Node>().anchor(0.5f, 0).size(touchSize).enableTouch(!isPlayer).z(Z_UI)),
      title_(drawnWith(Pass::titles).add<Node>().setScale(titleScale).name("title")),
      titleWords_(drawnWith(Pass::names).add<Node>().setScale(titleScale)),
      name_(drawnWith(isPlayer ? Pass::signs : Pass::names)
                .add<QELabel>(nameStyle(isPlayer ? "lightblue" : "ricewhite"))),
      look_(options.look)
{
    figure_.faceDirection(direction_).z(Z_ACTOR);
    setBody(figure_);
    // Within a constructor, virtual calls stay in this class: an override of setTitle or
    // placeLabels isn't reached from here.
    setName(options.name);
    setTitle(options.title);
    dress();
    game.device.settings.camelotHideTitle.bind(*this, [this](bool hidden) {
        title_.visible(!hidden);
        titleWords_.visible(!hidden);
    });
    // In pixels: at pace 1 and hurry 2, a frame of 0.05 seconds gives 260 * 0.05 * 2 = 26.
    onFrame([this](float seconds) { advance(seconds * moveSpeed * pace_ * run_.hurry); });
}

void CamelotActor::change(const AvatarLook& look)
{
    if (std::exchange(look_, look) == look)
        return;
    // Has to be settled before the two calls below, since the shadow's size and the sound of steps
    // both depend on it.
    if (bbHaveMounts != (look.m != 0))
        bbHaveMounts = look.m != 0;
    dress();
    updateRunSound();
}

void CamelotActor::dress()
{
    auto& wardrobe = game_.get<ActorAnimationManager>();
    // Drops the wait of an earlier look, so that no more than one is listening to the wardrobe.
    dressing_.end();
    const bool ready = wardrobe.prepare(look_);
    const Outfit models = ready ? wardrobe.modelsOf(look_) : Outfit();
    putOn(figure_, models);
    // Also stays when the wardrobe is ready but has no body for this look. It must be set before
    // placeLabels, which measures either the placeholder or the figure.
    placeholder_.visible(models.body.empty());
    placeLabels();
    // Each change in the wardrobe tries again from the top, until prepare says that all is there.
    if (!ready)
        wardrobe.changed.bind(dressing_, [this] { dress(); });
}

// The name stands clear of his hat, and rises with him when he mounts.
void CamelotActor::placeLabels()
{
    const float height = (placeholder_.visible() ? placeholder_.size().height : figure_.point("top").y) + 24;
    name_.pos(0, height);
    title_.pos(0, height + 38);
    // Title and words are separate nodes with the same scale and place, so the words still fit
    // their title after setTitle has moved them over.
    titleWords_.pos(title_.pos());
    shadow_.setScale(bbHaveMounts ? 1.7f : 1, bbHaveMounts ? 1.3f : 1);
    if (peerage_)
        peerage_->pos(name_.size().width / 2 + 10, height);
}

void CamelotActor::setName(const std::string& name)
{
    name_.plain(name);
    // The badge hangs at the end of the name, so a new width moves it.
    placeLabels();
}

// Other players' titles come from outside, and may be of a newer game.
void CamelotActor::setTitle(const std::string& id)
{
    // Cleared before the checks, so a title that can't be shown leaves none rather than the old
    // one.
    title_.removeAllChildren();
    titleWords_.removeAllChildren();
    if (!game_.unlocks.reaches(Fact::packHere, 1, "big") || !Pictures::current().has("lord_title_" + id))
        return;
    showTitle(title_, id);
    title_.child("words")->changeParent(titleWords_);
}

void CamelotActor::setPeerage(const PeerageInfo& peerage)
{
    if (peerage_)
        peerage_->removeNow();
    if (!game_.device.config.PEERAGE || peerage.isShow != 1 || peerage.peerageLv < 2)
        return;
    Node& badge =
        drawnWith(Pass::titles).add<Sprite>(fmt::format("lord_peerage_icon_{}", peerage.peerageLv)).anchor(0, 0.5f);
    if (const std::string shine = fmt::format("peerage_icon_animate_{}", peerage.peerageLv);
        Pictures::current().hasFrames(shine))
        badge.addChild(getPlayingAnimation(shine)).pos(badge.size().vec() * 0.5f);
    // Kept before placeLabels is called, which is what gives the badge its place.
    peerage_ = badge.name("peerage");
    placeLabels();
}

void CamelotActor::say(const std::string& words)
{
    if (bubble_)
        bubble_->removeNow();
    Node& bubble = drawnWith(Pass::signs).add<Node>().pos(0, name_.pos().y + 25).name("bubble");
    Node& back = bubble.add<Sprite>("bubble").anchor(0.5f, 0);
    bubble.add<Sprite>("bubble_beak").anchor(0.5f, 1).pos(0, 3);
    auto& text = bubble.add<QELabel>(TextOptions{.size = "qe_18", .color = "brown", .wrap = 180});
    text.plain(words).maxLines(3);
    // Measured after the wrapping and the limit of three lines. Words of 100 by 20 get a back of
    // 124 by 40: the height would be 36, but 40 is the least.
    back.size(std::max(48.0f, text.textSize().width + 24), std::max(40.0f, text.textSize().height + 16));
    text.pos(0, back.size().height / 2);
    bubble.run(sequence(wait(bubbleSeconds), removal()));
    bubble_ = bubble;
}

void CamelotActor::changeState(State state)
{
    // The same state again changes nothing, so a new path in mid-run doesn't start the loop of the
    // figure over.
    if (std::exchange(state_, state) == state)
        return;
    figure_.loop(state == STATE_RUN ? "run" : "stand");
    updateRunSound();
}

void CamelotActor::setDirection(Direction direction)
{
    figure_.faceDirection(direction_ = direction);
}

void CamelotActor::updateRunSound()
{
    if (!isPlayer || state_ != STATE_RUN || bbHaveMounts || !stage()) {
        steps_.stop();
    } else if (!steps_) {
        // Reached only when no steps are sounding, so repeated calls don't lay one sound over
        // another.
        steps_ = game_.device.music.playEffect("Lord_run");
        steps_.loop();
    }
}

void CamelotActor::setFiltered(bool filtered)
{
    filtered_ = filtered;
    visible(!filtered_ && !needHide_);
}

void CamelotActor::checkHide(bool sameGuild, const Observable<bool>& needShow)
{
    const Settings& settings = game_.device.settings;
    // Any of the three rules can change, and each change weighs all of them anew. needShow is held
    // by reference and has to live as long as the binding, while sameGuild stays as it was at this
    // call.
    for (const Observable<bool>* rule : {&needShow, &settings.camelotHidePlayer, &settings.camelotOnlyGuild})
        rule->bind(*this, [this, sameGuild, &needShow, &settings](bool) {
            needHide_ = !needShow || settings.camelotHidePlayer || (settings.camelotOnlyGuild && !sameGuild);
            // Leaves the filter as it is and only applies both reasons to the visibility.
            setFiltered(filtered_);
        });
}

void CamelotActor::setDead(bool dead)
{
    if (std::exchange(dead_, dead) != dead)
        figure_.filter(dead ? greyFilter() : Filter());
}

void CamelotActor::mapRunPath2(const Path& path, Run run)
{
    if (path.empty())
        return;
    path_.assign(path.begin(), path.end());
    queued_ = false;
    // The run before is dropped here: its Hold is let go, and its `done` is never called.
    run_ = std::move(run);
    figure_.speed(run_.hurry);
    changeState(STATE_RUN);
}

void CamelotActor::mapRunQueuePath(const Path& path)
{
    // The first queued path replaces an ordinary run; those after it are added to the end.
    if (queued_)
        path_.insert(path_.end(), path.begin(), path.end());
    else
        mapRunPath2(path);
    // Set afterwards, because mapRunPath2 clears it. An empty path leaves it as it was.
    queued_ = queued_ || !path.empty();
}

// What is left of a frame's way at a turn is spent on the next stretch, so the speed is the same at any frame rate.
void CamelotActor::advance(float way)
{
    if (path_.empty())
        return;
    Vec2 at = pos();
    while (!path_.empty() && way > 0) {
        const Vec2 goal = map().grid2Pixel(path_.front()), ahead = goal - at;
        const float length = ahead.length();
        // Over a pixel or less the direction says little, and for no distance at all it would come
        // out as east, so he keeps the one he has. The sign of y turns because map pixels count
        // upwards and computerDir wants south.
        if (length > 1)
            setDirection(computerDir(ahead.x, -ahead.y));
        // With 10 pixels to go and a turn 6 away he reaches the turn and has 4 left for the next
        // stretch. The division is only made when length is above way, and so above 0.
        at = length > way ? at + ahead * (way / length) : goal;
        if (length <= way)
            path_.pop_front();
        way -= length;
    }
    mapMoveToPixel(at);
    if (run_.lookAt)
        map().follow(at);
    if (!path_.empty())
        return;
    // Taken out first, since stopRun empties run_, and called last, since it may begin a new run
    // that stopRun would otherwise wipe out.
    const auto done = std::exchange(run_.done, nullptr);
    stopRun();
    if (done)
        done();
}

void CamelotActor::stopRun()
{
    path_.clear();
    queued_ = false;
    // Lets go of the Hold and drops `done` uncalled; only advance calls it, on arrival.
    run_ = {};
    figure_.speed(1);
    changeState(STATE_STAND);
}

void CamelotActor::mapMoveTo(Cell cell)
{
    stopRun();
    MapThing::mapMoveTo(cell);
}

// A ring of runes opens under him, and a beam rises from it.
void CamelotActor::showTransferEffect(std::function<void()> done)
{
    stopRun();
    // Ring and beam both fill the whole 0.8 seconds in steps of 0.2: the ring takes 0.2 + 0.4 +
    // 0.2, the beam 0.1 + 0.3 + 0.2 + 0.2. So both are over when `done` is due.
    const double part = transferSeconds / 4;
    Node& ground = add<Node>().setScale(0).z(Z_SHADOW);
    ground.add<Sprite>("transfer_down").run(rotateBy(transferSeconds, 200));
    ground.run(sequence(ease(Ease::backOut, scaleTo(part, 1, 0.5f)), wait(2 * part), fadeOut(part), removal()));

    Node& beam =
        add<Sprite>("transfer_up").glowing(true).anchor(0.5f, 0.1f).setScale(1, 0).opacity(150).z(Z_TRANSFER_EFF);
    beam.run(sequence(wait(part / 2), ease(Ease::sineOut, scaleTo(1.5 * part, 1)), wait(part),
                      ease(Ease::sineIn, scaleTo(part, 0, 1.5f)), removal()));
    add<Particles>("transfer").size(70, 20).z(Z_TRANSFER_EFF);
    if (isPlayer)
        game_.device.music.playEffect("transfer");
    // An empty function can't be called, so one that does nothing takes its place.
    run(sequence(wait(transferSeconds), call(done ? std::move(done) : [] {})), transferTag);
}

}
