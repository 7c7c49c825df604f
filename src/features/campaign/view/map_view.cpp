/*
 * Shows the chapters of one mode as tiles along a painted, scrolling map and opens a chapter's
 * detail view when its tile is tapped. build() paints the land and binds the tabs once. show()
 * settles which stage leads the player, then calls switchTo(), which rebuilds the tiles, and
 * scrollTo(), which needs those new tiles. Progress, level-ups and the detail view's closing come
 * back through updateTiles(), which redraws locks, stars, swords and the guide arrow. The lead
 * stage lives in the campaign manager, not here, so this view clears it again on its way out.
 */
#include "campaign/view/campaign.h"
#include "campaign/view/scenery.h"
#include "lord/model/lord_mgr.h"
#include "scene/animation.h"
#include "ui/view.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

constexpr float mapHeight = 768, horizon = 590, shore = 138, mapMargin = 190;
constexpr int chaptersOfSmallPack = 12;
constexpr Size tileSize{210, 190};

// Where a chapter's landmark has its foot, from the map's left top.
struct TilePlace {
    static constexpr auto table = "barrier_chapter_pos";
    float x = 0, y = 0;

    static void fields(auto& f)
    {
        f("x", &TilePlace::x, needed);
        f("y", &TilePlace::y, needed);
    }
};

// Looks the row up by the chapter's icon name and flips y: a table y of 500 becomes 768 - 500 =
// 268. A chapter without a row lands in the map's top left corner, at (0, 768).
Vec2 placeOf(Tables& tables, const Chapter& chapter)
{
    const TilePlace* place = tables.get<TilePlace>().find(chapter.iconName);
    return place ? Vec2{place->x, mapHeight - place->y} : Vec2{0, mapHeight};
}

// A chapter on the map: its landmark, grey while it is locked, above a ribbon with its name, and its stars or what it
// waits for.
class MapTile final : public Node, public Parts
{
public:
    MapTile(Game& game, const Chapter& its) : Parts(this), chapter(its)
    {
        size(tileSize).anchor(0.5f, 0.3f).name(its.id);
        addLayout(game, *this, "campaign_tile");
        label("number").tr("chapter_index", its.index);
        label("name").setString(its.name());
        part<Node>("sword").addChild(getPlayingAnimation("dungeon_battle_sword", 0.06));
        // The box depends on several red dots at once, so a write to one of them makes showBox()
        // ask them all again. The value handed to the callback is ignored for that reason.
        for (const RedDotId& id : getMapTileRdOptions(game.device.tables, its))
            game.redDots.state(id.id, id.extId).bindWrites(*this, [this, &game](bool) { showBox(game); });
    }

    std::string landmark() const { return fmt::format("dungeon_map_tile_cp_{}", chapter.index); }
    void showLandmark() { picture("landmark").picture(landmark()); }

    // Takes the state afresh from the books at each call, so it may run any number of times. The
    // landmark's picture isn't set here but by showLandmark(), which the map calls at a time of
    // its own choosing.
    void refresh(Game& game, bool swordAllowed, const StageRow* lead)
    {
        const ChapterLock lock = lockOf(game.books, chapter);
        const int grade = gradeOf(game.books, chapter);
        const bool open = lock.reached();
        picture("landmark").filter(open ? Filter() : lockedLook());
        picture("ribbon").picture(fmt::format("campaign_ribbon_{}", open ? int(chapter.type) : 0));
        part<Node>("lock").visible(!open);
        label("number").visible(lock.is_open);
        // The first unmet condition wins: a closed chapter says so even if the lord's level is too
        // low as well, and a reached one shows an empty text.
        label("why").plain(!lock.is_open      ? tr("copy_chapterClosed")
                           : !lock.lv_reached ? tr("word_rankOfLord", chapter.lord_lv)
                                              : "");
        part<Node>("stars").visible(open);
        for (int star = 1; star <= perfectClear; ++star)
            picture(fmt::format("star{}", star)).picture(star <= grade ? "star" : "star_off").size(26, 26);
        // With a lead, the sword stands on the lead's chapter alone. Without one it marks the
        // reached chapters whose grade is still 0. The caller passes no lead when the lead belongs
        // to another mode.
        part<Node>("sword").visible(swordAllowed && open && (lead ? lead->chapter == chapter.id : grade == 0));
        showBox(game);
    }

    // A reference to the table's own row. DungeonMap::tileOf() compares its address, so a copy of
    // the chapter would never be found.
    const Chapter& chapter;

private:
    void showBox(Game& game)
    {
        part<Node>("box").visible(std::ranges::any_of(getMapTileRdOptions(game.device.tables, chapter), [&](auto& id) {
            return game.redDots.state(id.id, id.extId).get();
        }));
    }
};

// The road from the home valley to the Sleepless Mountain, with a landmark for each chapter of the chosen mode.
class DungeonMap final : public View
{
public:
    explicit DungeonMap(Game& its) : View(its, "campaign_map"), campaign_(its.get<CampaignDungeonMgr>()) {}

    void build() override;
    void show(const ViewArgs& args) override;

private:
    // Drops the lead task at closing, while the lead stage stays until onCleanup().
    bool onCloseView() override;
    void onCleanup() override;

    Tables& tables() const { return game.device.tables; }
    std::vector<const Chapter*> chapters(DungeonType mode) const;
    const StageRow* leadStage() const { return findStage(tables(), campaign_.lead().stage); }
    MapTile* tileOf(const Chapter& chapter) const;

    // The chapter's place on this screen. All stand further right by what the phone covers at its left edge, so that
    // the first one can be seen.
    Vec2 placeOf(const Chapter& chapter) const;
    void paint();
    void switchTo(DungeonType mode);
    void updateTiles();
    void showGuideArrow();
    void scrollTo(const Chapter& chapter, double seconds);
    void enter(const Chapter& chapter);
    void tellWhyLocked(const Chapter& chapter);

    CampaignDungeonMgr& campaign_;
    const Weak<CampaignDungeonMgr> lasting_ = &campaign_; // it ends before the scenes when the game does
    // The mode whose tiles are in tiles_. switchTo() changes both together.
    DungeonType mode_ = DungeonType::NOR;
    // Nodes under the map's content, in the order of chapters(). The list is emptied before they
    // are removed, so it holds no tile that is gone.
    std::vector<MapTile*> tiles_;
    // Set by paint(). showGuideArrow() uses it unchecked, so paint() has to come before the first
    // updateTiles().
    GuideArrow* arrow_ = nullptr;
    // While the chapter's detail view is up, the tip and the swords are hidden.
    bool detailIsOpen_ = false;
};

void DungeonMap::build()
{
    paint();
    button("back").onClicked([this] { closeView(); });
    game.controls.registerControlID("btn_back_city", {&button("back")});
    for (const DungeonType mode : allModes) {
        QEButton& tab = button(fmt::format("mode{}", int(mode)));
        tab.onClicked([this, mode] {
            // A tap on the current tab would otherwise remove and rebuild the same tiles.
            if (mode == mode_)
                return;
            switchTo(mode);
            scrollTo(getCurFightChapter(game.books, mode), 0.4);
        });
        bindRedDot(tab, {{}, {-6, -6}}).name("dot");
        // A chapter adds its red dots to the tab if its first stage is cleared at the time of
        // building. Chapter 3 is asked for as "BR", the mode's letter and "3_1".
        for (const Chapter* chapter : chapters(mode))
            if (boolClearStage(game.books, fmt::format("BR{}{}_1", namesOf(mode).letter, chapter->index)))
                bindRedDot(tab, {getMapTileRdOptions(tables(), *chapter)});
    }
    campaign_.progress.dungeon.bindWrites(*this, [this](const auto&) { updateTiles(); });
    game.events.addTaskListener(*this, UserLordMgr::LORD_LVUP, [this](const TaskEvent&) { updateTiles(); });
    if (campaign_.isGuideTaskOver())
        game.get<UserLordMgr>().celebrateAfter(*this);
}

void DungeonMap::show(const ViewArgs& args)
{
    // The lead is the first of these that exists: the stage asked for, the stored lead if it was
    // set for the map, and, when the chapter is to open by itself, the stage now to be fought in
    // it.
    const auto at = args.as<AtCampaign>();
    const Chapter* start = tables().get<Chapter>().find(at.chapterId);
    if (!start)
        start = &getCurFightChapter(game.books, at.type.value_or(campaign_.getCurDungeonType()));
    std::string lead = at.stageId;
    // Whoever went to a stage for an item, and on from there to some other place, isn't led to it any more.
    if (lead.empty() && campaign_.lead().type == CampaignDungeonMgr::LeadType::map)
        lead = campaign_.lead().stage;
    if (const StageRow* next = getCurFightStage(game.books, *start); next && at.bAutoOpen && lead.empty())
        lead = next->id;
    // Stored before leadStage() is called, since that reads it back from the manager. A lead that
    // names a known stage then overrules the chapter asked for, and with it the mode.
    campaign_.setCurLeadStageId(lead);
    if (const StageRow* stage = leadStage())
        start = &chapterOf(tables(), *stage);

    switchTo(start->type);
    scrollTo(*start, 0);
    // The tile may be missing, as chapters beyond the small pack are left out. Popups are held for
    // as long as the waiting callback keeps the handle it captured.
    if (at.bAutoOpen && tileOf(*start))
        performWithDelay([this, start, popups = game.scenes.holdPopups()] { enter(*start); }, 0); // they come above it
}

bool DungeonMap::onCloseView()
{
    campaign_.setCurLeadTaskId();
    return false;
}

void DungeonMap::onCleanup()
{
    // The reference campaign_ can't tell whether the manager still exists, so the weak pointer is
    // asked first.
    if (lasting_)
        campaign_.setCurLeadStageId();
}

std::vector<const Chapter*> DungeonMap::chapters(DungeonType mode) const
{
    auto all = chaptersOf(tables(), mode);
    // Without the big pack, chapters 13 and up vanish from the tiles, the tabs' red dots and the
    // painted road alike.
    if (!game.unlocks.reaches(Fact::packHere, 1, "big"))
        std::erase_if(all, [](const Chapter* chapter) { return chapter->index > chaptersOfSmallPack; });
    return all;
}

MapTile* DungeonMap::tileOf(const Chapter& chapter) const
{
    const auto tile = std::ranges::find_if(tiles_, [&](MapTile* it) { return &it->chapter == &chapter; });
    return tile == tiles_.end() ? nullptr : *tile;
}

Vec2 DungeonMap::placeOf(const Chapter& chapter) const
{
    // The member hides the free function of the same name, hence the qualified call.
    return vq::placeOf(tables(), chapter) + Vec2{game.stage.coveredIn(size()).left, 0};
}

// Lays out the land once, from the chapters of NOR, whatever mode is shown later. Regions follow
// the chapters' order, and the painter expects their x to rise.
void DungeonMap::paint()
{
    Scenery::Plan plan{.horizon = horizon, .shore = shore, .road = {{-40, 300}}, .scale = 0.62f, .seed = 11};
    for (const Chapter* chapter : chapters(DungeonType::NOR)) {
        const Vec2 place = placeOf(*chapter);
        plan.regions.push_back({&tables().get<Land>().at(chapter->scene), place.x});
        plan.road.push_back(place);
        // Keeps trees and ponds off the landmark. A place at (500, 300) clears x from 410 to 590
        // and y from 230 to 380.
        plan.clearings.push_back({place.x - 90, place.y - 70, 180, 150});
    }
    const float margin = mapMargin + game.stage.coveredIn(size()).right;
    plan.size = {std::max(size().width, plan.road.back().x + margin), mapHeight};
    auto& map = part<UIScrollView>("map");
    map.contentSize(plan.size);
    map.content().add<Scenery>(plan);
    arrow_ = &map.content().add<GuideArrow>(GuideArrow::Options{.target = {0, 200}});
    // Tiles are added after the arrow and again at every switch, and they set no z of their own,
    // so the arrow's z keeps it above them.
    arrow_->z(1).name("arrow");
}

void DungeonMap::switchTo(DungeonType mode)
{
    campaign_.setCurDungeonType(mode_ = mode);
    for (const DungeonType each : allModes) {
        button(fmt::format("mode{}", int(each))).setScale(each == mode ? 1 : 0.82f);
        picture(fmt::format("glow{}", int(each))).visible(each == mode);
    }
    picture("mood").color(mode == DungeonType::ELITE ? rgb(0x4a1a90) : rgb(0x900c08)).visible(mode != DungeonType::NOR);
    label("tip").tr("copy_tipLine", tr("copy_tips17", rulesOf(tables(), mode).P_win));

    // Emptying tiles_ first means that nothing can find a tile during the removal.
    for (MapTile* tile : std::exchange(tiles_, {}))
        tile->removeNow();
    for (const Chapter* chapter : chapters(mode)) {
        MapTile& tile = part<UIScrollView>("map").content().add<MapTile>(game, *chapter);
        tile.pos(placeOf(*chapter)).onClick([this, chapter](const Touch&) { enter(*chapter); });
        tiles_.push_back(&tile);
        // Landmarks are large pictures. Those out of sight come one after the other.
        tile.performWithDelay([&tile] { tile.showLandmark(); }, 0.03 * double(tiles_.size()));
    }
    if (!tiles_.empty())
        game.controls.registerControlID("btn_dungeonmap_chapter_1", {tiles_.front()});
    updateTiles();
}

void DungeonMap::updateTiles()
{
    const StageRow* lead = leadStage();
    label("tip").visible(!detailIsOpen_); // it would look out from under the chapter
    for (MapTile* tile : tiles_)
        tile->refresh(game, !detailIsOpen_, lead && lead->mode() == mode_ ? lead : nullptr);
    showGuideArrow();
}

void DungeonMap::showGuideArrow()
{
    const auto openTile = [this](const Chapter& chapter) {
        return lockOf(game.books, chapter).reached() ? tileOf(chapter) : nullptr;
    };
    // A lead in another mode has no tile here, and one in a locked chapter is refused, so in both
    // cases the arrow falls back to the chapter now being fought.
    const MapTile* target = leadStage() ? openTile(chapterOf(tables(), *leadStage())) : nullptr;
    if (!target)
        target = openTile(getCurFightChapter(game.books, mode_));
    arrow_->setShow(target && campaign_.isFinishNoviceGuide());
    if (target)
        arrow_->pos(target->pos());
}

void DungeonMap::scrollTo(const Chapter& chapter, double seconds)
{
    auto& map = part<UIScrollView>("map");
    const float most = map.content().size().width - map.size().width;
    const MapTile* tile = tileOf(chapter);
    if (!tile)
        return;
    std::vector<MapTile*> near = tiles_;
    // Keeps the tiles less than one screen's width away on either side, which covers what can be
    // seen at the goal.
    std::erase_if(near, [&](MapTile* it) { return std::abs(it->pos().x - tile->pos().x) >= map.size().width; });
    std::vector<std::string> landmarks;
    for (const MapTile* each : near)
        landmarks.push_back(each->landmark());
    Pictures::current().expect(landmarks);
    for (MapTile* each : near)
        each->showLandmark();
    // Puts the tile in the middle unless the map ends sooner. With a map of 3000 and a view of
    // 1000, a tile at 300 gives -200, so 0, and one at 2900 gives 2400, so 2000.
    map.scrollTo({std::clamp(tile->pos().x - map.size().width / 2, 0.0f, most), 0}, seconds);
}

void DungeonMap::enter(const Chapter& chapter)
{
    if (!lockOf(game.books, chapter).reached())
        return tellWhyLocked(chapter);
    game.device.music.playEffect("campaign_page");
    BaseView* detail = campaign_.openView(CampaignDungeonMgr::MAP_DETAIL, AtCampaign{.chapterId = chapter.id});
    if (!detail)
        return;
    detailIsOpen_ = true;
    updateTiles();
    detail->life().bind(*this, [this](Life life) {
        // The update waits for a later step instead of running inside the detail view's own exit.
        if (life == Life::exit)
            performWithDelay([this] { detailIsOpen_ = false, updateTiles(); }, 0);
    });
}

// Of the chapters that wait for stages, only the next one says so.
void DungeonMap::tellWhyLocked(const Chapter& chapter)
{
    const ChapterLock lock = lockOf(game.books, chapter);
    if (!lock.is_open)
        return;
    if (!lock.lv_reached)
        return game.prompts->showMsg(tr("copy_level_first", chapter.lord_lv));
    const Chapter& current = getCurFightChapter(game.books, chapter.type);
    // A current chapter that isn't reached itself counts as 0. So with chapter 4 current and
    // reached, only 5 speaks, and with nothing reached, only 1 does.
    if (chapter.index == (lockOf(game.books, current).reached() ? current.index : 0) + 1)
        game.prompts->showMsg(lock.min_d_type == chapter.type      ? "copy_tips13"
                              : chapter.type == DungeonType::ELITE ? "copy_tips14"
                                                                   : "copy_tips15");
}

}

void registerDungeonMap(Features& features)
{
    features.view<DungeonMap>(CampaignDungeonMgr::MAP);
}

}
