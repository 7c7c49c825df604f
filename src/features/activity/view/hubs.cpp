/*
 * Draws two strips of cards that lead to features: what makes the lord stronger, and the
 * challenges. A shared base draws a card from its table row and a `Look`, which each page works
 * out for itself. The first page sorts its cards once, when it is built. The second follows the
 * manager's entries, arranges its cards again after an update, and asks the server anew when the
 * time on a card runs out. The button and the poster ask `mayEnter` before they lead away.
 */
#include "activity/view/hubs.h"

#include "activity/model/entry_mgr.h"
#include "bag/rules/items.h"
#include "ui/icons/icon.h"
#include "ui/lists/claimable_row.h"
#include "ui/view.h"
#include "ui/widgets/battle_fire.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/red_dot.h"
#include "ui/windows/rules_view.h"

namespace vq
{

namespace
{

// A card of either hub, under the key of the feature to which it leads.
struct HubCard {
    static constexpr auto table = "activity_hub";

    std::string route;
    std::string fight;               // straight to the boss, while one is up
    std::string time = "duel_tips5"; // what comes when the time on it has run out
    std::vector<std::string> rules;  // a paragraph each
    std::vector<std::string> takes;  // items that one needs there
    std::string controlId;           // of its button, for the guide
    std::vector<RedDotId> red_dots;

    static void fields(auto& f)
    {
        f("route", &HubCard::route, needed);
        f("fight", &HubCard::fight);
        f("time", &HubCard::time);
        f("rules", &HubCard::rules);
        f("takes", &HubCard::takes);
        f("controlId", &HubCard::controlId);
        f("red_dots", &HubCard::red_dots);
    }
};

// A strip of cards, each with the way to a feature.
class Hub : public View
{
public:
    Hub(Game& its, const char* title) : View(its, "activity_hub"), title_(title) {}

    void build() override
    {
        setTitleName(title_);
        button("earlier").onClicked([this] { list("cards").scrollBy({-step, 0}, 0.2); });
        button("later").onClicked([this] { list("cards").scrollBy({step, 0}, 0.2); });
        list("cards").onScroll(*this, [this] { checkBoarder(); });
    }

protected:
    // What changes about a card from one moment to the next, while `HubCard` holds what is fixed.
    // An empty `shut` means that the card is open.
    struct Look {
        std::string shut; // why nobody gets in there now
        std::optional<std::int64_t> until;
        std::string words;   // what comes then, in place of the card's own, or what there is to say instead
        bool fights = false; // a boss is up
    };

    // Null for a key without a row. Both pages drop such keys before they show them, so `showCard`
    // and the taps can rely on a row.
    const HubCard* cardOf(const std::string& key) const { return game.device.tables.get<HubCard>().find(key); }

    void showCard(ListRow& row, const std::string& key, const Look& look)
    {
        const HubCard& card = *cardOf(key);
        const bool isOpen = look.shut.empty();
        row.name(key);
        // Until the player chooses, the first card drawn has the frame.
        if (chosen_.empty())
            chosen_ = key;
        row.picture("chosen").visible(key == chosen_);
        // A closed card can't take the frame. The strip is drawn again only if the choice has
        // changed, so that the former card loses its frame.
        row.onClicked([this, key, isOpen] {
            if (isOpen && std::exchange(chosen_, key) != key)
                list("cards").refresh();
        });
        row.picture("back").picture(isOpen ? "panel_light" : "panel_parchment");
        row.picture("poster").picture("poster_" + key).color(isOpen ? Color() : rgb(0x8a8a8a));
        row.label("name").setString(game.unlocks.getConfigById(key).name);
        Node& swords = row.part<Node>("swords");
        // The strip reuses its rows, so animations and their taps are added once, and the children
        // of `swords` tell that this is done. Adding them at each drawing would pile them up.
        if (swords.children().empty()) // a new row, which will stand for other cards too
            connect(row, swords);
        swords.visible(isOpen && look.fights);
        fitInto(row.label("about").setString("feature_use_" + key), {step - 26, 106});
        row.button("rules").onClicked([this, &card] { showRules(game, card.rules); }).visible(!card.rules.empty());

        auto& left = row.part<QECountdown>("left");
        // Words from the `Look` win over the card's own. They can also stand without a clock: a
        // guild boss that nobody has called has "word_noCall" and no `until`. With neither words
        // nor a time the label is empty.
        row.label("time").setString(look.until && look.words.empty() ? card.time : look.words).visible(isOpen);
        row.part<Node>("clock").visible(isOpen && look.until);
        if (isOpen && look.until)
            left.until(game.serverTime, static_cast<double>(*look.until), [this] { timeIsUp(); });

        showItems(row.part<Node>("items"), itemsOf(key), isOpen);
        row.label("items_title").setString(card.takes.empty() ? "activity_brings" : "activity_takes");
        auto& enter = row.button("go");
        enter.onClicked([this, key] { go(key); }).visible(isOpen);
        row.part<Node>("shut").visible(!isOpen);
        fitInto(row.label("why").setString(look.shut), {step - 36, 46});
        auto& dot = row.part<QERedDot>("dot");
        // A reused row still has the dots of its former card. They go first, and a closed card
        // gets no new ones.
        dot.reSet();
        if (isOpen)
            for (const RedDotId& id : card.red_dots)
                dot.bindRdId(id);
        if (!card.controlId.empty())
            game.controls.registerControlID(card.controlId, {.ctrl = &enter});
    }

    virtual bool mayEnter(const std::string& key) const { return game.unlocks.boolUnlock(key); }
    virtual void timeIsUp() {}

    // Shows an arrow only while the strip can still scroll that way. It must run again whenever
    // the number of cards may have changed, and not just after scrolling.
    void checkBoarder()
    {
        const bool atStart = list("cards").isSideLeft(), atEnd = list("cards").isSideRight();
        button("earlier").visible(!atStart);
        button("later").visible(!atEnd);
    }

private:
    static constexpr float step = 214;

    void connect(ListRow& row, Node& swords)
    {
        swords.add<BattleFire>().size(80, 69).pos(35, 52);
        swords.addChild(getPlayingAnimation("dungeon_battle_sword")).size(70, 70).pos(35, 35);
        // The key is read from the row at the moment of the tap. A key captured here would still
        // name the first card after the row has moved on to another.
        swords.onClick([this, &row](const Touch&) { leaveFor(*this, cardOf(row.name())->fight); });
        row.picture("poster").onClick([this, &row](const Touch&) { go(row.name()); });
    }

    void go(const std::string& key)
    {
        if (mayEnter(key))
            leaveFor(*this, cardOf(key)->route);
    }

    // Items that can be won there, or else those that one needs there.
    std::vector<std::string> itemsOf(const std::string& key) const
    {
        const auto* won = game.device.tables.get<std::vector<std::string>>("f_activity_reward").find(key);
        std::vector<std::string> ids = won ? *won : cardOf(key)->takes;
        // Items that the tables don't know are left out, so no icon is made for them.
        std::erase_if(ids, [this](const std::string& id) { return !game.device.tables.get<ItemKind>().find(id); });
        return ids;
    }

    static void showItems(Node& room, const std::vector<std::string>& ids, bool isOpen)
    {
        room.removeAllChildren();
        const float side = room.size().height, gap = 6;
        // Centres the icons around x = 0. Three icons with a side of 50 take 3 * 56 - 6 = 162, so
        // the first begins at -81 and their middles lie at -56, 0 and 56.
        float x = -(static_cast<float>(ids.size()) * (side + gap) - gap) / 2;
        for (const std::string& id : ids) {
            auto& icon = room.add<QEIcons>(QEIcons::Options{.tips = true});
            icon.show({.id = id}).name(id).size(side, side).pos(x + side / 2, side / 2).opacity(isOpen ? 255 : 130);
            x += side + gap;
        }
    }

    // Only the pointer is kept, so the text must outlive the page. Both pages pass literals.
    const char* title_;
    std::string chosen_; // the card with the frame around it
};

// All that makes the lord stronger: what is open to him first.
class ActivityEnhanceView final : public Hub
{
public:
    explicit ActivityEnhanceView(Game& its) : Hub(its, "word_eF") {}

    void build() override
    {
        Hub::build();
        std::vector<std::string> keys = game.unlocks.getStrengthenItem();
        const auto& config = game.device.config;
        // Drops features without a card and those that the build's configuration turns off.
        std::erase_if(keys, [&](const std::string& key) {
            return !cardOf(key) || (key == "ELF" && !config.OPEN_SPRITE) || (key == "GEM" && config.CLOSE_GEM_Entrance);
        });
        // Within the open and the locked ones the order from the unlock rules stays.
        std::ranges::stable_partition(keys, [this](const auto& key) { return game.unlocks.whyLocked(key).empty(); });
        list("cards").show(keys, [this](ListRow& row, const std::string& key) {
            // An announced feature has a text of its own, whatever else would keep it locked.
            const bool announced = game.unlocks.getConfigById(key).open == FunctionUnlock::State::announced;
            showCard(row, key, {.shut = announced ? "notUnlock_activity" : game.unlocks.whyLocked(key)});
        });
        label("empty").visible(keys.empty());
        checkBoarder();
    }
};

// What can be won again and again: those that are open first.
class ActivityEntryView final : public Hub
{
public:
    explicit ActivityEntryView(Game& its) : Hub(its, "word_wActivities"), mgr_(its.get<ActivityEntryMgr>()) {}

    void build() override
    {
        Hub::build();
        // The rows are keyed by challenge, and the number stored with each key gives its place in
        // the strip. The keys come from the manager's entries, so `challenge` has an answer for
        // them.
        list("cards").show(
            places_, [this](ListRow& row, int) { showCard(row, row.key(), lookOf(*mgr_.challenge(row.key()))); },
            std::less<>());
        mgr_.entries.bindUpdateTo(*this, [this] { arrange(); });
        // Shows what is known already, so the page needn't stay empty until the answer to the
        // request below arrives.
        arrange();
        mgr_.enterActivity();
    }

protected:
    // It may have closed since the card was drawn.
    bool mayEnter(const std::string& key) const override
    {
        // Worked out anew at the tap, because a challenge whose time has run out counts as closed
        // even while its entry is unchanged. A refused tap says why, unless the entry is gone.
        const auto it = mgr_.challenge(key);
        if (it && it->isOpen())
            return game.unlocks.boolUnlock(key);
        if (it)
            game.prompts->showMsg(lookOf(*it).shut);
        return false;
    }
    void timeIsUp() override
    {
        // The card closes at once, since `challengeOf` calls a challenge closed when its end is
        // reached. The new list then says what follows.
        arrange();
        mgr_.enterActivity();
    }

private:
    static Look lookOf(const Challenge& it)
    {
        switch (it.state) {
        case Challenge::State::locked:
            return {.shut = tr("word_unlockL", it.level)};
        case Challenge::State::closed:
            // Words on a closed challenge give the reason, such as "activity_needs_guild". Without
            // them a general text stands in.
            return {.shut = it.words.empty() ? "activity_closed" : it.words};
        case Challenge::State::full:
            return {.shut = "activity_full"};
        case Challenge::State::open:
            return {.until = it.until, .words = it.words, .fights = it.fights};
        }
        return {};
    }

    void arrange()
    {
        std::vector<std::string> keys;
        for (const auto& [key, entry] : mgr_.entries)
            if (cardOf(key) && game.unlocks.getConfigById(key).open == FunctionUnlock::State::open &&
                (key != "CROSS_ARENA" || game.device.config.OPEN_CROSS_ARENA))
                keys.push_back(key);
        // False sorts before true, so an open challenge of weight 5 comes before a closed one of
        // weight 1. Weight decides among equals, then the level that unlocks it.
        std::ranges::stable_sort(keys, {}, [this](const std::string& key) {
            const FunctionUnlock& feature = game.unlocks.getConfigById(key);
            return std::tuple(!mgr_.challenge(key)->isOpen(), feature.weight, feature.lord_lv);
        });
        std::map<std::string, int> places;
        for (const std::string& key : keys)
            places.emplace(key, places.size());
        label("empty").visible(places.empty());
        places_.updateTo(std::move(places));
        // The places may be the same as before while a state behind them has changed, such as a
        // boss that is up now, so the rows are drawn again in any case.
        list("cards").refresh();
        checkBoarder();
    }

    ActivityEntryMgr& mgr_;
    BindableArray<int> places_;
};

}

void registerHubs(Features& features)
{
    features.manager<ActivityEntryMgr>(true);
    features.view<ActivityEnhanceView>("app.Activity.view.ActivityEnhanceView");
    features.view<ActivityEntryView>("app.Activity.view.ActivityEntryView");
}

}
