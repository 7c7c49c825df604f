#include "walking/model/actor_animation.h"

#include "game/game.h"

namespace vq
{

namespace
{

// What a small installation brings along.
AvatarLook builtIn(const AvatarLook& look)
{
    const int sword = look.wp % 10 == 0 ? 1100 : 1101;
    return {.c = 1001, .m = look.m ? 1 : 0, .w = look.w ? 1201 : 0, .wp = look.wp ? sword : 0};
}

}

ActorAnimationManager::ActorAnimationManager(Game& its) : ModuleBase(its) {}

bool ActorAnimationManager::usable(const std::string& model) const
{
    const auto found = loaded_.find(model);
    return found == loaded_.end() ? Pictures::current().hasPuppet(model) : found->second != nullptr;
}

Outfit ActorAnimationManager::modelsOf(AvatarLook look) const
{
    if (!game.unlocks.reaches(Fact::packHere, 1, "predownload_3"))
        look = builtIn(look);
    return outfitOf({look.c, look.wp, look.w}, look.m, [this](const std::string& model) { return usable(model); });
}

// Looks again after what could be loaded at once, from an atlas in memory: in place of a broken figure `modelsOf` then
// names another.
bool ActorAnimationManager::prepare(const AvatarLook& look)
{
    while (true) {
        const Outfit models = modelsOf(look);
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

// Does nothing while something is being loaded: the parts of a look that are ready aren't worn before the last one is.
void ActorAnimationManager::releaseUnworn()
{
    constexpr long keepers = 2; // `loaded_` and Pictures, which hold each figure
    for (auto each = loaded_.begin(); each != loaded_.end() && waiting_.empty();)
        if (each->second.use_count() == keepers) {
            const std::string model = each->first;
            each = loaded_.erase(each);
            Pictures::current().releaseUnused(model);
        } else {
            ++each;
        }
}

void ActorAnimationManager::releaseAll()
{
    loading_.end();
    waiting_.clear();
    loaded_.clear();
    changed.raise(); // for the avatars of the next scene, which may be waiting already
}

}
