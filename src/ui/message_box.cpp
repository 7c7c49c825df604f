/*
 * Fills a box with words, a row of buttons and, where wanted, a tick, and tells its listener how
 * the player answered. build() makes the buttons before it sets the tick, because tick() may
 * switch them, and the words last, because arrange() gives them the room the tick leaves. press()
 * raises the answer and closes the box unless staying_ was set meanwhile. A box closed without a
 * press raises an answer too, from onCloseView().
 */
#include "ui/message_box.h"

namespace vq
{

namespace
{

constexpr float buttonHeight = 50;
constexpr float buttonWidth = 160;
constexpr float slotGap = 10;
constexpr float tickRoom = 42; // of the mark, in front of its words

// The enumerator's number picks the row, so the rows must keep the order of MsgBoxType; at()
// throws for a number past the last one.
const std::vector<MsgBoxButton>& buttonsOf(MsgBoxType type)
{
    static const std::array<std::vector<MsgBoxButton>, 8> buttons{{
        {{"word_ok", "green", true}},
        {{"word_ok", "green", true}, {"word_cancel", "red"}},
        {{"word_upgradeVIP", "yellow", true}},
        {{"word_out", "red"}, {"word_toUpdate", "green"}},
        {{"word_receive", "green", true}},
        {{"word_toUpdate", "green", true}},
        {{"word_EG", "blue"}, {"word_toUpdate", "green"}},
        {{"", "green", true}},
    }};
    return buttons.at(static_cast<std::size_t>(type));
}

// Buttons in the options replace the type's row as a whole. The reference may point into
// `options`, so it must not outlive them.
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
    registerViewType(ViewType::UNKOWN_TYPE_VIEW); // what it is about stays in sight
    setTitleName(options_.titleName);
    addButtons();

    Node& tickBox = part<Node>("tick");
    // One tick serves two purposes: a consent, or the wish not to be prompted again. If both are
    // set, the consent has the words.
    const bool mustAgree = !options_.mustAgree.empty();
    tickBox.visible(mustAgree || !options_.promptKey.empty());
    QELabel& tickText = label("tickText");
    tickText.setString(mustAgree ? options_.mustAgree : "word_nPrompt")
        .shrink(part<Node>("words").size().width - tickRoom);
    // The node grows with its words, so that a click on them counts as well.
    tickBox.size(tickRoom + tickText.textSize().width, tickBox.size().height);
    tickBox.onClick([this](const Touch&) { tick(!ticked_); });
    // A consent starts unticked, whatever `options_.ticked` says.
    tick(!mustAgree && game.promptKeys.ticked(options_.promptKey, options_.ticked));

    Node& words = part<Node>("words");
    message_ = &words.add<QERichText>(TextOptions{.color = "brown", .wrap = words.size().width});
    setString(options_.text);
    onKey([this](const std::string& key) {
        if (key == "back")
            closeView();
        return true;
    });
}

void QEMsgBox::addButtons()
{
    buttons_.clear();
    Node& row = part<Node>("buttons");
    const auto& buttons = buttonsOf(options_);
    const float slot = row.size().width / static_cast<float>(buttons.size());
    for (const MsgBoxButton& each : buttons) {
        // Tags count from 1, as getButtonByIndex() expects.
        const int tag = static_cast<int>(buttons_.size()) + 1;
        QEButton::Options look{.style = each.style, .text = each.text};
        // An item that is needed shows its picture and number in place of the first button's
        // words.
        if (tag == 1 && options_.needItem) {
            look.icon = options_.needItem->id + "_28_28";
            look.text = std::to_string(options_.needItem->num);
        }
        auto& button = row.add<QEButton>(look);
        // A button is as wide as its content, at least 160, but stays within its slot. Two in a
        // row of 400 have slots of 200: each gets 190 at most, with centres at 100 and 300.
        button.size(std::min(slot - slotGap, std::max(buttonWidth, button.size().width)), buttonHeight)
            .pos(slot * (static_cast<float>(tag) - 0.5f), row.size().height / 2);
        button.onClicked([this, tag] { press(tag); });
        buttons_.push_back(&button);
    }
    game.controls.registerControlID("btn_msgbox_confirm", {.ctrl = buttons_.front()});
}

void QEMsgBox::setString(std::string_view keyOrText)
{
    const LangManager& texts = game.device.language;
    std::string markup = texts.tryGet(keyOrText);
    if (!options_.moreText.empty())
        markup += "<br/><color=green>" + texts.tryGet(options_.moreText) + "</color>";
    message_->setString(markup);
    arrange();
}

// The words stand in the middle of the room that the tick leaves. Many of them get smaller.
void QEMsgBox::arrange()
{
    const Size& room = part<Node>("words").size();
    Node& tickBox = part<Node>("tick");
    const float below = tickBox.visible() ? tickBox.bounds().top() : 0;
    // In a room 200 high with the tick reaching up to 40, words 320 high are scaled to 160 / 320 =
    // 0.5 and centred at 120. Short words are never enlarged.
    message_->setScale(std::min(1.0f, (room.height - below) / message_->size().height));
    message_->pos(room.width / 2, (room.height + below) / 2);
}

// Where consent is asked, the confirming buttons work only while the tick is set; the others stay
// usable, so the player can still refuse.
void QEMsgBox::tick(bool set)
{
    ticked_ = set;
    picture("mark").picture(set ? "check_on" : "check");
    if (!options_.mustAgree.empty())
        for (std::size_t i = 0; i < buttons_.size(); ++i)
            buttons_[i]->setIsEnabled(set || !buttonsOf(options_)[i].confirms);
}

QEButton* QEMsgBox::getButtonByIndex(int tag)
{
    return tag > 0 && tag <= static_cast<int>(buttons_.size()) ? buttons_[static_cast<std::size_t>(tag) - 1] : nullptr;
}

void QEMsgBox::press(int tag)
{
    const bool confirmed = buttonsOf(options_)[static_cast<std::size_t>(tag) - 1].confirms;
    // The tick is handed on only with a confirming press; a refusal leaves the prompt as it was.
    if (confirmed && !options_.promptKey.empty())
        game.promptKeys.confirmed(options_.promptKey, ticked_);
    // Set before the answer is raised, so that closing the box, here or in the listener, doesn't
    // raise a second one.
    heard_ = true;
    staying_ = false;
    // A listener may destroy the box, so no member is touched afterwards until this has been
    // checked.
    const Weak<QEMsgBox> self = this;
    answered_.raise({tag, confirmed, this});
    if (self && !staying_)
        closeView();
}

bool QEMsgBox::onCloseView()
{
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
    // Without a prompt the handler runs before this returns, with the tag of the first confirming
    // button, and the caller gets null instead of a box.
    if (game.promptKeys.isDoNotPrompt(options.promptKey)) {
        const auto& buttons = buttonsOf(options);
        const auto yes = std::ranges::find_if(buttons, &MsgBoxButton::confirms);
        answered({static_cast<int>(yes - buttons.begin()) + 1, true});
        return nullptr;
    }
    QEMsgBox& box = createMsgBox(game, options);
    box.onAnswer(owner, std::move(answered));
    return &box;
}

}
