#include "city/model/city_mgr.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

int slotOf(Visit& visit, const std::string& kind)
{
    return visit.get<CityMgr>().town().slotOf(kind);
}

// Taps a building, and then the button of its ring that has this caption.
void enter(Visit& visit, const std::string& kind, const std::string& caption)
{
    CityMgr& city = visit.get<CityMgr>();
    visit.views().closeAll();
    const std::map<std::string, std::string> bySlot{
        {"word_upgrade", "BuildLvUpCommonView"}, {"word_explain", "QEBuildInfo"}, {"word_gI", "BarracksView"}};
    const std::map<std::string, std::string> plain{{"warChariot_armyDetails", "ArmyCountView"},
                                                   {"word_training", "TrainingGroundView"},
                                                   {"hospital_treatment", "HospitalView"},
                                                   {"word_study", "InstituteView"},
                                                   {"word_practice", "UnitingView"}};
    if (bySlot.contains(caption))
        city.openView("view." + bySlot.at(caption), slotOf(visit, kind));
    else if (plain.contains(caption))
        city.openView("view." + plain.at(caption));
    else if (caption == "word_gain")
        city.openBuffs();
    else
        city.openResProduct();
    visit.wait();
}

void confirm(Visit& visit)
{
    visit.tap("btn_msgbox_confirm");
}

void levels(Visit& visit)
{
    enter(visit, "B1", "word_upgrade");
    visit.tap("start", 0.2);
    visit.picture("short");
    visit.tap("needs/1/more");
    visit.picture("packs");
    visit.tap("items/0/use");
    visit.picture("packs-count");
    visit.tap("ok", 0.4);
    visit.picture("packs-used");
    visit.wait(2);
    enter(visit, "B4", "word_upgrade");
    visit.picture("producer");
    visit.tap("start");
    enter(visit, "B20", "word_upgrade");
    visit.picture("builders-busy");
    visit.tap("needs/4/go");
    visit.picture("speed-up");
    visit.tap("items/0/use");
    visit.tap("ok");
    enter(visit, "B1", "word_explain");
    visit.picture("about-castle");
    enter(visit, "B3", "word_explain");
    visit.picture("about-producer");
    visit.tap("demolish");
    visit.picture("pull-down");
    confirm(visit);
}

void barracks(Visit& visit)
{
    enter(visit, "B7", "word_gI");
    visit.picture("");
    visit.tap("cards/3/detail");
    visit.tap("features/0");
    visit.picture("details");
    visit.tap("fire");
    visit.picture("dismiss");
    visit.tap("dismiss");
    visit.tap("frame_close");
    visit.tap("btn_camp_train");
    enter(visit, "B7", "word_gI");
    visit.picture("training");
    visit.tap("now");
    visit.picture("finish");
    confirm(visit);
    enter(visit, "B14", "warChariot_armyDetails");
    visit.picture("army");
}

void trainingGround(Visit& visit)
{
    enter(visit, "B23", "word_training");
    visit.picture("");
    visit.tap("cards/0/upgrade");
    visit.picture("next-level");
    visit.tap("start");
    visit.picture("rising");
    visit.tap("frame_close");
    visit.picture("busy");
}

void hospital(Visit& visit)
{
    enter(visit, "B14", "warChariot_armyDetails");
    visit.picture("army");
    visit.tap("hospital");
    visit.picture("");
    visit.tap("start");
    visit.open("app.city.view.HospitalView");
    visit.picture("healing");
    visit.tap("now");
    confirm(visit);
    visit.open("app.city.view.HospitalView");
    visit.picture("empty");
}

void research(Visit& visit)
{
    enter(visit, "B19", "word_study");
    visit.picture("");
    visit.tap("TC1");
    visit.picture("learned");
    visit.tap("frame_close");
    visit.tapTab("word_military");
    visit.tap("TC12");
    visit.picture("conditions");
    visit.tap("frame_close");
    visit.tap("TC9");
    visit.tap("start");
    visit.picture("military");
    visit.tap("TC9");
    visit.picture("underway");
    visit.tap("frame_close");
    visit.tap("TC3");
    visit.picture("one-at-a-time");
}

void castle(Visit& visit)
{
    enter(visit, "B1", "word_resource");
    visit.tap("resources/1");
    visit.picture("production");
    enter(visit, "B1", "word_gain");
    visit.tap("buffs/2/use");
    visit.picture("boosts");
    enter(visit, "B16", "word_practice");
    visit.tap("heroes/3", 0.6);
    visit.picture("spring");
    visit.wait(2);
    visit.tap("frame_close");
    visit.tap("addEnergy");
    visit.picture("stamina");
}

void newcomer(Visit& visit)
{
    enter(visit, "B14", "warChariot_armyDetails");
    visit.picture("no-army");
    enter(visit, "B1", "word_upgrade");
    visit.picture("castle");
    enter(visit, "B1", "word_resource");
    visit.picture("no-production");
    enter(visit, "B1", "word_gain");
    visit.picture("boosts");
}

void rating(Visit& visit)
{
    visit.open("app.city.view.EvaluateView");
    visit.picture("");
    visit.tap("like");
    visit.tap("star4", 0.2);
    visit.picture("stars");
}

const Walk walks[] = {
    {"town-levels", "city_young", levels},    {"town-barracks", "lord60", barracks},
    {"town-drill", "lord60", trainingGround}, {"town-hospital", "city_young", hospital},
    {"town-research", "lord60", research},    {"town-castle", "city_busy", castle},
    {"town-new", Walk::guest, newcomer},      {"town-rating", "lord60", rating},
};

}

}
