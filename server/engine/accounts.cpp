/*
 * Keeps the players' accounts in two database tables: one with names, salted digests of secrets,
 * uids and token digests, the other with further names that lead to a uid. A sign-in finds or
 * creates the uid, newToken hands out a token for it, and playerOf later turns that token back
 * into the uid. The plain token of the latest sign-in stays in memory only, for repeats of the
 * same attempt.
 */
#include "server/engine/accounts.h"

#include "core/digest.h"
#include "server/engine/home.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include <array>

namespace vq::server
{

namespace
{

constexpr int firstNumber = 10000;

// Slow on purpose, so that a stolen file doesn't give the secrets away.
std::string slowDigest(std::string_view secret, std::string_view salt)
{
    // With these numbers scrypt needs about 128 * 16384 * 8 bytes, which is 16 MiB, so the limit
    // of 64 MiB leaves room. Another cost or block size makes every stored digest useless.
    constexpr std::uint64_t cost = 1 << 14, blockSize = 8, lanes = 1, memory = 64 << 20;
    std::array<unsigned char, 32> digest;
    const int done = EVP_PBE_scrypt(secret.data(), secret.size(), reinterpret_cast<const unsigned char*>(salt.data()),
                                    salt.size(), cost, blockSize, lanes, memory, digest.data(), digest.size());
    require(done == 1, "a secret can't be digested");
    return hex(digest);
}

bool same(std::string_view a, std::string_view b)
{
    // CRYPTO_memcmp reads the same count of bytes from both sides, so the sizes have to agree
    // first.
    return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

}

Accounts::Accounts(Database& database) : database_(database)
{
    database_.run("CREATE TABLE IF NOT EXISTS account (number INTEGER PRIMARY KEY, name TEXT UNIQUE, salt TEXT, "
                  "secret TEXT, uid TEXT UNIQUE, token TEXT)");
    database_.run("CREATE TABLE IF NOT EXISTS link (name TEXT PRIMARY KEY, uid TEXT)");
}

std::optional<std::string> Accounts::playerNamed(std::string_view name)
{
    auto row = database_.ask("SELECT uid FROM account WHERE name = ?", name);
    return row.next() ? std::optional(row.text(0)) : std::nullopt;
}

std::string Accounts::create(std::string_view name, std::string_view secret)
{
    // In an empty table max gives NULL and ifnull puts 10000 in its place, so the first account is
    // 10001.
    auto last = database_.ask("SELECT ifnull(max(number), ?) FROM account", firstNumber);
    last.next();
    const std::int64_t number = last.number(0) + 1;
    const std::string uid = fmt::format("{}_{}", number, homeWorld);
    const std::string salt = randomHex(16);
    database_.run("INSERT INTO account (number, name, salt, secret, uid) VALUES (?, ?, ?, ?, ?)", number, name, salt,
                  slowDigest(secret, salt), uid);
    return uid;
}

std::optional<std::string> Accounts::find(std::string_view name, std::string_view secret)
{
    auto row = database_.ask("SELECT salt, secret, uid FROM account WHERE name = ?", name);
    if (row.next() && same(slowDigest(secret, row.text(0)), row.text(1)))
        return row.text(2);
    return {};
}

void Accounts::link(std::string_view name, const std::string& uid)
{
    database_.run("INSERT INTO link (name, uid) VALUES (?, ?)", name, uid);
}

void Accounts::unlink(std::string_view name)
{
    database_.run("DELETE FROM link WHERE name = ?", name);
}

std::optional<std::string> Accounts::linked(std::string_view name)
{
    auto row = database_.ask("SELECT uid FROM link WHERE name = ?", name);
    return row.next() ? std::optional(row.text(0)) : std::nullopt;
}

std::string Accounts::newToken(const std::string& uid, const std::string& attempt)
{
    SignIn& latest = latest_[uid];
    // Without an attempt every call draws a new token. After a restart the map is empty, so a
    // repeat gets a new one too.
    if (attempt.empty() || attempt != latest.attempt)
        latest = {attempt, randomHex(32)};
    const std::string& token = latest.token;
    // Written on a repeat as well, so that the row matches the token that is returned.
    database_.run("UPDATE account SET token = ? WHERE uid = ?", sha256(token), uid);
    return token;
}

// Looks a token up by its digest: how long a comparison takes then tells nothing about the token.
std::optional<std::string> Accounts::playerOf(std::string_view token)
{
    const std::string digest = sha256(token);
    auto row = database_.ask("SELECT token, uid FROM account WHERE token = ?", digest);
    if (row.next() && same(row.text(0), digest))
        return row.text(1);
    return {};
}

}
