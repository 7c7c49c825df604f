/*
 * Shows the titles on shelves of three with the details of the chosen one, and puts this page in a
 * window beside the achievements. TitleView loads the owned titles first, then builds the shelves
 * and picks a title to begin with. From then on choose() is the one way to redraw: taps, changes
 * to the worn or owned titles and the end of a countdown all go through it. The member chosen_
 * ties list, details and buttons together.
 */
#include "core/time_text.h"
#include "game/plot_event.h"
#include "lord/model/title_mgr.h"
#include "lord/view/parts.h"
#include "ui/widgets/countdown.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

constexpr const char* titlePage = "app.View.Achievement.TitleView";
constexpr const char* achievementPage = "app.View.Achievement.AchieveMentView";
constexpr const char* windowPath = "app.View.Achievement.AchievementTitleView";

// All titles in two groups, those that he hasn't got in grey. Beside them the chosen one: how it is earned, how long
// it lasts, and the button that puts it on or takes it off.
class TitleView final : public LordView
{
public:
    explicit TitleView(Game& its) : LordView(its, "lord_titles") {}

    void build() override
    {
        // Both handlers read chosen_ at the tap. Taking off sends an order without an id, so the
        // server is told which title to wear or that there is to be none.
        button("wear").onClicked([this] { swear({chosen_}, "title_tips2"); });
        button("take_off").onClicked([this] { swear({}, "title_tips3"); });
        game.controls.registerControlID("btn_eqp_title", {.ctrl = &button("wear")});
        part<Node>("about").visible(false);
        // Choosing the same title again keeps the selection and redraws the marks, the details and
        // the buttons.
        lord.title.bindWrites(*this, [this](const std::string&) { choose(chosen_); });
        titles_.titles.bindUpdate(*this, [this](const std::string&, const OwnedTitle&) { choose(chosen_); });
    }

    // With the id of a title to begin with.
    void show(const ViewArgs& args) override
    {
        // The shelves wait for the answer because their contents and the first choice depend on
        // the titles that he owns. The list must be shown before choose(), which refreshes it and
        // sets chosen_ for the search below.
        titles_.loadTitles(*this, [this, wanted = args.as<std::string>()] {
            const std::vector<Shelf> shelves = allShelves();
            list("shelves").show(shelves, [this](ListRow& row, const Shelf& shelf) { showShelf(row, shelf); });
            choose(firstChoice(shelves, wanted));
            // The first five shelves are in sight without scrolling, so the search starts at index
            // 5. Rows are keyed by their index as text.
            for (std::size_t i = shelvesInSight; i < shelves.size(); ++i)
                if (std::ranges::count(shelves[i].ids, chosen_) > 0)
                    list("shelves").scrollToItem(std::to_string(i));
            // The window may have stood still before the answer, with nothing for the guide to point at.
            game.events.dispatchEvent({PlotEvent::ViewTabBarChange, {{"view", windowPath}}});
        });
    }

private:
    static constexpr std::size_t perShelf = 3, shelvesInSight = 5; // with the first heading
    // A group's heading, or some of its titles.
    struct Shelf {
        // Empty on a shelf of titles; a shelf with a heading holds no ids. showShelf() tells the
        // two apart by this.
        std::string heading;
        std::vector<std::string> ids;
    };

    std::vector<Shelf> allShelves() const
    {
        // The key sorts by group and then by the title's sort, which must be unique within its
        // group: of two titles with the same pair, the later would replace the earlier. A title
        // whose show isn't 1 appears once he owns it.
        std::map<std::pair<LordTitle::Group, int>, std::string> inOrder;
        for (const auto& [id, title] : tables.get<LordTitle>())
            if (title.show == 1 || titles_.titles.contains(id))
                inOrder[{title.type, title.sort}] = id;
        std::vector<Shelf> shelves;
        std::optional<LordTitle::Group> group;
        for (const auto& [place, id] : inOrder) {
            // std::exchange stores the new group and returns the former one. The optional starts
            // empty and so differs from any group, which gives the very first title a heading too.
            if (std::exchange(group, place.first) != place.first)
                shelves.push_back(
                    {place.first == LordTitle::Group::achievement ? "title_achievement" : "title_special"});
            // A new shelf begins after a heading or when the last one is full. A group of 4 titles
            // gives a heading, a shelf of 3 and a shelf of 1.
            if (!shelves.back().heading.empty() || shelves.back().ids.size() == perShelf)
                shelves.emplace_back();
            shelves.back().ids.push_back(id);
        }
        return shelves;
    }

    // The one that he was led to, wears or has, or else the very first.
    std::string firstChoice(const std::vector<Shelf>& shelves, const std::string& wanted) const
    {
        // Ranks are 3 for the wanted title, 2 for the worn one, 1 for an owned one and 0 for the
        // rest. Starting at -1 lets a title of rank 0 win, and the strict comparison keeps the
        // earliest among equals. A wanted id that is on no shelf has no effect, and without
        // shelves the result is empty.
        std::pair<int, std::string> best{-1, ""};
        for (const Shelf& shelf : shelves)
            for (const std::string& id : shelf.ids)
                if (const int rank = id == wanted             ? 3
                                     : id == lord.title.get() ? 2
                                                              : titles_.hasTitle(id);
                    rank > best.first)
                    best = {rank, id};
        return best.second;
    }

    void showShelf(ListRow& row, const Shelf& shelf)
    {
        const bool heads = !shelf.heading.empty();
        row.size(row.size().width, heads ? 34 : 104);
        row.picture("band").visible(heads);
        row.label("heading").setString(shelf.heading);
        Node& places = row.part<Node>("places");
        // The same row is filled again at each refresh, so the former places have to go or the
        // titles would pile up.
        places.removeAllChildren();
        const float step = places.size().width / perShelf;
        // Each place is set by its middle: with a width of 300 the step is 100 and the places
        // stand at 50, 150 and 250.
        for (std::size_t i = 0; i < shelf.ids.size(); ++i)
            showPlace(places.add<Node>().size(step, 100).pos(step * (static_cast<float>(i) + 0.5f), 54), shelf.ids[i]);
    }

    void showPlace(Node& place, const std::string& id)
    {
        // choose() refreshes the list and so removes the very place that was tapped. The delay of
        // 0 puts this off until the touch has been dealt with.
        place.name(id).swallowTouch(false).onClick(
            [this, id](const Touch&) { performWithDelay([this, id] { choose(id); }, 0); });
        showTitle(place, id, titles_.hasTitle(id));
        // Comes after showTitle(), because the badge that is made to bob must already be among the
        // place's children.
        if (id == chosen_) {
            place.add<Sprite>("row_selected").size(place.size()).pos(place.size().width / 2, 48).z(-1);
            place.child("badge")->run(forever(sequence(moveBy(0.5, {0, 5}), moveBy(0.5, {0, -5}))));
        }
        if (id == lord.title.get())
            place
                .add<QELabel>(TextOptions{.text = "title_toWear",
                                          .size = "qe_16",
                                          .color = "grassgreen",
                                          .face = "bold",
                                          .outline = "darkbrown"})
                .pos(place.size().width / 2, 12);
    }

    void choose(const std::string& id)
    {
        // chosen_ is set before the refresh, since showPlace() compares each id with it. Callers
        // may pass chosen_ itself, which then stays as it is. An id that isn't in the table hides
        // the details.
        const LordTitle* title = tables.get<LordTitle>().find(chosen_ = id);
        list("shelves").refresh();
        part<Node>("about").visible(title != nullptr);
        if (!title)
            return;
        const bool owned = titles_.hasTitle(id), worn = id == lord.title.get();
        // Only an owned title can have an end. Without one, the label gives the length of time or
        // says that the title is for good; with one, the countdown takes the label's place.
        const auto end = owned ? titles_.titles.get(id).end_time : std::nullopt;
        showTitle(part<Node>("shown"), id);
        fitInto(label("deed").setString("title_desc_" + id), {222, 84});
        picture("clock").visible(title->time > 0);
        label("lasts")
            .setString(title->time > 0 ? getTimeString(static_cast<double>(title->time)) : "title_forever")
            .visible(!end);
        part<QECountdown>("left").visible(end.has_value());
        // When the time runs out, choosing the title again draws it by what he owns then.
        if (end)
            part<QECountdown>("left").until(game.serverTime, static_cast<double>(*end), [this] { choose(chosen_); });
        button("take_off").visible(worn);
        // A title that he doesn't own keeps its button, but disabled.
        button("wear").setIsEnabled(owned).visible(!worn);
    }

    void swear(const WearTitle& order, const char* news)
    {
        // The id is copied when the order is sent, so the message names the right title even if he
        // has chosen another before the answer. For taking off this is the worn title, as that
        // button is visible only while the worn one is chosen.
        titles_.requestSwearTitle(order, *this, [this, news, id = chosen_](const TitleNews&) {
            game.prompts->showMsg(tr(news, tr("title_name_" + id)));
        });
    }

    LordTitleMgr& titles_ = game.get<LordTitleMgr>();
    std::string chosen_;
};

// What the lord has achieved, and the titles that he can wear for it.
class AchievementTitleView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        // The order matters: registerTitles() opens the titles by the tab number 1, counted from
        // 0.
        setTabs({{.text = "word_achievement", .title = "word_achievement", .page = achievementPage},
                 {.text = "word_title", .title = "word_title", .page = titlePage}});
    }
};

}

void registerTitles(Features& features)
{
    features.view<TitleView>(titlePage);
    features.view<AchievementTitleView>(windowPath);
    features.target("view_lord_titles", [](Game& game, const Value& params) {
        // The presence of "id" decides, not its value, so an empty id still leads to the titles.
        // Without it the window opens with the default AtTab.
        const bool toTitles = params.contains("id");
        game.get<UserLordMgr>().openView(windowPath, toTitles ? AtTab{1, params.value("id", "")} : AtTab());
    });
}

}
