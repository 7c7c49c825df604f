/*
 * Stores bare return addresses when a fault is made and looks up their names only in `text`, so
 * throwing costs no symbol search.
 */
#include "core/errors.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

#include <cstdlib>
#include <memory>

namespace vq
{

namespace
{
constexpr int deepestCall = 40;
}

Trace Trace::here()
{
    Trace trace;
    trace.calls_.resize(deepestCall);
    trace.calls_.resize(static_cast<std::size_t>(backtrace(trace.calls_.data(), deepestCall)));
    return trace;
}

std::string Trace::text() const
{
    std::string text;
    for (std::size_t i = 1; i < calls_.size(); ++i) { // 0 is here()
        // Frames without an exported name are left out, and a name that can't be demangled is
        // printed as it stands.
        Dl_info info{};
        if (!dladdr(calls_[i], &info) || !info.dli_sname)
            continue;
        std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(info.dli_sname, nullptr, nullptr, nullptr),
                                                         &std::free);
        text += fmt::format("  {}\n", name ? name.get() : info.dli_sname);
    }
    return text;
}

}
