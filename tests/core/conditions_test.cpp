/*
 * Each condition's handlers append a letter, so one string shows which conditions were asked and
 * how they answered.
 */
#include "core/spare/conditions.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

namespace vq
{

TEST(Conditions, stopAtTheFirstFailureOrAskAll)
{
    std::string told;
    const auto say = [&](const char* what) { return [&told, what] { told += what; }; };
    const auto yes = [] { return true; };
    const auto no = [] { return false; };
    const auto fill = [&](auto chain) {
        // The first handler hears of a failure, the second of a success: yes, no, yes tells "aB"
        // where AndCondition stops at the failure, and "aBc" where OrCondition asks all.
        chain.add(yes, say("A"), say("a")).add(no, say("B"), say("b")).add(yes, say("C"), say("c"));
        return chain;
    };

    EXPECT_TRUE(AndCondition().execute());
    EXPECT_FALSE(OrCondition().execute());
    EXPECT_FALSE(fill(AndCondition()).execute());
    EXPECT_EQ(std::exchange(told, {}), "aB");
    EXPECT_TRUE(fill(OrCondition()).execute());
    EXPECT_EQ(std::exchange(told, {}), "aBc");
    EXPECT_FALSE(AndCondition().add(fill(OrCondition())).add(fill(AndCondition())).execute());
    EXPECT_EQ(told, "aBcaB");
}

}
