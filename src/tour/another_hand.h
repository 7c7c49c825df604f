#pragma once

#include "net/http.h"
#include "server/engine/actions.h"

namespace vq
{

class Visit;

// Says what the local server says as another one might that keeps to the same agreement, so that the client can't get
// used to our own way of putting it:
//
//     const AnotherHand other(visit, AnotherHand::Manner::wordy);
//     line.mishap = [&](auto& request) { return UnsteadyLine::Mishap{.retold = other.retelling(request)}; };
class AnotherHand
{
public:
    enum class Manner {
        wordy, // numbers are texts, lists are maps by place, and there is more than anybody has asked for
        terse, // texts are numbers and maps are lists where they can be, and what goes without saying isn't said
    };
    AnotherHand(Visit& visit, Manner manner);

    std::function<std::string(const std::string& body)> retelling(const HttpRequest& request) const;

private:
    Value retoldReply(const std::string& action, Value info) const;
    Value retold(const Value& told, const WireShape& shape) const;
    Value retoldRecord(const Value& told, const WireShape& shape) const;

    std::map<std::string, std::vector<server::Actions::Told>> agreed_;
    Manner manner_;
};

}
