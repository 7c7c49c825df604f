#pragma once

#include "server/engine/database.h"

#include <optional>

namespace vq::server
{

// Who may play as whom. Of secrets and tokens only digests are kept.
class Accounts
{
public:
    explicit Accounts(Database& database);

    // The player who came in with this name first, whatever his secret.
    std::optional<std::string> playerNamed(std::string_view name);
    // The uid of the new player.
    std::string create(std::string_view name, std::string_view secret);
    // The player behind a name, when the secret is the right one.
    std::optional<std::string> find(std::string_view name, std::string_view secret);

    // A further name under which a player comes in: his account at a social network.
    void link(std::string_view name, const std::string& uid);
    void unlink(std::string_view name);
    std::optional<std::string> linked(std::string_view name);

    // Signs a player in; his earlier token ends. All repeats of one attempt get the same token: a slow server may
    // answer a request that the client has given up only after the repeat for which it waits.
    std::string newToken(const std::string& uid, const std::string& attempt = {});
    std::optional<std::string> playerOf(std::string_view token);

private:
    struct SignIn {
        std::string attempt, token;
    };

    Database& database_;
    std::map<std::string, SignIn> latest_; // by uid; never on the disk
};

}
