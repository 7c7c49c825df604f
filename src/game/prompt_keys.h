#pragma once

#include "core/holds.h"

#include <map>
#include <string>

namespace vq
{

// Questions with a tick "don't ask again", each under a key of its own. How the player left the tick counts once he has
// confirmed, and until the game ends.
class PromptKeys
{
public:
    // He doesn't want to be asked: the question counts as confirmed.
    bool isDoNotPrompt(std::string_view key) const { return !asked_.held() && ticked(key, false); }
    // While somebody keeps the hold, he is asked all the same, as he may not see what he taps.
    [[nodiscard]] Hold askAnyway() { return asked_.take(); }

    // How the tick stands when the question is shown; `first` for one that he has never confirmed.
    bool ticked(std::string_view key, bool first) const
    {
        const auto known = keys_.find(key);
        return known == keys_.end() ? first : known->second;
    }
    void confirmed(const std::string& key, bool ticked) { keys_[key] = ticked; }

private:
    std::map<std::string, bool, std::less<>> keys_;
    Holds asked_;
};

}
