#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// What follows each sign-in, before the client loads the account: `actions.common<SignInSteps>()->push_back(step)`.
struct SignInSteps : std::vector<std::function<void(Call&)>> {
};

// The days that a record has to count at a sign-in: none if it has counted this one already. Who played on over
// midnight the last time was there on that day, too.
std::vector<std::int64_t> uncountedDays(Call& call, std::int64_t& counted);

// Makes a new account whose player the call goes on as. He has no lord yet, which shows in a level of 0.
void makePlayer(Call& call, std::string_view account, std::string_view secret, const std::string& name);

// The name under which an account is kept, or a refusal. One of Facebook or VK opens to whomever its network vouches
// for. Its name has a sign that no other may have, so that no password opens it and no token opens another.
std::string plainAccount(Call& call, const std::string& id);
std::string vouchedAccount(Call& call, bool ofVk, const std::string& id, const std::string& token);

// Gives the player his lord, of one of the looks to begin with, and all that a new account gets.
void giveLord(Call& call, int look);

}
