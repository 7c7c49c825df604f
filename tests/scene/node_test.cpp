/*
 * Drives small trees of nodes through a stage and compares what their callbacks did with what is
 * expected. Many callbacks append words to the fixture's told, and took() hands these over and
 * empties it, so a test can check one stretch of time after another. Time passes when a test calls
 * step or pass, and that is also when a removal asked for with removeSelf takes effect. Several
 * tests change the tree from inside a callback, Mischief at random, while the stage is still going
 * through it.
 */
#include "core/observable.h"
#include "scene/tween.h"
#include "scene_fixture.h"

#include <random>

namespace vq
{

class NodeTest : public SceneTest
{
};

TEST_F(NodeTest, leavesForGoodAtTheNextStepWithAllThatIsBoundToIt)
{
    Observable<int> gold(1);
    auto& view = root.add<Node>();
    auto& label = view.add<Node>();
    const Weak<Node> weak(label);
    label.life().bind(label, [this](Node::Life life) { told += life == Node::Life::exit ? "exit " : "cleanup "; });
    gold.bind(label, [this](int value) { told += std::to_string(value) + " "; });
    view.removeSelf();
    gold = 2;
    // Binding to gold calls back at once with its value, hence the 1; binding to life() tells
    // nothing until the next change.
    EXPECT_EQ(took(), "1 2 ") << "until the next step it is still there";
    stage.step(0);
    gold = 3;
    EXPECT_EQ(took(), "exit cleanup ");
    EXPECT_FALSE(weak);
    EXPECT_TRUE(root.children().empty());
}

TEST_F(NodeTest, mayRemoveItselfInItsOwnCalls)
{
    auto& node = root.add<Node>();
    node.size(10, 10).pos(100, 100);
    // told is reached through the closure after removeNow, so the closure has to outlive the
    // removal until the call returns.
    node.onClick([&](const Touch&) {
        node.removeNow();
        told += "clicked ";
    });
    stage.tap({100, 100});
    stage.tap({100, 100});
    auto& other = root.add<Node>();
    other.run(sequence(wait(0.1), removal(), call([this] { told += "never "; })));
    other.onFrame([this](float) { told += "frame "; });
    pass(0.3);
    // One frame is told, at 0.05. The step to 0.1 ends the wait and removes the node before its
    // frame callback, and the rest of the sequence is dropped.
    EXPECT_EQ(took(), "clicked frame ");
}

TEST_F(NodeTest, aFrameStepKeepsItsCountAndMayGiveWayToAnother)
{
    auto& node = root.add<Node>();
    // count lives in the closure, so the same copy has to be called at each step. The replaced
    // closure must stay alive until it returns, and the new one first runs in the next step.
    node.onFrame([this, &node, count = 0](float) mutable {
        if (++count == 2)
            node.onFrame([this](float) { told += "next "; });
        told += std::to_string(count) + " ";
    });
    for (int frame = 0; frame < 3; ++frame)
        stage.step(0.1);
    EXPECT_EQ(took(), "1 2 next ");
}

TEST_F(NodeTest, whatAnActionHoldsMayStartOthersWhenItGoes)
{
    auto& node = root.add<Node>();
    // Runs when a Hold lets go, here as its finished action is thrown away, and so adds an action
    // to the node in the middle of that.
    const auto next = [&] { node.performWithDelay([this] { told += "next "; }, 0.1); };
    for (const double delay : {0.1, 0.1, 0.2})
        node.performWithDelay([last = Hold(next)] {}, delay);
    pass(0.5);
    EXPECT_EQ(took(), "next next next ");
}

TEST_F(NodeTest, mayTakeOthersAndItselfAlongWhenItLeaves)
{
    // A window whose parts, when they hear that it goes, remove themselves and each other.
    for (const Node::Life when : {Node::Life::exit, Node::Life::cleanup})
        for (const bool atOnce : {false, true}) {
            auto& window = root.add<Node>();
            std::vector<Weak<Node>> parts;
            for (int i = 0; i < 3; ++i)
                parts.emplace_back(window.add<Node>());
            for (const auto& part : parts)
                part->life().bind(*part, [&, self = part.get()](Node::Life now) {
                    if (now != when)
                        return;
                    told += "x";
                    // Some parts may be gone by now, so each is looked at anew. However the
                    // removals cross, a part hears of its end once, which gives three x.
                    for (const auto& other : parts)
                        if (other)
                            atOnce ? other->removeNow() : other->removeSelf();
                });
            window.removeNow();
            stage.step(0);
            EXPECT_EQ(took(), "xxx");
            EXPECT_TRUE(root.children().empty());
        }
}

TEST_F(NodeTest, theOldChildrenAreNeverSeenBesideTheNew)
{
    auto& row = root.add<Node>();
    const auto fill = [&row, this] {
        row.removeAllChildren();
        row.add<Node>();
        told += std::to_string(row.children().size()) + " ";
    };
    fill();
    row.schedule(fill, 0.1); // in the middle of a frame, as a gliding list does
    pass(0.2);
    // One at the start, one each at 0.1 and 0.2. Were the removal put off to the next step, the
    // later two would be 2.
    EXPECT_EQ(took(), "1 1 1 ");
}

TEST_F(NodeTest, mayCloseItsWindowWhenItLeavesAndComeToTheFrontWhenItEnters)
{
    auto window = std::make_unique<Node>();
    Node& icon = window->add<Node>();
    Node& other = window->add<Node>();
    for (Node* node : {&icon, &other})
        node->life().bind(*node, [&, node](Node::Life life) {
            if (life == Node::Life::enter)
                node->parent()->toFront(*node);
            else if (life == Node::Life::exit && node == &icon)
                node->parent()->removeNow();
        });
    root.addChild(std::move(window));
    EXPECT_TRUE(icon.stage() && other.stage());
    other.onFrame([this](float) { told += "frame"; });
    icon.removeNow();
    EXPECT_TRUE(root.children().empty());
    stage.step(0.1);
    stage.step(0.1);
    EXPECT_EQ(took(), "");
}

// Callbacks of every kind that do anything to the tree, in the middle of whatever called them.
class Mischief
{
public:
    explicit Mischief(unsigned seed) : dice_(seed) {}

    // A frame has a budget of 50 deeds, shared by those done here and those done by callbacks
    // during the step, so that callbacks which set off others come to an end.
    void play(int frames)
    {
        for (; frames > 0; --frames) {
            left_ = 50;
            doSome();
            stage_.step(1 / 30.0);
        }
    }

private:
    // A remainder and not a standard distribution, whose results differ between libraries. many
    // must be above zero.
    int any(int many) { return static_cast<int>(dice_() % static_cast<unsigned>(many)); }
    Vec2 anywhere() { return {static_cast<float>(any(960)), static_cast<float>(any(640))}; }

    void doSome()
    {
        // A deed is counted after it is done, and those nested in it before it. With 1 left, a
        // nested deed makes it 0 and the outer one -1, so the test has to be > 0.
        for (int deeds = any(4); deeds > 0 && left_ > 0; --deeds, --left_) {
            // The deed before may have destroyed nodes, so the dead are dropped before each pick.
            std::erase_if(nodes_, [](const auto& node) { return !node; });
            doOne(nodes_.empty() ? stage_.root() : *nodes_[dice_() % nodes_.size()]);
        }
    }

    void doOne(Node& node)
    {
        const auto more = [this](auto&&...) { doSome(); };
        const auto claim = [this](Touch&) { return doSome(), any(3) > 0; };
        const std::function<void()> deeds[] = {
            [&] {
                Node& child = node.addChild(std::make_unique<Node>(), any(5) - 2);
                nodes_.emplace_back(child.size(400, 400).pos(anywhere()));
                child.life().bind(child, more);
            },
            [&] { node.removeSelf(); },
            [&] { node.removeNow(); },
            [&] { node.z(any(5) - 2); },
            [&] {
                // Tags run from 0 to 2, so that actions often meet one another or a later stop.
                node.run(sequence(wait(0.1), call(more), moveBy(0.1, {5, 5})), any(3));
            },
            [&] { node.schedule(more, 0.07, any(4), any(3)); },
            [&] { node.stop(any(3)); },
            [&] { node.onFrame(more); },
            [&] { node.onTouch(claim); },
            [&] { node.onTouchFirst(claim); },
            [&] { node.onClick(more); },
            [&] { node.onLongClick(more, more); },
            [&] { hold_ = node.pause(any(2) > 0 ? Node::Reach::tree : Node::Reach::node); },
            [&] { stage_.touchBegan(any(2), anywhere()); },
            [&] { stage_.touchMoved(any(2), anywhere()); },
            [&] { stage_.touchEnded(any(2), anywhere()); },
        };
        deeds[any(std::size(deeds))]();
    }

    std::mt19937 dice_;
    int left_ = 0; // deeds of this frame
    std::vector<Weak<Node>> nodes_;
    Hold hold_;
    // Members are destroyed in reverse order, and callbacks of the dying tree still use the dice,
    // the list and the hold, so these stay declared above.
    Stage stage_{{960, 640}}; // goes first, and not quietly
};

TEST_F(NodeTest, aTreeStandsWhateverItsCallbacksDoToIt)
{
    for (unsigned seed = 0; seed < 100; ++seed)
        Mischief(seed).play(100);
    EXPECT_EQ(log.faults(), 0);
}

TEST_F(NodeTest, movesToAnotherParentAndStaysOnTheScreen)
{
    auto& a = root.add<Node>().pos(100, 50).setScale(2).rotation(90);
    auto& b = root.add<Node>().pos(-30, 7).setScale(-1, 1);
    auto& node = a.add<Node>().pos(10, 20);
    Observable<int> gold(1);
    gold.bind(node, [this](int) { told += "g"; });
    const Vec2 before = node.worldPos();
    // Scaled by 2, (10, 20) is (20, 40); turned clockwise by 90 degrees it is (40, -20); from
    // (100, 50) that leads to (140, 30).
    EXPECT_NEAR(before.x, 140, 1e-3);
    EXPECT_NEAR(before.y, 30, 1e-3);
    node.changeParent(b);
    EXPECT_NEAR(distance(node.worldPos(), before), 0, 1e-3);
    gold = 2;
    EXPECT_EQ(took(), "gg");
}

TEST_F(NodeTest, boundsReachAroundDescendantsOnTheScreen)
{
    auto& map = root.add<Node>().size(100, 100).anchor(0, 0).setScale(0.5f);
    map.add<Node>().size(20, 20).pos(110, 50);
    map.add<Node>().size(500, 20).visible(false);
    // The map itself covers 0 to 50. The first child is centred on 110 and reaches 120, at half
    // scale 60; the hidden one doesn't count.
    EXPECT_EQ(map.worldBounds(), (Rect{0, 0, 60, 50}));
}

TEST_F(NodeTest, aScreenThatGrowsIsStillFilled)
{
    auto& scene = root.add<Node>().anchor(0, 0).size(960, 640);
    auto& layer = scene.add<Node>().anchor(0, 0).size(960, 640);
    auto& dialog = layer.add<Node>().size(400, 300).pos(480, 320);
    auto& inside = dialog.add<Node>().pos(480, 320);
    stage.resize({1280, 640});
    EXPECT_EQ(scene.size(), (Size{1280, 640}));
    EXPECT_EQ(layer.size(), (Size{1280, 640}));
    // The layer grew by 320, so the dialog in its middle moves by 160. The dialog kept its size,
    // so what is inside it stays put.
    EXPECT_EQ(dialog.pos(), (Vec2{640, 320}));
    EXPECT_EQ(dialog.size(), (Size{400, 300}));
    EXPECT_EQ(inside.pos(), (Vec2{480, 320}));
}

TEST_F(NodeTest, aPausedTreeWaitsWhileItsSiblingsRunOn)
{
    auto& battle = root.add<Node>();
    auto& soldier = battle.add<Node>();
    auto& menu = root.add<Node>();
    for (Node* node : {&soldier, &menu})
        node->run(moveBy(1, {100, 0}));
    Hold pause = battle.pause();
    auto& late = battle.add<Node>();
    late.run(moveBy(1, {100, 0}));
    pass(0.5);
    EXPECT_EQ(soldier.pos().x, 0);
    EXPECT_EQ(late.pos().x, 0);
    EXPECT_NEAR(menu.pos().x, 50, 0.01);
    pause.release();
    stage.timeFactor(2);
    pass(0.5);
    EXPECT_NEAR(soldier.pos().x, 100, 0.01);
    EXPECT_NEAR(late.pos().x, 100, 0.01);
}

TEST_F(NodeTest, actionsKeepExactTimeOverUnevenFrames)
{
    auto& node = root.add<Node>();
    int rounds = 0;
    node.run(forever(sequence(moveTo(0.1, {10, 0}), call([&] { ++rounds; }), moveTo(0.1, {0, 0}))));
    pass(10.05, 0.33);
    // 30 steps of 0.33 make 9.9 seconds. The calls are due at 0.1, 0.3 and so on up to 9.9, which
    // makes 50, so the rest of a step has to carry over into the next action.
    EXPECT_EQ(rounds, 50);
    node.run(moveTo(1, {500, 0}), 7);
    node.run(sequence(together(ease(Ease::backOut, scaleTo(0.2, 2)), wait(1)), call([this] { told += "end"; })), 7);
    EXPECT_TRUE(node.running(7));
    pass(1.05);
    EXPECT_EQ(node.scale(), (Vec2{2, 2}));
    EXPECT_EQ(took(), "end");
    EXPECT_FALSE(node.running(7));
    EXPECT_LE(node.pos().x, 10) << "the first action under the tag was replaced";
}

TEST_F(NodeTest, aFailingActionEndsAlone)
{
    auto& node = root.add<Node>();
    node.run(tween(1, nothingDone, [](Node&, float, float) { require(false, "it can't go on"); }), 1);
    node.run(moveBy(1, {100, 0}));
    pass(1.05);
    EXPECT_FALSE(node.running(1));
    EXPECT_NEAR(node.pos().x, 100, 0.01);
    // One fault, not one for each frame: the action is dropped when it first fails.
    EXPECT_EQ(log.faults(), 1);
}

TEST_F(NodeTest, theLastStepComesWhateverTheDurationsAddUpTo)
{
    auto& node = root.add<Node>();
    int calls = 0;
    const auto count = [&] { ++calls; };
    for (int times = 1; times <= 40; ++times) {
        calls = 0;
        node.schedule(count, 0.05, times);
        node.run(sequence(wait(0.1), wait(times * 0.1), wait(0.3), call(count)));
        node.run(ease(Ease::sineOut, sequence(wait(0.1 * times), call(count))));
        pass(5, 0.7);
        // The schedule gives one call for each of its times, the two sequences one each. Seven
        // steps of 0.7 make 4.9 seconds, more than the longest sequence, 0.1 + 4 + 0.3 = 4.4, so
        // nothing runs on into the next round.
        EXPECT_EQ(calls, times + 2);
    }
}

TEST_F(NodeTest, everyEasingStartsAndEndsWhereItShould)
{
    // The loop ends at powerInOut, so a kind added behind it needs a new bound here.
    for (int kind = 0; kind <= static_cast<int>(Ease::powerInOut); ++kind) {
        EXPECT_NEAR(eased(static_cast<Ease>(kind), 0), 0, 0.001) << kind;
        EXPECT_NEAR(eased(static_cast<Ease>(kind), 1), 1, 0.001) << kind;
        EXPECT_NEAR(eased(static_cast<Ease>(kind), 0.4999f), eased(static_cast<Ease>(kind), 0.5001f), 0.01) << kind;
    }
}

}
