#pragma once

#include "city/model/city_mgr.h"
#include "ui/named.h"
#include "ui/view.h"

namespace vq
{

// A window of the city. It is drawn anew, once a frame at most, when the city or the purse has changed.
class CityDialog : public View
{
public:
    void prepare() override;

protected:
    CityDialog(Game& its, std::string layoutName);

    virtual void redraw() = 0;
    void redrawSoon();
    // Closes the window: the `then` of a request after whose success the window isn't needed any more.
    CityMgr::Then closing();
    // The layout's buttons "left" and "right" lead to what a list hides on those sides. They come and go when the list
    // is scrolled. Call showArrows when it has been filled anew.
    void addArrows(UIScrollView& list);
    void showArrows(const UIScrollView& list);

    CityMgr& city;
};

std::string buildingName(std::string_view kind);
std::string soldierName(std::string_view id);
std::string technologyName(std::string_view id);
std::string resourceName(std::string_view letter);
// 0.125 is "12.5%".
std::string percent(double share);
// Markup.
std::string coloured(std::string_view colour, std::string_view text);

// Shows a picture as large as fits into a room.
void fitPicture(Sprite& sprite, std::string_view name, Size room);
std::string pictureOf(const TechRow& technology);

// The castle has risen from one level to another. Where the story has a line for that, it has a moment of its own.
void celebrateCastle(Game& game, int before, int now);

// Each file of dialogs adds its own.
void registerBuildingDialogs(Features& features);
void registerBarracks(Features& features);
void registerArmyDialogs(Features& features);
void registerTrainingGround(Features& features);
void registerHospital(Features& features);
void registerInstitute(Features& features);
void registerExpPool(Features& features);
void registerUseItem(Features& features);
void registerCastleDialogs(Features& features);
void registerCastleMoment(Features& features);
void registerCityNotices(Features& features);

}
