#include "core/days.h"
#include "launch/rules/actions.h"
#include "tour/walk.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

constexpr double flight = 4; // until a reward has flown to its place

// The window of a young realm, page by page.
void newRealm(Visit& visit)
{
    visit.tap("server", 1.5);
    visit.picture("card");
    for (const char* tab : {"lord_lv", "B1_lv", "D_payment", "barrier_challenge", "isres_medal", "dungeon_rank",
                            "Invitation_tips4", "activation_code"}) {
        visit.tapTab(tab);
        visit.picture(tab);
    }
    visit.tapTab("lord_lv");
    visit.tap("steps/6/claim", flight);
    visit.picture("claimed");
}

// The races, and the other pages among the activities.
void races(Visit& visit)
{
    visit.tap("activity_gather", 1.5);
    for (int turn = 0; turn < 4; ++turn)
        visit.tap("later");
    visit.tap("NEW_SERVER");
    visit.picture("lords");
    visit.tap("step_1/claim", flight);
    visit.picture("claimed");
    for (const char* race : {"3", "5", "6"}) {
        visit.tapTab(fmt::format("news_activity_type_{}", race));
        visit.picture(race);
    }
    visit.tap("SERVER_START");
    visit.picture("opening-days");
    visit.tap("FOURTEEN_PAYMENT");
    visit.picture("top-ups");
    visit.tap("MONTH_CARD");
    visit.picture("cards");
    visit.tap("card_normal/act");
    visit.tap("btn_msgbox_confirm", flight);
    visit.picture("card-bought");
    visit.tap("card_normal/act", flight);
    visit.picture("card-share");
    for (int turn = 0; turn < 6; ++turn)
        visit.tap("later");
    visit.tap("INVITE");
    visit.picture("invite");
    visit.tap("GIFT_CODE");
    visit.picture("code");
}

// The seventh day's gift, which is there until midnight, and a code that works and one that doesn't.
void gifts(Visit& visit)
{
    visit.pass(6 * secondsADay);
    visit.game().routes.goTo("activity_gather", {{"tabIndex", "SERVER_START"}});
    visit.wait(1.5);
    visit.picture("day");
    visit.tap("claim", flight);
    visit.picture("claimed");
    for (int turn = 0; turn < 6; ++turn)
        visit.tap("later");
    visit.tap("GIFT_CODE");
    visit.part<QETextInput>("gift_code").setText("ringthebell");
    visit.tap("gift_send");
    visit.picture("code");
    visit.wait(flight);
    visit.part<QETextInput>("friend_code").setText("D86HUY");
    visit.tap("friend_send");
    visit.picture("no-code");
}

// A friend has come: the chest for him, his level's reward, and a word to cheer him on.
void friends(Visit& visit)
{
    visit.ask(action::viewInvitations.name);
    visit.pass(5 * secondsADay);
    visit.tap("server", 1.5);
    visit.tapTab("Invitation_tips4");
    visit.picture("");
    visit.tap("box_1", flight);
    visit.tap("claim_level", flight);
    visit.picture("claimed");
    visit.tap("friends");
    visit.picture("list");
    visit.tap("friend_0/cheer");
    visit.picture("cheered");
}

// From a race to the place where it is won.
void ways(Visit& visit)
{
    const auto go = [&visit](const char* race, const char* step, const char* name) {
        visit.game().routes.goTo("activity_gather", {{"tabIndex", "NEW_SERVER"}});
        visit.wait(1.5);
        visit.tapTab(fmt::format("news_activity_type_{}", race));
        visit.tap(fmt::format("steps/{}/go", step), 6);
        visit.picture(name);
    };
    go("3", "3", "castle");
    visit.tap("frame_close");
    go("2", "2", "campaign");
}

// The fourteen days are over: the ranking is decided, what was earned waits for two more days, and then all is gone.
void end(Visit& visit)
{
    visit.pass(14 * secondsADay);
    visit.tap("server", 1.5);
    visit.tapTab("dungeon_rank");
    visit.picture("ranking");
    visit.tap("claim", flight);
    visit.picture("prize");
    visit.tapTab("D_payment");
    visit.picture("top-ups");
    visit.tap("frame_close");
    visit.game().routes.goTo("activity_gather", {{"tabIndex", "NEW_SERVER"}});
    visit.wait();
    visit.picture("races");
    visit.tap("frame_close");
    visit.pass(2 * secondsADay);
    visit.picture("icon-gone");
}

const Walk walks[] = {{"launch", "pioneer", newRealm},    {"launch-races", "pioneer", races},
                      {"launch-gifts", "pioneer", gifts}, {"launch-friends", "pioneer", friends},
                      {"launch-ways", "pioneer", ways},   {"launch-end", "pioneer", end}};

}

}
