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
    // What is called while the ties end may take another weak reference, and that one must be empty, too.
    do {
        if (lifeline_) {
            lifeline_->alive = false;
            drop(std::exchange(lifeline_, nullptr));
        }
        endTies();
    } while (lifeline_);
}

void Owner::endTies()
{
    while (Tie* tie = first_) {
        tie->untie();
        tie->ownerEnded();
    }
}

void Owner::drop(Lifeline* lifeline)
{
    if (lifeline && --lifeline->uses == 0)
        delete lifeline;
}

Owner::Lifeline* Owner::lifeline() const
{
    if (!lifeline_)
        lifeline_ = new Lifeline{1, true};
    return lifeline_;
}

}
