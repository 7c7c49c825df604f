#include "overlay/view/overlay.h"

#include "city/model/city_mgr.h"
#include "core/exp_levels.h"
#include "game/scene_ids.h"
#include "lord/model/lord_mgr.h"
#include "overlay/view/game_help.h"
#include "overlay/view/icon_bars.h"
#include "overlay/view/task_tracker.h"
#include "ui/icons/player_head.h"
#include "ui/look.h"
#include "ui/tips/tips_lord.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/red_dot.h"
#include "vip/view/own_sign.h"

namespace vq
{

namespace
{

constexpr const char* resources[] = {"G", "I", "R", "W", "S"};
constexpr const char* lastTaskBeforeHub = "MQ_80";

// A widget of another feature that has a place on the overlay, under the path of its view. It stands there once that is
// registered, and shows and hides itself.
struct MainPlace {
    static constexpr auto table = "main_place";

    std::string place;               // a group of the layout, or an icon above which it stands
    int order = 0;                   // in the stack
    std::vector<std::string> scenes; // none: all

    static void fields(auto& f)
    {
        f("place", &MainPlace::place, needed);
        f("order", &MainPlace::order);
        f("scenes", &MainPlace::scenes);
    }
};

// Who the player is and what he owns, the ways to the other scenes, and around them the icons and the task tracker.
class CommunicateUIView final : public View
{
public:
    CommunicateUIView(Game& its, const std::string& sceneId)
        : View(its, "overlay"), place_(its.unlocks.placeOf(sceneId)), ui_(its.get<CommunicateUIMgr>())
    {
    }

    void build() override
    {
        addPlayerInfo();
        addVip();
        addResources();
        addEntries();
        showFps();
        bars_ = &addPage(*this, std::make_unique<IconBars>(game, place_));
        ui_.showTaskQuickGuide(true);
        // In the hub it keeps clear of the lord in the middle, and of whom he stands beside.
        if (place_ == hubScene)
            addPage(part<Node>("hub_tracker"), std::make_unique<QuickLeadTaskView>(game, TaskTracker::Edge::left));
        else if (place_ != islandScene)
            addPage(part<Node>("tracker"), std::make_unique<QuickLeadTaskView>(game));
        addGuests();
        lineUpStack();
        bars_->changed.bind(*this, [this] {
            addGuests(); // those of a new icon
            makeRoom();
        });
        makeRoom();
        ui_.hidden.bind(*this, [this](bool hidden) {
            constexpr int comingBack = 1;
            visible(!hidden);
            if (!hidden)
                opacity(0).run(fadeIn(0.2), comingBack);
        });
    }

private:
    // The next target's gift stands beside the icons at the left, and the tracker at the right. In the hub the two
    // change sides, and the tracker stands below the icon there. Messages stay between them.
    void makeRoom()
    {
        constexpr float halfGift = 50, arrow = 50; // the one that points at the tracker
        View::onResize();                          // puts them back to their places in the layout
        showEntries();
        Node &gift = part<Node>("target_gift"), &tracker = part<Node>("hub_tracker");
        const float icon = bars_->has(IconBar::left) ? 84 : 0;
        if (place_ == hubScene) {
            gift.pos(part<Node>("tracker").bounds().right() - gift.pos().x, gift.pos().y);
            tracker.pos(tracker.pos() - Vec2{0, icon});
            bars_->keepMessagesBetween(tracker.bounds().right() + arrow, gift.pos().x - halfGift);
            // A full tracker reaches down to what comes and goes above the chat.
            part<Node>("stack").pos(tracker.bounds().right() + arrow, part<Node>("stack").pos().y);
        } else {
            gift.pos(gift.pos() + Vec2{icon, 0});
            bars_->keepMessagesBetween(gift.pos().x + halfGift, part<Node>("tracker").bounds().x - arrow);
        }
    }

    QEButton& lead(const char* name, const char* route)
    {
        return button(name).onClicked([this, route] { game.routes.goTo(route); });
    }

    void addPlayerInfo()
    {
        const Lord& lord = game.get<UserLordMgr>().lord;
        auto& head = part<QEPlayerHead>("head");
        head.onClick([this](const Touch&) { game.routes.goTo("lord_details"); });
        lord.head.bind(*this, [this, &head, &lord](int id) { head.show(game, {.img = lord.img, .head = id}); });
        lord.name.bind(*this, [this](const std::string& name) { label("name").plain(name); });
        part<QEAtlasNum>("sword").number(lord.sword);
        lord.sword.bindWrites(*this, [this](std::int64_t sword) { part<QEAtlasNum>("sword").roll(sword); });
        lord.power.bind(*this, [this](int stamina) {
            fill("stamina", stamina, game.device.tables.get<StaminaRule>().at("PW").power_restore);
        });
        lord.lv.bind(*this, [this, &lord](int) { showLevel(lord); });
        lord.exp.bindWrites(*this, [this, &lord](std::int64_t) { showLevel(lord); });
        // What makes the lord himself stronger flies to him.
        game.controls.registerControlID("purse_EXPL", {.ctrl = &head});
        game.controls.registerControlID("purse_P", {.ctrl = &part<Node>("stamina")});
        lead("addEnergy", "addItem");
        lead("stronger", "stronger");
    }

    void showLevel(const Lord& lord)
    {
        const auto& levels = game.device.tables.get<LordLevel>();
        const std::int64_t begins = expAt(levels, lord.lv);
        label("level").plain(std::to_string(lord.lv));
        fill("exp", lord.exp - begins, expAt(levels, lord.lv + 1) - begins);
    }

    // A bar without a length is full: the last level is reached.
    void fill(const char* name, std::int64_t amount, std::int64_t length)
    {
        auto& bar = part<QEProgressBar>(name);
        bar.label().plain(length > 0 ? fmt::format("{}/{}", amount, length) : tr("overlay_max"));
        bar.updateScale(length > 0 ? std::min(1.0f, float(amount) / float(length)) : 1);
    }

    void addVip()
    {
        VipSign& sign = showOwnVip(game, part<VipSign>("vip"));
        sign.touchMargin(10);
        bindRedDot(sign, {{{RedDot::REWARD_COM, "reward_com_svip"}}, {14, -15}}); // beside the level
        game.controls.registerControlID("btn_head_vip", {.ctrl = &sign});
        lead("topUp", "payDiamond");
    }

    void addResources()
    {
        for (const std::string id : resources) {
            part<Node>("purse_" + id).onClick([this](const Touch&) { showStorage(); });
            game.controls.registerControlID("purse_" + id, {.ctrl = &picture("icon_" + id)});
            game.user.score().bind(*this, id, [this, id](const std::int64_t*) { showResource(id); });
        }
        game.get<CityMgr>().changed.bind(*this, [this] {
            for (const char* id : resources)
                showResource(id);
        });
        picture("plate").onClick([this](const Touch&) { showStorage(); });

        Node& diamonds = part<Node>("diamondCenter").visible(place_ != islandScene);
        diamonds.onClick([this](const Touch&) { game.routes.goTo("payDiamond"); });
        game.controls.registerControlID("purse_D", {.ctrl = &picture("icon_D")});
        bindHeld(game, *this, "D", [this](std::int64_t held) { label("D").plain(std::to_string(held)); });
    }

    // Red above what the warehouse holds.
    void showResource(const std::string& id)
    {
        const std::int64_t amount = game.user.getItem(id), limit = game.get<CityMgr>().town().getStoreLimit(id);
        const bool overflows = limit > 0 && amount > limit;
        label(id)
            .plain(convertNumber(static_cast<double>(amount)))
            .color(colorOf(overflows ? "lightred" : "ricewhite"));
        if (overflows && !std::exchange(ui_.overflowTold, true))
            performWithDelay([this] { game.prompts->showMsg("castle_tips17"); }, 0);
    }

    void showStorage()
    {
        StorageTips storage{{}, game.serverTime, double(game.get<CityMgr>().storesSpill())};
        for (const char* id : resources)
            storage.stocks.push_back({id, game.user.getItem(id), game.get<CityMgr>().town().getStoreLimit(id)});
        showTips(picture("plate"), storage);
    }

    // The islands take no room before he can sail there. The chat he may read from the beginning.
    void showEntries()
    {
        part<Node>("resIsland").visible(place_ != islandScene && game.unlocks.whyLocked("ISRES").empty());
    }

    void addEntries()
    {
        lead("leftEntry", "island_entry");
        game.controls.registerControlID("btn_menu_res_island", {.ctrl = &button("leftEntry")});

        const bool inCity = place_ == User::cityScene;
        auto& entry = part<Node>("entryPlace")
                          .add<QEButton>(QEButton::Options{.image = inCity ? "main_ui_camelot" : "main_ui_mainCity"});
        entry.name(inCity ? "camelot" : "mainCity");
        entry.onClicked([this, inCity] { inCity ? goToHub() : void(game.routes.goTo("main_city")); });
        label("entryName").setString(inCity ? "word_CAMELOT_MB" : "word_castle");
        for (const char* id : {"btn_camelot", "btn_menu_city_entry"})
            game.controls.registerControlID(id, {.ctrl = &entry});

        lead("chat", "chat");
        lead("battle", "test_formation").visible(game.device.config.BATTLE_TEMPORARY_ENTRY);
    }

    // Until the story opens the hub, its gate leads to the campaign.
    void goToHub()
    {
        const bool guideOver = ui_.tracked->guideOver;
        if (!game.unlocks.reaches(Fact::taskDone, 1, lastTaskBeforeHub))
            game.routes.goTo("dungeon", {{"bAutoOpen", !guideOver}});
        else if (guideOver && !game.unlocks.reaches(Fact::packHere, 1, "camelot"))
            game.routes.goTo("download_reward");
        else
            game.routes.goTo("camelot");
    }

    // Each comes as soon as its place is there. One above an icon goes with it.
    void addGuests()
    {
        for (const auto& [path, row] : game.device.tables.get<MainPlace>()) {
            Node* icon = ui_.getIcon(row.place);
            Node* room = icon ? icon : child(row.place);
            if (!room || room == rooms_[path].get() ||
                (!row.scenes.empty() && std::ranges::find(row.scenes, place_) == row.scenes.end()))
                continue;
            rooms_[path] = *room;
            guard("widget of the overlay", [&] {
                std::unique_ptr<BaseView> guest = game.device.features.views.at(path)(game);
                guest->prepare();
                if (icon)
                    guest->anchor(0.5f, 0).pos(icon->size().width / 2, icon->size().height);
                room->addChild(std::move(guest), row.order);
            });
        }
    }

    // Those of its guests that show stand side by side, without a gap.
    void lineUpStack()
    {
        Node& stack = part<Node>("stack");
        stack.onFrame([&stack](float) {
            constexpr float pitch = 78;
            for (const auto& guest : stack.children()) {
                const auto before = std::ranges::count_if(
                    stack.children(), [&](const auto& other) { return other->visible() && other->z() < guest->z(); });
                guest->pos(pitch * static_cast<float>(before), 0);
            }
        });
    }

    // For developers: frames a second, and the memory that the program takes.
    void showFps()
    {
        if (!game.device.config.SHOW_MEMORY_DISPLAY_BTN)
            return;
        QELabel& figures = label("fps");
        game.device.settings.debugShowView.bind(figures, [&figures](bool shown) { figures.visible(shown); });
        constexpr float memoryEvery = 10;
        figures.onFrame([this, &figures, frames = 0, elapsed = 0.0f, sinceMemory = memoryEvery,
                         memory = std::array<int, 3>()](float seconds) mutable {
            if ((sinceMemory += seconds) >= memoryEvery)
                sinceMemory = 0, memory = game.device.platform->getAppProgressInfo();
            elapsed += seconds;
            if (++frames % 10 == 0 && elapsed > 0)
                figures.plain(fmt::format("{:.1f}    {}", float(frames) / elapsed, fmt::join(memory, "    ")));
            if (elapsed > 1)
                frames = 0, elapsed = 0;
        });
    }

    void onResize() override
    {
        View::onResize();
        if (!bars_)
            return;
        bars_->size(size()).pos(size().width / 2, size().height / 2);
        makeRoom();
    }

    std::string place_; // the scene that it stands over
    CommunicateUIMgr& ui_;
    IconBars* bars_ = nullptr;
    std::map<std::string, Weak<Node>> rooms_; // of the guests who have come, by their paths
};

}

Node& addOverlay(BaseScene& scene)
{
    auto overlay = std::make_unique<CommunicateUIView>(scene.game, scene.getSceneId());
    overlay->prepare();
    return scene.getUILayer().addChild(std::move(overlay), -1).pos(scene.game.stage.centre()).name("overlay");
}

void registerOverlay(Features& features)
{
    features.manager<CommunicateUIMgr>();
    features.view<QuickTaskLordView>(QuickTaskLordView::path);
    registerGameHelp(features);
}

}
