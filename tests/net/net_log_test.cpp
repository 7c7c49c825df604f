/*
 * Checks that notes on requests are collected and handed over in lots of fifty, and that the time
 * between a request and its answer is worked out only while both are in the same lot.
 */
#include "core/value.h"
#include "net/net_log.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(NetLog, handsOverFiftyNotesWhenTheNextComes)
{
    std::vector<Value> reports;
    NetLog log([&](const std::string& notes) { reports.push_back(Value::parse(notes)); });
    for (int i = 0; i < 25; ++i) {
        log.sent("BagAction.run", "1_1", std::to_string(i), 100);
        // Leaves out the last answer: 25 requests and 24 answers make 49 notes, and the request
        // below is the fiftieth.
        if (i < 24)
            log.received("BagAction.run", "1_1", std::to_string(i), 102.5);
    }
    log.sent("IndexAction.run", "1_1", "25", 100);
    EXPECT_TRUE(reports.empty());
    log.received("BagAction.run", "1_1", "24", 103);
    ASSERT_EQ(reports.size(), 1u);
    ASSERT_EQ(reports[0].size(), 50u);
    // Each note is a text of its own inside the list, so it is parsed a second time. The time
    // spent is 102.5 - 100.
    const Value note = Value::parse(reports[0][1].get<std::string>());
    EXPECT_EQ(note,
              Value::parse(
                  R"({"method": "BagAction.run", "uid": "1_1", "zzid": "0", "recv_time": 102.5, "spend_time": 2.5})"));
    log.received("IndexAction.run", "1_1", "25", 104);
    // Two answers already wait, so 48 of these fill the lot and the last one sends it off.
    for (int i = 0; i < 49; ++i)
        log.sent("BagAction.run", "1_1", "x", 110);
    EXPECT_EQ(Value::parse(reports.at(1)[1].get<std::string>())["spend_time"], -1)
        << "its start went with the first report";
}

}
