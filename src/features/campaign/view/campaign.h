#pragma once

#include "campaign/model/campaign_mgr.h"
#include "ui/widgets/red_dot.h"

namespace vq
{

void registerCampaign(Features& features);

// ---- For the campaign's windows

// What a window about one stage is opened with; without an id it is the lead stage.
struct AtStage {
    std::string stage_id;
    int times = 1; // battles of a sweep

    static void fields(auto& f) { f("stage_id", &AtStage::stage_id); }
};

// Whether stamina and the day's tries suffice for so many battles. If not, the player is offered more.
bool checkCanStartBattle(Game& game, const StageRow& stage, int count);
// The same with the horns for a sweep first; `bought` follows when he has bought those that were missing.
bool checkCanRaids(Game& game, const StageRow& stage, int count, Owner& owner, std::function<void()> bought);

RedDotId starBoxDot(const Chapter& chapter, int stars);
RedDotId bossBoxDot(const StageRow& stage);
// The red dots of all boxes of a chapter.
std::vector<RedDotId> getMapTileRdOptions(Tables& tables, const Chapter& chapter);

// ---- Also for the towers, the escort and the expedition

// Grey, and light enough to be made out on dark ground.
Filter lockedLook();
// Puts the parts of a layout file into a node.
void addLayout(Game& game, Node& node, const std::string& name);

// For a moment: what has been won stands in its light, and the player's flag comes down on it, at a place around the
// spot's origin.
void showConquest(Game& game, Node& spot, std::string_view picture, float scale, Vec2 pitch);

// ---- The campaign's parts

void registerDungeonMap(Features& features);
void registerChapterDetail(Features& features);
void registerStageDetail(Features& features);
void registerMoments(Features& features);

}
