#include "lord/rules/power.h"
#include "lord/view/parts.h"
#include "overlay/model/ui_mgr.h"
#include "scene/particles.h"
#include "ui/icons/icon.h"
#include "ui/icons/player_head.h"
#include "ui/look.h"
#include "ui/notices/gain_item.h"
#include "ui/notices/show_msg.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

namespace
{

constexpr const char* unlockView = "app.lord.view.UnlockNewFunction";
using FeatureKeys = std::vector<std::string>; // of the unlock table

std::string iconOf(Game& game, const std::string& feature)
{
    const std::string& icon = game.unlocks.getConfigById(feature).click_icon;
    return icon.empty() ? "go_heroes" : icon;
}

// Their icons with their names, so far from each other around a node's origin and never wider than this.
std::vector<Node*> showFeatures(Game& game, Node& row, const FeatureKeys& features, float step, float width)
{
    constexpr float gap = 6; // between their names
    const auto count = static_cast<float>(features.size());
    row.setScale(std::min(1.0f, width / std::max(step, step * count)));
    std::vector<Node*> icons;
    for (const std::string& feature : features) {
        auto& icon = row.add<Sprite>(iconOf(game, feature));
        icon.pos(step * (static_cast<float>(icons.size()) - (count - 1) / 2), 0);
        icon.add<QELabel>(TextOptions{.size = "qe_18", .face = "bold", .outline = "darkbrown", .shrink = step - gap})
            .setString(game.unlocks.getConfigById(feature).name)
            .pos(icon.size().width / 2, -8);
        icons.push_back(&icon);
    }
    return icons;
}

// The lord has risen: his new level, his power and attributes before and after, and what is open to him from now on.
class LordLvUpView final : public LordView
{
public:
    explicit LordLvUpView(Game& its) : LordView(its, "lord_level_up") {}

    void build() override
    {
        picture("dark").color(rgb(0x120803));
        comeIn();
        picture("rays").run(forever(rotateBy(24, 360)));
        part<Node>("glass").onClick([this](const Touch&) { closeView(); });
        game.controls.registerControlID("btn_popup_ok", {.ctrl = &part<Node>("go_on")});
    }

    void show(const ViewArgs& args) override
    {
        constexpr double sparkFlight = 0.8;
        before_ = args.as<LevelUp>();
        unlocked_ = game.unlocks.getUnlockItem(lord.lv, before_.oldLv);
        // What the server doesn't offer is no news.
        std::erase_if(unlocked_, [this](const std::string& feature) {
            const MainIcon* icon = tables.get<MainIcon>().find(feature);
            return icon && icon->offered && !game.get<CommunicateUIMgr>().offers.contains(feature);
        });
        showLord(part<Node>("figure"), lookOf(lord));
        part<Node>("confetti").add<Particles>("reward");
        part<QEAtlasNum>("level").number(lord.lv);
        part<Node>("level_mark").setScale(3).run(ease(Ease::powerIn, scaleTo(0.3, 1)));
        part<QEAtlasNum>("old_sword").number(before_.oldSword);
        part<QEAtlasNum>("sword").number(before_.oldSword).roll(lord.sword);
        Node& power = part<Node>("power");
        power.pos(power.pos() + Vec2{300, 0}).run(moveBy(0.1, {-300, 0}));
        showAttributes(sparkFlight);
        showFeatures(game, part<Node>("features"), unlocked_, 105, 760);
        for (const char* name : {"unlocked", "go_on"})
            part<Node>(name).opacity(0).run(sequence(wait(sparkFlight), fadeIn(0.2)));
        part<Node>("unlocked").visible(!unlocked_.empty());
        performWithDelay([this] { mayClose_ = true; }, sparkFlight);
    }

protected:
    bool onCloseView() override
    {
        if (!mayClose_)
            return true;
        // A task that opens something announces it itself.
        if (unlocked_.empty())
            game.events.dispatchEvent({UserLordMgr::FINISH_LVUP_NEW_FUNCTION});
        else if (before_.taskId.empty() || game.unlocks.getUnlockItemByTaskId(before_.taskId).empty())
            game.scenes.openSeq(unlockView, unlocked_);
        if (lord.sword > before_.oldSword)
            game.events.dispatchEvent({UserLordMgr::HISTORY_SWORD_UP, {{"sword", lord.sword.get()}}});
        return false;
    }

private:
    void comeIn()
    {
        Sprite& dark = picture("dark");
        const float dense = dark.opacity();
        dark.opacity(0).run(fadeTo(0.2, dense));
        picture("rays").opacity(0).run(fadeIn(0.3));
        part<Node>("figure").setScale(0.7f).run(ease(Ease::backOut, scaleTo(0.3, 1)));
        picture("title").setScale(0, 1).run(ease(Ease::backOut, scaleTo(0.3, 1)));
        label("words").opacity(0).run(sequence(wait(0.15), fadeIn(0.15)));
    }

    // A spark brings each gain.
    void showAttributes(double flight)
    {
        const LordAttributes now = baseAttributes(tables, lord.lv), gain = now - baseAttributes(tables, before_.oldLv);
        list("attributes").show(attributeRows(now, gain), [flight](ListRow& row, const SheetRow& line) {
            row.picture("sign").picture(line.sign).size(30, 30);
            row.label("text").setString(line.text);
            row.label("value").plain(line.value);
            Node& added = row.label("added").plain(line.added).opacity(0);
            added.run(sequence(wait(flight), fadeIn(0.1)));
            row.add<Sprite>("icon_exp")
                .pos(0, added.pos().y)
                .run(sequence(together(ease(Ease::powerIn, moveTo(flight, added.pos())), rotateBy(flight, 360)),
                              removal()));
        });
    }

    LevelUp before_;
    FeatureKeys unlocked_;
    bool mayClose_ = false;
};

// Announces what has just opened and what that is good for. It closes by itself or at a tap, and each icon flies to its
// place on the screen.
class UnlockNewFunction final : public LordView
{
public:
    explicit UnlockNewFunction(Game& its) : LordView(its, "lord_unlocked") {}

    void build() override
    {
        picture("dark").color(rgb(0x120803));
        part<Node>("glass").onClick([this](const Touch&) { flyOut(); });
    }

    void show(const ViewArgs& args) override
    {
        constexpr double locked = 0.5, admired = 1.1, read = 1.5;
        constexpr float column = 240;
        features_ = args.as<FeatureKeys>();
        const std::vector<Node*> icons = showFeatures(game, part<Node>("features"), features_, column, 900);
        for (std::size_t i = 0; i < icons.size(); ++i) {
            Node* icon = icons[i];
            icon->add<QELabel>(
                    TextOptions{.size = "qe_18", .outline = "darkbrown", .wrap = column - 20, .align = "top"})
                .setString("feature_use_" + features_[i])
                .anchor(0.5f, 1)
                .pos(icon->size().width / 2, -26);
            auto& lock = icon->add<Sprite>("icon_lock");
            lock.setScale(1.3f).pos(icon->size().width / 2, icon->size().height / 2);
            lock.run(sequence(repeat(3, sequence(rotateTo(locked / 6, -14), rotateTo(locked / 6, 14))),
                              call([icon] { flash(*icon, "lord_skill_unlock"); }),
                              together(scaleTo(0.2, 2.4f), fadeOut(0.2)), removal()));
        }
        performWithDelay([this] { mayLeave_ = true; }, locked + admired);
        performWithDelay([this] { flyOut(); }, locked + admired + read * double(features_.size()));
    }

private:
    void flyOut()
    {
        constexpr double apart = 0.5, travel = 1, beforeTravel = 0.6;
        if (!std::exchange(mayLeave_, false))
            return;
        part<Node>("all").run(sequence(fadeOut(0.25), vq::hide()));
        double start = 0;
        for (const std::string& feature : features_) {
            performWithDelay(
                [this, feature] {
                    flyUnlockedIcon(game, iconOf(game, feature), placeOf(feature), travel, [&game = game] {
                        game.get<CommunicateUIMgr>().addNewIcon();
                        game.events.dispatchEvent({UserLordMgr::FINISH_LVUP_NEW_FUNCTION});
                    });
                },
                start);
            start += apart;
        }
        performWithDelay(
            [this] {
                if (!features_.empty() && features_.front() == "MOUNT")
                    game.routes.goTo("mount");
                closeView();
            },
            start - apart + beforeTravel + travel + 0.1);
    }

    // Its own icon, that of the feature which it is a part of, or the lower edge.
    Vec2 placeOf(const std::string& feature) const
    {
        for (std::string key : {feature, game.unlocks.getConfigById(feature).farther_entrance}) {
            std::ranges::transform(key, key.begin(), [](unsigned char letter) { return std::tolower(letter); });
            if (const Node* icon = game.get<CommunicateUIMgr>().getIcon(key))
                return icon->worldPos();
        }
        return {game.stage.size().width / 2, 0};
    }

    FeatureKeys features_;
    bool mayLeave_ = false;
};

// Four kinds of books. Each press reads one, and a finger that stays goes on reading.
class LordUseExpView final : public LordView
{
public:
    explicit LordUseExpView(Game& its) : LordView(its, "lord_books") {}

    void build() override
    {
        part<QEPlayerHead>("head").show(game, {.img = lord.img, .head = lord.head});
        label("name").plain(lord.name.get());
        lord.lv.bind(*this, [this](int level) { label("level").tr("lord_level", level); });
        followExperience(game, part<QEProgressBar>("exp"));
        for (const char* id : {"EXPL1", "EXPL2", "EXPL3", "EXPL4"})
            connectBook(id);
    }

private:
    void connectBook(const std::string& id)
    {
        QEButton& book = button(id);
        book.onClicked([this, id] { read(id); }).onLongPressed([this, id] { read(id); });
        book.add<QELabel>(TextOptions{.size = "qe_16", .color = "darkgreen", .face = "bold"})
            .plain(fmt::format("+{}", tables.get<ItemKind>().at(id).gives("Lord_exp")))
            .pos(book.size().width / 2, -10);
        book.add<Sprite>(id + "_80_80").pos(book.size().width / 2, book.size().height / 2);
        auto& count = book.add<QELabel>(TextOptions{.size = "qe_18", .face = "bold", .outline = "darkbrown"});
        count.anchor(1, 0).pos(book.size().width - 8, 5);
        bindHeld(game, count, id, [&count](std::int64_t held) {
            count.plain(std::to_string(held)).color(colorOf(held > 0 ? "ricewhite" : "lightred"));
        });
    }

    void read(const std::string& id)
    {
        if (game.books.count(id) == 0)
            return game.prompts->showMsg("buy_this");
        mgr.lvUp({id, 1}, *this, [this, before = lord.lv.get()](const NewSword&) {
            label("times").plain(fmt::format("×{}", ++times_));
            if (lord.lv == before)
                return;
            const Vec2 from = label("times").pos() + Vec2{-16, 26};
            auto& rise = label("times").parent()->add<QEShowMsg>(TextOptions{.color = "grassgreen", .face = "bold"});
            rise.plain(fmt::format("{} +{}", tr("word_grade"), lord.lv - before)).pos(from);
            rise.motion(from + Vec2{0, 40});
        });
    }

    int times_ = 0;
};

}

void registerLevelUp(Features& features)
{
    features.view<LordLvUpView>("app.lord.view.LordLvUpView");
    features.view<UnlockNewFunction>(unlockView);
    features.view<LordUseExpView>(lordUseExpView);
}

}
