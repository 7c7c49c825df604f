#pragma once

#include <concepts>
#include <utility>

namespace vq
{

template <class Signature>
class FunctionRef;

// A parameter for something that is called before the function returns. It copies nothing, and costs the compiler a
// fraction of a std::function.
template <class Result, class... Args>
class FunctionRef<Result(Args...)>
{
public:
    template <std::invocable<Args...> Callable>
    FunctionRef(const Callable& callable)
        : callable_(&callable), call_([](const void* it, Args... args) {
              return static_cast<Result>((*static_cast<const Callable*>(it))(std::forward<Args>(args)...));
          })
    {
    }

    Result operator()(Args... args) const { return call_(callable_, std::forward<Args>(args)...); }

private:
    const void* callable_;
    Result (*call_)(const void*, Args...);
};

}
