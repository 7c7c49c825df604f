#pragma once

#include "server/engine/actions.h"
#include "tour/visit.h"

namespace vq
{

// Says what the local server says as another one might that keeps to the same agreement, so that the client can't get
// used to our own way of putting it. A wordy one writes numbers as texts and lists as maps by place, says 0 where there
// is nothing, and more than anybody has asked for. A terse one writes texts as numbers and maps as lists where they can
// be, and leaves out members that have their usual value. Both write nonsense where the client doesn't look. A strict
// one speaks as ours does, but of a feature's own coins only where that feature is asked: it repeats them neither at
// the sign-in nor after each change.
class Rewording
{
public:
    using Manner = Visit::Manner;
    // Puts a message in that manner.
    using Accent = std::function<std::string(const std::string& message)>;

    // With Manner::own all stays as it is. A server that `isNewer` has things that this client's tables don't know.
    explicit Rewording(Manner manner, bool isNewer = false) : manner_(manner), isNewer_(isNewer) {}

    Accent ofPushes() const;
    // By the request that is answered.
    std::function<Accent(const HttpRequest&)> ofReplies(server::Server& server) const;

    // The coins of which a strict server has said nothing yet since the sign-in that this token is from.
    std::set<std::string> untold(const std::string& token) const;

private:
    std::string withoutCoins(const HttpRequest& request, const std::string& body) const;
    std::string retoldReply(const std::string& action, const std::string& body) const;
    Value retoldInfo(const std::vector<server::Actions::Told>& agreed, Value info) const;
    Value retold(const Value& told, const WireShape& shape) const;
    Value retoldRecord(const Value& told, const WireShape& shape) const;
    Value retoldBlindly(const Value& told) const;

    Manner manner_;
    bool isNewer_;
    std::map<std::string, std::vector<server::Actions::Told>> agreed_; // parts of the answers, by action
    using Coins = std::map<std::string, std::set<std::string>>;        // by token
    std::shared_ptr<Coins> told_ = std::make_shared<Coins>();
};

}
