/*
 * Shows the windows that open over the town: people who talk, a gift that is waited for, and a
 * panel that counts gifts. A dialog is driven by pages: show() lays one out, a tap on a row goes
 * through turn(), and the page's own callback runs what follows. The gift window works on its own
 * copy of the box and keeps two flags that decide whether closing it gives up the share. At the
 * end the classes are registered under the names of their views.
 */
#include "hub/view/windows.h"

#include "activity/model/entry_mgr.h"
#include "city/model/city_signs.h"
#include "hub/model/hub_mgr.h"
#include "hub/model/king_gift_mgr.h"
#include "scene/figure.h"
#include "ui/lists/claimable_row.h"
#include "ui/named.h"
#include "ui/view.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/red_dot.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// One of the town's people speaks. The player chooses among his tasks, answers him page by page, or goes to what he is
// in charge of.
class CamelotDlgView : public View
{
public:
    explicit CamelotDlgView(Game& its) : View(its, "npc_dialog") {}

    void build() override
    {
        picture("beak").rotation(90);
        button("close").onClicked([this] { closeView(); });
        game.controls.registerControlID("btn_npc_close", {.ctrl = &button("close")});
        if (game.unlocks.reaches(Fact::packHere, 1, "camelot"))
            return;
        // Without the camelot pack, a still picture fills the screen behind the dialog. The larger
        // ratio is taken so that it covers both directions: 500 by 500 on a screen of 1000 by 600
        // is scaled by 2, not 1.2.
        const Size screen = game.stage.size();
        auto& town = add<Sprite>("miniCamelotBG");
        town.pos(size().vec() * 0.5f).z(-1);
        town.setScale(std::max(screen.width / town.size().width, screen.height / town.size().height));
    }

    void show(const ViewArgs& args) override
    {
        // The last speaker is kept so that the bust is dressed anew only when somebody else
        // speaks, not at each page of one talk.
        const int before = std::exchange(page_, args.as<NpcPage>()).npcId;
        if (page_.npcId != before)
            part<Figure>("bust").costume(bustOf(std::to_string(page_.npcId))).face(Facing::front, true);
        label("name").tr(fmt::format("npc_name_{}", page_.npcId));
        const NpcRow* person = game.device.tables.get<NpcRow>().find(std::to_string(page_.npcId));
        label("title").plain(person && person->title != 0 ? tr(fmt::format("npc_title_{}", person->title)) : "");
        const bool guided = game.get<CitySigns>().guided;
        // An empty name hides both entry buttons. They lead out of the dialog, so a page with a
        // reward and a guided player get none.
        addNPCEntry(person && hasEntries() && page_.reward.empty() && !guided ? person->funtion : "");
        // The rows are cleared first, since the last page may have had more of them.
        for (int row = 1; row <= rows; ++row)
            button(fmt::format("task_{}", row)).visible(false);
        // A page with a reply shows only that; its tasks, if it has some, get no rows.
        page_.reply.empty() ? addTasks() : addReply();
        // The guide takes a tap anywhere for an answer, so there is nothing else to tap.
        button("close").visible(!guided || !button("task_1").visible());
        part<Node>("reward").visible(!page_.reward.empty());
        Node& icons = part<Node>("reward_icons");
        // Shrinks the icons only when they are wider than their frame: 250 in a frame of 200 gives
        // 0.8, but 150 gives 1.
        icons.setScale(icons.size().width / std::max(icons.size().width, showRewardIcons(icons, page_.reward)));
        // Comes after the lines above, because it stacks only what they left visible.
        arrange();
        if (before != 0)
            tellEntered();
    }

protected:
    // A small dialog is over after one tap.
    virtual bool hasPages() const { return true; }
    virtual bool hasEntries() const { return true; }

    NpcPage page_;

private:
    static constexpr int rows = 3;

    // From the lower edge up, so the answer stays under the finger from page to page. His words take the room that is
    // left.
    void arrange()
    {
        // `floor` is the height up to which the dialog is filled. With an entry button it starts
        // at 18 + 48 = 66; a row 50 high stands on that and lifts it to 116.
        constexpr float lowest = 18, entryRoom = 48, gap = 6;
        float floor = lowest + (button("entry").visible() || button("cross_entry").visible() ? entryRoom : 0);
        for (const char* name : {"task_3", "task_2", "task_1", "reward"})
            if (Node& each = part<Node>(name); each.visible()) {
                // Puts the lower edge on the floor, wherever the anchor is.
                each.pos(each.pos().x, floor + each.anchor().y * each.size().height);
                floor += each.size().height;
            }
        Node& bubble = picture("bubble");
        // The bubble hangs from its own y, so only the height changes: with y at 300 and the floor
        // at 116 it is 300 - 116 - 6 = 178.
        bubble.size(bubble.size().width, bubble.pos().y - floor - gap);
        const Size& room = bubble.size();
        picture("beak").pos(picture("beak").pos().x, room.height / 2);
        // Leaves 24 free at each side and 8 above and below, as the text is centred. The bubble
        // must have its new size by now.
        fitInto(label("speech").plain(page_.content), {room.width - 48, room.height - 16});
        label("speech").pos(room.vec() * 0.5f);
    }

    void addRow(int row, const std::string& words, const std::string& sign, bool lit, std::function<void()> tapped)
    {
        QEButton& line = button(fmt::format("task_{}", row));
        const Parts parts(&line);
        fitInto(parts.label("words").plain(words), {440, 42});
        // The new picture is in place before its height is read, so signs come out 30 high: one of
        // 60 is scaled by 0.5.
        parts.picture("sign").picture(sign).setScale(30 / parts.picture("sign").size().height);
        parts.picture("light").visible(lit).run(forever(sequence(fadeTo(0.6, 70), fadeIn(0.6))), 1);
        line.onClicked(std::move(tapped)).visible(true);
        game.controls.registerControlID(fmt::format("btn_task_{}", row), {.ctrl = &line});
    }

    // The buttons of main tasks shine; where there is no main task, all of them do.
    void addTasks()
    {
        // Main tasks move to the front and the rest keep their order, so the first task alone
        // tells whether there is a main one. Side, main, side becomes main, side, side, and only
        // the first row shines.
        std::ranges::stable_partition(page_.tasks, &NpcTask::main);
        // Tasks beyond the third get no row; the main ones, being in front, are the last to be
        // dropped.
        for (int row = 0; row < std::min(rows, int(page_.tasks.size())); ++row) {
            const NpcTask& task = page_.tasks[std::size_t(row)];
            // While `opensAt` is above 0, a tap only brings a message, and the rows go on working.
            addRow(row + 1, task.title, task.mark(), task.main || !page_.tasks.front().main, [this, task] {
                if (task.opensAt > 0)
                    return game.prompts->showMsg(tr("word_unlockL", task.opensAt));
                // The callback and the task go along as copies, because they are used after the
                // dialog may have closed.
                turn(!hasPages(), [chosen = page_.chosen, task] { chosen ? chosen(task) : void(); });
            });
        }
    }

    void addReply()
    {
        // Where more pages follow, the dialog stays open while `answered` runs.
        addRow(1, page_.reply, "next", false, [this] { turn(page_.isLast || !hasPages(), page_.answered); });
    }

    // What follows may change the scene, so the dialog closes first. A second tap finds no row.
    void turn(bool closes, std::function<void()> then)
    {
        // The rows stay dead until show() fills them again through addRow().
        for (int row = 1; row <= rows; ++row)
            button(fmt::format("task_{}", row)).onClicked([] {});
        if (closes)
            closeView();
        if (then)
            then();
    }

    void addNPCEntry(const std::string& feature)
    {
        const ActivityEntry* abroad = game.get<ActivityEntryMgr>().entries.find("CROSS_ARENA");
        // A missing entry doesn't count as closed: for ARENA, only the setting or an entry that
        // says closed takes the second button away.
        const bool crossArena = feature == "ARENA" && game.device.config.OPEN_CROSS_ARENA &&
                                !(abroad && abroad->state == ActivityEntry::closed);
        offer("entry", feature, "function_desc_" + feature);
        offer("cross_entry", crossArena ? "CROSS_ARENA" : "", "word_CROSS_ARENA");
        // The same button serves one person after another, so the last one's dot has to go first.
        removeBindRedDot(button("entry"));
        if (feature == "ARENA")
            bindRedDot(button("entry"), {.ids = {{RedDot::NPC_DIALOG_ENTRY, feature}}});
    }

    // Somebody who is in charge of no feature has no such button.
    void offer(const char* name, const std::string& feature, const std::string& words)
    {
        QEButton& entry = button(name);
        if (!entry.visible(!feature.empty()).visible())
            return;
        game.controls.registerControlID(fmt::format("btn_npc_{}", name), {.ctrl = &entry});
        // The lock is looked at on the tap, not when the page is shown. A locked feature leaves
        // the dialog open and tells the level it needs.
        entry.setLabelString(tr("npc_entrance", tr(words))).onClicked([this, feature] {
            if (game.unlocks.whyLocked(feature).empty())
                turn(true, [&routes = game.routes, feature] { routes.goTo(feature); });
            else
                game.prompts->showMsg(tr("word_unlockL", game.unlocks.getConfigById(feature).lord_lv));
        });
    }
};

// One page of a task, or a bare list of tasks.
class SinglePageView final : public CamelotDlgView
{
public:
    using CamelotDlgView::CamelotDlgView;

private:
    // So turn() closes the dialog whatever `isLast` says.
    bool hasPages() const override { return false; }
    bool hasEntries() const override { return false; }
};

// A greeting with the button of his feature. A tap on the dialog ends it.
class CamelotTalkView final : public CamelotDlgView
{
public:
    using CamelotDlgView::CamelotDlgView;

    void build() override
    {
        CamelotDlgView::build();
        picture("panel").onClick([this](const Touch&) {
            // Copied before closing, so that nothing of the view is needed afterwards.
            const std::function<void()> then = page_.answered;
            closeView();
            if (then)
                then();
        });
    }
};

// A gift that the lord waits at: what it gives for how many lords, how many are there, and how long it is until it
// opens anyway. To leave is to give up his share, so he is asked first.
class KingGiftView final : public View
{
public:
    explicit KingGiftView(Game& its) : View(its, "king_gift"), gifts_(its.get<KingGiftMgr>()) {}

    void build() override
    {
        button("receive").onClicked([this] {
            // Set before the answer comes, so that closing in the meantime neither asks nor gives
            // up the share. A refusal takes it back.
            received_ = true;
            gifts_.getBox(
                {held_.bid}, *this, [this](auto&) { closeView(); }, [this] { received_ = false; });
        });
        button("world").onClicked([this] { gifts_.share(held_.box, CHAT_CHANNEL_TYPE::WORLD); });
        button("guild").onClicked([this] { gifts_.share(held_.box, CHAT_CHANNEL_TYPE::GUILD); });
    }

    void show(const ViewArgs& args) override
    {
        held_ = args.as<HeldBox>();
        const GiftKind& kind = game.device.tables.get<GiftKind>().at(std::to_string(held_.box.type));
        tiers_.updateTo(kind.reward);
        label("name").tr(fmt::format("Gift_name_{}", held_.box.type));
        picture("box").picture(fmt::format("camelot_gif_{}", held_.box.type));
        list("tiers").show(tiers_, [this](ListRow& row, const Items& items) { fillTier(row, items); });
        // The window keeps its own copy: the box may leave the map while he waits.
        if (const KingBox* box = gifts_.boxes.find(held_.bid))
            box->num.bindWrites(*this, [this](int num) { held_.box.num = num; });
        // The number comes in two steps: the box on the map writes it into the copy, and this
        // handler draws from the copy. A full gift is ready early: at 5/5 the button works though
        // the countdown still runs.
        held_.box.num.bind(*this, [this, &kind](int num) {
            label("count").plain(named("kingGift_tips5", fmt::format("{}/{}", num, kind.limit)));
            list("tiers").refresh();
            showReady(num >= kind.limit || game.serverTime.now() >= double(held_.end_time));
        });
        // `whole` is the time left when the window is shown, so the bar starts empty then: with 60
        // seconds left it is at 0, and 15 seconds later at 1 - 45 / 60 = 0.25. It is at least 1,
        // so a gift that is due just now doesn't divide by zero.
        const double end = double(held_.end_time), whole = std::max(1.0, end - game.serverTime.now());
        part<QECountdown>("left").until(game.serverTime, end, [this] { showReady(true); });
        onFrame([=, this](float) {
            part<QEProgressBar>("bar").updateScale(float(1 - (end - game.serverTime.now()) / whole));
        });
    }

protected:
    bool onCloseView() override
    {
        if (received_ || leaves_)
            return View::onCloseView();
        // The window stays while the question is open. A yes sets `leaves_` and closes again, and
        // then the check above lets it through.
        askToConfirm(game, {.text = "kingGift_leave", .type = MsgBoxType::eQuery}, *this, [this] {
            leaves_ = true;
            closeView();
        });
        return true;
    }

    void onExit() override
    {
        // Setting the flag here means that the share is given up once at most. Nothing is sent if
        // the gift was taken, if the request for it is still under way, or if the game is over.
        if (!std::exchange(received_, true) && !game.over())
            gifts_.abandonGift({held_.bid});
        View::onExit();
    }

private:
    void fillTier(ListRow& row, const Items& items)
    {
        // The key of a tier is the number of lords it needs, so it must be a number: with 3 lords
        // here, tier "2" is reached and tier "5" is not.
        const int lords = std::stoi(row.key());
        const bool reached = lords <= held_.box.num;
        row.label("lords").tr("kingGift_tips2", lords);
        row.picture("reached").visible(reached);
        row.label("not_yet").visible(!reached);
        showRewardIcons(row.part<Node>("items"), items);
    }

    void showReady(bool ready)
    {
        button("receive").setIsEnabled(ready);
        part<Node>("wait").visible(!ready);
    }

    KingGiftMgr& gifts_;
    HeldBox held_;
    BindableArray<Items, int> tiers_;
    // Either flag closes the window without a question, but only `received_` keeps onExit() from
    // giving up the share.
    bool received_ = false, leaves_ = false;
};

// On the hub's overlay: how long it is until the gifts come, and then how many are left.
class KingBoxPanel final : public View
{
public:
    explicit KingBoxPanel(Game& its) : View(its, "king_box_panel") {}

    void build() override
    {
        KingGiftMgr& gifts = game.get<KingGiftMgr>();
        // `none` hides the whole panel, `coming` shows the countdown, and any other phase shows
        // the counts.
        gifts.state.bind(*this, [this](GiftState state) {
            const bool coming = state.phase == GiftState::Phase::coming;
            visible(state.phase != GiftState::Phase::none);
            label("title").tr(coming ? "kingGift_tips12" : "kingGift_tips13");
            part<QECountdown>("left").until(game.serverTime, double(state.until)).visible(coming);
            part<Node>("counts").visible(!coming);
        });
        // Takes any arguments, because two sources share it: the boxes on the map and the player's
        // own count of gifts taken.
        const auto count = [this, &gifts](auto&&...) {
            label("standing").plain(named("kingGift_tips14", gifts.boxes.size()));
            label("taken").plain(named("M_box_tips26", fmt::format("{}/{}", game.user.actorInfo.king_box_get.get(),
                                                                   giftRule(game.device.tables).get_num_limit)));
        };
        gifts.boxes.bindUpdate(*this, count);
        game.user.actorInfo.king_box_get.bind(*this, count);
    }
};

}

void registerHubWindows(Features& features)
{
    features.view<CamelotDlgView>(NpcPage::view);
    features.view<SinglePageView>(NpcPage::receiveView);
    features.view<SinglePageView>(NpcPage::taskView);
    features.view<CamelotTalkView>(NpcPage::talkView);
    features.view<KingGiftView>(HeldBox::view);
    features.view<KingBoxPanel>("app.camelot.view.KingBoxPanel");
}

}
