#pragma once

#include "core/bindable_array.h"
#include "session/rules/ledger.h"

namespace vq
{

// The networks by the codes that travel.
namespace AccountBindType
{
inline constexpr const char* FB = "FB";
inline constexpr const char* GP = "GP";
inline constexpr const char* VK = "VK";
}

// With which networks' accounts the player can come in too.
struct BindInfo {
    static constexpr auto block = "bindInfo";

    BindableArray<bool> binding_data; // by code

    static void fields(auto& f) { f("binding_data", &BindInfo::binding_data); }
};

// An account that is linked or let go.
struct Binding {
    std::string bind_uid;
    std::string type;
    std::optional<std::string> pf_access_token;

    static void fields(auto& f)
    {
        f("bind_uid", &Binding::bind_uid, needed);
        f("type", &Binding::type, needed);
        f("pf_access_token", &Binding::pf_access_token);
    }
};

inline void setBound(Ledger& me, const Binding& account, bool bound)
{
    me.mine<BindInfo>().binding_data.set(account.type, bound);
}

}
