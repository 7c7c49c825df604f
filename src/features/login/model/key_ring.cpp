#include "login/model/key_ring.h"

#include "core/digest.h"

#include <ranges>

namespace vq
{

namespace
{

// A secret is kept under this name, and leaves the protected store only to the server.
std::string secretOf(const std::string& account)
{
    return "account." + account;
}

// Nothing while the system keeps the secret and doesn't hand it out.
std::optional<std::string> readable(const SecretStore& secrets, const std::string& name)
{
    try {
        return secrets.get(name);
    } catch (const Error&) {
        return std::nullopt;
    }
}

}

KeyRing::KeyRing(Device& device, std::string kind, const std::string& first) : device_(device), kind_(std::move(kind))
{
    const Value stored = device_.local.getData(kind_);
    const std::string noted = stored.is_string() ? stored.get<std::string>() : "";
    const std::optional<std::string> kept = readable(device_.secrets, kind_);
    kept_ = kept.value_or(noted);
    const std::string& known = kept_.empty() ? noted : kept_;
    const std::string any = first.empty() ? randomHex(8) : first;
    for (const auto part : std::views::split(known.empty() ? any : known, ' ')) {
        const std::string account(part.begin(), part.end());
        const std::optional<std::string> secret = readable(device_.secrets, secretOf(account));
        // A key whose secret is lost gets no new one: the next start may be able to read the old one again.
        const bool isLost = !kept || !secret || noted.find(account) != noted.npos;
        keys_.push_back({account, secret.value_or(""), !isLost && secret->empty()});
    }
    // If a key opens a castle, those with which nobody has signed in yet aren't needed.
    if (std::ranges::any_of(keys_, &Key::opens))
        std::erase_if(keys_, [](const Key& key) { return key.isNew; });
}

const KeyRing::Key* KeyRing::only() const
{
    const auto opening = std::ranges::count_if(keys_, &Key::opens);
    const Key& last = keys_.front();
    return last.isNew || (last.opens() && opening == 1) ? &last : nullptr;
}

const KeyRing::Key* KeyRing::opening(const std::string& account) const
{
    const auto key = std::ranges::find(keys_, account, &Key::account);
    return key != keys_.end() && key->opens() ? &*key : nullptr;
}

std::optional<KeyRing::Key> KeyRing::use(Key key)
{
    remove(key.account);
    keys_.insert(keys_.begin(), key);
    const std::string all = accounts();
    // The ids are kept first, so that no secret is ever kept without its id.
    const bool isListed = all == kept_ || device_.secrets.set(kind_, all);
    if (key.isNew) {
        key.secret = randomHex(24);
        if (!isListed || !device_.secrets.set(secretOf(key.account), key.secret))
            return std::nullopt;
    }
    if (device_.local.getData(kind_) != all) // an id here whose secret is missing shows that a key was lost
        device_.local.writeData(kind_, all);
    return key;
}

bool KeyRing::begin(bool keepsOthers)
{
    if (!keepsOthers)
        keys_.clear();
    std::erase_if(keys_, [](const Key& key) { return key.isNew; });
    keys_.insert(keys_.begin(), {.account = randomHex(8), .isNew = true});
    return device_.secrets.set(kind_, accounts());
}

void KeyRing::remove(const std::string& account)
{
    std::erase_if(keys_, [&](const Key& key) { return key.account == account; });
}

std::string KeyRing::accounts() const
{
    return fmt::format("{}", fmt::join(keys_ | std::views::transform(&Key::account), " "));
}

}
