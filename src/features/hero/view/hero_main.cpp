/*
 * Shows one hero with his growth and three pages about him, and lets the player turn to his other
 * heroes. Turning a page of the book calls turnTo, which reads the hero and then runs introduce
 * for what belongs to him as a person and refresh for what changes as he grows. The pages are made
 * when their tabs are first opened, and introduce turns those that exist to the same hero. The
 * same class serves two paths, one for owned heroes and one for a hero not here yet. The guide is
 * told of a new hero or tab only once the window has finished opening.
 */
#include "game/plot_event.h"
#include "hero/rules/growth.h"
#include "hero/rules/ranks.h"
#include "hero/view/celebration.h"
#include "hero/view/item_access.h"
#include "hero/view/look.h"
#include "hero/view/pages.h"
#include "hero/view/rank_slot.h"
#include "lord/rules/lord.h"
#include "scene/figure.h"
#include "ui/lists/page_view.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

// The order is that of the tabs, and the two indices below point into it, so a page that moves
// must take its index along.
constexpr std::array makePage{makeSkillsPage, makeAttributesPage, makeTeamSkillsPage};
constexpr int skillsTab = 0, teamSkillsTab = 2;
constexpr int starsToBreakThrough = 3; // from here on he may look at the training
// With fewer wearable items than this the quick button stays away, and they are put on slot by
// slot.
constexpr std::size_t worthWearingAll = 3;
constexpr const char* lastTutorialTask = "MQ_172";

// One hero on his stage with his stars, rank items and experience, beside three pages about him. The player's own
// heroes are turned like the pages of a book; one who isn't here yet stands alone, as he would join.
class HeroMainView final : public HeroWindow
{
public:
    explicit HeroMainView(Game& its) : HeroWindow(its, "hero_main") {}

    void build() override
    {
        book().onPageChange(*this, [this](int page) { turnTo(ids_.at(std::size_t(page))); });
        button("before").onClicked([this] { book().turnPage(-1, false); });
        button("after").onClicked([this] { book().turnPage(1, false); });
        tabs().onTabClicked(*this, [this](int tab) { showPage(std::size_t(tab)); });
        // Growth of another hero is passed over, since the panel shows this one.
        heroes.grown.bind(*this, [this](const Growth& growth) {
            if (growth.after.id == hero.id)
                celebrate(*this, part<Node>("panel"), growth);
        });
        connectSteps();
        registerControls();
    }

    void show(const ViewArgs& args) override
    {
        const auto at = args.as<AtHero>();
        // A hero who isn't owned is the only page; otherwise all owned heroes are, and the wanted
        // one is searched among them.
        ids_ = path() == HeroMgr::noOwnView ? std::vector{at.hero_idu} : heroes.owned();
        if (ids_.empty())
            return closeView();
        const auto wanted = std::ranges::find(ids_, at.hero_idu);
        // An id that isn't found opens the first hero.
        const int page = wanted == ids_.end() ? 0 : int(wanted - ids_.begin());
        book().show(ids_, [this](ListRow& row, const std::string& id) { fillStage(row, id); });
        // The page is set before turnTo, because introduce reads it to decide whether there is a
        // hero before and after this one.
        book().setCurPage(page);
        turnTo(ids_[std::size_t(page)]);
        tabs().reInitParams();
        // The tab is counted from 1 in the arguments, and 0 means none was asked for. So 0 and 1
        // both give the first page, 3 gives the last, and anything above is held at the last.
        tabs().setSelectIndex(std::clamp(at.tabIndex - 1, 0, int(makePage.size()) - 1));
        // Positions count from 1 too, so 0 asks for no slot. The slot's window is opened only
        // after this call has ended.
        if (at.position > 0)
            performWithDelay([this, position = at.position] { openSlot(position); }, 0);
    }

private:
    QEPageView& book() const { return part<QEPageView>("book"); }
    QETabBar& tabs() const { return part<QETabBar>("tabs"); }

    void connectSteps()
    {
        for (const char* name : {"soul", "seek"})
            button(name).onClicked([this] { tapSoulStones(); });
        // Asked again at the click, with the same test that chose the label in showRankItems: he
        // rises if he can, else he puts on what the bag holds.
        button("quick").onClicked(
            [this] { canRise(tables(), hero) ? heroes.militaryUpgrade({hero.id}) : heroes.militarySetAll({hero.id}); });
        button("feed").onClicked([this] { heroes.openView(useExpView, hero.id); });
        button("breach").onClicked([this] {
            if (game.routes.goTo("bp_download"))
                heroes.openView(breachView, hero.id);
        });
        button("fairies").onClicked([this] { game.routes.goTo("fairy_warehouse", {{"hero_id", hero.id}}); });
        button("fairies").visible(game.device.config.OPEN_SPRITE);
        picture("emblem").onClick([this](const Touch&) { heroes.openView(rankListView, hero.id); });
        for (int position = 1; position <= rankSlots; ++position)
            part<Node>(slotKey(position)).onClick([this, position](const Touch&) { openSlot(position); });
        picture("aura").run(forever(rotateBy(40, 360)));
        // Dims and brightens without end, 1.2 seconds for a round. Whether the glow is seen is
        // decided in refresh and showRankItems.
        for (const char* name : {"quick_glow", "feed_glow"})
            picture(name).run(forever(sequence(fadeTo(0.6, 70), fadeTo(0.6, 255))));
    }

    void registerControls()
    {
        // The quick button has two names, since it serves both for wearing and for rising.
        constexpr std::pair<const char*, const char*> controls[] = {{"btn_hero_soul_stone", "soul"},
                                                                    {"btn_hero_close", "frame_close"},
                                                                    {"btn_quickWear", "quick"},
                                                                    {"btn_quickLvUp", "quick"}};
        for (const auto& [id, name] : controls)
            game.controls.registerControlID(id, {&button(name)});
        for (int position = 1; position <= rankSlots; ++position)
            game.controls.registerControlID(fmt::format("btn_military_{}", position), {&part<Node>(slotKey(position))});
        game.controls.registerControlID("btn_hero_skl_tab", {tabs().getBtnByIndex(skillsTab)});
        game.controls.registerControlID("btn_hero_team_skl_tab", {tabs().getBtnByIndex(teamSkillsTab)});
    }

    void fillStage(ListRow& row, const std::string& id)
    {
        Figure& figure = row.part<Figure>("figure").costume(largeModelOf(id)).loop("stand");
        // The tap makes the figure cheer, then stand again, while speak takes the hero to whom the
        // window is turned.
        row.onClicked([this, &figure] {
            figure.play("cheer", [&figure] { figure.loop("stand"); });
            speak();
        });
    }

    void playVoice()
    {
        // Ends the former voice first, so that quick turning or tapping doesn't make two sound at
        // once.
        voice_.stop();
        voice_ = game.device.music.playEffect(hero.id);
    }

    void speak()
    {
        constexpr int speechTag = 1;
        playVoice();
        Node& bubble = part<Node>("speech");
        fitInto(label("call").setString("hero_call_" + hero.id), {bubble.size().width - 24, bubble.size().height - 16});
        // Sets back what an earlier speech left behind, as that one ends faded out and hidden. The
        // new one lasts 0.2 + 2.5 + 0.3 = 3 seconds.
        bubble.visible(true).opacity(255).setScale(0.6f);
        bubble.run(sequence(ease(Ease::backOut, scaleTo(0.2, 1)), wait(2.5), fadeOut(0.3), vq::hide()), speechTag);
    }

    // Runs once for each turn, after the hero is read and before refresh. What can change while he
    // is shown belongs into refresh instead.
    void introduce() override
    {
        const HeroKind& kind = tables().get<HeroKind>().at(hero.id);
        picture("scenery").picture(kind.race == 1 ? "hero_bg_nor" : "hero_bg_dwarf");
        picture("role").picture("hero_type_" + kind.type);
        for (const char* name : {"stone", "gathered_stone"})
            picture(name).picture(kind.soulstone + "_80_80");
        label("title").setString("hero_title_" + hero.id);
        part<Node>("speech").visible(false);
        silenceGains(part<Node>("panel"));
        button("before").visible(book().getCurPage() > 0);
        button("after").visible(book().getCurPage() + 1 < std::ssize(ids_));
        // Set to his own level so that the refresh which follows counts no gain. Otherwise turning
        // from a hero of level 10 to one of level 30 would look like 20 levels won.
        shownLevel_ = hero.lv;
        bindDots();
        for (HeroWindow* page : pages_)
            if (page)
                page->turnTo(hero.id);
        // The exchange gives the hero introduced before, so the voice is heard when he is another
        // one and not when the window turns to the same hero again.
        if (std::exchange(voiced_, hero.id) != hero.id)
            playVoice();
        tellGuide();
    }

    void bindDots()
    {
        const auto mark = [](Node& node, RedDot id, const std::string& of, Vec2 offset) {
            // The nodes stay while the heroes change, so the tie to the former hero has to go
            // before the new one is made.
            removeBindRedDot(node);
            bindRedDot(node, {{{id, of}}, offset});
        };
        mark(button("soul"), RedDot::HERO_UP_STAR, hero.id, {-10, -10});
        mark(button("quick"), RedDot::HERO_UP_ASCEND, hero.id, {-6, -6});
        mark(*tabs().getBtnByIndex(skillsTab), RedDot::HERO_UP_SKILL, hero.id, {-14, -14});
        mark(*tabs().getBtnByIndex(teamSkillsTab), RedDot::HERO_ATV_TSKL, hero.id, {-14, -14});
        for (int position = 1; position <= rankSlots; ++position)
            mark(part<Node>(slotKey(position)), RedDot::HERO_RANK, fmt::format("{}_{}", hero.id, position), {-4, -4});
    }

    void refresh() override
    {
        label("name").tr("city_at_level", tr("hero_name_" + hero.id), hero.lv);
        showQuality(label("quality"), hero.quality);
        // One who isn't owned is shown without stars, whatever a new hero would bring along.
        showStars(part<Node>("stars"), owned ? hero.star : 0, hero.max_star);
        picture("aura").color(lightOfQuality(hero.quality)).visible(hero.quality > 1);
        showSoulStones();
        part<Node>("own").visible(owned);
        part<Node>("learning").visible(owned);
        part<Node>("gathering").visible(!owned);
        label("stranger").tr("hero_stranger", tr("hero_name_" + hero.id)).visible(!owned);
        // What follows is about his training, and those parts are hidden for a hero who isn't here
        // yet.
        if (!owned)
            return;
        // A refresh can come from the bag or the score alone, and then the number is left at rest.
        if (auto& power = part<QEAtlasNum>("power"); power.number() != hero.sword)
            power.roll(hero.sword);
        button("breach").visible(hero.star >= starsToBreakThrough && hero.quality < Hero::topQuality);
        showRankItems();
        // The difference is the number of levels won since the last refresh: from 10 to 12 gives
        // 2. The exchange keeps 12 for the next time.
        showExp(part<QEProgressBar>("exp"), hero, hero.lv - std::exchange(shownLevel_, hero.lv));
        // Glows when feeding is possible: his level is below the lord's and the bag holds at least
        // one of the experience items.
        picture("feed_glow")
            .visible(hero.lv < game.books.mine<Lord>().lv &&
                     std::ranges::any_of(expItems, [&](const char* id) { return game.books.count(id) > 0; }));
    }

    void showSoulStones()
    {
        const SoulStones stones = soulStonesOf(game.books, hero.id);
        // An owned hero counts as open even if the tables don't list him as such.
        const bool open = owned || isOpenHero(tables(), hero.id);
        // With nothing more needed the count is left blank instead of showing a need of 0.
        label("stones").plain(stones.needed > 0 ? fmt::format("{}/{}", stones.held, stones.needed) : "");
        picture("gather").visible(open && !stones.suffice() && !isComplete());
        button("soul").setIsEnabled(open);
        button("seek").visible(open && !stones.suffice());
        if (!owned)
            showGathered(part<QEProgressBar>("gathered"), stones);
    }

    void showRankItems()
    {
        picture("emblem").picture(rankEmblem(hero.military_lv));
        showRank(label("rank"), hero.military_lv);
        for (int position = 1; position <= rankSlots; ++position)
            part<HeroMitItem>(slotKey(position)).show(game, hero, position);
        const bool rises = canRise(tables(), hero);
        button("quick").setLabelString(rises ? "hero_quickUp" : "hero_quickWear");
        // Rising is always offered when possible; wearing is offered from three fitting items on.
        button("quick").visible(rises ||
                                wearableSlots(tables(), game.books.mine<Bag>(), hero).size() >= worthWearingAll);
        picture("quick_glow").visible(button("quick").visible());
    }

    // No stone can do anything for him any more.
    bool isComplete() const { return hero.star >= hero.max_star && hero.quality >= Hero::topQuality; }

    // The order of the questions matters. A complete hero is asked first, so that he isn't sent to
    // look for more stones; then missing stones lead to the ways to get them. With enough stones
    // an owned hero goes on to his next star, while one not here yet only gets a message.
    void tapSoulStones()
    {
        const SoulStones stones = soulStonesOf(game.books, hero.id);
        if (isComplete())
            game.prompts->showMsg("hero_tips11");
        else if (!stones.suffice())
            showWays(game, stones.item, AccessWay::heroMainSoul, hero.id);
        else if (owned)
            heroes.openView(starUpView, hero.id);
        else
            game.prompts->showMsg("Sdaytask_tips21");
    }

    void openSlot(int position)
    {
        // Opens nothing for a hero who isn't owned, for a slot that is already filled, or where
        // his rank has no item at this position.
        if (owned && !hero.wears(position) && !rankOf(tables(), hero).item(position).empty())
            heroes.openView(rankItemView, AtHero{.hero_idu = hero.id, .position = position});
    }

    void showPage(std::size_t tab)
    {
        // Made at the first visit and kept. It is turned to the hero at once, because introduce
        // could not reach it before; from then on introduce turns it along, even while it is
        // hidden.
        if (!pages_.at(tab)) {
            pages_[tab] = &addPage(part<Node>("page"), makePage[tab](game));
            pages_[tab]->turnTo(hero.id);
        }
        for (HeroWindow* page : pages_)
            if (page)
                page->visible(page == pages_[tab]);
        tellGuide();
    }

    void onScaleOver() override
    {
        // Until now tellGuide did nothing, so the calls during the opening are made up for by this
        // one.
        arrived_ = true;
        tellGuide();
    }

    // In the next frame, when the page's controls are there.
    void tellGuide()
    {
        constexpr int guideTag = 2;
        if (arrived_)
            performWithDelay(
                [this] {
                    // The tab and the hero are read when the event goes out, not when it was asked
                    // for, so it tells the latest state.
                    game.events.dispatchEvent(
                        {PlotEvent::ViewTabBarChange,
                         {{"view", path()}, {"index", tabs().getSelectIndex()}, {"h_id", hero.id}}});
                },
                0, guideTag);
    }

    // During the tutorial the list of heroes closes too, as the next step is in the city.
    bool onCloseView() override
    {
        // For a hero who isn't owned the list stays open, during the tutorial as well.
        if (owned && !game.unlocks.reaches(Fact::taskDone, 1, lastTutorialTask))
            heroes.removeView(HeroMgr::browseView);
        return false;
    }

    // A page number is an index into this list, so it is not changed while the window shows it.
    std::vector<std::string> ids_; // in their order at the opening
    // Null until the tab is first opened, so whoever walks over them has to ask.
    std::array<HeroWindow*, makePage.size()> pages_{};
    // The level at the last refresh, from which the next one counts the levels won.
    int shownLevel_ = 0;
    bool arrived_ = false;
    std::string voiced_;
    Sound voice_;
};

}

void registerHeroMain(Features& features)
{
    features.view<HeroMainView>(HeroMgr::mainView);
    features.view<HeroMainView>(HeroMgr::noOwnView);
}

}
