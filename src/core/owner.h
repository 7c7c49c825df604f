#pragma once

#include <utility>

// Lifetimes. Whatever calls back later (a binding, an event, a timer, a reply) is given an Owner and ends with it, at
// once, also in the middle of a dispatch. So nobody unbinds by hand. To end a group of callbacks before the object that
// made them goes, give the group an Owner of its own and end() that.
//
// All of this belongs to the game thread.

namespace vq
{

class Owner;

// One thing that calls back. It leaves its owner's list when it is destroyed, and hears when the owner ended first.
class Tie
{
public:
    explicit Tie(Owner& owner);
    Tie(const Tie&) = delete;
    Tie& operator=(const Tie&) = delete;
    virtual ~Tie() { untie(); }

protected:
    void untie();

private:
    friend class Owner;
    virtual void ownerEnded() = 0;

    Owner* owner_;
    Tie* before_ = nullptr;
    Tie* after_;
};

class Owner
{
public:
    Owner() = default;
    Owner(const Owner&) : Owner() {}
    Owner& operator=(const Owner&) { return *this; }
    ~Owner() { end(); }

    // Ends all that is tied to the owner and empties the weak references to it. What comes later starts a new life.
    // A class whose members may still call back while they are destroyed calls this first in its destructor.
    void end();
    // Ends only the ties: weak references stay.
    void endTies();

private:
    friend class Tie;
    template <class T>
    friend class Weak;

    // What weak references keep of an owner that may be gone.
    struct Lifeline {
        int uses = 0;
        bool alive = true;
    };

    Lifeline* lifeline() const;
    static void drop(Lifeline* lifeline);

    Tie* first_ = nullptr;
    mutable Lifeline* lifeline_ = nullptr;
};

// A reference to somebody else's object: empty once that has ended.
template <class T>
class Weak
{
public:
    Weak() = default;
    Weak(T* object) : object_(object), lifeline_(object ? static_cast<const Owner*>(object)->lifeline() : nullptr)
    {
        take();
    }
    Weak(T& object) : Weak(&object) {}
    Weak(const Weak& other) : object_(other.object_), lifeline_(other.lifeline_) { take(); }
    Weak(Weak&& other) noexcept
        : object_(std::exchange(other.object_, nullptr)), lifeline_(std::exchange(other.lifeline_, nullptr))
    {
    }
    Weak& operator=(Weak other) noexcept
    {
        std::swap(object_, other.object_);
        std::swap(lifeline_, other.lifeline_);
        return *this;
    }
    ~Weak() { Owner::drop(lifeline_); }

    T* get() const { return lifeline_ && lifeline_->alive ? object_ : nullptr; }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }
    explicit operator bool() const { return get() != nullptr; }
    friend bool operator==(const Weak& a, const T* b) { return a.get() == b; }

private:
    void take()
    {
        if (lifeline_)
            ++lifeline_->uses;
    }

    T* object_ = nullptr;
    Owner::Lifeline* lifeline_ = nullptr;
};

}
