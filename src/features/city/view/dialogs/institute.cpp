/*
 * Shows the research tree and the window of a single technology. InstituteView builds a TechNode
 * for each technology on the chosen page, joins them with lines, and on a redraw lets every node
 * read its state from the town. A tap opens InstituteConditionView with the technology's id, where
 * a study can be started or followed. That window can turn to a needed technology without being
 * opened again, and it then scrolls the tree behind it to the same place.
 */
#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/job_buttons.h"
#include "city/view/dialogs/jobs.h"
#include "city/view/dialogs/requirement_list.h"
#include "core/levels.h"
#include "scene/gpu/filters.h"
#include "scene/shapes.h"
#include "ui/look.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

constexpr const char* treeView = "view.InstituteView";
constexpr const char* studyView = "view.InstituteConditionView";

std::optional<Job> runningStudy(const Town& town)
{
    return town.workAt(town.slotOf(BuildId::institute));
}

// One technology on the tree. The colour of its level says how it stands: gold at the top, grey while it is locked,
// green when the next level can be studied or is, and red when something is short.
class TechNode final : public Node
{
public:
    static constexpr Size whole{124, 128};

    explicit TechNode(const TechRow& first)
        : id_(first.id), glow_(add<Sprite>("rays_gold")), icon_(add<Sprite>(pictureOf(first))),
          lock_(add<Sprite>("icon_lock")), plate_(add<Sprite>("inset_dark")),
          level_(add<QELabel>(TextOptions{.size = "qe_16", .face = "bold"})),
          name_(add<QELabel>(
              TextOptions{.text = technologyName(first.id), .size = "qe_16", .face = "bold", .shrink = 134})),
          bar_(add<QEProgressBar>(QEProgressBar::Options{.font = "qe_16"}))
    {
        size(whole).name(id_);
        const Vec2 middle{whole.width / 2, 82};
        glow_.size(170, 170).pos(middle).run(forever(rotateBy(12, 360)));
        icon_.pos(middle);
        lock_.pos(middle);
        plate_.size(66, 26).pos(middle.x, 40);
        level_.pos(plate_.pos());
        name_.pos(middle.x, 16);
        bar_.size(116, 20).pos(middle.x, -6);
    }

    void show(Game& game, const Town& town)
    {
        // A node reads everything from the town it is given and keeps no state, so show can be
        // called at any time after the tables are loaded.
        const int lv = town.techLv(id_), top = town.tables.getMaxLv(id_);
        const auto running = runningStudy(town);
        const auto plan = town.planResearch(id_);
        const bool studied = running && running->subject == id_, unlocked = town.techIsUnlocked(id_);
        const Requirement* unmet = plan ? plan->firstUnmet() : nullptr;
        // A busy institute doesn't count as a shortage: a technology that only has to wait for its
        // turn stays green.
        const bool ready = studied || !unmet || unmet->kind == Requirement::Kind::busy;
        level_.plain(fmt::format("{}/{}", lv, top));
        // The first match wins. At 3/3 the level is gold whatever else holds, and at 1/3 it is
        // brown while locked, else green or red.
        level_.color(colorOf(lv >= top ? "artgold" : !unlocked ? "lightbrown" : ready ? "grassgreen" : "lightred"));
        name_.color(colorOf(unlocked ? "brown" : "gray"));
        icon_.filter(unlocked ? Filter() : greyFilter());
        // Closed means that levels remain but there is no plan for the next one. A finished
        // technology has none either, yet it stays open to a tap.
        const bool closed = lv < top && !plan;
        lock_.visible(closed);
        enableTouch(!closed);
        glow_.visible(studied);
        // The institute has one running study, so the other nodes are handed no job.
        followJob(bar_, game, studied ? running : std::nullopt);
    }

    // Of its icon, where lines meet.
    Vec2 centre() const { return pos() + icon_.pos() - Vec2{whole.width / 2, whole.height / 2}; }

private:
    // Members are initialised in this order, whatever the constructor's list says, and each adds
    // its child as it goes. Moving a field here changes the order of the children.
    std::string id_;
    Sprite &glow_, &icon_, &lock_, &plate_;
    QELabel &level_, &name_;
    QEProgressBar& bar_;
};

// The research tree: three pages of technologies, with lines to those that each of them needs first.
class InstituteView final : public CityDialog
{
public:
    explicit InstituteView(Game& its) : CityDialog(its, "institute") {}

    void build() override
    {
        city.requestInstituteData();
        addArrows(tree());
        const Town town = city.town();
        const auto running = runningStudy(town);
        // nodes_ is empty until a page has been built, so opening the window makes no sound of a
        // turning page.
        tabs().onTabClicked(*this, [this](int tab) {
            if (!nodes_.empty())
                game.device.music.playEffect("click_B19_Flip");
            showPage(tab + 1);
        });
        // A server with newer tables may study what this client doesn't know.
        const TechRow* studied = running ? town.tables.technology(running->subject) : nullptr;
        // Selecting a tab leads to the first showPage, so the handler must be bound before this,
        // and lookAt must come after it to find its node. Tabs count from 0 and pages from 1.
        tabs().setSelectIndex(studied ? studied->page - 1 : 0);
        if (studied)
            lookAt(studied->id);
    }

    void lookAt(const std::string& id)
    {
        // Centres the node as far as the edges allow. With a view 600 wide and a content of 1000,
        // a node at 200 gives -100 and so 0, and one at 900 gives 600 and so 400. An id that isn't
        // on this page changes nothing.
        if (const auto node = nodes_.find(id); node != nodes_.end())
            tree().scrollTo({std::clamp(node->second->pos().x - tree().size().width / 2, 0.f,
                                        tree().content().size().width - tree().size().width),
                             0});
    }

private:
    // Technologies that need a higher institute than this are kept a secret until it has come so far.
    static constexpr int secretsFrom = 15;
    static constexpr float columnWidth = 156;

    QETabBar& tabs() { return part<QETabBar>("tabs"); }
    UIScrollView& tree() { return part<UIScrollView>("tree"); }

    void showPage(int page)
    {
        const Town town = city.town();
        const bool secretsKept = town.levelOf(BuildId::institute) < secretsFrom;
        const float height = tree().size().height;
        float width = tree().size().width;
        tree().content().removeAllChildren();
        // The nodes belong to the content and have just been removed, so the pointers to them must
        // go at the same time.
        nodes_.clear();
        for (const auto& [key, row] : town.tables.technologies) {
            // The table has a row for each level. Taking level 1 alone gives one node per
            // technology.
            if (row.lv != 1 || row.page != page || (secretsKept && row.up_need_buildlv > secretsFrom))
                continue;
            TechNode& node = tree().content().add<TechNode>(row);
            // Columns count from 1 and nodes sit in their middle: column 1 is at 78. Rows are a
            // third of the height apart, with row 1 at 2.56/3 and row 3 at 0.56/3.
            node.pos(columnWidth * (float(row.pos.x) - 0.5f), height * (3.56f - float(row.pos.y)) / 3);
            node.onClick([this, id = row.id](const Touch&) { city.openView(studyView, id); });
            nodes_[row.id] = &node;
            // Never narrower than the view, which keeps the upper bound in lookAt from falling
            // below zero. Column 6 asks for 936.
            width = std::max(width, columnWidth * float(row.pos.x));
        }
        // Lines come in a second pass, as both ends must exist. A needed technology that is on
        // another page or still secret gets no line, and z(-1) puts the lines behind the nodes.
        for (const auto& [id, node] : nodes_)
            for (const auto& [before, lv] : town.tables.technology(id)->need_tech)
                if (nodes_.contains(before))
                    tree()
                        .content()
                        .add<Line>(std::vector{nodes_.at(before)->centre(), node->centre()}, 4.f, colorOf("coppergold"))
                        .z(-1);
        // The size has to be set before scrolling back and showing the arrows, since both depend
        // on how much is hidden.
        tree().contentSize({width, height});
        tree().scrollTo({});
        showArrows(tree());
        // New nodes have no level, colour or lock until they are shown the town.
        redraw();
    }

    void redraw() override
    {
        const Town town = city.town();
        for (const auto& [id, node] : nodes_)
            node->show(game, town);
    }

    std::map<std::string, TechNode*> nodes_;
};

// One technology: what it does now and at its next level, and what that takes. It is opened with the technology's id.
class InstituteConditionView final : public CityDialog
{
public:
    explicit InstituteConditionView(Game& its) : CityDialog(its, "institute_study") {}

    void build() override
    {
        needs().followed.bind(*this, [this](const Requirement& one) {
            // A missing technology is shown in this same window. Other needs are met outside the
            // institute, so the tree and this window both close.
            if (one.kind == Requirement::Kind::technology)
                return turnTo(one.id);
            city.removeView(treeView);
            closeView();
        });
    }

    void show(const ViewArgs& args) override { turnTo(args.as<std::string>()); }

private:
    RequirementList& needs() { return part<RequirementList>("needs"); }

    // The id is taken by value: it may come from a requirement in the list that redraw fills anew
    // further down.
    void turnTo(std::string id)
    {
        id_ = std::move(id);
        // The tree needn't be open. A missing window gives a null pointer here and is passed over.
        if (auto* tree = dynamic_cast<InstituteView*>(city.getView(treeView)))
            tree->lookAt(id_);
        setTitleName(technologyName(id_));
        label("about").tr("Research_desc_" + id_);
        redraw();
    }

    void redraw() override
    {
        const Town town = city.town();
        const int lv = town.techLv(id_);
        // Before the first level there may be no `now`, and its rate counts as 0. At the top there
        // is no `next`, and the icon comes from `now`.
        const TechRow *now = reachedRow(town.tables.technologies, id_, lv), *next = town.tables.technology(id_, lv + 1);
        // Below, one of the two is dereferenced without a further test.
        require(now || next, "there is no such technology");
        picture("icon").picture(pictureOf(next ? *next : *now));
        label("level").plain(fmt::format("{}/{}", lv, town.tables.getMaxLv(id_)));
        part<QERichText>("current").setString(named("castle_nowrRank", percent(now ? now->effect.rate : 0)));
        part<QERichText>("next").setString(
            next ? named("castle_nextLevel", coloured("darkgreen", percent(next->effect.rate))) : "");

        auto running = runningStudy(town);
        // A study of another technology doesn't belong in this window, so it is treated as if none
        // were running. The conditions then appear, and a busy institute shows up through the
        // plan.
        if (running && running->subject != id_)
            running.reset();
        const auto plan = town.planResearch(id_);
        label("top").visible(!plan);
        part<Node>("conditions").visible(plan && !running);
        part<Node>("underway").visible(running.has_value());
        followJob(part<QEProgressBar>("progress"), game, running);
        // Without a plan the list is given an empty one, which clears the needs of the technology
        // shown before.
        needs().show(game, plan.value_or(Plan()));
        auto& buttons = part<JobButtons>("buttons");
        buttons.visible(plan.has_value());
        if (running)
            return buttons.follow(game, *running, closing());
        // The handler keeps its own copy of the plan, as the local one is gone by the time of a
        // click. It may dereference it because the buttons are hidden when there is no plan.
        buttons.offer(game, plan, [this, plan](bool atOnce) {
            if (needs().check(*plan, atOnce, "institute_skillPre"))
                city.study(id_, atOnce, *this, closing());
        });
    }

    std::string id_;
};

}

void registerInstitute(Features& features)
{
    features.view<InstituteView>("app.city.view.InstituteView");
    features.view<InstituteConditionView>("app.city.view.InstituteConditionView");
}

}
