#include "city/model/city_signs.h"
#include "game/scene_ids.h"
#include "lord/model/equip_mgr.h"
#include "lord/model/title_mgr.h"
#include "lord/view/parts.h"
#include "ui/notices/float_msg.h"
#include "ui/notices/gain_item.h"
#include "ui/widgets/atlas_num.h"

namespace vq
{

namespace
{

// His power counts up to a new best between two flashes, with the rise beside it.
class LordSwordChangeEft final : public Node
{
public:
    LordSwordChangeEft(std::int64_t sword, std::int64_t rise)
    {
        constexpr double flashTime = 0.25, counted = 0.3, shown = 1;
        flash(*this, "history_power_up").setScale(2.4f, 0.7f);
        Node& line = add<Node>().visible(false);
        line.add<Sprite>("toast").size(400, 54).pos(20, 0);
        line
            .add<QELabel>(TextOptions{
                .text = "word_fightingF", .size = "qe_30", .color = "gold", .face = "title", .outline = "darkbrown"})
            .anchor(1, 0.5f)
            .pos(-25, 0);
        auto& total = line.add<QEAtlasNum>(QEAtlasNum::Options{.num = sword});
        total.anchor(0, 0.5f).pos(-15, 0);
        auto& gain = line.add<QELabel>(
            TextOptions{.size = "qe_22", .color = "grassgreen", .face = "bold", .outline = "darkbrown"});
        gain.plain(fmt::format("+{}", rise)).anchor(0, 0.5f).pos(total.bounds().right() + 30, 0).visible(false);
        gain.add<Sprite>("arrow_green").size(24, 24).rotation(-90).pos(-14, gain.size().height / 2);
        total.number(0);

        line.run(sequence(wait(flashTime), show(), call([&total, sword] { total.roll(sword); }), wait(counted + shown),
                          hide(), call([this] { flash(*this, "history_power_up").setScale(2.4f, 0.7f); })));
        gain.run(sequence(wait(flashTime + counted), show(), moveBy(0.5, {0, 30}), fadeOut(0.2)));
        run(sequence(wait(flashTime + counted + shown + 0.6), removal()));
    }
};

// Tells the player, wherever he is, of a better piece, a new title and a new best power.
class LordNews final : public ModuleBase
{
public:
    static constexpr const char* key = "lordNews";
    explicit LordNews(Game& its) : ModuleBase(its), mgr_(its.get<UserLordMgr>()) {}

    void onLogin(const LoginBlocks&, Hold) override
    {
        endTies();
        for (const auto& [slot, piece] : mgr_.lord.equip_on)
            known_.insert(piece.eq_idu);
        for (const auto& [idu, piece] : mgr_.lord.equip_bag)
            known_.insert(idu);
        mgr_.lord.equip_bag.bindAdd(*this, [this](const std::string& idu, const LordEquip& piece) {
            if (known_.insert(idu).second)
                offerPiece(idu, piece.id);
        });
        game.get<LordTitleMgr>().titleGained.bind(*this, [this](const std::string& id) { offerTitle(id); });
        game.events.addTaskListener(*this, UserLordMgr::HISTORY_SWORD_UP,
                                    [this](const TaskEvent& it) { showBest(it.event.get<std::int64_t>("sword")); });
    }

private:
    std::string scene() const { return game.scenes.getScene() ? game.scenes.getScene()->getSceneId() : ""; }

    // A card would lie over what the tutorial points at.
    bool isGuided() const { return game.get<CitySigns>().guided; }

    void offerPiece(const std::string& idu, const std::string& id)
    {
        constexpr double flight = 0.9;
        if (isGuided() || !isTown(scene()) || !isWorthWearing(game.device.tables, mgr_.lord, id))
            return;
        const FloatMsg news{"FM_NEW_LORD_EQ", "word_getProps", "item_name_" + id, "word_wear", id};
        const auto card = showFloatMsg(game, news, *this, [this, idu, id] {
            // His very first piece he puts on in his own window, where the guide shows him how.
            if (game.get<LordEquipMgr>().checkFirstEquip() && !game.device.config.SKIP_GUIDE) {
                game.routes.goTo("lord");
                return;
            }
            flyItem(game, id);
            game.timers.performWithDelay(
                *this,
                [this, idu] {
                    if (mgr_.lord.equip_bag.contains(idu))
                        game.get<LordEquipMgr>().setLordEquip({idu});
                },
                flight);
        });
        // Worn or sold without the card, the piece is old news.
        mgr_.lord.equip_bag.bindUpdate(*card, [this, card, idu](const std::string&, const LordEquip&) {
            if (!mgr_.lord.equip_bag.contains(idu))
                card->closeView();
        });
    }

    // Over a window the card would hide a button, and one may be about to open, as a war's standings. So it waits for
    // him to be back in a town with nothing else before him.
    void offerTitle(const std::string& id)
    {
        constexpr double lookAgain = 1;
        if (isGuided() || scene() == battleScene || mgr_.lord.title.get() == id)
            return;
        if (!isTown(scene()) || game.scenes.getScene()->views.top()) {
            game.timers.performWithDelay(
                *this, [this, id] { offerTitle(id); }, lookAgain);
            return;
        }
        const FloatMsg news{"FM_NEW_TITLE", "title_gained", "title_name_" + id, "word_wear"};
        const auto card = showFloatMsg(game, news, *this, [this, id] {
            game.routes.goTo("lord_titles", {{"id", id}});
        });
        mgr_.lord.title.bindWrites(*card, [card, id](const std::string& worn) {
            if (worn == id)
                card->closeView();
        });
        Node& icon = card->part<Node>("icon");
        icon.visible(false).parent()->add<Sprite>("lord_title_" + id).setScale(0.56f).pos(icon.pos());
    }

    void showBest(std::int64_t sword)
    {
        const std::int64_t before = game.user.actorInfo.his_Sword;
        if (sword <= before || !game.scenes.getScene())
            return;
        game.user.actorInfo.his_Sword = sword;
        game.events.dispatchEvent({UserLordMgr::SWORD_UPGRADE, {{"sword", sword}}});
        if (isGuided()) // the tutorial's dialogs stand in the same place
            return;
        auto effect = std::make_unique<LordSwordChangeEft>(sword, sword - before);
        effect->pos(game.stage.size().width / 2, 170).name("sword_change");
        game.scenes.addTopView(std::move(effect));
    }

    UserLordMgr& mgr_;
    std::set<std::string> known_; // the keys of all pieces that he has had, so that one taken off is no news
};

}

void registerLordNews(Features& features)
{
    features.manager<LordNews>(true);
}

}
