/*
 * Walks through the test battle panel, the formation editor, the soldier chooser and the rules,
 * and takes a picture of each.
 */
#include "test_battle/model/debug_mgr.h"
#include "tour/formation_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk panels{"test-battle", "lord60", [](Visit& visit) {
                      visit.open(DebugMgr::panel);
                      visit.tap("switch");
                      visit.picture("panel");
                      visit.tap("own");
                      // Frees a square first: the editor refuses a seventh hero on an empty one.
                      visit.tap("square6");
                      dragTeam(visit, "strip/6", "square8");
                      visit.picture("editor");
                      visit.tap("strip/1");
                      visit.picture("soldiers");
                      visit.tap("frame_close");
                      visit.tap("rules");
                      visit.picture("rules");
                  }};

}

}
