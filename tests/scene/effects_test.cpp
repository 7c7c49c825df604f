/*
 * Moves the stage's time by hand and compares what the effects have made of their nodes at chosen
 * moments, often through over(), which collects one look for each moment.
 */
#include "core/log.h"
#include "scene/effects.h"
#include "scene/stage.h"
#include "scene/text/font.h"

#include <gtest/gtest.h>

namespace vq
{

class EffectsTest : public testing::Test
{
protected:
    // What a node is like at each of these moments.
    template <class Look>
    auto over(std::vector<double> moments, Look look)
    {
        std::vector<decltype(look())> seen;
        double now = 0;
        for (const double moment : moments) {
            // Moments count from the call and must rise, since only the difference is stepped:
            // 0.05, 0.25 and 0.45 become steps of 0.05, 0.2 and 0.2.
            stage.step(moment - now);
            now = moment;
            seen.push_back(look());
        }
        return seen;
    }

    Log log{{.quiet = true}};
    Stage stage{{960, 640}};
    Node& root{stage.root()};
};

TEST_F(EffectsTest, somethingRisesFadesAndLeaves)
{
    Weak<Node> node(root.add<Node>());
    riseAndDisappear(*node);
    stage.step(0.5);
    EXPECT_EQ(node->pos(), (Vec2{0, 50}));
    EXPECT_EQ(node->opacity(), 127.5f);
    stage.step(0.5);
    EXPECT_FALSE(node);
}

TEST_F(EffectsTest, nodesPopInTheirOrderAndToTheirOwnSize)
{
    std::vector<Node*> nodes;
    // Half size from the start, so an end at 1 would show that the pop forgot the node's own
    // scale.
    for (int i = 0; i < 3; ++i)
        nodes.push_back(&root.add<Node>().setScale(0.5f));
    orderPop(nodes, 0.2);
    const auto shown = over({0.05, 0.25, 0.45}, [&] {
        return std::count_if(nodes.begin(), nodes.end(), [](const Node* node) { return node->visible(); });
    });
    EXPECT_EQ(shown, (std::vector<std::ptrdiff_t>{1, 2, 3}));
    stage.step(1);
    EXPECT_EQ(nodes[2]->scale(), (Vec2{0.5f, 0.5f}));
}

TEST_F(EffectsTest, aShakeEndsAtItsLastStep)
{
    Node& node = root.add<Node>();
    // The node stays at -10, where the last swing left it, and does not turn back to 0.
    shakeNode(node, 0.3);
    EXPECT_EQ(over({0.05, 0.1, 0.25, 1}, [&] { return std::lround(node.rotation()); }),
              (std::vector<long>{-10, 10, -10, -10}));
}

TEST_F(EffectsTest, aNumberCountsUpToTheExactSum)
{
    const Fonts fonts;
    auto& label = root.add<Label>("5");
    dynamicAdd(label, 100);
    // The values fit steps of 6 every 0.05 s: one gives 5 + 6 = 11, fifteen give 95, and the
    // sixteenth lands on 105 instead of 101.
    EXPECT_EQ(over({0.06, 0.76, 0.81, 2}, [&] { return label.text(); }),
              (std::vector<std::string>{"11", "95", "105", "105"}));
}

}
