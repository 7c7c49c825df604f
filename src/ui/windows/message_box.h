#pragma once

#include "bag/rules/items.h"
#include "ui/view.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

class QECheckBoxGroup;
class QEMsgBox;
class QETextInput;

enum class MsgBoxType {
    eConfirm,
    eQuery,
    eLvUpVip,
    eNonWifi,
    eUpdateFinish,
    eUpdateForce,
    eUpdateNormal,
    eUseDiamond,
};

struct MsgBoxButton {
    std::string text;
    std::string style = "green";
    bool confirms = false; // agrees to what was asked
};

// An amount of one item.
struct ItemCount {
    std::string id;
    int num = 0;
};

struct MsgBoxOptions {
    std::string text;                       // like all texts here a key, or markup as it stands
    std::string moreText;                   // in green below it
    MsgBoxType type = MsgBoxType::eConfirm; // gives the buttons
    std::vector<MsgBoxButton> btns;         // or these, from the left
    std::string titleName = "word_prompt";
    std::optional<ItemCount> needItem;      // the price, shown on the first button
    std::string promptKey;                  // adds a tick "don't ask me again", kept under this key
    bool ticked = false;                    // how that tick stands at first
    std::string mustAgree;                  // words beside a tick without which nobody can confirm
    bool input = false;                     // a field for any short text, such as a code
    Items reward_list;                      // items that come with the news
    bool onTop = false;                     // above everything, and also when the scene changes
    std::string viewId = "app.ui.QEMsgBox"; // its name for the guide
    std::function<Value()> about;           // what it asks about, as it stands now: see endWith
};

// The player's answer to a box. There is exactly one, however he closes it.
struct MsgBoxAnswer {
    int btnTag = 0; // the button, counted from the left; 0 for none
    bool confirmed = false;
    QEMsgBox* instance = nullptr; // none when he has asked not to be asked again
};

using MsgBoxHandler = std::function<void(const MsgBoxAnswer&)>;

// Tells or asks the player something above what is open, and closes with his answer or with whoever asked:
//
//     createMsgBox(game, {.text = "guild_tips1"});
//     askToConfirm(game, {.text = tr("guild_kick", name), .type = MsgBoxType::eQuery}, *this,
//                  [this] { guild().kick(member); });
class QEMsgBox : public View
{
public:
    QEMsgBox(Game& its, MsgBoxOptions options);

    void build() override;

    void onAnswer(Owner& owner, MsgBoxHandler answered);
    // For a handler of the answer: the box stays until somebody closes it, as for a purchase that may be refused.
    void stay() { staying_ = true; }

    QEButton* getButtonByIndex(int tag);
    // What the player has written.
    std::string getInputLabel() const;
    // For links in it.
    QERichText& message() { return *message_; }
    void setString(std::string_view keyOrText);
    // The same question in other words, or at another price.
    void renew(const MsgBoxOptions& question);

protected:
    bool onCloseView() override;

private:
    void addButtons();
    void addTick();
    void addRewards();
    void addInput();
    void refresh();
    void press(int tag);

    MsgBoxOptions options_;
    std::vector<QEButton*> buttons_;
    QERichText* message_ = nullptr;
    std::vector<Node*> below_; // what stands below the message, from the top
    QECheckBoxGroup* tick_ = nullptr;
    QETextInput* input_ = nullptr;
    bool heard_ = false;
    bool staying_ = false;
    Signal<const MsgBoxAnswer&> answered_;
};

// Opens one. Null when the player has asked not to be asked again: then the answer came at once.
QEMsgBox* createMsgBox(Game& game, const MsgBoxOptions& options, Owner& owner, MsgBoxHandler answered);
// The same for a question whose only answer that matters is yes.
QEMsgBox* askToConfirm(Game& game, const MsgBoxOptions& options, Owner& owner, std::function<void()> confirmed);
// One that only tells something.
QEMsgBox& createMsgBox(Game& game, const MsgBoxOptions& options);

// Whoever says yes agrees to what he was asked. So a question closes, and tells why, as soon as that has changed: the
// price, the goods, the tries that were used up, the rest that was to be ended.
void endWith(View& question, Owner& asker, std::function<Value()> about);

}
