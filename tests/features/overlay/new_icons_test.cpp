#include "overlay/model/ui_mgr.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

using Icons = std::set<std::string>;

// Those that stand in sight of the city, by the level that brings them. What folds out behind "More" crowds nobody, and
// the offers beside the lord's head come and go.
std::map<int, Icons> iconsByLevel(Game& game)
{
    std::map<int, Icons> icons;
    for (const IconBar bar : {IconBar::top, IconBar::bottom, IconBar::left, IconBar::right})
        for (const std::string& key : game.unlocks.getKeyByDirection(bar, User::cityScene)) {
            const MainIcon* icon = game.device.tables.get<MainIcon>().find(key);
            if (icon && icon->channel.empty() && key != "SEVENDAY2") // which takes the place of the first seven days
                icons[game.unlocks.getConfigById(key).lord_lv].insert(key);
        }
    return icons;
}

}

TEST(NewIcons, comeOneAtATimeAndEachWithASentence)
{
    constexpr int usualLevelAfterADay = 20;
    Visit visit;
    Game& game = visit.game();
    for (const auto& [level, icons] : iconsByLevel(game)) {
        if (level > usualLevelAfterADay)
            continue;
        if (level == 1) {
            EXPECT_EQ(icons, (Icons{"BARRIERALL", "FORMATION", "HERO", "LORD", "PACK", "TASK"}));
            continue;
        }
        EXPECT_EQ(icons.size(), 1u) << "at level " << level << " comes more than " << *icons.begin();
        for (const std::string& key : icons) {
            EXPECT_TRUE(game.unlocks.getConfigById(key).reminder) << key;
            EXPECT_TRUE(game.routes.leadsAnywhere(key)) << key;
            EXPECT_TRUE(visit.device().language.hasKey("feature_use_" + key)) << key;
        }
    }
}

}
