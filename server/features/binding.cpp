#include "lord/rules/lord.h"
#include "server/engine/accounts.h"
#include "server/engine/actions.h"
#include "server/features/sign_in.h"
#include "setting/rules/actions.h"

namespace vq::server
{

namespace
{

// The name under which the account signs in, once its network has vouched for it. Google gives no token.
std::string provenName(Call& call, const Binding& account)
{
    if (account.type == AccountBindType::GP)
        return plainAccount(call, account.bind_uid);
    call.require(account.type == AccountBindType::FB || account.type == AccountBindType::VK);
    return vouchedAccount(call, account.type == AccountBindType::VK, account.bind_uid,
                          account.pf_access_token.value_or(""));
}

void link(Call& call, const Binding& account)
{
    const std::string name = provenName(call, account);
    call.require(!call.mine<BindInfo>().binding_data.get(account.type), "setting_account_other");
    Accounts& accounts = call.accounts();
    call.require(!accounts.linked(name), "setting_account_taken");
    // The name may be taken over from a player who has no lord yet, since he loses nothing. If he is still signed in,
    // he has to sign in anew.
    if (const auto other = accounts.playerNamed(name)) {
        call.require(call.of<Lord>(*other).lv == 0, "setting_account_taken");
        accounts.newToken(*other);
    }
    accounts.link(name, call.uid());
    setBound(call, account, true);
}

void unlink(Call& call, const Binding& account)
{
    const std::string name = provenName(call, account);
    call.require(call.accounts().linked(name) == call.uid(), "setting_account_other");
    call.accounts().unlink(name);
    setBound(call, account, false);
}

}

void addBinding(Actions& actions)
{
    actions.keep<BindInfo>();
    actions.on(action::viewBinding);
    actions.on(action::bindAccount, link);
    actions.on(action::unbindAccount, unlink);
}

}
