#pragma once

#include "core/signal.h"

namespace vq
{

// A value that tells when it is written. Whoever binds hears the value it has now, and then every write, also of an
// equal value. When a handler writes it again, the last thing that anybody hears is the newest value.
template <class T>
class Observable
{
public:
    using value_type = T;
    using Handler = std::function<void(const T&)>;

    Observable() = default;
    Observable(T value) : value_(std::move(value)) {}
    Observable(const Observable& other) : value_(other.value_) {}
    Observable& operator=(const Observable& other) { return *this = T(other.value_); }

    Observable& operator=(T value)
    {
        value_ = std::move(value);
        written_.raise(value_);
        return *this;
    }

    // Those who are bound hear of it when the result is called.
    std::function<void()> setQuietly(T value)
    {
        value_ = std::move(value);
        return [this] { written_.raise(value_); };
    }

    const T& get() const { return value_; }
    operator const T&() const { return value_; }
    const T* operator->() const { return &value_; }

    void bind(Owner& owner, Handler handler, int priority = 1) const
    {
        written_.bind(owner, handler, priority);
        guard("listener", [&] { handler(value_); });
    }

    // The same without the value it has now.
    void bindWrites(Owner& owner, Handler handler, int priority = 1) const
    {
        written_.bind(owner, std::move(handler), priority);
    }

private:
    T value_{};
    mutable Signal<const T&> written_;
};

}
