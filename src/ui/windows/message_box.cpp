/*
 * Builds a dialog from MsgBoxOptions and carries the player's answer to the handler bound with
 * onAnswer. Buttons come first, then rewards, input and tick gather in below_, and the message is
 * fitted into the room that they leave. A press and a close both end in answered_, while heard_
 * and staying_ decide whether a further press counts and whether the box closes. The createMsgBox
 * that takes an owner can answer from a remembered prompt key without opening anything, so its
 * callers have to expect null.
 */
#include "ui/windows/message_box.h"

#include "ui/tips/tips_items.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/text_input.h"

#include <ranges>

namespace vq
{

namespace
{

constexpr float buttonHeight = 50;
constexpr float buttonWidth = 160;
constexpr float slotGap = 10;
constexpr float rowGap = 8;
constexpr float rewardStep = 95;
constexpr Size inputSize{240, 44};
constexpr int longestInput = 30;

const std::vector<MsgBoxButton>& buttonsOf(MsgBoxType type)
{
    // The rows are found by the number of the MsgBoxType, so they have to keep the order of the
    // enum; a new type needs its row at the same place. A number beyond the last row makes at()
    // throw.
    static const std::array<std::vector<MsgBoxButton>, 8> buttons{{
        {{"word_ok", "green", true}},
        {{"word_ok", "green", true}, {"word_cancel", "red"}},
        {{"word_upgradeVIP", "yellow", true}},
        {{"word_out", "red"}, {"word_toUpdate", "green", true}},
        {{"word_receive", "green", true}},
        {{"word_toUpdate", "green", true}},
        {{"word_EG", "blue"}, {"word_toUpdate", "green", true}},
        {{"", "green", true}},
    }};
    return buttons.at(static_cast<std::size_t>(type));
}

const std::vector<MsgBoxButton>& buttonsOf(const MsgBoxOptions& options)
{
    return options.btns.empty() ? buttonsOf(options.type) : options.btns;
}

}

QEMsgBox::QEMsgBox(Game& its, MsgBoxOptions options)
    : View(its, "msg_box", options.viewId), options_(std::move(options))
{
}

void QEMsgBox::build()
{
    registerViewType(ViewType::UNKNOWN_TYPE_VIEW); // what it is about stays in sight
    setTitleName(options_.titleName);
    addButtons();
    // below_ is filled from the top down, so the order of the next three calls is the order on the
    // screen. setString has to come after them, since it places what they added, and refresh needs
    // the buttons and the tick.
    below_.clear();
    addRewards();
    addInput();
    addTick();
    Node& words = part<Node>("words");
    message_ = &words.add<QERichText>(TextOptions{.size = "qe_22", .color = "brown"});
    setString(options_.text);
    refresh();
}

void QEMsgBox::addButtons()
{
    buttons_.clear();
    Node& row = part<Node>("buttons");
    const auto& buttons = buttonsOf(options_);
    const float slot = row.size().width / static_cast<float>(buttons.size());
    for (const MsgBoxButton& each : buttons) {
        const int tag = static_cast<int>(buttons_.size()) + 1;
        QEButton::Options look{.style = each.style, .text = each.text};
        // The price takes the place of the first button's own text.
        if (tag == 1 && options_.needItem) {
            look.icon = options_.needItem->id + "_28_28";
            look.text = std::to_string(options_.needItem->num);
        }
        auto& button = row.add<QEButton>(look);
        // In a row 400 wide, two buttons get slots of 200: their centres stand at 100 and 300, and
        // neither gets wider than 190.
        button.size(std::min(slot - slotGap, std::max(buttonWidth, button.size().width)), buttonHeight)
            .pos(slot * (static_cast<float>(tag) - 0.5f), row.size().height / 2);
        button.onClicked([this, tag] { press(tag); });
        buttons_.push_back(&button);
    }
    game.controls.registerControlID("btn_msgbox_confirm", {.ctrl = buttons_.front()});
}

void QEMsgBox::addRewards()
{
    if (options_.reward_list.empty())
        return;
    Node& row = part<Node>("words").add<Node>();
    float x = rewardStep / 2;
    for (const auto& [id, num] : options_.reward_list) {
        auto& icon = row.add<QEIcons>();
        icon.show({.id = id, .num = num}).pos(x, icon.size().height / 2);
        icon.onClicked([&icon] { showTips(icon, ItemTips{icon.data().id}); });
        row.size(x + rewardStep / 2, icon.size().height);
        x += rewardStep;
    }
    // Five rewards make a row 475 wide; in a room of 380 it is scaled by 0.8. A short row isn't
    // enlarged.
    row.setScale(std::min(1.0f, part<Node>("words").size().width / row.size().width));
    below_.push_back(&row);
}

void QEMsgBox::addInput()
{
    input_ = nullptr;
    if (!options_.input)
        return;
    input_ = &part<Node>("words").add<QETextInput>(QETextInput::Options{.maxLength = longestInput});
    input_->size(inputSize).name("input");
    below_.push_back(input_);
}

void QEMsgBox::addTick()
{
    tick_ = nullptr;
    const bool mustAgree = !options_.mustAgree.empty();
    if (!mustAgree && options_.promptKey.empty())
        return;
    const std::string words = mustAgree ? options_.mustAgree : "word_nPrompt";
    tick_ = &part<Node>("words").add<QECheckBoxGroup>(QECheckBoxGroup::Options{.texts = {words}, .font = "qe_18"});
    tick_->size(std::min(tick_->size().width, part<Node>("words").size().width), tick_->size().height).name("tick");
    // A tick of agreement starts empty, so that the player has to set it himself; only the other
    // kind takes its state from the prompt key.
    tick_->setCheckedAt(0, !mustAgree && game.promptKeys.ticked(options_.promptKey, options_.ticked));
    tick_->onSelectChanged(*this, [this](int, bool) { refresh(); });
    below_.push_back(tick_);
}

// The player can confirm only once he has ticked what he must agree to.
void QEMsgBox::refresh()
{
    // tick_ may be null, but not when mustAgree has words, so it is read only then. Buttons that
    // don't confirm stay enabled, which leaves a way to refuse.
    const bool agreed = options_.mustAgree.empty() || tick_->isCheckedAt(0);
    for (std::size_t i = 0; i < buttons_.size(); ++i)
        buttons_[i]->setIsEnabled(agreed || !buttonsOf(options_)[i].confirms);
}

// The message stands in the middle of the room that the other things leave. A long one gets smaller.
void QEMsgBox::setString(std::string_view keyOrText)
{
    const LangManager& texts = game.device.language;
    std::string markup = texts.tryGet(keyOrText);
    if (!options_.moreText.empty())
        markup += "<br/><color=darkgreen>" + texts.tryGet(options_.moreText) + "</color>";
    const Size& room = part<Node>("words").size();
    message_->setString(markup);

    float used = 0;
    // Heights add up from the bottom edge, hence the reverse order. In a room 200 high with just
    // an input of 44, its centre is at 22 and used becomes 52; the message gets the other 148 and
    // its centre stands at 126.
    for (Node* each : below_ | std::views::reverse) {
        each->pos(room.width / 2, used + each->size().height / 2);
        used += each->size().height + rowGap;
    }
    fitInto(*message_, {room.width, room.height - used});
    message_->pos(room.width / 2, (room.height + used) / 2);
}

// Takes over just the two texts and the number on the first button. The buttons, the tick and the
// prompt key stay those of the first question.
void QEMsgBox::renew(const MsgBoxOptions& question)
{
    options_.moreText = question.moreText;
    setString(question.text);
    if (question.needItem)
        buttons_.front()->setLabelString(std::to_string(question.needItem->num));
}

void QEMsgBox::onAnswer(Owner& owner, MsgBoxHandler answered)
{
    answered_.bind(owner, std::move(answered));
    closeWithout(answered_);
}

QEButton* QEMsgBox::getButtonByIndex(int tag)
{
    // Tags count from 1, so 0 and numbers past the last button give null.
    return tag > 0 && tag <= static_cast<int>(buttons_.size()) ? buttons_[static_cast<std::size_t>(tag) - 1] : nullptr;
}

std::string QEMsgBox::getInputLabel() const
{
    return input_ ? input_->getText() : "";
}

void QEMsgBox::press(int tag)
{
    if (heard_ && !staying_)
        return; // another finger was quicker
    const bool confirmed = buttonsOf(options_)[static_cast<std::size_t>(tag) - 1].confirms;
    // The tick is kept only with a yes; otherwise a refusal would later be answered as a yes
    // without asking.
    if (confirmed && !options_.promptKey.empty())
        game.promptKeys.confirmed(options_.promptKey, tick_->isCheckedAt(0));
    // Both flags are set before the handler runs: heard_ keeps a close within it from sending a
    // second answer, and staying_ has to be asked for anew with each answer.
    heard_ = true;
    staying_ = false;
    const Weak<QEMsgBox> self = this;
    answered_.raise({tag, confirmed, this});
    // The handler may have destroyed the box, so self is checked before any member is read.
    if (self && !staying_)
        closeView();
}

bool QEMsgBox::onCloseView()
{
    // A close without a button before it answers with tag 0 and not confirmed. After a press, even
    // one that the handler let stay, closing sends nothing more.
    if (!std::exchange(heard_, true))
        answered_.raise({.instance = this});
    return false;
}

// ---- Opening one

QEMsgBox& createMsgBox(Game& game, const MsgBoxOptions& options)
{
    return openAbove(std::make_unique<QEMsgBox>(game, options), options.onTop);
}

QEMsgBox* createMsgBox(Game& game, const MsgBoxOptions& options, Owner& owner, MsgBoxHandler answered)
{
    if (game.promptKeys.isDoNotPrompt(options.promptKey)) {
        const auto& buttons = buttonsOf(options);
        // The remembered yes stands for the first button that confirms: tag 1 for eQuery, tag 2
        // for eNonWifi.
        const auto yes = std::ranges::find_if(buttons, &MsgBoxButton::confirms);
        answered({static_cast<int>(yes - buttons.begin()) + 1, true});
        return nullptr;
    }
    QEMsgBox& box = createMsgBox(game, options);
    box.onAnswer(owner, std::move(answered));
    if (options.about)
        endWith(box, owner, options.about);
    return &box;
}

QEMsgBox* askToConfirm(Game& game, const MsgBoxOptions& options, Owner& owner, std::function<void()> confirmed)
{
    return createMsgBox(game, options, owner, [confirmed = std::move(confirmed)](const MsgBoxAnswer& answer) {
        if (answer.confirmed)
            confirmed();
    });
}

void endWith(View& question, Owner& asker, std::function<Value()> about)
{
    // The state is taken once now and compared in each frame. The node that does so belongs to the
    // question and so doesn't outlast it; the asker is held weakly, because `about` may be called
    // only while he lives.
    question.add<Node>().onFrame([&question, asker = Weak<Owner>(asker), asked = about(), about](float) {
        if (!asker || about() == asked)
            return;
        question.game.prompts->showMsg("sale_over");
        question.closeView();
    });
}

}
