/*
 * Draws a building of the city and keeps its signs in step with the city's data. refresh() reads
 * the town afresh and describes each sign's state as a string; renew() rebuilds a sign only when
 * its string differs, so repeated calls don't restart animations. The signs hang on another layer
 * than the building, so they are placed and removed separately. The levels seen belong to the
 * game, not to a node, and a difference from the town's level leads through whenSeen() to rise()
 * and, for a new look, grow(). showBubble() also runs on its own timer, as time alone can change
 * an offer.
 */
#include "city/view/map/building_node.h"

#include "city/model/city_mgr.h"
#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/jobs.h"
#include "city/view/map/walkers.h"
#include "game/game.h"
#include "scene/particles.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

namespace
{

// Separate tags let blink() stop its tint without halting a growth on the same picture, and let
// refresh() ask whether a rise is already waiting.
enum Tag { blinkTag = 1, wakeTag, riseTag };
constexpr Vec2 bubbleMiddle{50, 58};

// The levels at which the player has last seen his buildings, by their slots.
class LevelsSeen final : public ModuleBase
{
public:
    static constexpr const char* key = "cityLevelsSeen";
    using ModuleBase::ModuleBase;

    std::map<int, int> bySlot;
};

ActionPtr wobble()
{
    // The angles are absolute and end at 0, so each round starts upright. Eleven steps of 1/24 s
    // make about 0.46 s of wobbling after 5 s of rest.
    std::vector<ActionPtr> steps = actionList(wait(5));
    for (const float degrees : {14, -11, -35, -10, 2, -5, -14, -9, -4, -1, 0})
        steps.push_back(rotateTo(1.0 / 24, degrees));
    return forever(sequence(std::move(steps)));
}

void addHammer(Node& holder, Vec2 at, float side, double delay)
{
    // The arm carries the mirroring, so the hammer inside can use the same angles on both sides:
    // with a side of -1 it swings the other way.
    Node& arm = holder.add<Node>().pos(at).setScale(side, 1);
    arm.add<Sprite>("city_hammer")
        .run(forever(sequence(wait(delay), rotateTo(0.35, -30), ease(Ease::powerIn, rotateTo(0.12, 65)), wait(0.1))));
}

void addRays(Node& holder, const char* picture, float width)
{
    Sprite& rays = holder.add<Sprite>(picture).glowing(true);
    rays.size(width, width).run(forever(rotateBy(8, 360)));
}

}

bool hasLevels(const Town& town, const std::string& kind)
{
    // The row of level 1 speaks for the whole kind. A kind without such a row counts as having no
    // levels.
    const BuildingRow* first = town.tables.building(kind, 1);
    return first && first->upgrade;
}

std::vector<std::string> looksOfTown(Game& game, const ViewArgs&)
{
    const Town town = game.get<CityMgr>().town();
    std::vector<std::string> pictures;
    // One picture for each building, so a picture comes up twice when two buildings look alike.
    // Kinds without levels use the kind itself as the picture's name.
    for (const auto& [slot, building] : town.city.building_list) {
        const std::string& kind = building.build_id;
        pictures.push_back(hasLevels(town, kind) ? buildingPicture(game.device.tables, kind, town.getBuildLvByIdu(slot))
                                                 : kind);
    }
    return pictures;
}

Sprite& addBubble(Node& parent, std::string_view back, std::string_view picture)
{
    Sprite& bubble = parent.add<Sprite>(back);
    // The anchor lies near the lower edge, so the wobble turns the bubble about its tip and not
    // about its middle.
    bubble.anchor(0.5f, 0.05f).run(wobble());
    if (!picture.empty())
        bubble.add<Sprite>(picture).size(64, 64).pos(bubbleMiddle);
    return bubble;
}

BuildingBase::BuildingBase(Game& game, int slot, std::string kind, Node& signLayer)
    : BuildingBody(game.device.tables, kind), build_idu(slot), build_id(std::move(kind)), game_(game),
      signs_(signLayer.add<Node>().name(fmt::format("signs_{}", slot)))
{
    const int now = game.get<CityMgr>().town().getBuildLvByIdu(slot);
    // try_emplace leaves a remembered level alone. A building last seen at level 3 that is now at
    // 5 starts with the look of 3, and refresh() then finds the difference. One that has no entry
    // is noted at its present level and rises without any show.
    comeOfAge(ageOf(game.get<LevelsSeen>().bySlot.try_emplace(slot, now).first->second));
}

void BuildingBase::registerMemory(Features& features)
{
    features.manager<LevelsSeen>();
}

void BuildingBase::changePlaces(Game& game, int one, int other)
{
    auto& seen = game.get<LevelsSeen>().bySlot;
    // Both entries are taken out before either goes back, so the new keys can't collide. If slot 3
    // holds level 5 and slot 8 has no entry, 8 ends with level 5 and 3 with none, as an empty
    // handle is skipped.
    auto first = seen.extract(one), second = seen.extract(other);
    for (auto& [level, slot] : {std::pair(&first, other), std::pair(&second, one)})
        if (!level->empty()) {
            level->key() = slot;
            seen.insert(std::move(*level));
        }
}

void BuildingBase::forget(Game& game, int slot)
{
    // Otherwise the next building on this slot would start with the look of the old one's level,
    // since the constructor prefers an existing entry.
    game.get<LevelsSeen>().bySlot.erase(slot);
}

std::size_t BuildingBase::ageOf(int level) const
{
    // A kind without levels answers with the age it already has, so comparing the two never
    // reports a change of look.
    return hasLevels(game_.get<CityMgr>().town(), build_id) ? ageAt(level) : age();
}

// Not behind a window, nor while something else is celebrated.
void BuildingBase::whenSeen(double delay, std::function<void()> step)
{
    performWithDelay(
        [this, delay, step = std::move(step)]() mutable {
            // While something is in the way the step is handed on to a new wait of the same
            // length, so with a delay of 0.6 it is tried again every 0.6 seconds until the view is
            // free.
            if (game_.scenes.popup() || game_.scenes.getScene()->views.top())
                return whenSeen(delay, std::move(step));
            step();
        },
        delay, riseTag);
}

// The castle's new level is told once its light has gone.
void BuildingBase::rise()
{
    constexpr double glory = 1.4, growing = 1.2;
    // Looks the entry up at each call, so the delayed celebration works with the level noted at
    // that moment.
    const auto seen = [this]() -> int& { return game_.get<LevelsSeen>().bySlot[build_idu]; };
    const int level = game_.get<CityMgr>().town().getBuildLvByIdu(build_idu);
    const bool grows = ageOf(level) != age();
    if (grows)
        grow(ageOf(level));
    // Everything but a risen castle is noted as seen at once. For the castle the old level stays
    // until the celebration, which needs both: seen at 4 and now at 6, it is called with 4 and 6,
    // and 6 is noted. Until then the waiting riseTag keeps refresh() from starting a second rise.
    if (build_id != BuildId::castle || level <= seen()) {
        seen() = level;
        return;
    }
    // The waits cover the animations: grow() takes 6 × 0.1 + 0.5 = 1.1 s before the light, within
    // the 1.2 here, and the light takes 0.3 + 0.5 + 0.5 = 1.3 s, within the 1.4.
    whenSeen(glory + (grows ? growing : 0),
             [this, seen, level] { celebrateCastle(game_, std::exchange(seen(), level), level); });
}

// Dust hides the change, and light greets what stands there then.
void BuildingBase::grow(std::size_t age)
{
    constexpr double shaking = 0.1, settling = 0.5;
    constexpr int shakes = 6;
    game_.device.music.playEffect("building_start_public");
    Node& cloud = signs_->add<Particles>("city_rebuild");
    cloud.size(look.side * 1.4f, look.high * 0.7f).pos(0, look.high * 0.3f).z(-2);
    // Each shake moves 5 to the right and 5 back, so the picture ends where it stood. The look
    // changes after 0.6 s, and refresh() follows it because the signs are placed by the measures
    // of the look.
    picture.run(sequence(repeat(shakes, sequence(moveBy(shaking / 2, {5, 0}), moveBy(shaking / 2, {-5, 0}))),
                         call([this, age] {
                             comeOfAge(age);
                             refresh();
                         }),
                         wait(settling), call([this] { playingUpgradeAnimation(); })));
}

void BuildingBase::onCleanup()
{
    // The signs aren't children of the building, so they wouldn't go with it. The layer may have
    // gone first, hence the check.
    if (signs_)
        signs_->removeNow();
}

Node* BuildingBase::renew(Piece& piece, Node& parent, std::string shows)
{
    // Null means that the caller has nothing to build, either because the state is unchanged or
    // because nothing is to be shown. So whatever should cause a rebuild has to be part of the
    // string. The string stays even if the node removes itself, which showLightning() has to allow
    // for.
    if (shows == piece.shows)
        return nullptr;
    if (piece.node)
        piece.node->removeNow();
    piece.shows = std::move(shows);
    piece.node = piece.shows.empty() ? nullptr : &parent.add<Node>();
    return piece.node.get();
}

void BuildingBase::refresh()
{
    CityMgr& city = game_.get<CityMgr>();
    const Town town = city.town();
    // The building may have left the data while its node still stands, and everything below needs
    // it there.
    if (!town.at(build_idu))
        return;
    signs_->pos(pos()).z(z());
    const bool locked = lockOf(game_, build_idu).has_value();
    const BuildingRow* row = town.rowAt(build_idu);
    const int level = town.getBuildLvByIdu(build_idu);
    showPlate(row && row->upgrade && !locked, level);
    // Both are compared because rise() notes the level at once, while the look follows only in the
    // middle of grow(). During that time the running picture keeps the same news from being told
    // twice.
    const bool isNews = level != game_.get<LevelsSeen>().bySlot[build_idu] || ageOf(level) != age();
    if (isNews && !running(riseTag) && !picture.running())
        whenSeen(0.6, [this] { rise(); });
    if (Node* holder = renew(lock_, *signs_, locked ? "locked" : ""))
        holder->add<Sprite>("icon_lock").size(60, 60).pos(0, look.high * 0.4f).name("lock");
    if (Node* holder = renew(idle_, *this, isIdle(game_, build_idu) ? "idle" : ""))
        holder->add<Particles>("city_sleep").pos(30, look.high * 0.7f).name("idle");

    const std::optional<Job> building = town.constructionAt(build_idu);
    // Construction hides any other job of the building, so only one bar and one activity are
    // shown.
    showJob(building ? building : city.workAt(build_idu), town.now);
    life.visible(!building && !fire_.node);
    showBubble();
}

void BuildingBase::showPlate(bool hasLevels, int level)
{
    const CanUpgrade upgrade = hasLevels ? buildingLvUp(game_, build_idu) : CanUpgrade::no;
    // The string holds level and upgrade state: "7 2" is level 7 with everything at hand. If
    // resources run short it becomes "7 1", and the plate is rebuilt with a yellow arrow.
    Node* holder = renew(plate_, *signs_, hasLevels ? fmt::format("{} {}", level, static_cast<int>(upgrade)) : "");
    if (!holder)
        return;
    holder->pos(look.badgeAt()).z(-1);
    holder->add<Sprite>("badge_blue").size(36, 41);
    if (upgrade != CanUpgrade::no) {
        Node& arrow = holder->add<Sprite>(upgrade == CanUpgrade::yes ? "arrow_green" : "arrow_yellow");
        arrow.name(upgrade == CanUpgrade::yes ? "affordable" : "possible").rotation(-90).setScale(0.75f).pos(31, 2);
    }
    holder->add<QELabel>(QELabel::Options{.color = "white", .face = "bold", .outline = "darkbrown"})
        .plain(std::to_string(level))
        .name("level")
        .pos(0, 2);
}

void BuildingBase::showJob(const std::optional<Job>& job, std::int64_t now)
{
    const bool runs = job && job->left(now) > 0;
    const int kind = job ? static_cast<int>(job->kind) : 0;
    // The end is part of the string, so a job that is sped up gets a new bar. A holder comes back
    // only for a string that isn't empty, which means that there is a job to read.
    if (Node* holder = renew(bar_, *signs_, runs ? fmt::format("{} {} {}", kind, job->end, job->total) : ""))
        showBar(*holder, *job);

    // The end is left out here, so speeding up doesn't restart the scaffold or the soldiers. The
    // change from running to over does rebuild them, as the drill then turns into cheering.
    Node* holder = renew(activity_, *this, job ? fmt::format("{} {} {}", kind, job->subject, runs) : "");
    if (!holder)
        return;
    if (job->kind == JobKind::build)
        showScaffold(*holder);
    else if (job->kind == JobKind::train || job->kind == JobKind::soldierUpgrade)
        showDrill(*holder, *job, !runs);
    else
        holder->add<Particles>(job->kind == JobKind::cure ? "city_hearts" : "city_twinkle").size(90, 30).pos(0, 70);
}

void BuildingBase::showBar(Node& holder, const Job& job)
{
    holder.pos(12, 34 - look.side * 0.1f);
    auto& bar = holder.add<QEProgressBar>(QEProgressBar::Options{.font = "qe_20"});
    bar.size(150, 28).name("time");
    holder.add<Sprite>("icon_frame_bg").size(50, 50).pos(-88, -1);
    holder.add<Sprite>(pictureOf(job)).size(38, 38).pos(-88, 0);
    // The job is copied because the tick outlives this call. The bar is held by reference, as it
    // is a child of the holder that runs the tick.
    const auto tick = [&bar, &clock = game_.serverTime, job] {
        bar.updateScale(static_cast<float>(job.done(clock.now())));
        bar.setTime(static_cast<double>(job.left(static_cast<std::int64_t>(clock.now()))));
    };
    // Fills the bar at once instead of leaving it blank until the first scheduled tick.
    tick();
    holder.schedule(tick, 0.25);
}

void BuildingBase::showScaffold(Node& holder)
{
    // The places below are laid out for the largest plot, and the scale fits them to this one: a
    // plot half as wide gets 0.5.
    holder.name("scaffold").setScale(look.side / BuildingLook::largePlot);
    addScenery(holder, "scaffold");
    holder.add<Particles>("city_dust").size(170, 30).pos(0, -30);
    // The delay is part of each round, so the hammers have different rhythms, 0.62 s and 0.79 s,
    // and don't strike in step.
    addHammer(holder, {-90, 50}, 1, 0.05);
    addHammer(holder, {86, 62}, -1, 0.22);
}

void BuildingBase::showDrill(Node& holder, const Job& job, bool over)
{
    holder.pos(isoWay(look.yard[0], look.yard[1]));
    if (over)
        addRays(holder.add<Node>().pos(0, 14), "rays_gold", 190);
    const RecruitRow* row = game_.get<CityMgr>().town().tables.recruit(job.subject);
    for (const Vec2 place : {isoWay(-13, -13), isoWay(-13, 13), isoWay(13, -13), isoWay(13, 13)}) {
        Figure& soldier = holder.add<Figure>(soldierModel(row ? row->type : 1), "blue");
        // Skipping ahead by an amount taken from the place keeps soldiers on different places from
        // all moving alike.
        soldier.loop(over ? "cheer" : "attack").skip(std::abs(place.x + place.y) / 90);
        soldier.pos(place).setScale(soldierScale);
    }
}

void BuildingBase::showBubble()
{
    // The timer and press() come here without passing refresh(), so the building has to be looked
    // for again.
    if (!game_.get<CityMgr>().town().at(build_idu))
        return;
    // The offer is replaced even when the bubble stays. A tap goes through press(), which reads
    // offer_, so an old bubble still runs the latest callback.
    offer_ = offerOf(game_, build_idu);
    performWithDelay([this] { showBubble(); }, offerLasts(game_, build_idu), wakeTag);
    Node* holder = renew(bubble_, *signs_, offer_ ? offer_->name + offer_->back : "");
    if (!holder)
        return;
    Sprite& bubble = addBubble(*holder, offer_->back, offer_->picture);
    if (!offer_->text.empty())
        bubble
            .add<QELabel>(QELabel::Options{.text = offer_->text,
                                           .size = "qe_25",
                                           .color = "white",
                                           .face = "bold",
                                           .outline = "darkbrown",
                                           .shrink = 64})
            .pos(bubbleMiddle);
    bubble.name(offer_->name).enableTouch(bubbleEnabled_).onClick([this](const Touch&) { press(); });
    // The bubble wobbles. The guide would lose it each time, so it points at its place.
    Node& place = holder->add<Node>().size(bubble.size()).anchor(0.5f, 0.05f);
    game_.controls.registerControlID(fmt::format("btn_city_{}_{}", offer_->name, build_idu), {.ctrl = &place});
    // The height is capped: a look 300 high puts the bubble at 240, one 400 high at 260 instead of
    // 320.
    holder->pos(0, std::min(look.high * 0.8f, 260.0f)).setScale(0);
    holder->run(ease(Ease::backOut, scaleTo(0.25, look.side < BuildingLook::largePlot ? 0.8f : 1)));
}

void BuildingBase::press()
{
    // What it does may change the offer, or take the building away.
    const Weak<BuildingBase> self(this);
    // Calls a copy, because a callback that leads back to showBubble() replaces offer_ and would
    // destroy the function while it runs.
    if (offer_)
        std::function(offer_->callback)();
    if (self)
        showBubble();
}

bool BuildingBase::pressForBuilding()
{
    // Decided before the press, since afterwards offer_ may already be another one. sweep() does
    // the same.
    const bool takes = offer_ && offer_->takesBuildingTap;
    if (takes)
        press();
    return takes;
}

bool BuildingBase::sweep(Vec2 world)
{
    // The bubble has to stay the holder's first child, ahead of the guide's place, for this and
    // for enableBubble(). An offer implies that the holder exists, as showBubble() sets both.
    const bool hit = offer_ && offer_->swept && bubble_.node->children().front()->containsWorld(world);
    if (hit)
        press();
    return hit;
}

void BuildingBase::enableBubble(bool enabled)
{
    // Remembered for bubbles made later; the one that stands now is switched directly.
    bubbleEnabled_ = enabled;
    if (bubble_.node)
        bubble_.node->children().front()->enableTouch(enabled);
}

void BuildingBase::blink(bool chosen)
{
    picture.stop(blinkTag);
    // The tint may be stopped halfway, so the colour is put back by hand.
    picture.color(Color());
    if (chosen)
        picture.run(forever(sequence(tintTo(0.5, rgb(0x909090)), tintTo(0.5, Color()))), blinkTag);
}

void BuildingBase::playingUpgradeAnimation()
{
    game_.device.music.playEffect("building_UP_public");
    Node& glory = signs_->add<Node>().pos(0, look.high * 0.4f).setScale(0).z(-2);
    addRays(glory, "rays_gold", look.side * 2.6f);
    glory.run(sequence(ease(Ease::backOut, scaleTo(0.3, 1)), wait(0.5), fadeOut(0.5), removal()));
    signs_->add<Particles>("city_cheer").pos(0, look.high * 0.5f);
    picture.run(sequence(scaleTo(0.1, 1.04f, 0.92f), scaleTo(0.14, 0.97f, 1.08f), scaleTo(0.16, 1)));
}

void BuildingBase::burn(bool burning)
{
    // The fire comes first because refresh() looks at its node to decide whether the building's
    // life is visible.
    if (Node* holder = renew(fire_, *this, burning ? "fire" : ""))
        addFire(*holder, {0, look.high * 0.45f});
    refresh();
}

void BuildingBase::showLightning(bool shown)
{
    constexpr double seconds = 5;
    // The holder removes itself after 5.3 s, but its string would still say "lightning" and the
    // next strike would be taken for one already shown. Clearing the piece first makes each call
    // start anew.
    renew(lightning_, *signs_, "");
    Node* holder = renew(lightning_, *signs_, shown ? "lightning" : "");
    if (!holder)
        return;
    holder->pos(0, look.high * 0.7f).run(sequence(wait(seconds), fadeOut(0.3), removal()));
    addRays(*holder, "rays_white", 420);
    // It swells and ebbs. What flashes so large hurts the eyes.
    holder->children().back()->opacity(0).run(forever(sequence(fadeTo(0.35, 230), fadeTo(0.45, 70))));
    Node& runes = holder->add<Node>().setScale(0, 0);
    runes.run(ease(Ease::backOut, scaleTo(0.4, 2.4f, 1.2f)));
    runes.add<Sprite>("city_runes").glowing(true).run(forever(rotateBy(2, 360)));
    // The delay belongs to the holder itself, so it doesn't outlast the node that it captures.
    holder->performWithDelay([holder] { holder->add<Particles>("city_cheer"); }, 1.3);
}

}
