/*
 * Scripted walks through the gem workshop, which tap parts of the screen by their paths and take
 * named pictures on the way. The table at the end gives each walk its name, the state it starts
 * from and the function that runs it. The small functions are steps that the walks share or string
 * together.
 */
#include "tour/walk.h"

namespace vq
{

namespace
{

void enterWorkshop(Visit& visit)
{
    visit.tap("lord");
    visit.tap("to_gem");
}

// On the window's lower edge, whatever the screen.
void leaveTips(Visit& visit)
{
    visit.tapAt(visit.game().stage.centre() - Vec2{0, 300});
}

void setAndBuy(Visit& visit)
{
    visit.picture("empty-sockets");
    visit.tap("strip/GEM1_4", 2.5);
    visit.tap("strip/GEM3_6", 2.5);
    visit.tap("strip/GEM2_4", 0.5);
    visit.picture("set");
    // The picture was taken after a shorter pause than the other gems got, so the rest of the
    // waiting follows here.
    visit.wait(2.5);
    visit.tap("sockets/1", 2.5);
    visit.tap("work/piece");
    visit.picture("tips");
    leaveTips(visit);
    visit.tap("work/buy");
    visit.tap("gems/0/slider");
    visit.picture("buy");
    visit.tap("buy");
    visit.tap("frame_close", 2);
}

void compose(Visit& visit)
{
    visit.tapTab("word_synthesis");
    visit.tap("fewer");
    visit.picture("compose");
    visit.tap("compose", 2.5);
    visit.tap("grades/0");
    visit.tap("grades/3");
    visit.tap("grades/4");
    visit.picture("one-short");
    visit.tap("more_4");
    visit.picture("ways");
    // Closes the last window, since `forge` goes on with a tap on a tab.
    visit.tap("frame_close");
}

void forge(Visit& visit)
{
    visit.tapTab("forge_tips11");
    visit.tap("upgrade/go", 0.3);
    visit.picture("forged");
    visit.wait(2.5);
    visit.tap("svip");
    visit.picture("svip");
    leaveTips(visit);
    visit.tap("rapid");
    visit.tap("higher");
    visit.picture("rapid");
    visit.tap("confirm", 3);
    visit.tap("pieces/worn2");
    visit.picture("finest");
}

// The three parts run in one visit, each from where the one before has left the window.
void jeweller(Visit& visit)
{
    enterWorkshop(visit);
    setAndBuy(visit);
    compose(visit);
    forge(visit);
}

void withNothing(Visit& visit)
{
    enterWorkshop(visit);
    visit.picture("sockets");
    visit.tapTab("word_synthesis");
    visit.picture("compose");
}

void withoutEquipment(Visit& visit)
{
    enterWorkshop(visit);
    visit.picture("sockets");
    visit.tapTab("forge_tips11");
    visit.picture("forge");
}

void withFullSockets(Visit& visit)
{
    enterWorkshop(visit);
    visit.tap("strip/GEM1_1", 0.5);
    visit.picture("refused");
    visit.wait(2.5);
    visit.tap("work/piece");
    visit.picture("tips");
    leaveTips(visit);
    visit.tapTab("forge_tips11");
    visit.picture("forge");
}

void switchedOff(Visit& visit)
{
    // Set before the game is entered, which is why this walk begins at the sign-in.
    visit.configure({{"CLOSE_GEM_Entrance", true}});
    visit.enter("jeweller");
    visit.tap("lord");
    visit.tap("slot_2");
    visit.picture("tips");
}

const Walk gemWalks[] = {{"gems", "jeweller", jeweller},
                         {"gems-none", "noGems", withNothing},
                         {"gems-no-pieces", "noPieces", withoutEquipment},
                         {"gems-full", "fullSockets", withFullSockets},
                         {"gems-off", Walk::atSignIn, switchedOff}};

}

}
