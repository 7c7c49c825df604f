#pragma once

#include "game/module_base.h"
#include "walking/rules/messages.h"

#include <deque>

namespace vq
{

struct Puppet;

// The figures that a look is made of, by their names; empty for what isn't worn.
struct AvatarModels {
    std::string body, mount, wing, weapon;
};

// The wardrobe of all avatars: it knows which figure stands for an id, and loads each once and in the background.
class ActorAnimationManager final : public ModuleBase
{
public:
    static constexpr const char* key = "gActorAnimation";
    explicit ActorAnimationManager(Game& its);

    // The id itself where there is a figure for it that can be loaded; otherwise the plainest of its kind.
    int getActorDefaultId(int id) const;
    int getWeaponDefaultId(int id) const;
    int getWingDefaultId(int id) const;
    int getMountsDefaultId(int id) const;

    // What is shown for a look. A part that has not even a plain figure is left out.
    AvatarModels modelsOf(AvatarLook look) const;

    // True when all of a look is in memory. Otherwise its loading begins, and `changed` is the moment to ask again.
    bool prepare(const AvatarLook& look);
    Signal<> changed;

    // Lets go of all figures, and of those on their way. What avatars still wear stays theirs.
    void releaseAll();

private:
    bool usable(const std::string& model) const;
    int orElse(const char* kind, int id, int plain) const;
    void loadNext();

    std::map<std::string, std::shared_ptr<const Puppet>> loaded_; // null for one that is broken
    std::deque<std::string> waiting_;                             // the first is being loaded
    Owner loading_;
};

}
