#include "core/owner.h"

namespace vq
{

Tie::Tie(Owner& owner) : owner_(&owner), after_(owner.first_)
{
    if (after_)
        after_->before_ = this;
    owner.first_ = this;
}

void Tie::untie()
{
    if (!owner_)
        return;
    (before_ ? before_->after_ : owner_->first_) = after_;
    if (after_)
        after_->before_ = before_;
    owner_ = nullptr;
}

void Owner::end()
{
    if (anchor_) {
        anchor_->alive = false;
        drop(std::exchange(anchor_, nullptr));
    }
    while (Tie* tie = first_) {
        tie->untie();
        tie->ownerEnded();
    }
}

void Owner::drop(Anchor* anchor)
{
    if (anchor && --anchor->uses == 0)
        delete anchor;
}

Owner::Anchor* Owner::anchor() const
{
    if (!anchor_)
        anchor_ = new Anchor{1, true};
    return anchor_;
}

}
