/*
 * Shows surprise boxes in the scene after a win, in the window of an own box, in the list and on
 * the main screen's button. The views send their requests through MisteryBoxMgr, and those that
 * stay open redraw when its list changes. A won box passes from showWonBoxes() to its scene and by
 * a tap into its window, while a call from the chat enters through helpFromChat().
 */
#include "surprise/view/surprise.h"

#include "game/game_scene.h"
#include "game/plot_event.h"
#include "game/scene_ids.h"
#include "surprise/model/box_mgr.h"
#include "task/model/task_mgr.h"
#include "ui/icons/player_head.h"
#include "ui/lists/claimable_row.h"
#include "ui/named.h"
#include "ui/tips/tips_items.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/rich_text.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// Gives the key of a text and not the text itself: kind 2 becomes "mysterious_box_2".
std::string nameOf(const SurpriseBox& box)
{
    return fmt::format("mysterious_box_{}", box.box_id);
}

std::string pictureOf(const SurpriseBox& box)
{
    return fmt::format("surprise_box_{}", box.box_id);
}

// One of the player's own: who has helped, what that adds, and when it opens.
class MisteryBoxView final : public View
{
public:
    explicit MisteryBoxView(Game& its) : View(its, "surprise_box"), mgr_(its.get<MisteryBoxMgr>()) {}

    void build() override
    {
        picture("rays").run(forever(rotateBy(12, 360)));
        picture("more_rays").run(forever(rotateBy(12, -360)));
        button("about").onClicked([this] { showRules(game, {"M_box_rule_tips"}); });
        // The goods are reckoned at the tap from box_, so they include the bonus of those who have
        // helped by then.
        picture("box").onClick([this](const Touch&) {
            RewardTips tips;
            for (const auto& [id, num] : contentOf(game.device.tables, box_))
                tips.items.push_back({.id = id, .num = num});
            showTips(picture("box"), tips);
        });
    }

    void show(const ViewArgs& args) override
    {
        box_ = args.as<SurpriseBox>();
        // box_ is a copy and would grow stale. The manager replaces a box when help arrives, and
        // the one shown here is recognised by its end and its missing owner.
        mgr_.boxes.bindUpdate(*this, [this](const std::string&, const SurpriseBox& box) {
            if (box.fid_w.empty() && box.end_time == box_.end_time)
                box_ = box, refresh();
        });
        refresh();
    }

private:
    void refresh()
    {
        const SurpriseRule& rule = surpriseRule(game.device.tables);
        // Capped for the texts as well: 8 helpers with a limit of 6 show as 6/6 and, at 0.5 each,
        // as 300 percent.
        const int most = rule.help_people_limit, helpers = std::min(box_.helpers(), most);
        const bool opens = box_.end_time <= game.serverTime.now();
        setTitleName(nameOf(box_));
        // The rule is in seconds and the text in minutes, so 600 becomes 10.
        label("how").tr("M_box_tips1", rule.auto_open_time / 60);
        label("helpers").plain(named("M_box_tips2", fmt::format("{}/{}", helpers, most)));
        label("bonus").plain(
            named("M_box_tips3", inPercent(fmt::format("{:.0f}", helpers * rule.help_addition * 100))));
        picture("box").picture(pictureOf(box_));
        // There is a place for each possible helper, and those without a known face stay empty. A
        // push raises only the number, so the text may say 3/6 beside two heads until the full
        // answer brings the third.
        std::vector<PlayerPicture> faces;
        faces.resize(std::size_t(most));
        std::size_t place = 0;
        for (const auto& [uid, face] : box_.uid)
            if (place < faces.size())
                faces[place++] = face;
        list("faces").show(faces, [this, known = place](ListRow& row, const PlayerPicture& face) {
            // The key of a row is its position, counted from 0, so rows below the number of known
            // faces have a head.
            const bool isThere = std::stoul(row.key()) < known;
            row.part<Node>("head").visible(isThere);
            if (isThere)
                row.part<QEPlayerHead>("head").show(game, face);
        });
        // An opened box gets no callback, so that a countdown already over can't call refresh()
        // again and again. Before that, its end redraws the window once as open.
        part<QECountdown>("left").until(
            game.serverTime, double(box_.end_time), opens ? std::function<void()>() : [this] { refresh(); });
        // Help adds nothing to ask for once the time is over, so the button goes then.
        button("ask").visible(!opens);
        // The numbers are those of the last drawing; each refresh sets the click anew with the
        // current ones.
        button("ask").onClicked([this, helpers, most] {
            if (helpers >= most)
                return game.prompts->showMsg("M_box_tips5");
            mgr_.callFor(box_);
        });
        // The end alone names an own box, so no owner is sent.
        button("claim").onClicked(
            [this] { mgr_.getBoxReward({.index = box_.end_time}, *this, [this](auto&) { closeView(); }); });
    }

    MisteryBoxMgr& mgr_;
    SurpriseBox box_;
};

// All boxes that the player may open or help with, and how many helps he has left today.
class MysteryboxHelpView final : public View
{
public:
    explicit MysteryboxHelpView(Game& its) : View(its, "surprise_boxes"), mgr_(its.get<MisteryBoxMgr>()) {}

    void build() override
    {
        list("boxes").show(mgr_.boxes, [this](ListRow& row, const SurpriseBox& box) { fill(row, box); });
        // Takes whatever arguments the three bindings pass and ignores them, as it reads the
        // current values from the manager. The helps left depend on both bought and helped, so
        // both are watched.
        const auto count = [this](auto&&...) {
            label("empty").visible(mgr_.boxes.empty());
            label("helps").tr("M_box_helps", mgr_.helpsLeft());
        };
        mgr_.boxes.bindUpdate(*this, count);
        mgr_.bought.bindWrites(*this, count);
        mgr_.helped.bind(*this, count);
        button("more").onClicked([this] { buy(); });
        // Asked for after the bindings are set, so the answer reaches the list and the counts.
        mgr_.upDateBoxData();
    }

private:
    // A box that still runs shows a countdown, and an own one that is over shows a claim button.
    // The goods are listed only for own boxes.
    void fill(ListRow& row, const SurpriseBox& box)
    {
        const bool isOwn = box.fid_w.empty();
        ClaimableRow it{.title = isOwn ? tr(nameOf(box)) : tr("M_box_tips7", box.name, tr(nameOf(box))),
                        .note = named("M_box_tips2", fmt::format("{}/{}", box.helpers(),
                                                                 surpriseRule(game.device.tables).help_people_limit)),
                        .picture = pictureOf(box),
                        .rewards = isOwn ? contentOf(game.device.tables, box) : Items(),
                        .words = isOwn ? "M_box_look" : "word_help"};
        row.name(fmt::format("{}_box_{}", isOwn ? "own" : "guild", box.box_id));
        if (box.end_time > game.serverTime.now()) {
            it.until = double(box.end_time);
            // An own box stays in the list when its time is up, so the row must be filled again to
            // turn into a claim. A guild box needs no such call, since the manager's timer removes
            // it.
            if (isOwn)
                it.timeIsUp = [this] { list("boxes").refresh(); };
        } else if (isOwn) {
            it.control = ClaimControl::claim;
            it.words = "M_box_open";
        }
        // The box is captured by value, because the list may replace its entry before the tap.
        it.act = [this, box, isOwn] {
            isOwn ? void(mgr_.openView(MisteryBoxMgr::boxView, box))
                  : mgr_.helpOpenMysteryBox({box.end_time, box.fid_w});
        };
        showClaimable(game, row, it);
    }

    void buy()
    {
        const SurpriseRule& rule = surpriseRule(game.device.tables);
        // The same limit as in buyHelp(), asked here so that the player gets the message instead
        // of an offer he can't accept.
        if (mgr_.bought >= rule.mostToBuy())
            return game.prompts->showMsg("M_box_tips19");
        // A function rather than a fixed price, so that each call reckons with the present number:
        // by the default rule 10 for the first help and 15 once that is bought.
        const auto offer = [this, &rule] {
            return Spending{.num = rule.helpPrice(mgr_.bought),
                            .tips = "M_box_buy_help",
                            .promptKey = "mys_box",
                            .about = mgr_.helpsLeft()};
        };
        spendDiamonds(game, offer, *this, [this] { mgr_.buyHelpNum(); });
    }

    MisteryBoxMgr& mgr_;
};

// On the main screen while there is any box.
class MysteryboxButton final : public View
{
public:
    explicit MysteryboxButton(Game& its) : View(its, "surprise_button") {}

    void build() override
    {
        auto& mgr = game.get<MisteryBoxMgr>();
        const auto look = [this, &mgr](auto&&...) { visible(!mgr.boxes.empty()); };
        mgr.boxes.bindUpdate(*this, look);
        // Called once by hand, so that the button is right before the first change of the list.
        look();
        picture("glow").run(forever(sequence(scaleTo(1, 1.2f), scaleTo(1, 1))));
        button("boxes").onClicked([&mgr] { mgr.openView(MisteryBoxMgr::listView); });
    }
};

// A box has just been won: it grows out of the light, and a tap leads into it.
class MisteryBoxObtainEft final : public View
{
public:
    static constexpr auto path = "app.View.dungeon.MisteryBoxObtainEft";
    explicit MisteryBoxObtainEft(Game& its) : View(its, "surprise_won") {}

    void show(const ViewArgs& args) override
    {
        const auto box = args.as<SurpriseBox>();
        picture("dark").color(rgb(0x120803));
        // Grows from a tenth to 1.6 times its size, and backOut carries it a little past that
        // before it settles.
        picture("box").picture(pictureOf(box)).setScale(0.1f).run(ease(Ease::backOut, scaleTo(1, 1.6f)));
        // The two layers turn against each other, and go on turning after their growth has ended.
        for (const auto& [name, way] : {std::pair{"rays", 360.0f}, {"more_rays", -360.0f}})
            picture(name).setScale(0.3f).run(together(scaleTo(1, 3), forever(rotateBy(12, way))));
        label("name").setString(nameOf(box));
        game.device.music.playEffect("reward");
        part<Node>("glass").onClick([this, box](const Touch&) {
            // Held in a local because game belongs to the view that the next line closes.
            Game& its = game;
            closeView();
            its.get<MisteryBoxMgr>().openView(MisteryBoxMgr::boxView, box);
        });
    }
};

void showWonBoxes(GameScene& scene)
{
    // Runs both when a box is due and when a scene is entered, whichever finds the player in a
    // fitting place. It captures the game and not the scene, and asks for the current scene each
    // time.
    const auto show = [&game = scene.game] {
        // The place is checked before takeWon(), which empties the store: a box taken where it
        // can't be shown would be lost to the later tries.
        const std::string& place = game.scenes.getScene()->getSceneId();
        if (!isTown(place) || !game.get<TaskMgr>().isAutoOpenMap())
            return;
        if (const auto box = game.get<MisteryBoxMgr>().takeWon())
            game.scenes.openSeq(MisteryBoxObtainEft::path, *box);
    };
    scene.game.get<MisteryBoxMgr>().due.bind(scene, show);
    scene.game.events.addTaskListener(scene, PlotEvent::EnterScene, [show](const TaskEvent&) { show(); });
}

void helpFromChat(Game& game, const Value& params)
{
    // Reads the notice that callFor() put into the chat, where fid_w is the id of the player who
    // called.
    const auto box = readWire<SurpriseBox>(params, "help_surprise_box");
    // The caller sees his own line too, and can't help himself.
    if (box.fid_w == game.user.uid())
        return game.prompts->showMsg("msg_code_1500");
    // A line in the chat can outlast its box, so the end is compared with the present time before
    // a request is sent.
    if (box.end_time <= game.serverTime.now() || box.num >= surpriseRule(game.device.tables).help_people_limit)
        return game.prompts->showMsg("M_box_tips14");
    game.get<MisteryBoxMgr>().helpOpenMysteryBox({box.end_time, box.fid_w});
}

}

void registerSurpriseBoxes(Features& features)
{
    features.manager<MisteryBoxMgr>(true);
    features.view<MisteryBoxView>(MisteryBoxMgr::boxView);
    features.view<MysteryboxHelpView>(MisteryBoxMgr::listView);
    features.view<MysteryboxButton>("app.View.dungeon.MysteryboxButton");
    features.view<MisteryBoxObtainEft>(MisteryBoxObtainEft::path);
    features.target("func_help_surprise_box", helpFromChat);
    // Hooked into each scene, since a win may fall due in one where it can't be shown and must
    // wait for the next.
    features.inEveryScene.push_back(showWonBoxes);
}

}
