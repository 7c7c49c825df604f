/*
 * Shows the reached chapters of one mode as pages to turn, and lets the player open their stages
 * and boxes. show picks the chapters and the start page, fillPage builds a page from the tables
 * and the progress, and turned renews what lies around the pages. Once the window has opened or a
 * page has come to rest, settled registers the controls, places the arrow and may let a ready box
 * fly out in a view of its own. The parts of a page are found again by name: a stage by its id, a
 * boss's box by that id after "box_", and the arrow by "arrow".
 */
#include "campaign/view/campaign.h"
#include "campaign/view/scenery.h"
#include "game/popups.h"
#include "scene/animation.h"
#include "scene/figure.h"
#include "ui/lists/page_view.h"
#include "ui/tips/tips.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/reward_box.h"
#include "ui/windows/claim_view.h"

namespace vq
{

namespace
{

// The height of the strip above the horizon: on a page 480 high the horizon lies at 368.
constexpr float skyHeight = 112;
constexpr int stagesAGroup = 4; // then comes the place of their boss's box
constexpr int starBoxes = 3;

// A place on a chapter's page, from its left top. A layout is a list of them.
struct PagePlace {
    static constexpr auto table = "barrier_stage_pos";
    // Used for a stage whose map_scene has no layout of its own. The table must hold this entry,
    // as it is fetched without a check.
    static constexpr auto usualLayout = "BR15";
    float x = 0, y = 0;

    static void fields(auto& f)
    {
        f("x", &PagePlace::x, needed);
        f("y", &PagePlace::y, needed);
    }
};
struct PageLayout {
    std::vector<PagePlace> places;
    static void fields(auto& f) { f("places", &PageLayout::places, needed); }
};

// Of a stage, or of the box beside it.
Vec2 placeOf(Tables& tables, const StageRow& stage, Size page, bool itsBox = false)
{
    const auto& layouts = tables.get<PageLayout>(PagePlace::table);
    const PageLayout* own = layouts.find(stage.map_scene);
    const auto& places = (own ? *own : layouts.at(PagePlace::usualLayout)).places;
    // Every fourth stage is followed by an entry for its box, which shifts the later stages by
    // one. Sections 1 to 4 use entries 0 to 3, and the box of section 4 uses entry 4; section 5
    // gives 4 + 1 = 5, section 8 gives 7 + 1 = 8, and its box 9.
    const auto entry = std::size_t(stage.section - 1 + (stage.section - 1) / stagesAGroup + itsBox);
    // The layout measures y from the top and the page from the bottom, so y = 100 on a page 400
    // high becomes 300. A stage beyond the end of the layout lands in the left top corner.
    return entry < places.size() ? Vec2{places[entry].x, page.height - places[entry].y} : Vec2{0, page.height};
}

// A stage on its chapter's page: the enemy's camp or the boss himself, grey while it is locked, with its number and
// its stars. A ring of fire marks the one to fight.
class StageModel final : public Node, public Parts
{
public:
    StageModel(Game& game, const StageRow& stage, bool burns) : Parts(this)
    {
        // The size has to be set before addLayout, which fits the layout to it. The name is the
        // stage's id, by which onPage finds the model again.
        size(96, 128).anchor(0.5f, 0.27f).name(stage.id);
        // A touch on a stage is passed on, so a swipe that begins there can still turn the page.
        swallowTouch(false);
        addLayout(game, *this, "campaign_stage");
        const bool open = bolStageUnlock(game.books, stage);
        Node& stand = part<Node>("stand");
        if (stage.hasBoss()) {
            constexpr float scale = 1.15f;
            auto& boss = stand.add<Figure>("M" + stage.boss_id);
            boss.skip(stage.section).setScale(scale);
            // The figure's size does not include its scale, so it is multiplied in: a boss 100
            // high gives 115, and the arrow stays clear of his head.
            height_ = boss.size().height * scale;
        } else {
            stand.add<Sprite>("dungeon_stage_" + stage.iconName).anchor(0.5f, 0.22f);
        }
        stand.filter(open ? Filter() : lockedLook());
        // A locked stage gets ribbon 0 whatever its mode; an open one gets the ribbon with its
        // mode's number.
        picture("plate").picture(fmt::format("campaign_ribbon_{}", open ? int(stage.mode()) : 0)).size(122, 30);
        label("number").tr("copy_index", stage.section);
        part<Node>("stars").visible(open);
        // Just the stars that have been won get the picture, with two of them star1 and star2. The
        // others stay as the layout has made them.
        for (int star = 1; star <= getStageStar(game.books, stage.id); ++star)
            picture(fmt::format("star{}", star)).picture("star").size(24, 24);
        if (burns)
            part<Node>("fire").addChild(getPlayingAnimation("dungeon_battle_fire", 0.05));
    }

    // Above the boss's head, or the camp's flag.
    Vec2 getGuideArrowPos() const { return pos() + Vec2{0, height_}; }

private:
    float height_ = 62;
};

// What the popup of a box that offers itself is opened with.
struct BoxFlight {
    std::string closed, opened; // its pictures
    // Where the box stands in world coordinates, since the popup does not share the page's.
    Vec2 from;
    std::function<void()> take;
};

// A box that is ready whirls to the middle of the screen and springs open; a tap takes what it holds.
class BoxRecvView final : public View
{
public:
    explicit BoxRecvView(Game& its) : View(its, "campaign_box") {}

    void show(const ViewArgs& args) override
    {
        constexpr double flight = 0.6;
        const auto box = args.as<BoxFlight>();
        registerViewType(ViewType::SMALL_VIEW);
        picture("opened").picture(box.opened).size(150, 150);
        // The turn lasts 2 seconds, and so do the two fades of 1 second each, so light and turn
        // stay in step at each repetition. With 45 degrees a round, the glow comes full circle
        // after eight rounds.
        picture("glow").run(forever(together(rotateBy(2, 45), sequence(fadeTo(1, 90), fadeIn(1)))));
        part<Node>("dim").onClick([this, take = box.take](const Touch&) {
            // Until the box has sprung open a tap does nothing, so it can be neither taken unseen
            // nor closed in flight.
            if (!part<Node>("panel").visible())
                return;
            take();
            closeView();
        });
        Sprite& flying = add<Sprite>(box.closed);
        flying.pos(fromWorld(box.from)).setScale(0.7f);
        // Moving, turning and growing share the same 0.6 seconds. Only after them does the panel
        // open, and then the flying picture is removed, so that the box is not seen to vanish in
        // between.
        flying.run(sequence(together(moveTo(flight, {size().width / 2, size().height / 2 + 33}), rotateBy(flight, 360),
                                     scaleTo(flight, 1.5f)),
                            call([this] { springOpen(); }), removal()));
    }

private:
    void springOpen()
    {
        game.device.music.playEffect("campaign_box");
        // The ease backOut carries the panel a little past its full size before it comes to rest
        // at 1.
        part<Node>("panel").visible(true).setScale(0.85f).run(ease(Ease::backOut, scaleTo(0.25, 1)));
    }
};

// The chapters that the player has reached in one mode, a page each: its stages along a road, the bosses' boxes, and
// a bar of the stars that open three more.
class DungeonMapDetail final : public View
{
public:
    explicit DungeonMapDetail(Game& its) : View(its, "campaign_chapter"), campaign_(its.get<CampaignDungeonMgr>()) {}

    void build() override;
    void show(const ViewArgs& args) override;

private:
    void onScaleOver() override;

    Tables& tables() const { return game.device.tables; }
    QEPageView& pages() const { return part<QEPageView>("pages"); }
    // Page numbers are positions in chapters_, so the two must be filled from the same list.
    // Before show has done that, there is no chapter to return and the lookup throws.
    const Chapter& chapter() const { return *chapters_.at(std::size_t(pages().getCurPage())); }
    // What stands on the current page under this name.
    Node* onPage(const std::string& name) const;
    RewardBox& starBoxAt(int number) const { return part<RewardBox>(fmt::format("box{}", number)); }

    void fillPage(ListRow& page, const Chapter& chapter);
    void addBossBox(ListRow& page, const StageRow& stage, Vec2 place);
    void turned();
    void settled();
    void showBoxBar();
    void tapStage(const StageRow& stage);
    void showGuideArrow();
    void offerReadyBox();

    CampaignDungeonMgr& campaign_;
    std::vector<const Chapter*> chapters_;
    // The stage that the player is being led to, or null when there is none or when it belongs to
    // another mode than the one shown.
    const StageRow* lead_ = nullptr;
    bool leadIsLocked_ = false; // he has tapped it in vain: the arrow shows what comes first
    // False until the opening animation is over. Till then turned sets the texts and buttons but
    // plays no sound and settles nothing.
    bool arrived_ = false;
    Owner resting_; // ends when the page is turned
};

void DungeonMapDetail::build()
{
    button("previous").onClicked([this] { pages().turnPage(-1, false); });
    button("next").onClicked([this] { pages().turnPage(1, false); });
    button("help").onClicked([this] { showTips(button("help"), std::string_view("copy_tips20")); });
    part<Node>("bar").stopTouches();
    pages().onPageChange(*this, [this](int) { turned(); });
    // chapters_ is still empty here and the bar cannot be drawn yet, so it listens for later
    // writes; show draws it the first time through turned.
    campaign_.progress.box.bindWrites(*this, [this](const auto&) { showBoxBar(); });
    for (int number = 1; number <= starBoxes; ++number)
        starBoxAt(number).onClick([this, number](const Touch&) {
            // The chapter is looked up at the tap, as these three boxes serve every page. The
            // second box belongs to the second entry of the reward. showBoxBar hides a box that
            // has no entry, so the step cannot run past the end.
            const Chapter& its = chapter();
            const int stars = std::next(its.reward.begin(), number - 1)->first;
            const Claimable box = campaign_.starBoxOf(its, stars);
            campaign_.openView(
                ClaimView::path,
                ClaimOffer{
                    box, tr("copy_starsWanted", stars, box.progress),
                    [&campaign = campaign_, &its, stars](Owner& window, auto taken) {
                        campaign.getDungeonReward({its.type, its.id, stars}, window, [taken](const auto&) { taken(); });
                    }});
        });
}

void DungeonMapDetail::show(const ViewArgs& args)
{
    const Chapter& start = tables().get<Chapter>().at(args.as<AtCampaign>().chapterId);
    setTitleName(namesOf(start.type).title);
    lead_ = findStage(tables(), campaign_.lead().stage);
    // A lead in another mode has no stage on these pages, so it is dropped, and fire and arrow
    // fall back on the stage to fight.
    if (lead_ && lead_->mode() != start.type)
        lead_ = nullptr;
    chapters_ = chaptersOf(tables(), start.type);
    // The start chapter stays even if it has not been reached. Without it the search below would
    // find nothing, and the page number would lie one past the last page.
    std::erase_if(chapters_, [&](const Chapter* it) { return it != &start && !lockOf(game.books, *it).reached(); });
    pages().show(chapters_, [this](ListRow& page, const Chapter* its) { fillPage(page, *its); });
    pages().setCurPage(int(std::ranges::find(chapters_, &start) - chapters_.begin()));
    // Called directly so that the title, buttons and bar are right even if the start page is the
    // one already set and no change is reported.
    turned();
}

void DungeonMapDetail::onScaleOver()
{
    arrived_ = true;
    settled();
}

Node* DungeonMapDetail::onPage(const std::string& name) const
{
    // The rows go by their page number as text, so page 3 is "3". A page that has no row at the
    // moment gives null, which callers have to expect.
    const ListRow* page = pages().getItem(std::to_string(pages().getCurPage()));
    return page ? page->child(name) : nullptr;
}

void DungeonMapDetail::fillPage(ListRow& page, const Chapter& chapter)
{
    const Size room = pages().size();
    // A row may be filled more than once, so what stood on it before is removed first.
    page.removeAllChildren();
    const auto stages = stagesOf(tables(), chapter);
    // The lead stage burns even while it is locked. Without one, it is the stage that the player
    // has to fight next in this chapter.
    const StageRow* burning = lead_ ? lead_ : getCurFightStage(game.books, chapter);
    // The chapter's index is the seed, so the same chapter gets the same scenery each time its
    // page is filled.
    Scenery::Plan plan{.size = room,
                       .horizon = room.height - skyHeight,
                       .regions = {{&tables().get<Land>().at(chapter.scene)}},
                       .scale = 0.85f,
                       .seed = std::uint32_t(chapter.index)};
    for (const StageRow* stage : stages) {
        const Vec2 place = placeOf(tables(), *stage, room);
        // The road enters from outside the page, 30 units left of its edge and 40 below the first
        // stage. A first stage at (100, 200) gives a start at (-30, 160).
        if (plan.road.empty())
            plan.road.push_back({-30, place.y - 40});
        plan.road.push_back(place);
        // Keeps the scenery away from the stage. For a place at (200, 150) the clearing runs from
        // 145 to 255 across and from 95 to 200 upwards.
        plan.clearings.push_back({place.x - 55, place.y - 55, 110, 105});
        auto& model = page.add<StageModel>(game, *stage, stage == burning);
        // What stands lower on the page is drawn in front: on a page 400 high, a stage at y = 100
        // gets 300 and one at y = 250 gets 150.
        model.pos(place).z(int(room.height - place.y)).onClick([this, stage](const Touch&) { tapStage(*stage); });
        if (!stage->hasBoss())
            continue;
        const Vec2 beside = placeOf(tables(), *stage, room, true);
        plan.clearings.push_back({beside.x - 32, beside.y - 36, 64, 60});
        addBossBox(page, *stage, beside);
    }
    // The road leaves 30 units beyond the right edge. A chapter without stages has no road, and
    // then there is no last point to go on from.
    if (!plan.road.empty())
        plan.road.push_back({room.width + 30, plan.road.back().y - 30});
    // The road reaches past both sides of the page, so the scenery is clipped to it and cannot
    // show on the neighbouring page. At -1 it lies behind the stages.
    auto& picture = page.add<ClipRect>(room);
    picture.anchor(0, 0).z(-1).add<Scenery>(plan);
    page.add<GuideArrow>(GuideArrow::Options{}).z(int(room.height)).name("arrow");
}

void DungeonMapDetail::addBossBox(ListRow& page, const StageRow& stage, Vec2 place)
{
    auto& box = page.add<RewardBox>(RewardBox::Options{"boss"});
    // The extra 30 puts the box in front of a stage that stands at the same height. offerReadyBox
    // looks the box up by this name.
    box.pos(place).z(int(pages().size().height - place.y) + 30).name("box_" + stage.id);
    bindRedDot(box, {{bossBoxDot(stage)}, {-10, -16}});
    // Bound to the box and not to the window, because the handler refers to the box and must end
    // with it when the row is emptied.
    campaign_.progress.boss_reward.bind(box,
                                        [this, &box, &stage](auto&) { box.show(bossBox(game.books, stage).state()); });
    box.onClick([this, &stage](const Touch&) {
        campaign_.openView(ClaimView::path,
                           ClaimOffer{bossBox(game.books, stage), tr("copy_bossWanted", tr(stage.name())),
                                      [&campaign = campaign_, &stage](Owner& window, auto taken) {
                                          campaign.getBossReward({stage.id}, window, [taken](const auto&) { taken(); });
                                      }});
    });
}

void DungeonMapDetail::turned()
{
    constexpr int settleTag = 1;
    constexpr double turning = 0.3; // until the page stands still
    // Ends the wait of a box that was still to offer itself on the page just left. Otherwise it
    // could fly out over another chapter.
    resting_.end();
    label("number").tr("chapter_index", chapter().index);
    label("name").setString(chapter().name());
    label("story").setString(chapter().story());
    button("previous").setIsEnabled(pages().getCurPage() > 0);
    button("next").setIsEnabled(pages().getCurPage() + 1 < std::ssize(chapters_));
    showBoxBar();
    if (!arrived_)
        return;
    game.device.music.playEffect("campaign_page");
    // settled reads the current page when it runs, not the one that was current here, so after
    // several quick turns it deals with the page that is shown by then.
    performWithDelay([this] { settled(); }, turning, settleTag);
}

void DungeonMapDetail::settled()
{
    for (const StageRow* stage : stagesOf(tables(), chapter()))
        if (Node* model = onPage(stage->id))
            game.controls.registerControlID("btn_battlefield_" + stage->id, {.ctrl = model, .size = Size{146, 178}});
    game.controls.registerControlID("btn_chapter_close", {&button("frame_close")});
    // The controls above are registered during the novice guide too, but the arrow and the box
    // that offers itself wait until it is finished.
    if (!campaign_.isFinishNoviceGuide())
        return;
    showGuideArrow();
    afterPopups(game, resting_, [this] { offerReadyBox(); });
}

void DungeonMapDetail::showBoxBar()
{
    const int stars = starsOf(game.books, chapter());
    auto& bar = part<QEProgressBar>("stars");
    // At least 1 is taken as the divisor, so a chapter without stars does not divide by zero.
    const auto share = [&](int count) { return float(count) / float(std::max(1, chapter().max_star)); };
    bar.updateScale(share(stars));
    label("count").plain(fmt::format("{}/{}", stars, chapter().max_star));
    auto goal = chapter().reward.begin();
    for (int number = 1; number <= starBoxes; ++number) {
        RewardBox& box = starBoxAt(number);
        // A chapter with fewer than three rewards hides the boxes left over, and the iterator
        // stays at the end without being read.
        if (!box.visible(goal != chapter().reward.end()).visible())
            continue;
        const int needed = goal++->first;
        box.show(starBox(game.books, chapter(), needed).state());
        // The box stands where the bar will be when its stars are reached. With 12 of 24 stars, a
        // bar 300 wide that begins at 50 has the box at 50 + 150 = 200.
        box.pos(bar.bounds().x + bar.size().width * share(needed), box.pos().y);
        label(fmt::format("goal{}", number)).plain(std::to_string(needed));
        // The same three boxes serve all chapters, so the dot of the chapter shown before must go
        // first, or the box would still answer to it.
        removeBindRedDot(box);
        bindRedDot(box, {{starBoxDot(chapter(), needed)}, {-8, -14}});
    }
}

void DungeonMapDetail::tapStage(const StageRow& stage)
{
    if (bolStageUnlock(game.books, stage)) {
        game.device.music.playEffect("click_button_public");
        campaign_.openView(CampaignDungeonMgr::STAGE_DETAIL, AtStage{stage.id});
        return;
    }
    game.prompts->showMsg("copy_notOpen");
    // Once set this stays set while the window lives, since a tap on another locked stage must not
    // bring the arrow back to the lead.
    leadIsLocked_ |= &stage == lead_;
    if (&stage == lead_ && campaign_.isFinishNoviceGuide())
        showGuideArrow();
}

void DungeonMapDetail::showGuideArrow()
{
    // Without a usable lead the arrow means the stage to fight in the mode's current chapter. That
    // may be on another page than this one; then no model is found and the arrow is hidden.
    const StageRow* target =
        lead_ && !leadIsLocked_ ? lead_ : getCurFightStage(game.books, getCurFightChapter(game.books, chapter().type));
    auto* arrow = static_cast<GuideArrow*>(onPage("arrow"));
    const auto* model = static_cast<StageModel*>(target ? onPage(target->id) : nullptr);
    if (!arrow)
        return;
    arrow->setShow(model != nullptr);
    // The arrow flies only when its goal has changed, so settling again on the same page does not
    // start the flight anew.
    if (const Vec2 above = model ? model->getGuideArrowPos() : arrow->pos(); above != arrow->pos())
        arrow->flyTo(above);
}

// Only the first boss's box or the first star box offers itself; by then the player knows where they are.
void DungeonMapDetail::offerReadyBox()
{
    const auto offer = [this](const RewardBox& box, std::function<void()> take) {
        campaign_.openView(CampaignDungeonMgr::BOX_RECV_VIEW,
                           BoxFlight{box.picture(false), box.picture(true), box.worldPos(), std::move(take)});
    };
    const Chapter& its = chapter();
    for (const StageRow* stage : stagesOf(tables(), its))
        if (const auto* box = static_cast<RewardBox*>(onPage("box_" + stage->id));
            box && stage->section == stagesAGroup && box->state() == ClaimState::ready)
            return offer(*box, [&campaign = campaign_, stage] { campaign.getBossReward({stage->id}); });
    // The reward is checked before the state because a hidden box keeps the state of the chapter
    // shown earlier, and because the claim reads the first entry.
    if (!its.reward.empty() && starBoxAt(1).state() == ClaimState::ready)
        offer(starBoxAt(1), [&campaign = campaign_, &its] {
            campaign.getDungeonReward({its.type, its.id, its.reward.begin()->first});
        });
}

}

void registerChapterDetail(Features& features)
{
    // These are the same paths that openView is called with, so a window that is not registered
    // here cannot be opened by its path.
    features.view<DungeonMapDetail>(CampaignDungeonMgr::MAP_DETAIL);
    features.view<BoxRecvView>(CampaignDungeonMgr::BOX_RECV_VIEW);
}

}
