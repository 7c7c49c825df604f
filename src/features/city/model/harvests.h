#pragma once

#include "city/rules/actions.h"
#include "game/server_action.h"

namespace vq
{

class CityMgr;

// Harvests show at once and reach the server later: taps that follow each other within a second go out as one request.
// What the server refuses is taken back.
class Harvests : public Owner
{
public:
    explicit Harvests(CityMgr& manager);

    void pushHarvestRequestToQueue(int slot);
    // Sends what waits. `then` follows when all harvests are answered, since a request that is sent beside them may
    // overtake them; the player waits behind the mask meanwhile.
    void flush(std::function<void()> then);
    // When a harvest that isn't answered yet was made at a slot; 0 without one.
    std::int64_t tappedAt(int slot) const;

private:
    struct Tap {
        std::string letter;
        std::int64_t credit = 0; // in the purse, until the server says what is there
        std::int64_t time = 0;
    };

    void send();
    void settle(Ledger& me, const Harvest& asked) const;
    void answered(const Harvest& asked, bool granted);
    void credit(const std::string& letter, std::int64_t amount);

    CityMgr& city_;
    const Request<action::harvest> win_;
    std::vector<int> queue_;
    std::map<int, Tap> taps_;
    std::vector<std::function<void()>> following_; // given up when the server can't be reached
    Holds underWay_{[this](bool held) { held ? void() : following_.clear(); }};
    Owner delay_;
};

}
