/*
 * Shows the player's invitations, the friends who came, and the fields for entering codes, with
 * InvitationMgr as the source behind all three views. InviteFriendView binds to the manager's info
 * and redraws itself from it, so its buttons send requests and change no figures themselves.
 * CheckFriendView fetches its list once when it is built and remembers by itself who was cheered
 * since. CodeView keeps nothing but what stands in its inputs.
 */
#include "launch/model/invitation_mgr.h"
#include "launch/view/pages.h"
#include "seven_day/model/seven_day_mgr.h"
#include "ui/icons/icon.h"
#include "ui/lists/claimable_row.h"
#include "ui/tips/tips.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/score_bar.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

// Used both to open the view and to register it, so the two can't drift apart.
constexpr auto checkFriendView = "app.newServerActivity.view.CheckFriendView";

// Friends who come with the player's code: chests for their number, rewards for their levels, a share of what they pay
// for, and the code itself.
class InviteFriendView final : public View
{
public:
    explicit InviteFriendView(Game& its) : View(its, "invite_friends"), mgr_(its.get<InvitationMgr>()) {}

    void build() override
    {
        // The handlers run long after the loop, so they copy name and text; both are pointers to
        // literals.
        for (const auto& [name, text] :
             {std::pair("about_number", "InviteFriends_rule_tips"), std::pair("about_rebate", "Invitation_D_rule_tips"),
              std::pair("about_code", "Invitation_E_rule_tips")})
            button(name).onClicked([this, name = name, text = text] { showTips(button(name), text); });
        button("friends").onClicked([this] { mgr_.openView(checkFriendView); });
        button("claim_rebate").onClicked([this] { mgr_.getInviteReward({InviteReward::rebate}); });
        button("copy").onClicked([this] {
            game.device.platform->copy2Clipboard(mgr_.info->invite_code);
            game.prompts->showMsg("invite_copied");
        });
        // chosen_ is read at the moment of the click, so the request is for the level selected
        // then.
        button("claim_level").onClicked([this] { mgr_.getInviteReward({InviteReward::level, chosen_}); });
        // Rounding matters because a fraction may fall just short: 0.29 * 100 is slightly below 29
        // in double arithmetic, and a plain cast would give 28.
        const int percent = int(std::lround(inviteRules(game.device.tables).feedback_rate * 100));
        label("rate").tr("Invitation_tips9", inPercent(percent));
        // The binding is made before the request below, so that the view is already listening when
        // news arrives.
        mgr_.info.bind(*this, [this](const InvitationInfo& info) { showAll(info); });
        mgr_.getFriendView();
    }

private:
    void showAll(const InvitationInfo& info)
    {
        const InviteRules& rules = inviteRules(game.device.tables);
        showNumber(info);
        levels_ = inviteSteps(game.device.tables, InviteReward::level, info);
        // Picks a level until an invite code has been seen, then leaves the player's choice alone.
        // With an empty code first, the choice is made again at the next call; once a code has
        // come, later calls keep it. The test needs the old wasTold_, so that is updated
        // afterwards.
        if (chosen_ == 0 || !wasTold_)
            chosen_ = firstOpenTier(levels_);
        wasTold_ = !info.invite_code.empty();
        showLevels();

        // The text is capped at the limit: 1100 of 1000 shows "1000/1000". Being full hides the
        // week's countdown but doesn't disable the claim, which depends on can_get alone.
        const bool isFull = info.already_got >= rules.feedback_limit;
        label("got").plain(
            fmt::format("{}/{}", std::min(info.already_got, rules.feedback_limit), rules.feedback_limit));
        label("waiting").plain(fmt::format("{}/{}", info.can_get, rules.week_limit));
        button("claim_rebate").setIsEnabled(info.can_get > 0);
        part<Node>("week").visible(!isFull && mgr_.weekEnds > 0);
        // When the week runs out, the manager is asked again, and the new info comes back through
        // the binding to showAll. weekEnds belongs to the manager and not to info, so it is read
        // afresh at each redraw.
        if (!isFull && mgr_.weekEnds > 0)
            part<QECountdown>("week_left").format(getAtvTimerStr).untilNews(game.serverTime, mgr_.weekEnds, [this] {
                mgr_.getFriendView();
            });
        label("code").plain(info.invite_code);
        label("used").tr("word_AlreadyUsed", info.code_num, rules.code_use_num);
        button("copy").setIsEnabled(!info.invite_code.empty());
    }

    void showNumber(const InvitationInfo& info)
    {
        std::vector<Claimable> boxes;
        // A chest has no progress of its own here: 0 while locked, otherwise its full target. The
        // number of friends goes to the bar separately as the score.
        for (const ActivityStep& step : inviteSteps(game.device.tables, InviteReward::number, info))
            boxes.push_back({.reward = step.rewards,
                             .progress = step.state == StepState::locked ? 0 : step.target,
                             .goal = step.target,
                             .taken = step.state == StepState::taken});
        label("number").tr("Invitation_tips6", info.invite_num);
        // The bar's length is the goal of the last chest, which relies on inviteSteps giving them
        // in rising order. Without chests the length is 1 and not 0.
        part<ScoreBar>("bar").show({.score = info.invite_num,
                                    .most = boxes.empty() ? 1 : int(boxes.back().goal),
                                    .boxes = boxes,
                                    .how = "invite_chest",
                                    .open = [this](int index) {
                                        mgr_.getInviteReward({InviteReward::number, index});
                                    }});
    }

    // Draws the list and the rewards of the chosen level from levels_ and chosen_, so both must be
    // set before it is called. A click calls it again, which moves the highlight without asking
    // the server.
    void showLevels()
    {
        list("levels").show(levels_, [this](ListRow& row, const ActivityStep& step) {
            // Level steps count from 1 and the tiers from 0, so step 1 reads tier 0.
            const auto& tier = inviteTiers(game.device.tables, InviteReward::level).at(std::size_t(step.index - 1));
            row.name(fmt::format("level_{}", step.index));
            row.picture("back").picture(step.index == chosen_ ? "row_selected" : "row");
            row.picture("tick").visible(step.state == StepState::taken);
            row.label("what").tr("Invitation_tips12", tier.num, tier.condition);
            row.onClicked([this, index = step.index] {
                chosen_ = index;
                showLevels();
            });
        });
        // If no level has the chosen index, the method stops here and leaves rewards, button and
        // label as they were.
        const auto chosen = std::ranges::find(levels_, chosen_, &ActivityStep::index);
        if (chosen == levels_.end())
            return;
        Node& rewards = part<Node>("level_rewards");
        // The width follows what showRewardIcons returns, and the height is kept.
        rewards.size(showRewardIcons(rewards, chosen->rewards), rewards.size().height);
        const bool isTaken = chosen->state == StepState::taken;
        button("claim_level").setIsEnabled(chosen->state == StepState::ready).visible(!isTaken);
        label("level_taken").visible(isTaken);
    }

    InvitationMgr& mgr_;
    std::vector<ActivityStep> levels_;
    // The index of the selected level; 0 means none yet, as the steps count from 1.
    int chosen_ = 0;
    // Whether the latest info had an invite code.
    bool wasTold_ = false;
};

// The friends whom he has invited. Once a day he can cheer each of them on.
class CheckFriendView final : public View
{
public:
    explicit CheckFriendView(Game& its) : View(its, "invited_friends"), mgr_(its.get<InvitationMgr>()) {}

    void build() override
    {
        mgr_.getCheckFriend({}, *this, [this](const InvitedFriends& told) {
            // The answer is const, so its entries are copied into a list that can be sorted.
            // Levels 12, 30 and 30 become 30, 30 and 12, and the stable sort keeps the two equal
            // friends in their former order.
            std::vector<std::pair<std::string, InvitedFriend>> friends(told.f_arr.begin(), told.f_arr.end());
            std::ranges::stable_sort(friends, std::greater(), [](const auto& it) { return it.second.lv; });
            label("nobody").visible(friends.empty());
            list("friends").show(friends,
                                 [this](ListRow& row, const auto& it) { showFriend(row, it.first, it.second); });
        });
    }

private:
    void showFriend(ListRow& row, const std::string& uid, const InvitedFriend& it)
    {
        row.name("friend_" + row.key());
        row.label("name").plain(it.name);
        row.label("level").tr("lord_level", it.lv);
        row.label("server").plain(fmt::format("S{}", it.s_id));
        // The list isn't fetched again after a cheer, so send_mail stays 1 in it; cheered_ is what
        // hides the button then. The refresh in the answer draws the rows anew and shows the label
        // instead.
        const bool canCheer = it.send_mail == 1 && !cheered_.contains(uid);
        row.button("cheer").visible(canCheer);
        row.button("cheer").onClicked([this, uid] {
            mgr_.sendFriEmail({uid}, *this, [this, uid](auto&) {
                cheered_.insert(uid);
                list("friends").refresh();
            });
        });
        row.label("cheered").visible(!canCheer);
    }

    InvitationMgr& mgr_;
    // Lives as long as this view. The next one starts empty and depends on send_mail again.
    std::set<std::string> cheered_;
};

// Where codes are entered: that of a gift, and that of the friend who has invited the player.
class CodeView final : public View
{
public:
    explicit CodeView(Game& its) : View(its, "codes"), mgr_(its.get<InvitationMgr>()) {}

    void build() override
    {
        connect("gift", {});
        connect("friend", EnterCode::ofFriend);
    }

private:
    // The word what picks the widgets, so "gift" means gift_code and gift_send. A gift's code goes
    // out without a type, a friend's with type 1.
    void connect(const std::string& what, std::optional<int> type)
    {
        auto& input = part<QETextInput>(what + "_code");
        // Shared by the button and the return key, each with its own copy. An empty input sends
        // nothing, and the text is cleared in the callback and not on sending, so it stays in the
        // field until then.
        const auto send = [this, &input, type] {
            if (!input.getText().empty())
                mgr_.enterCode({type, input.getText()}, *this, [&input](auto&) { input.setText(""); });
        };
        input.onEdit(*this, [send](QETextInput::Edit edit) {
            if (edit == QETextInput::Edit::returned)
                send();
        });
        button(what + "_send").onClicked(send);
    }

    InvitationMgr& mgr_;
};

}

void registerInvitations(Features& features)
{
    features.view<InviteFriendView>(inviteFriendView);
    features.view<CheckFriendView>(checkFriendView);
    features.view<CodeView>(codeView);
}

}
