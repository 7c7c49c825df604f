/*
 * Shows one placed hero at a time, with the row he stands in and the kinds of soldiers he can be
 * given. `show` takes over a shared `Lineup`, cuts its stocks into pages and ends in `choose`,
 * which makes a hero the current one. Taps on a row or a kind change the lineup itself, and its
 * `edited` signal calls `refresh` to redraw everything that depends on it. `hero_` is what the
 * methods share: `hero()` looks it up anew at each call, so it must name a hero of the lineup.
 */
#include "city/model/city_mgr.h"
#include "formation/model/formation_mgr.h"
#include "formation/view/area.h"
#include "formation/view/pages.h"
#include "hero/rules/attributes.h"
#include "ui/lists/page_view.h"
#include "ui/named.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

constexpr std::size_t HERO_NUM_PER_PAGE = 5, SOLDIER_NUM_PER_PAGE = 6;

struct Kind {
    std::string id;
    int grade = 1, type = 1;
};
using Page = std::vector<Kind>;

// The grade and type are read from the row of the kind's first level. A kind without such a row is
// kept with zeros, so it stays in the list behind the graded ones.
Kind kindOf(Tables& tables, const std::string& id)
{
    const RecruitRow* row = tables.get<RecruitRow>().find(id + "_1");
    return row ? Kind{id, row->grade, row->type} : Kind{id, 0, 0};
}

// The higher grades first.
std::vector<Page> pagesOf(Tables& tables, const Stocks& stocks)
{
    std::vector<Kind> kinds;
    for (const auto& [id, stock] : stocks)
        kinds.push_back(kindOf(tables, id));
    // The grade is negated so that one ascending sort serves both: grade 4 of type 2 becomes (-4,
    // 2) and comes before grade 3 of type 1 with (-3, 1).
    std::ranges::sort(kinds, {}, [](const Kind& kind) { return std::pair(-kind.grade, kind.type); });
    std::vector<Page> pages;
    // A page begins at 0, 6, 12 and so on, so 13 kinds make pages of 6, 6 and 1. Without stocks
    // there is no page at all, and `show` then displays the part "empty".
    for (std::size_t i = 0; i < kinds.size(); ++i)
        (i % SOLDIER_NUM_PER_PAGE == 0 ? pages.emplace_back() : pages.back()).push_back(kinds[i]);
    return pages;
}

std::string likedTypes(const HeroKind& hero)
{
    std::string names;
    for (const int type : hero.soldier_type)
        names += (names.empty() ? "" : ", ") + tr(fmt::format("soldier_type_{}", type));
    return names;
}

// For each hero in the field: the row in which he stands among his soldiers, and their kind.
class HeroInBattleInfoView final : public View
{
public:
    explicit HeroInBattleInfoView(Game& its) : View(its, "formation_soldiers") {}

    void build() override;
    void show(const ViewArgs& args) override;

private:
    const Hero& hero() const { return lineup_->heroes().at(hero_); }
    bool showsStock() const { return lineup_->rule() == SoldierRule::ready; }
    Node& rowBox(int row) const { return part<Node>(fmt::format("row{}", row)); }

    std::string firstHero(const std::string& wanted) const;
    void showHeroes();
    void fillKind(ListRow& row, const Kind& kind);
    void choose(const std::string& hero);
    void train();
    void refresh();

    std::shared_ptr<Lineup> lineup_;
    std::string hero_;
    std::vector<Page> pages_;
    // The boxes own these. `build` fills them in, and `refresh` relies on that.
    std::array<DragHero*, teamRows> teams_{};
    // Holds the tie to the present lineup apart from the view, so that it can be cut when another
    // lineup is shown.
    Owner following_;
};

void HeroInBattleInfoView::build()
{
    for (int row = 0; row < teamRows; ++row) {
        Node& box = rowBox(row);
        teams_[std::size_t(row)] = &box.add<DragHero>(DragHero::Style());
        teams_[std::size_t(row)]->pos(box.size().width / 2, 88).setScale(0.85f);
        box.onClick([this, row](const Touch&) {
            game.device.music.playEffect("click_formation");
            // Redrawing is left to the binding on `edited`.
            lineup_->chooseRow(hero_, row);
            teams_[std::size_t(row)]->land();
        });
    }
    button("intro").onClicked([this] { openSoldierIntro(game); });
    button("produce").onClicked([this] { train(); });
    button("page_up").onClicked([this] { part<QEPageView>("heroes").turnPage(-1); });
    button("page_down").onClicked([this] { part<QEPageView>("heroes").turnPage(1); });
    part<QEPageBar>("dots").follow(part<QEPageView>("kinds"));
}

void HeroInBattleInfoView::show(const ViewArgs& args)
{
    const auto given = args.as<HeroInBattleArgs>();
    // `firstHero` takes the first of the placed heroes as its last resort, so there must be one.
    require(given.lineup && !given.lineup->placed().empty(), "nobody stands in the field");
    lineup_ = given.lineup;
    hero_ = firstHero(given.idu);
    // Without this, a lineup shown earlier would go on calling `refresh`.
    following_.endTies();
    lineup_->edited.bind(following_, [this] { refresh(); });

    // The kinds are settled here once for each showing; later edits change the figures in the
    // rows, not which rows there are.
    pages_ = pagesOf(game.device.tables, lineup_->stocks());
    list("kinds").show(pages_, [this](ListRow& page, const Page& kinds) {
        page.list("page").setScrollEnabled(false);
        page.list("page").show(kinds, [this](ListRow& row, const Kind& kind) { fillKind(row, kind); });
    });
    part<Node>("dots").visible(pages_.size() > 1);
    part<Node>("empty").visible(pages_.empty());
    showHeroes();
    // Comes last because it turns to the page with the hero's soldiers, which needs `pages_` and
    // the filled list.
    choose(hero_);
}

std::string HeroInBattleInfoView::firstHero(const std::string& wanted) const
{
    if (lineup_->slotOf(wanted) != 0)
        return wanted;
    for (const auto& [slot, hero] : lineup_->placed())
        if (game.get<FormationMgr>().heroesToAdjust.get().contains(hero))
            return hero;
    return lineup_->placed().begin()->second;
}

void HeroInBattleInfoView::showHeroes()
{
    std::vector<std::string> heroes;
    for (const auto& [slot, hero] : lineup_->placed())
        heroes.push_back(hero);
    auto& strip = part<QEPageView>("heroes");
    strip.show(heroes, [this](ListRow& row, const std::string& id) {
        IconData head = headOf(lineup_->heroes().at(id));
        // Read whenever the row is filled, so the refresh after `choose` moves the frame to the
        // new hero.
        head.select = id == hero_;
        row.part<QEIcons>("head").show(head).onClicked([this, id] { choose(id); });
        row.name(id);
        row.part<QERedDot>("dot").reSet();
        row.part<QERedDot>("dot").bindRdId({RedDot::FORMAT_SOLDIER, id});
    });
    // The index divided by the page size: the seventh hero has index 6, and 6 / 5 gives page 1,
    // the second one.
    strip.setCurPage(int(std::size_t(std::ranges::find(heroes, hero_) - heroes.begin()) / HERO_NUM_PER_PAGE));
    for (const char* name : {"page_up", "page_down"})
        button(name).visible(heroes.size() > HERO_NUM_PER_PAGE);
}

void HeroInBattleInfoView::fillKind(ListRow& row, const Kind& kind)
{
    constexpr std::array numerals{"", "I", "II", "III", "IV"};
    // Every kind on the pages must also be found in `stocksLeft`, since `at` doesn't allow for a
    // missing one.
    const SoldierStock& stock = lineup_->stocksLeft().at(kind.id);
    const bool chosen = kind.id == hero().soldier_id;
    row.name(kind.id);
    row.picture("back").picture(chosen ? "row_selected" : "row");
    row.picture("face").picture("avatar_" + kind.id).size(72, 72);
    // Grades beyond the four numerals show nothing, as does grade 0.
    row.label("grade").plain(kind.grade < std::ssize(numerals) ? numerals[std::size_t(kind.grade)] : "");
    row.label("name").tr("arms_name_" + kind.id);
    row.label("level").tr("lord_level", std::max(1, stock.lv));
    row.part<QERichText>("stock")
        .tr(stock.wnum > 0 ? "formation_stock_wounded" : "formation_stock", tr("word_stock"), stock.curnum, stock.wnum)
        .visible(showsStock());
    row.part<Node>("mark").visible(chosen);
    // The handlers run long after this call, so they keep a copy of the id and not the reference.
    row.button("about").onClicked([this, id = kind.id] {
        game.get<CityMgr>().openView("view.BarrackTrainView", Value{{"id", id}, {"hide_firebtn", true}});
    });
    row.onClicked([this, id = kind.id] {
        // Compared at the moment of the tap. A tap on the kind he already leads makes no sound and
        // no edit.
        if (id == hero().soldier_id)
            return;
        game.device.music.playEffect("click_formation");
        lineup_->chooseSoldiers(hero_, id);
    });
}

// A hero without soldiers is given the recommended kind as soon as he is chosen, unless there is
// none to recommend.
void HeroInBattleInfoView::choose(const std::string& id)
{
    hero_ = id;
    if (!hero().leadsSoldiers())
        if (const std::string kind = recommendedSoldiers(game.device.tables, id, lineup_->stocks()); !kind.empty())
            lineup_->chooseSoldiers(id, kind);
    // Turns to the page that holds his kind. If no page has it, the list stays where it is.
    for (std::size_t page = 0; page < pages_.size(); ++page)
        if (std::ranges::count(pages_[page], hero().soldier_id, &Kind::id) > 0)
            part<QEPageView>("kinds").setCurPage(int(page));
    // Needed even though edits refresh the view, because choosing a hero who already has soldiers
    // edits nothing.
    refresh();
}

// Leads to the barracks of his soldiers, or else of others whom he can lead.
void HeroInBattleInfoView::train()
{
    // A copy, because his present soldiers' type is put in front. With types 1 and 3 and soldiers
    // of type 3 the search goes 3, 1, 3; the repetition does no harm, as the first match wins.
    std::vector<int> types = game.device.tables.get<HeroKind>().at(hero_).soldier_type;
    if (hero().leadsSoldiers())
        types.insert(types.begin(), kindOf(game.device.tables, hero().soldier_id).type);
    const Town town = game.get<CityMgr>().town();
    const auto type = std::ranges::find_if(types, [&](int each) { return town.levelOf(barracksFor(each)) > 0; });
    if (type != types.end())
        game.routes.goTo("army_recruit", {{"soldier_type", *type}});
    else if (!types.empty())
        game.prompts->showMsg(tr("unlock_build", tr(fmt::format("build_name_{}", barracksFor(types.front()))), 1));
}

// The same hero is drawn in every row, each time as if he stood there, and the marks show which
// row is really his.
void HeroInBattleInfoView::refresh()
{
    for (int row = 0; row < teamRows; ++row) {
        TeamLook look = lookOf(hero());
        look.hero_pos = row;
        const bool chosen = row == hero().hero_pos;
        teams_[std::size_t(row)]->show(look);
        rowBox(row).child("chosen")->visible(chosen);
        rowBox(row).child("mark")->visible(chosen);
    }
    label("advice").tr("battle_tips1", likedTypes(game.device.tables.get<HeroKind>().at(hero_)));
    label("pool").plain(named("Expedition_tips1", lineup_->pool()));
    label("pool").visible(lineup_->rule() == SoldierRule::pool);
    button("produce").visible(showsStock() && lineup_->lackOf(hero_) > 0);
    list("heroes").refresh();
    list("kinds").refresh();
}

}

void registerHeroInBattleView(Features& features)
{
    features.view<HeroInBattleInfoView>(heroInBattleView);
}

}
