#pragma once

#include "core/enums.h"
#include "game/module_base.h"

namespace vq
{

// A kind of notice, under the number of its PnId.
struct RemindTip {
    static constexpr auto table = "remind_tips";

    PnId id = PnId::POWER_FEAST;
    std::string key;      // what the phone shows
    int time = 0;         // seconds after its moment
    int type = 0;         // the phone's category for it
    std::string type_key; // its title in the settings

    static void fields(auto& f)
    {
        f("id", &RemindTip::id, needed);
        f("key", &RemindTip::key, needed);
        f("time", &RemindTip::time);
        f("type", &RemindTip::type);
        f("type_key", &RemindTip::type_key, needed);
    }
};

struct Notice {
    int tag = 1;                // tells those of one kind apart: the queue, the kind of soldiers
    std::optional<double> time; // on the server's clock; none is now
    std::string tips;           // in place of the kind's own text
};

// What the phone tells the player while he is away: that the builders are free, that a summons is ready. Each kind is
// off until he wants it. A feature says once how its notices are worked out, and then when they have changed:
//
//     notices.follow(PnId::BUILD_FREE, [this] { return endsOfQueues(); }); // when its manager is made
//     notices.push(PnId::BUILD_FREE, queue);                               // when a job has begun
class PushNoticeHelp final : public ModuleBase
{
public:
    static constexpr const char* key = "PushNoticeHelp";
    explicit PushNoticeHelp(Game& its);

    void follow(PnId kind, std::function<std::vector<Notice>()> due);
    // Hands the phone all that are due of a kind, or the one with this tag. A moment in the past gives none.
    void push(PnId kind, std::optional<int> tag = {});
    void cancel(PnId kind, int tag = anyTag);
    void cancelAllNotice();

    // The player's choice, which the device keeps. It takes effect at once.
    bool isOn(PnId kind) const;
    void setOn(PnId kind, bool on);

private:
    static constexpr int anyTag = -1;

    // Null also while the build has no notices.
    const RemindTip* rowOf(PnId kind) const;

    std::map<int, int> states_; // 1 for on
    std::map<PnId, std::function<std::vector<Notice>()>> due_;
};

}
