#pragma once

#include "activity/rules/actions.h"
#include "core/bindable_array.h"
#include "game/server_action.h"

namespace vq
{

// Which challenges are open now.
class ActivityEntryMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "ActivityEntryMgr";
    explicit ActivityEntryMgr(Game& its);

    BindableArray<ActivityEntry> entries; // by key
    const Request<action::viewChallenges> enterActivity;

    // Nothing for a challenge that the server hasn't told of.
    std::optional<Challenge> challenge(const std::string& key) const;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void takeOver(const ActivityEntryList& list);

    std::int64_t told_ = 0; // the moment of the last list
};

}
