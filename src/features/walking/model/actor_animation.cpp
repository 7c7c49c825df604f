#include "walking/model/actor_animation.h"

#include "game/game.h"

namespace vq
{

namespace
{

constexpr const char *body = "Actor", *mount = "Mounts", *wing = "Wing", *weapon = "Weapon";
constexpr int firstWings = 1200; // all three figures wear the wings of the first

// What a small installation brings along.
AvatarLook builtIn(const AvatarLook& look)
{
    const int sword = look.wp % 10 == 0 ? 1100 : 1101;
    return {.c = 1001, .m = look.m ? 1 : 0, .w = look.w ? firstWings + 1 : 0, .wp = look.wp ? sword : 0};
}

std::string modelOf(const char* kind, int id)
{
    return fmt::format("{}_{}", kind, id);
}

}

ActorAnimationManager::ActorAnimationManager(Game& its) : ModuleBase(its) {}

bool ActorAnimationManager::usable(const std::string& model) const
{
    const auto found = loaded_.find(model);
    return found == loaded_.end() ? Pictures::current().hasPuppet(model) : found->second != nullptr;
}

int ActorAnimationManager::orElse(const char* kind, int id, int plain) const
{
    return usable(modelOf(kind, id)) ? id : plain;
}

int ActorAnimationManager::getActorDefaultId(int id) const
{
    return orElse(body, id, id / 1000 * 1000 + 1);
}

int ActorAnimationManager::getWeaponDefaultId(int id) const
{
    return orElse(weapon, id, id / 100 * 100 + 1);
}

int ActorAnimationManager::getWingDefaultId(int id) const
{
    return orElse(wing, id, firstWings + 1);
}

int ActorAnimationManager::getMountsDefaultId(int id) const
{
    return orElse(mount, id, 1);
}

AvatarModels ActorAnimationManager::modelsOf(AvatarLook look) const
{
    if (!game.unlocks.reaches(Fact::packHere, 1, "predownload_3"))
        look = builtIn(look);
    const auto shown = [this](bool worn, const char* kind, int id) {
        std::string model = modelOf(kind, id);
        return worn && usable(model) ? model : std::string();
    };
    return {.body = shown(true, body, getActorDefaultId(look.c)),
            .mount = shown(look.m != 0, mount, getMountsDefaultId(look.m)),
            .wing = shown(look.w != 0, wing, getWingDefaultId(firstWings + look.w % 100)),
            .weapon = shown(look.wp != 0, weapon, getWeaponDefaultId(look.wp))};
}

// What is in an atlas that is there already comes at once; what turns out broken gives way to something else.
bool ActorAnimationManager::prepare(const AvatarLook& look)
{
    while (true) {
        const AvatarModels models = modelsOf(look);
        std::vector missing{models.body, models.mount, models.wing, models.weapon};
        std::erase_if(missing, [this](const std::string& model) { return model.empty() || loaded_.contains(model); });
        if (missing.empty())
            return true;
        const bool busy = !waiting_.empty();
        for (const std::string& model : missing)
            if (std::ranges::count(waiting_, model) == 0)
                waiting_.push_back(model);
        if (busy)
            return false;
        loadNext();
    }
}

// One after the other: many figures share an atlas, which is then read only once.
void ActorAnimationManager::loadNext()
{
    if (waiting_.empty())
        return;
    Pictures::current().preload(loading_, {waiting_.front()}, [this](int done, int total) {
        if (done < total)
            return;
        loaded_[waiting_.front()] = Pictures::current().puppet(waiting_.front());
        waiting_.pop_front();
        loadNext();
        changed.raise();
    });
}

void ActorAnimationManager::releaseAll()
{
    loading_.end();
    waiting_.clear();
    loaded_.clear();
    changed.raise(); // for the avatars of the next scene, which may be waiting already
}

}
