#pragma once

#include "ui/view.h"

namespace vq
{

// News for a small card.
struct FloatMsg {
    std::string id;    // the kind of news, if any: a new card takes the place of one of the same kind and item
    std::string text1; // like all texts here a key or a finished text
    std::string text2;
    std::string btntext; // of the button that leads there; without it the card has only its first text
    std::string item;    // shown beside the texts
    int num = -1;        // of it
};

// A card that slides in at the lower right. It stays until the player closes it or goes where it leads.
class QEFloatMsgView final : public View
{
public:
    QEFloatMsgView(Game& its, FloatMsg msg);

    void build() override;

    const FloatMsg& msg() const { return msg_; }

protected:
    void onEnter() override;
    void onCleanup() override { tell(false); }
    bool onCloseView() override;

private:
    friend Weak<QEFloatMsgView> showFloatMsg(Game& game, const FloatMsg& msg, Owner& owner, std::function<void()> go);

    float way() const;
    void slide(float way, std::function<void()> then);
    void tell(bool shown);

    FloatMsg msg_;
    Signal<> pressed_;
    bool leaving_ = false;
};

// `go` follows a press on the button. Whoever keeps the card can see what it tells, and close it when that is old news.
Weak<QEFloatMsgView> showFloatMsg(Game& game, const FloatMsg& msg, Owner& owner, std::function<void()> go = {});

}
