#pragma once

#include "game/server_action.h"
#include "hub/rules/gifts.h"

namespace vq
{

// A call in the chat for lords to join at a box.
struct GiftShare {
    enum class Channel { world = 1, guild };
    Channel type = Channel::world;
    std::string content;
    std::string data; // the notice, as JSON

    static void fields(auto& f)
    {
        f("type", &GiftShare::type), f("content", &GiftShare::content), f("data", &GiftShare::data);
    }
};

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

    const ServerAction<NoParams, KingBoxes> updateBoxStatus;
    const ServerAction<BoxId, PickedUp> pickUp;
    const ServerAction<BoxId, BoxContents> getBox;
    const ServerAction<BoxId> abandonGift;
    const ServerAction<GiftShare> sendMsg;

    // The lord stands at a box: he gets what is in it, or waits for others in its window.
    void open(int bid);
    void share(const KingBox& box, GiftShare::Channel channel) const;

private:
    void followPeriods();
    void hear(const BoxNews& news);

    GiftPeriods periods_;
    Owner nextPhase_;
};

}
