/*
 * Builds the wardrobe window with a page for trying on and one for strengthening, and the page
 * that shows another lord's fashion. `LordFashionView` owns one `Fitting` and hands it to both its
 * pages, so they work on the same look. Both derive from `FashionPage`, which lists the suits and
 * redraws them when the look, the lord's dress or his bag changes; the derived page decides which
 * suits are listed, what a tap does and what is shown of the chosen piece. Purchases, upgrades and
 * saved looks go through `LordFashionMgr`, whose answers set off the effects.
 */
#include "bag/model/item_mgr.h"
#include "bag/rules/trades.h"
#include "core/season.h"
#include "lord/model/fashion_mgr.h"
#include "lord/model/way_back.h"
#include "lord/view/parts.h"
#include "scene/gpu/filters.h"
#include "scene/particles.h"
#include "ui/look.h"
#include "ui/tips/tips_lord.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/upgrade_panel.h"
#include "ui/windows/offer_view.h"
#include "ui/windows/tabbed_window.h"
#include "wardrobe/view/wardrobe.h"

namespace vq
{

namespace
{

constexpr const char *pokedexPage = "app.View.Fashion.FashionPokedexPage",
                     *strengthPage = "app.View.Fashion.FashionStrengthenPage",
                     *buyView = "app.View.Fashion.FashionBuyView";
constexpr auto yarn = "FS4";

// The three places of a look, in the order in which they are shown.
struct Site {
    int site;
    int LordLook::*piece;
    const char* slot; // in the layout of a suit's row
};
// Ties the number of a place to its field in `LordLook` and its slot in the layout, so that loops
// can treat the three alike. Its size is also the number of pieces that makes a suit whole.
constexpr std::array<Site, 3> sites{{{swordSite, &LordLook::sword, "sword"},
                                     {clothesSite, &LordLook::clothes, "clothes"},
                                     {wingSite, &LordLook::wing, "wing"}}};

// What his figure begins with.
LordLook plainLook(const Lord& lord)
{
    // Figure 2 gives 2001 and 2101. Fields of the look after the first two keep their defaults.
    const int figure = 1000 * lookOf(lord).figure();
    return {figure + 1, figure + 101};
}

bool comesWithTheGame(int id)
{
    // Only the last three digits count: 1202 and 2202 come with the game, 1203 doesn't.
    constexpr int firstWings = 202;
    return id % 1000 == firstWings;
}

// For ids that are known to be in the table. Where that isn't sure, look them up with `find`
// first, as the `show` of the strengthening page and of the profile page do.
const Fashion& fashionOf(Tables& tables, int id)
{
    return tables.get<Fashion>().at(std::to_string(id));
}

Items priceOf(const Fashion& piece)
{
    // A copy, since the table's row must stay as it is. The price goes in under "D" only if `buy`
    // is 1, and it replaces an amount that is there under that key instead of adding to it.
    Items price = piece.need_item;
    if (piece.buy == 1 && piece.price > 0)
        price["D"] = piece.price;
    return price;
}

Value wayBackTo(int id)
{
    // The offer and the upgrade both pass this on as their `access`, with the same `way`; only the
    // piece differs.
    return {{"way", static_cast<int>(LordAccessWay::lordFashionStreng)}, {"idu", std::to_string(id)}};
}

FashionTips tipsOf(Tables& tables, int id, int strength, bool whole)
{
    const Fashion& piece = fashionOf(tables, id);
    const FashionSuit* suit = tables.get<FashionSuit>().find(std::to_string(piece.suit_id));
    // Taking the piece's own figures off its total leaves what the strengthening adds: a total of
    // 130 for a piece of 100 shows 30. A suit that isn't in the table gives an empty bonus.
    return {std::to_string(id), strength, attributeTips(piece, fashionAttributes(tables, id, strength) - piece),
            attributeTips(suit ? LordAttributes(*suit) : LordAttributes()), whole};
}

// A piece of fashion with its stars. It hears of a tap (`tapped`), and of a press of a second (`held`), which tells
// about the piece.
class FashionSlot final : public Node
{
public:
    struct Options {
        static void fields(auto&) {}
    };

    explicit FashionSlot(const Options&)
        : icon(add<QEIcons>(QEIcons::Options{.style = IconType::FASHION})), stars(add<Node>()),
          worn(add<Sprite>("tick")), limit(add<QEButton>(QEButton::Options{.image = "limit_icon", .margin = 0}))
    {
        size(80, 80);
        icon.pos(40, 40);
        stars.size(80, 16).pos(40, -8);
        worn.size(28, 28).pos(70, 12);
        limit.onClicked([this] { showTips(limit, "fashion_tips_3"); }).pos(10, 70).name("limit");
        onTouch([this](Touch& touch) { return touched(touch); });
    }

    QEIcons& icon;
    Node& stars;
    Sprite& worn;
    QEButton& limit;
    std::function<void()> tapped, held;

private:
    // The timer that the press starts is also the memory of the gesture. While it runs, a release
    // inside the slot is a tap; once it has fired, `held` has had its turn and the release does
    // nothing. So letting go after 0.4 seconds is a tap, after 1.2 it isn't.
    bool touched(Touch& touch)
    {
        constexpr int tag = 2312;
        if (touch.began())
            performWithDelay(held, 1, tag);
        if (touch.began() || touch.moved())
            return true;
        const bool inTime = running(tag);
        // Stopped however the touch ends, or `held` would still come after the finger has gone.
        stop(tag);
        if (touch.ended() && inTime && containsWorld(touch.at())) {
            Device::current().music.playEffect("click_button_public");
            const auto step = tapped; // a copy, since it gives this slot a new `tapped`
            step();
        }
        return true;
    }
};

// What the two pages of the wardrobe share while it is open.
struct Fitting {
    Observable<LordLook> look; // that he is trying on
    int toStrengthen = 0;      // the piece to begin with, after a detour
};

// A list of suits, each with its sword, clothes and wings, of which one is chosen.
class FashionPage : public LordView
{
public:
    using LordView::LordView;

    // Ends the ties of an earlier call first, or one change would refresh the page several times.
    // A derived page that wants to begin with a certain piece must set `chosen` before it calls
    // this, as the refresh at the end draws it.
    void show(const ViewArgs& args) override
    {
        fitting = args.as<std::shared_ptr<Fitting>>();
        showing_.endTies();
        fitting->look.bindWrites(showing_, [this](const LordLook&) { refresh(); });
        lord.dress.bindUpdate(showing_, [this](int, const auto&) { refresh(); });
        lord.dressOn.bindUpdate(showing_, [this](int, int) { refresh(); });
        game.get<UserItemMgr>().bag.item_list.bindUpdate(showing_,
                                                         [this](const std::string&, std::int64_t) { refresh(); });
        refresh();
    }

protected:
    virtual std::vector<int> suitsToList() const = 0;
    virtual void tapped(const Site& site, int id) = 0;
    virtual void showMore(ListRow&, int /*suit*/) {}
    // Comes last in every `refresh`, after the rows.
    virtual void showChosen() = 0;

    void refresh()
    {
        // `std::exchange` stores the new list and gives back the old one, so the rows are built
        // anew only when the suits themselves differ, and the player then keeps his place in the
        // list. For a mere change of look it is enough to refresh the rows.
        if (const auto suits = suitsToList(); suits != std::exchange(listed_, suits)) {
            const Vec2 scrolled = list("suits").scrolled();
            list("suits").show(suits, [this](ListRow& row, int suit) { showSuit(row, suit); });
            list("suits").scrollTo(scrolled);
        }
        list("suits").refresh();
        showChosen();
    }

    bool isWhole(int suit) const { return std::ranges::count(completedSuits(tables, lord), suit) > 0; }
    // 0 stands for a suit without a piece for this place; `showSlot` and `showMore` test for it
    // before they look the id up.
    int pieceOf(int suit, int site) const { return getSuitFashion(tables, suit, lookOf(lord).figure(), site); }
    const FashionSuit& suitOf(int suit) const { return tables.get<FashionSuit>().at(std::to_string(suit)); }

    LordFashionMgr& wardrobe = game.get<LordFashionMgr>();
    std::shared_ptr<Fitting> fitting;
    // The id of a piece, 0 for none. It is marked in the rows and is what the buttons work on.
    int chosen = 0;

private:
    void showSuit(ListRow& row, int suit)
    {
        const Node& name = row.label("name").setString(suitOf(suit).name);
        QELabel& count =
            row.label("count").plain(fmt::format("({}/{})", getOneSuitNum(tables, lord, suit), sites.size()));
        // The count stands 8 to the right of the name, whose width depends on its text, so the
        // name has to be set first.
        count.color(colorOf(isWhole(suit) ? "grassgreen" : "artgold")).pos(name.bounds().right() + 8, count.pos().y);
        for (const Site& site : sites)
            showSlot(row.part<FashionSlot>(site.slot), site, pieceOf(suit, site.site));
        showMore(row, suit);
    }

    void showSlot(FashionSlot& slot, const Site& site, int id)
    {
        // Sets the visibility and reads it back. Without a piece nothing below may run, since id 0
        // has no row in the table.
        if (!slot.visible(id != 0).visible())
            return;
        const Fashion& piece = fashionOf(tables, id);
        const OwnedFashion* owned = findFashion(lord, id);
        const int strength = owned ? owned->strength : 0;
        // The same slot is drawn again at each refresh, so everything is set for both cases, owned
        // or not, and nothing of an earlier state remains.
        slot.icon.show({.id = std::to_string(id), .grey = !owned, .select = id == chosen});
        showStars(slot.stars.visible(owned != nullptr), strength, 5);
        slot.worn.visible(fitting->look.get().*site.piece == id);
        slot.limit.visible(!piece.end_time.empty()).filter(owned ? Filter() : greyFilter());
        // `site` can be held by reference, as it lies in the constant array `sites`. The strength
        // is that of the last refresh, while `isWhole` is asked only when the tips open.
        slot.tapped = [this, &site, id] { tapped(site, id); };
        slot.held = [this, &slot, id, strength, suit = piece.suit_id] {
            showTips(slot, tipsOf(tables, id, strength, isWhole(suit)));
        };
    }

    Owner showing_;
    std::vector<int> listed_;
};

// The fitting room: the lord in whatever is tapped, his or not, and the buttons that buy a piece and keep a look.
class FashionPokedexPage final : public FashionPage
{
public:
    explicit FashionPokedexPage(Game& its) : FashionPage(its, "fashion_pokedex") {}

    void build() override
    {
        button("save").onClicked([this] { save(); });
        button("buy").onClicked([this] { offer(); });
        button("shop").onClicked([this] { game.routes.goTo("Shop"); });
        button("summary").onClicked([this] { showSummary(); });
        bindHeld(game, *this, yarn, [this](std::int64_t held) { label("held").plain(std::to_string(held)); });
    }

private:
    std::vector<int> suitsToList() const override { return getHasAndUnlockSuit(tables, lord, game.books.now()); }

    // A second tap takes it off again.
    void tapped(const Site& site, int id) override
    {
        // Whatever doesn't come with the game needs the big package. If the route fails, look and
        // choice stay as they were.
        if (!comesWithTheGame(id) && !game.routes.goTo("big_package"))
            return;
        LordLook look = fitting->look;
        // Taking a piece off means going back to what the plain look has in that place.
        look.*site.piece = look.*site.piece == id ? plainLook(lord).*site.piece : id;
        // Set before the look is written, because that write refreshes the page, which then marks
        // this piece and shows its price.
        chosen = id;
        fitting->look = look;
    }

    void showMore(ListRow& row, int suit) override
    {
        showBonus(row.list("bonus"), suitOf(suit));
        row.list("bonus").filter(isWhole(suit) ? Filter() : greyFilter());
        // The sword speaks for its suit: the clock shows only while the sword has an end date and
        // is on sale.
        const int sword = pieceOf(suit, swordSite);
        const Fashion* piece = sword ? &fashionOf(tables, sword) : nullptr;
        const bool runsOut = piece && !piece->end_time.empty() && piece->onSaleAt(game.books.now());
        if (row.part<Node>("clock").visible(runsOut).visible())
            showTimeLeft(game, row.part<QECountdown>("left"),
                         seasonAt(piece->start_time, piece->end_time, game.serverTime.now()).ends);
    }

    // Lists only the attributes that the suit adds to: there is no room for the others.
    static void showBonus(QEScrollList& list, const LordAttributes& suit)
    {
        std::vector<SheetRow> rows;
        for (const auto& [name, of] : gearAttributeKinds)
            if (suit.*of != 0)
                rows.push_back({.text = std::string("boss_") + name,
                                .added = fmt::format("{:+}", suit.*of),
                                .sign = std::string("lord_sign_") + name});
        showSheet(list, std::move(rows));
    }

    void showChosen() override
    {
        // The figure is built anew only when the look differs from the one drawn last. `shown_` is
        // empty at first, so the first call draws it in any case.
        const LordLook look = fitting->look;
        if (std::exchange(shown_, look) != look)
            showLord(part<Node>("figure"), look);
        // Means only that a piece is chosen and not yet his. Whether it can be had now is looked
        // at in `offer`, after the tap.
        const bool forSale = chosen != 0 && !findFashion(lord, chosen);
        label("piece").setString(chosen ? fmt::format("fashion_name_{}", chosen) : "fashion_try_on");
        part<QERichText>("price").setString(forSale ? priceText() : "");
        button("buy").setIsEnabled(forSale);
        button("save").setIsEnabled(canSave());
    }

    std::string priceText() const
    {
        std::string text;
        // Only for a chosen piece. What he can't afford is red: a need of 300 is red with 200 in
        // the bag and green with 300.
        for (const auto& [id, need] : priceOf(fashionOf(tables, chosen)))
            text += fmt::format(" <a img={}_80_80 scale=0.4></a><color={}>{}</color>", id,
                                game.books.count(id) < need ? "red" : "darkgreen", need);
        return text;
    }

    bool canSave() const
    {
        // The look must differ from what he wears, and each place must hold its plain piece or one
        // that he owns. A single piece that is merely tried on therefore keeps the button off.
        const LordLook look = fitting->look;
        return look != lookOf(lord) && std::ranges::all_of(sites, [&](const Site& site) {
                   return look.*site.piece == plainLook(lord).*site.piece || findFashion(lord, look.*site.piece);
               });
    }

    void save()
    {
        // Only what differs from the plain look is listed, so a wholly plain look sends an empty
        // list.
        WearFashion order;
        for (const Site& site : sites)
            if (const int id = fitting->look.get().*site.piece; id != plainLook(lord).*site.piece)
                order.fashion_json.push_back(id);
        wardrobe.setLordFashion(order, *this, [this](const NoAnswer&) { sparkle(); });
    }

    void offer()
    {
        // Counts on a chosen piece, which holds because the button is enabled only for one. A
        // piece with `buy` 0 leads to "firstPay" instead of an offer, and one out of season only
        // brings a message.
        const Fashion& piece = fashionOf(tables, chosen);
        if (piece.buy == 0) {
            game.routes.goTo("firstPay");
            return;
        }
        if (!piece.onSaleAt(game.books.now()))
            return game.prompts->showMsg("msg_code_713");
        // `accept` keeps its own copy of the id, so that a later change of `chosen` can't alter
        // what is bought.
        mgr.openView(buyView, SingleOffer{.id = std::to_string(chosen),
                                          .style = IconType::FASHION,
                                          .name = fmt::format("fashion_name_{}", chosen),
                                          .hint = "fashion_buy_hint",
                                          .price = priceOf(piece),
                                          .access = wayBackTo(chosen),
                                          .asker = this,
                                          .accept = [this, id = chosen] { buy(id); }});
    }

    // He wears it at once, also when he had just taken it off.
    void buy(int id)
    {
        wardrobe.buyLordFashion({id}, *this, [this, id](const NewSword&) {
            // Read when the answer comes, not when the order goes out, so what he has tried on
            // meanwhile in the other places stays on.
            LordLook look = fitting->look;
            // The piece's own `site` finds the field to set. It must be one of the three in
            // `sites`, since the result of the search is used unchecked.
            look.*std::ranges::find(sites, fashionOf(tables, id).site, &Site::site)->piece = id;
            fitting->look = look;
            sparkle();
        });
    }

    void sparkle()
    {
        Node& room = part<Node>("room");
        room.add<Particles>("hero_sparkle").pos(room.size().width / 2, room.size().height / 2);
    }

    void showSummary()
    {
        auto tips = std::make_unique<QEIconTips>();
        tips->title("word_fashionSummary");
        for (const LordAttribute& each : attributeTips(getAllAttrByFashion(game.books)))
            tips->value("boss_" + each.key, fmt::format("+{}", each.value), {}, "grassgreen");
        showTips(button("summary"), std::move(tips));
    }

    std::optional<LordLook> shown_;
};

// The tailor's table: the chosen piece with its stars, and what its next level gives and costs.
class FashionStrengthenPage final : public FashionPage
{
public:
    explicit FashionStrengthenPage(Game& its) : FashionPage(its, "fashion_strengthen") {}

    void show(const ViewArgs& args) override
    {
        // Takes the wanted piece and leaves 0, so a detour counts for one showing only. An id that
        // the table doesn't know gives way to the choice of `getLordFashionSmall`. All this comes
        // before the base's `show`, which draws the chosen piece.
        const int wanted = std::exchange(args.as<std::shared_ptr<Fitting>>()->toStrengthen, 0);
        chosen = tables.get<Fashion>().find(std::to_string(wanted)) ? wanted : getLordFashionSmall(lord);
        FashionPage::show(args);
    }

private:
    std::vector<int> suitsToList() const override { return getUnlockSuitDress(tables, lord); }

    void tapped(const Site&, int id) override
    {
        // The look isn't written here, so no tie fires and the page must be refreshed directly.
        chosen = id;
        refresh();
    }

    void showChosen() override
    {
        // Either the hint or the work area shows. The early return also keeps id 0 from
        // `showStep`, which looks the piece up in the table.
        label("choose").visible(chosen == 0);
        if (!part<Node>("work").visible(chosen != 0).visible())
            return;
        const OwnedFashion* owned = findFashion(lord, chosen);
        const int strength = owned ? owned->strength : 0;
        part<QEIcons>("piece").show({.id = std::to_string(chosen), .grey = !owned});
        label("piece_name").setString(fmt::format("fashion_name_{}", chosen));
        showStars(part<Node>("stars"), strength, 5);
        showStep(strength, owned != nullptr);
    }

    void showStep(int strength, bool owned)
    {
        // Null when there is no further level. Then the cost is 0, no rank is asked for, and
        // `atLimit` carries a message.
        const FashionLevel* next = nextFashionLevel(tables, chosen, strength);
        // The piece's own figures are taken off, so the lines compare only what strengthening
        // adds, such as 30 now and 45 at the next level.
        const auto bonusAt = [this](int level) {
            return fashionAttributes(tables, chosen, level) - fashionOf(tables, chosen);
        };
        Upgrade step{.now = "castle_nowrRank",
                     .next = "castle_nextLevel",
                     .lines = compareAttributes(bonusAt(strength), bonusAt(strength + 1)),
                     .price = {{"FS2", next ? next->FS2 : 0}},
                     .access = wayBackTo(chosen),
                     .button = "word_strengthen",
                     .atLimit = next ? "" : "msg_code_118",
                     .go = [this] { strengthen(); }};
        // The first obstacle that applies is the one he is told: the piece isn't his, then his
        // rank is too low, then he can't pay. An empty text means that the way is open, and
        // `gateOpen` follows from it.
        step.gate = !owned                            ? tr("fashion_not_owned")
                    : next && lord.lv < next->lord_lv ? tr("word_rankOfLord", next->lord_lv)
                    : !canPay(game.books, step.price) ? tr("msg_code_8")
                                                      : "";
        step.gateOpen = step.gate.empty();
        auto& panel = part<UpgradePanel>("upgrade");
        // Must come before the next line, which moves `step` away.
        panel.button().setIsEnabled(step.gateOpen);
        panel.show(game, std::move(step));
    }

    void strengthen()
    {
        wardrobe.intensifyFashion({chosen}, *this,
                                  [this](const NewSword&) { flash(part<Node>("piece"), "FashionStreng", 1.4f); });
    }
};

// The wardrobe: all fashion to be tried on and bought, and what the lord has of it to be strengthened.
class LordFashionView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        setTitleName("word_lordFashion");
        game.get<UserLordMgr>().celebrateAfter(*this);
        setTabs(
            {{.text = "word_pokedex", .page = pokedexPage, .args = fitting_},
             {.text = "word_strengthen", .page = strengthPage, .args = fitting_, .redDots = {{RedDot::LORD_FASHION}}}});
    }

    void show(const ViewArgs& args) override
    {
        const Lord& lord = game.get<UserLordMgr>().lord;
        LordLook look = lookOf(lord);
        // Without the big package, a place keeps its piece only if that comes with the game;
        // otherwise the plain one takes over. This changes a copy, not what the lord wears.
        for (const Site& site : sites)
            if (!hasBigPackage(game) && !comesWithTheGame(look.*site.piece))
                look.*site.piece = plainLook(lord).*site.piece;
        const auto at = args.as<AtPiece>();
        // The fitting has to be filled before the tabs are shown, since the pages read it in their
        // own `show`.
        fitting_->look = look;
        // An empty id gives 0, which the strengthening page takes as no wish.
        fitting_->toStrengthen = std::atoi(at.id.c_str());
        TabbedWindow::show(AtTab{at.tab});
    }

private:
    struct AtPiece {
        int tab = 0;
        std::string id;
        static void fields(auto& f) { f("tab", &AtPiece::tab), f("id", &AtPiece::id); }
    };

    std::shared_ptr<Fitting> fitting_ = std::make_shared<Fitting>();
};

// Another lord in what he wears, with what his wardrobe gives him.
class ProfileFashionPage final : public LordView
{
public:
    explicit ProfileFashionPage(Game& its) : LordView(its, "profile_fashion") {}

    void show(const ViewArgs& args) override
    {
        const auto profile = args.as<Profile>();
        auto dress = readWire<ProfileDress>(profile.dress_data, "dress_data");
        // Pieces that the table doesn't know go first: `fashionOf` below needs known ids, and the
        // spacing of the row depends on how many are left.
        std::erase_if(dress.dressOn,
                      [this](const auto& worn) { return !tables.get<Fashion>().find(std::to_string(worn.second)); });
        showLord(part<Node>("figure"), lookOf(profile.lord_data));
        showAttributes(list("attributes"), dress.propertys, {});

        Node& row = part<Node>("pieces");
        row.removeAllChildren();
        // Each icon stands in the middle of an equal share: three pieces in a row of 300 make a
        // step of 100 and centres at 50, 150 and 250. The minimum of 1 avoids a division by zero
        // when nothing is worn.
        const float step = row.size().width / static_cast<float>(std::max<std::size_t>(dress.dressOn.size(), 1));
        std::map<int, std::size_t> ofSuit;
        float x = step / 2;
        for (const auto& [site, id] : dress.dressOn) {
            auto& icon = row.add<QEIcons>(QEIcons::Options{.style = IconType::FASHION});
            icon.show({.id = std::to_string(id)})
                .pos(std::exchange(x, x + step), row.size().height / 2)
                .name(std::to_string(site));
            icon.onClicked([this, &icon, id] { showTips(icon, tipsOf(tables, id, 0, false)); });
            ++ofSuit[fashionOf(tables, id).suit_id];
        }
        // Whole means that all three pieces belong to one suit, and suit 0 doesn't count as one.
        // Two pieces of suit 2 and one of suit 3 leave the band hidden, and then `whole` is the
        // end and must not be read.
        const auto whole =
            std::ranges::find_if(ofSuit, [](const auto& it) { return it.first > 0 && it.second == sites.size(); });
        if (part<Node>("name_band").visible(whole != ofSuit.end()).visible())
            label("name").setString(fmt::format("suit_name_{}", whole->first));
    }
};

}

// Makes the widget, the window and the pages known under the names by which they are asked for.
// The tabs and `offer` use the same constants as the registration, so a name changes in one place.
void registerWardrobe(Features& features)
{
    registerWidget<FashionSlot>(features, "fashion_slot");
    features.view<LordFashionView>("app.View.Fashion.LordFashionView");
    features.view<FashionPokedexPage>(pokedexPage);
    features.view<FashionStrengthenPage>(strengthPage);
    features.view<OfferView>(buyView);
    features.view<ProfileFashionPage>("app.checkLord.view.fashionView");
    registerSuits(features);
}

}
