#pragma once

#include <fmt/format.h>
#include <source_location>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace vq
{

// The way from a fault outward, taken where it happened and written out only when somebody reads it.
class Trace
{
public:
    static Trace here();
    std::string text() const;

private:
    std::vector<void*> calls_;
};

// A fault that ends the step it happened in. It carries its trace to the border where a guard catches it.
class Error : public std::runtime_error
{
public:
    explicit Error(const std::string& what) : std::runtime_error(what), trace_(Trace::here()) {}
    const Trace& trace() const { return trace_; }

private:
    Trace trace_;
};

// Data from outside that isn't what it should be. The text names the place: "heroes.3.lv: a whole number, not text".
class DataError : public Error
{
public:
    using Error::Error;
};

// How much a fault matters to those who read the reports.
enum class BugLevel { eLow = 0, eMiddle = 1, eHigh = 2 };

// Tells of a fault and goes on: the log gets it with its trace, the server hears of it once.
void report(std::string_view what, BugLevel level = BugLevel::eLow);

// Reports when something doesn't hold. The caller has to deal with the answer.
[[nodiscard]] bool check(bool holds, std::string_view what);

namespace detail
{
void caught(std::string_view border, std::string_view what, const Trace* trace) noexcept;
}

// Runs one step that must not take others down with it: one touch, one timer, one handler, one reply. What it throws
// ends here, is logged with its trace and reported. Tells whether the step came through.
template <class Step>
bool guard(const char* border, Step&& step) noexcept
{
    try {
        step();
        return true;
    } catch (const Error& error) {
        detail::caught(border, error.what(), &error.trace());
    } catch (const std::exception& error) {
        detail::caught(border, error.what(), nullptr);
    } catch (...) {
        detail::caught(border, "something unknown was thrown", nullptr);
    }
    return false;
}

// Ends the current step when something doesn't hold.
inline void require(bool holds, std::string_view what)
{
    if (!holds) [[unlikely]]
        throw Error(std::string(what));
}

}
