/*
 * Shows the factory in a window with two tabs, one for combining parts and one for collecting
 * gifts, and a separate window for sending gifts to friends. The views read the manager's Factory
 * and send its requests, and bindings to that data redraw them when it changes. What they keep
 * themselves is just the player's choice: the kind of combination, and the friends left out. Each
 * view first shows what is known and asks for fresh data at the end of build().
 */
#include "factory/view/factory.h"

#include "core/folded.h"
#include "core/time_text.h"
#include "factory/model/factory_mgr.h"
#include "ui/icons/icon.h"
#include "ui/icons/player_head.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/tips/tips.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/text_input.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

// Used both for the tabs and for registering the pages, so the two can't drift apart.
constexpr auto composePage = "app.city.view.DiamondCompositionView", giftPage = "app.city.view.DiamondGiftView";

struct AtFactoryTab {
    int tabIndex = 1; // from 1: the works, the gifts
    static void fields(auto& f) { f("tabIndex", &AtFactoryTab::tabIndex); }
};

// The diamond works, and the gifts of parts that friends send each other.
class DiamondFactoryView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        setTabs({{.text = "word_synthesis", .title = "build_name_B12", .page = composePage},
                 {.text = "DF_tips10", .title = "build_name_B12", .page = giftPage}});
    }
    // Callers count tabs from 1 and the window from 0: 2 opens the gifts at index 1. Without an
    // argument the default 1 opens the works.
    void show(const ViewArgs& args) override { TabbedWindow::show(AtTab{args.as<AtFactoryTab>().tabIndex - 1}); }
};

// The parts that the player has, and the three combinations that make diamonds of them, one at a time.
class DiamondCompositionView final : public View
{
public:
    explicit DiamondCompositionView(Game& its) : View(its, "factory_compose"), mgr_(its.get<DiamondFactoryMgr>()) {}

    void build() override
    {
        button("friends").onClicked([this] { mgr_.openView(DiamondFactoryMgr::sendView); });
        list("parts").show(mgr_.factory.my_gift, [](ListRow& row, const std::int64_t& count) {
            row.part<QEIcons>("icon").show({.id = row.key(), .num = count});
        });
        button("combine").onClicked([this] { mgr_.compositionDiamond({chosen_}); });
        button("claim").onClicked([this] { mgr_.getCompositionDiamond(); });
        // A running or finished combination is chosen from the start, so its countdown or claim
        // button is in view. This comes before the bindings, so that their first showAll() already
        // uses it. An idle factory has type 0 and leaves the choice at 1.
        if (mgr_.factory.type > 0)
            chosen_ = mgr_.factory.type;
        const auto refresh = [this](auto&&...) { showAll(); };
        mgr_.factory.my_gift.bindUpdate(*this, refresh);
        // The end time changes when a combination begins and when its diamonds are taken, which
        // are the moments at which the buttons swap.
        mgr_.factory.end_time.bind(*this, refresh);
        mgr_.updateData();
    }

private:
    void showAll()
    {
        const auto& kinds = game.device.tables.get<Combination>();
        label("none").visible(mgr_.factory.my_gift.empty());
        list("kinds").show(kinds, [this](ListRow& row, const Combination& kind) {
            const int type = std::stoi(row.key());
            row.name(fmt::format("kind_{}", type));
            row.picture("back").picture(type == chosen_ ? "row_selected" : "row");
            row.label("count").plain(fmt::format("×{}", kind.d));
            row.onClicked([this, type] {
                chosen_ = type;
                // The choice affects the marks, the needs and the buttons alike, so all of them
                // are shown again.
                showAll();
            });
        });
        // One that another server has begun may not be in our table.
        const Combination* known = kinds.find(std::to_string(chosen_));
        // An unknown kind becomes an empty one, which lists no needs.
        const Combination kind = known ? *known : Combination();
        list("needs").show(std::vector<std::pair<std::string, std::int64_t>>(kind.item.begin(), kind.item.end()),
                           [this](ListRow& row, const std::pair<std::string, std::int64_t>& part) {
                               const std::int64_t held = mgr_.factory.my_gift.get(part.first);
                               row.part<QEIcons>("icon").show({.id = part.first});
                               row.label("count").plain(fmt::format("{}/{}", held, part.second));
                               // 3 of 5 is red, while 5 of 5 is enough and green.
                               row.label("count").color(colorOf(held < part.second ? "red" : "darkgreen"));
                           });
        showWork(kind);
    }

    void showWork(const Combination& kind)
    {
        const std::int64_t ends = mgr_.factory.end_time;
        // The player may look at kind 3 while kind 1 is being made. isOwn is false then, which
        // hides the time, the working label and the claim button, and combining is hidden because
        // the factory isn't idle.
        const bool isIdle = ends == 0, isOwn = mgr_.factory.type == chosen_;
        // An end that equals the present counts as done, as in the rule takeDiamonds().
        const bool isDone = !isIdle && double(ends) <= game.serverTime.now();
        part<Node>("time").visible(isIdle || (isOwn && !isDone));
        label("lasts").plain(getTimeString(double(kind.time))).visible(isIdle);
        part<QECountdown>("left").visible(!isIdle);
        // When the time is up no data changes, so the countdown itself must call for the redraw
        // that brings the claim button.
        if (!isIdle && !isDone)
            part<QECountdown>("left").until(game.serverTime, double(ends), [this] { showAll(); });
        label("working").visible(!isIdle && isOwn && !isDone);
        button("claim").visible(isDone && isOwn);
        // The same test as in the rule combine(), so the button is enabled just when the parts
        // suffice. It is false for an unknown kind too.
        button("combine").setIsEnabled(canCombine(game.books, chosen_)).visible(isIdle);
    }

    DiamondFactoryMgr& mgr_;
    // The kind picked in the list, which needn't be the one being made.
    int chosen_ = 1;
};

// What friends have sent: each gift is a surprise until it is collected.
class DiamondGiftView final : public View
{
public:
    explicit DiamondGiftView(Game& its) : View(its, "factory_gifts"), mgr_(its.get<DiamondFactoryMgr>()) {}

    void build() override
    {
        const Factory& factory = mgr_.factory;
        const int most = giftsADay(game.device.tables);
        label("rule").tr("DF_tips8", most);
        button("collect").onClicked([this] { mgr_.getGift(); });
        button("send").onClicked([this] { mgr_.openView(DiamondFactoryMgr::sendView); });
        factory.today_get.bind(*this, [this, most](int got) {
            label("got").plain(named("word_aReceive", fmt::format("{}/{}", got, most)));
            // With a limit of 50, the button still works at 49 collected and is disabled at 50.
            button("collect").setIsEnabled(got < most);
        });
        list("gifts").show(factory.gift_list, [this](ListRow& row, const Factory::Gift& gift) {
            row.part<QEPlayerHead>("head").show(game, gift);
            row.label("name").plain(gift.name);
            if (Sprite& box = row.picture("gift"); !box.takesTouches()) // a new row, which will be filled again
                box.onClick([&box](const Touch&) { showTips(box, "DF_tips22"); });
        });
        const auto count = [this, &factory](auto&&...) {
            label("waiting").plain(named("anr_reward_tips3", factory.gift_list.size()));
            part<Node>("empty").visible(factory.gift_list.empty());
        };
        factory.gift_list.bindUpdate(*this, count);
        // Fills in the number and the empty sign for the gifts known so far, before any update
        // arrives.
        count();
        mgr_.updateData();
    }

private:
    DiamondFactoryMgr& mgr_;
};

// To whom the player sends a gift today. At first everybody is ticked.
class DiamondSendGiftView final : public View
{
public:
    explicit DiamondSendGiftView(Game& its) : View(its, "factory_send"), mgr_(its.get<DiamondFactoryMgr>()) {}

    void build() override
    {
        // Must come before showAll(), which merely refreshes this list and doesn't fill it.
        showFriends();
        part<QETextInput>("search").onEdit(*this, [this](QETextInput::Edit edit) {
            // A new search text changes who is listed, so the list is filled anew before the rest
            // is shown.
            if (edit == QETextInput::Edit::changed)
                showFriends(), showAll();
        });
        picture("tick").touchMargin(10).onClick([this](const Touch&) {
            // Must be read before the set is cleared. With one of three friends left out, the
            // first tap ticks all three and the next one unticks them all.
            const bool all = leftOut_.empty();
            leftOut_.clear();
            for (const std::string& id : all ? ready() : std::vector<std::string>())
                leftOut_.insert(id);
            showAll();
        });
        // Joined by commas, as SendGifts::friends() takes them apart: 3 and 8 become "3,8".
        button("send").onClicked([this] { mgr_.sentGiftTo({fmt::format("{}", fmt::join(chosen(), ","))}); });
        mgr_.factory.friends_list.bindUpdate(*this, [this](auto&&...) { showSoon(); });
        showAll();
        mgr_.updateData();
    }

private:
    std::vector<std::string> ready() const
    {
        std::vector<std::string> ids;
        for (const auto& [id, one] : mgr_.factory.friends_list)
            if (one.send == 1)
                ids.push_back(id);
        return ids;
    }
    std::vector<std::string> chosen() const
    {
        std::vector<std::string> ids = ready();
        // Ids left out that can't be sent to any more have no effect here. The search plays no
        // part either, so a ticked friend stays chosen while he isn't listed.
        std::erase_if(ids, [this](const std::string& id) { return leftOut_.contains(id); });
        return ids;
    }

    bool isListed(const Factory::Friend& one) const
    {
        return one.send == 1 && speaksOf(one.fname, part<QETextInput>("search").getText());
    }
    const char* whyNobody() const
    {
        const auto& friends = mgr_.factory.friends_list;
        // The order matters, from the widest reason to the narrowest: no friends at all, none left
        // to send to today, or none that fits the search.
        return friends.empty() ? "factory_no_friends" : ready().empty() ? "DF_tips13" : "search_tips3";
    }

    // From the beginning, for another search finds others.
    void showFriends()
    {
        list("friends").show(
            mgr_.factory.friends_list, [this](ListRow& row, const Factory::Friend& one) { fill(row, one); }, {},
            [this](const Factory::Friend& one) { return isListed(one); });
    }

    void fill(ListRow& row, const Factory::Friend& one)
    {
        row.picture("tick").picture(leftOut_.contains(row.key()) ? "check" : "check_on");
        row.part<QEPlayerHead>("head").show(game, one);
        row.label("name").plain(one.fname);
        // The id is copied, because a row can be filled again for another friend.
        row.onClicked([this, id = row.key()] { toggle(id); });
    }

    void toggle(const std::string& id)
    {
        // Nothing erased means that the friend was ticked, so now he is left out.
        if (leftOut_.erase(id) == 0)
            leftOut_.insert(id);
        showAll();
    }

    // One answer changes many friends, so the window waits for the next frame and shows them once.
    void showSoon()
    {
        constexpr int tag = 2811;
        performWithDelay([this] { showAll(); }, 0, tag);
    }

    void showAll()
    {
        const std::vector<std::string> ids = chosen();
        picture("tick").picture(leftOut_.empty() ? "check_on" : "check");
        const auto isShown = [this](const auto& entry) { return isListed(entry.second); };
        label("none").setString(whyNobody()).visible(std::ranges::none_of(mgr_.factory.friends_list, isShown));
        label("count").plain(named("DF_tips2", ids.size()));
        button("send").setIsEnabled(!ids.empty());
        // Redraws the ticks in the rows that are there, while showFriends() would begin the list
        // again.
        list("friends").refresh();
        list("chosen").show(ids, [this](ListRow& row, const std::string& id) {
            const Factory::Friend one = mgr_.factory.friends_list.get(id);
            row.part<QEPlayerHead>("head").show(game, one);
            row.label("name").plain(one.fname);
            // Whoever stands in this list is ticked, so a tap takes him out of it.
            row.onClicked([this, id] { toggle(id); });
        });
    }

    DiamondFactoryMgr& mgr_;
    // Holds the exceptions and not the ticks, so a friend who turns up with a later answer is
    // ticked without further work.
    std::set<std::string> leftOut_;
};

}

void registerFactory(Features& features)
{
    features.manager<DiamondFactoryMgr>(true);
    features.view<DiamondFactoryView>(DiamondFactoryMgr::factoryView);
    features.view<DiamondCompositionView>(composePage);
    features.view<DiamondGiftView>(giftPage);
    features.view<DiamondSendGiftView>(DiamondFactoryMgr::sendView);
}

}
