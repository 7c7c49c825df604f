#pragma once

#include "game/device.h"

namespace vq
{

// The keys to accounts of one kind that only this device knows, as a guest's. There is more than one when the player
// has begun another game while the system kept the key to his castle locked.
//
// Their ids are kept under the name of the kind, in the protected store and among the local data, so that the loss of a
// key is noticed.
class KeyRing
{
public:
    struct Key {
        std::string account;
        std::string secret; // proves this device's right to it; empty while it can't be read
        bool isNew = false; // nobody has signed in with it yet

        bool opens() const { return !secret.empty(); }
    };

    // `first` is the id of the first account that a device ever has. Without one it gets any, and keeps it.
    KeyRing(Device& device, std::string kind, const std::string& first);

    // The one that was used last comes first.
    const std::vector<Key>& keys() const { return keys_; }
    // The only one that comes into question: the last, if no other opens, or a new one.
    const Key* only() const;
    // This one, if it opens.
    const Key* opening(const std::string& account) const;

    // Has to come before the server hears of the key, and gives a new one its secret. Nothing when the device can't
    // keep that.
    std::optional<Key> use(Key key);
    // Puts a new key before the others, or in their place. False when the device can't keep it.
    bool begin(bool keepsOthers);
    // The server doesn't know it.
    void remove(const std::string& account);

private:
    std::string accounts() const;

    Device& device_;
    const std::string kind_;
    std::string kept_; // the ids as the store has them
    std::vector<Key> keys_;
};

}
