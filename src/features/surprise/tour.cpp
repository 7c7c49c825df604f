/*
 * Follows a surprise box from the scene of its winning through the call for help, then goes on to
 * the list, buys a help and opens another box. Each tap relies on the view that the one before it
 * opened.
 */
#include "surprise/model/box_mgr.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk boxes{"surprise", "boxFinder", [](Visit& visit) {
                     MisteryBoxMgr& mgr = visit.get<MisteryBoxMgr>();
                     SurpriseBox won;
                     // Picks an own box of kind 3 that the player already has; if there are
                     // several, the last one counts.
                     for (const auto& [key, box] : mgr.boxes)
                         if (box.fid_w.empty() && box.box_id == 3)
                             won = box;
                     visit.stop(
                         "won", [&](Game& game) { game.scenes.openSeq("app.View.dungeon.MisteryBoxObtainEft", won); },
                         2);
                     visit.tap("glass", 1.5);
                     visit.picture("box");
                     visit.tap("ask");
                     visit.wait(400);
                     visit.picture("helped");
                     visit.tap("frame_close", 1.5);
                     visit.tap("boxes", 1.5);
                     visit.picture("all");
                     visit.tap("more");
                     visit.picture("more-helps");
                     visit.tap("btn_msgbox_confirm");
                     // Rows are named by owner and kind, so this is an own box of kind 1. The tap
                     // only opens its window, and the next one claims the goods.
                     visit.tap("own_box_1/claim", 1.5);
                     visit.tap("claim", 2);
                     visit.picture("opened");
                 }};

}

}
