#include "monkey.h"

#include <gmock/gmock.h>

// MONKEY_SEED and MONKEY_TOUCHES give another or a longer run, MONKEY_ACCOUNT another prepared account than the rich
// one. With MONKEY_TALKS he tells each touch as he makes it, for a run that breaks down.

namespace vq
{
namespace
{

std::string fromShell(const char* name, const char* otherwise)
{
    const char* given = std::getenv(name);
    return given ? given : otherwise;
}

// In rounds. After each the books must agree and the city be within reach; then some time passes, so that jobs end.
void letLoose(Visit& visit)
{
    constexpr int round = 500;
    const int touches = std::stoi(fromShell("MONKEY_TOUCHES", "1000"));
    Monkey monkey(visit, std::stoul(fromShell("MONKEY_SEED", "1")));
    Device& device = visit.device();
    int faults = device.log.faults();
    const auto expectNoFault = [&](int done) {
        if (std::exchange(faults, device.log.faults()) != device.log.faults())
            ADD_FAILURE() << "an error at touch " << done << ", after\n" << monkey.trail();
    };
    for (int done = 1; done <= touches; ++done) {
        monkey.touch();
        expectNoFault(done);
        if (done % round != 0 && done != touches)
            continue;
        monkey.calmDown();
        visit.checkBooks();
        ASSERT_TRUE(monkey.goHome()) << "no way to the city at touch " << done << ", after\n" << monkey.trail();
        visit.pass(done % (10 * round) == 0 ? 3600 : 120);
        expectNoFault(done);
    }
    monkey.calmDown();
    EXPECT_THAT(device.pictures->missing(), testing::IsEmpty());
    EXPECT_THAT(device.language.missing(), testing::IsEmpty());
    EXPECT_THAT(device.music.missing(), testing::IsEmpty());
    fmt::print("{} touches in {} places: {}\n", touches, monkey.seen().size(), fmt::join(monkey.seen(), " "));
}

TEST(Monkey, doesNoHarmToANewAccount)
{
    Visit visit;
    letLoose(visit);
}

TEST(Monkey, doesNoHarmToARichAccount)
{
    Visit visit(fromShell("MONKEY_ACCOUNT", "campaigner"));
    letLoose(visit);
}

TEST(Monkey, doesNoHarmToTheFirstHour)
{
    Visit visit(Visit::Options{.firstHour = true});
    visit.enter();
    letLoose(visit);
}

}
}
