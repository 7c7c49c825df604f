#pragma once

#include "game/module_base.h"
#include "lord/model/outfit.h"
#include "walking/rules/messages.h"

#include <deque>

namespace vq
{

struct Puppet;

// The wardrobe of all avatars: it knows which figure stands for an id, and loads each once and in the background.
class ActorAnimationManager final : public ModuleBase
{
public:
    static constexpr const char* key = "gActorAnimation";
    explicit ActorAnimationManager(Game& its);

    // What is shown for a look. A part that has not even a plain figure is left out.
    Outfit modelsOf(AvatarLook look) const;

    // True when all of a look is in memory. Otherwise its loading begins, and `changed` is the moment to ask again.
    bool prepare(const AvatarLook& look);
    Signal<> changed;

    // Lets go of the figures that nobody wears any more.
    void releaseUnworn();
    // Lets go of all figures, and of those on their way. What avatars still wear stays theirs.
    void releaseAll();

private:
    bool usable(const std::string& model) const;
    void loadNext();

    std::map<std::string, std::shared_ptr<const Puppet>> loaded_; // null for one that is broken
    std::deque<std::string> waiting_;                             // the first is being loaded
    Owner loading_;
};

}
