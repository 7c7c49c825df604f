/*
 * Checks two kinds of passing messages in a scene: banners that come one after another, and
 * notices that stack up. Both are read back from the children of the scene's layer with a given z.
 */
#include "ui/notices/notices.h"
#include "ui/screen_fixture.h"

namespace vq
{

class NoticesTest : public ScreenTest
{
protected:
    NoticesTest() { game->scenes.replaceScene(std::make_unique<BaseScene>(*game, "CityScene")); }
    const auto& shown(SceneManager::Level level = SceneManager::TOP_LEVEL_1)
    {
        const auto& all = game->scenes.getScene()->children();
        // Searches from the back, so the last child with this z counts; there must be one, as the
        // result is dereferenced at once.
        return (*std::find_if(all.rbegin(), all.rend(), [level](const auto& it) { return it->z() == level; }))
            ->children();
    }
};

TEST_F(NoticesTest, oneBannerWaitsBehindAnotherAndTheRestIsDropped)
{
    for (const char* text : {"Ann", "Bob has helped you", "Cid"})
        showGuildMsg(*game, text);
    ASSERT_EQ(shown().size(), 1u);
    const float first = shown().front()->size().width;
    pass(4);
    ASSERT_EQ(shown().size(), 1u);
    EXPECT_GT(shown().front()->size().width, first + 50);
    pass(3);
    EXPECT_TRUE(shown().empty());
}

TEST_F(NoticesTest, earlierOnesMakeRoomUnderTheWindowsAndAllGoByThemselves)
{
    for (int i = 0; i < 4; ++i) {
        auto notice = std::make_unique<Node>();
        notice->size(200, 30);
        showNodeMsg(*game, std::move(notice));
    }
    pass(1.5);
    std::vector<long> heights;
    for (const auto& notice : shown(SceneManager::TOP_LEVEL_2))
        heights.push_back(std::lround(notice->pos().y));
    // Oldest first: the newest stands at 150, and the earlier ones have moved up.
    EXPECT_EQ(heights, (std::vector<long>{250, 230, 190, 150}));
    pass(4);
    EXPECT_TRUE(shown(SceneManager::TOP_LEVEL_2).empty());
}

}
