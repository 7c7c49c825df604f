/*
 * Scripts four walks through the stable, in each of which a Visit taps named controls and asks for
 * pictures between the taps. All enter by enterStable and then go on to different depths, from a
 * mere look to training, advancing, the special mounts and a profile. The order of the steps
 * matters, as a tap needs what an earlier tap has opened.
 */
#include "lord/model/lord_mgr.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

void enterStable(Visit& visit)
{
    visit.tap("lord");
    visit.tap("to_mount");
}

void firstRide(Visit& visit)
{
    enterStable(visit);
    visit.picture("");
    visit.tap("btn_lord_mount_ride");
    visit.picture("ridden");
    visit.tap("strip/1");
    // A tap on a mount not yet chosen chooses it; a second tap on the same cell opens its tips.
    visit.tap("strip/1");
    visit.picture("next-grade");
}

void tooYoung(Visit& visit)
{
    enterStable(visit);
    visit.picture("");
}

void rider(Visit& visit)
{
    enterStable(visit);
    visit.tap("train");
    visit.picture("trained");
    visit.tap("rapid", 0.7);
    visit.picture("rapidly");
    visit.wait(6);
    visit.tap("advance", 0.3);
    visit.picture("advanced");
    visit.tapTab("mount_special");
    visit.picture("special");
    visit.tap("upgrade/go");
    visit.picture("exchange");
    visit.tap("accept", 1.5);
    visit.tap("upgrade/go", 1.5);
    visit.picture("star");
    visit.tap("frame_close", 4);
}

void master(Visit& visit)
{
    enterStable(visit);
    visit.picture("last-grade");
    visit.tapTab("mount_special");
    visit.picture("five-stars");
    visit.tap("strip/4");
    visit.tap("ride");
    visit.picture("limited");
    visit.tap("frame_close");
    // The uid is his own.
    visit.game().routes.goTo("check_lord", {{"fid_w", visit.get<UserLordMgr>().lord.uid}});
    visit.wait();
    visit.tapTab("word_MOUNT");
    visit.picture("profile");
}

const Walk walks[] = {{"mount-first", "firstRider", firstRide},
                      {"mount-young", "youngRider", tooYoung},
                      {"mount-rider", "rider", rider},
                      {"mount-master", "masterRider", master}};

}

}
