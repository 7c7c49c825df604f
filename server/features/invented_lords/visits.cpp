#include "server/features/invented_lords/lords.h"
#include "server/features/invented_lords/nature.h"

namespace vq::server
{

namespace
{

struct Visits {
    static constexpr auto block = "visits";
    std::int64_t last = 0;
    static void fields(auto& f) { f("last", &Visits::last); }
};

}

void noteVisit(Call& call)
{
    constexpr std::int64_t exact = 60;
    if (std::int64_t& last = call.mine<Visits>().last; call.now() - last >= exact)
        last = call.now();
}

// The lords whom nobody plays look in now and then, each at a pace of his own.
std::int64_t lastSeen(Call& call, const std::string& uid)
{
    if (!isInvented(uid))
        return call.of<Visits>(uid).last;
    const std::int64_t number = std::stoi(uid), pace = 900 + number * 7919 % 30'000;
    return call.now() - (call.now() + number * 1237) % pace;
}

}
