#pragma once

#include "chat/rules/actions.h"
#include "game/server_action.h"
#include "hub/rules/actions.h"

namespace vq
{

// What the window of a box is opened with.
struct HeldBox {
    static constexpr const char* view = "app.View.Camelot.KingGiftView";
    int bid = 0;
    KingBox box;
    std::int64_t end_time = 0;
};

// The king's boxes that stand in the hub, and the times at which they do.
class KingGiftMgr final : public MgrBase
{
public:
    static constexpr const char* key = "kingGiftMgr";
    explicit KingGiftMgr(Game& its);
    void onLogin(const LoginBlocks& blocks, Hold) override;

    BindableArray<KingBox, int> boxes;
    Observable<GiftState> state;

    const Request<action::viewKingBoxes> updateBoxStatus;
    const Request<action::pickUpKingBox> pickUp;
    const Request<action::openKingBox> getBox;
    const Request<action::abandonKingBox> abandonGift{*this};
    const Request<action::sayInChat> sendMsg{*this, {.says = "word_SendComplete"}};

    // The lord stands at a box: he gets what is in it, or waits for others in its window.
    void open(int bid);
    // Calls others to it.
    void share(const KingBox& box, CHAT_CHANNEL_TYPE channel) const;

private:
    void followPeriods();
    void hear(const BoxNews& news);

    GiftPeriods periods_;
    Owner nextPhase_;
};

}
