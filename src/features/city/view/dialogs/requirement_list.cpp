/*
 * Shows a plan's requirements as rows, leads the player to where an unmet one can be met, and
 * explains why a plan can't start. show copies the requirements into entries_ under their
 * positions, and the list fills its rows from there. check finds the first unmet requirement in
 * the plan and uses the same positions to make its row blink. So show has to come before check,
 * with the same requirements in the same order.
 */
#include "city/view/dialogs/requirement_list.h"

#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/jobs.h"
#include "city/view/map/building_look.h"
#include "scene/shapes.h"
#include "ui/look.h"
#include "ui/widgets/countdown.h"

namespace vq
{

namespace
{

using Kind = Requirement::Kind;

constexpr float rowHeight = 44, rowGap = 4;
constexpr float resourceWidth = 200; // at the least; as many as fit share a row

// Whatever isn't a resource, the lord or a technology is taken for a building.
std::string nameOf(const Requirement& one)
{
    return one.kind == Kind::resource     ? resourceName(one.id)
           : one.kind == Kind::lord       ? tr("word_feudalLord")
           : one.kind == Kind::technology ? technologyName(one.id)
                                          : buildingName(one.id);
}

// Only research and building have words of their own; any other job names its soldier. A building
// with an amount of 1 is under construction, from 2 on it is being upgraded.
std::string wordsOf(const Job& inTheWay)
{
    if (inTheWay.kind == JobKind::research)
        return tr("word_beingStudied", technologyName(inTheWay.subject));
    if (inTheWay.kind != JobKind::build)
        return tr("castle_nUpgrade", soldierName(inTheWay.subject));
    const std::string name = buildingName(inTheWay.subject);
    return tr(inTheWay.amount > 1 ? "castle_nUpgrade" : "word_UnderConstruction", name);
}

std::string wordsOf(const Requirement& one)
{
    if (one.kind == Kind::busy)
        return wordsOf(one.inTheWay);
    return one.kind == Kind::resource ? convertNumber(double(one.need)) : tr("city_at_level", nameOf(one), one.need);
}

std::string iconOf(Game& game, const Requirement& one)
{
    const CityTables& tables = game.get<CityMgr>().town().tables;
    if (one.kind == Kind::resource)
        return one.id + "_40_40";
    if (one.kind == Kind::lord)
        return "mLord_press";
    // The id decides here, not the kind: technologies are tried first, then buildings, and an id
    // in neither table gets an avatar.
    if (const TechRow* technology = tables.technology(one.id))
        return pictureOf(*technology);
    return tables.building(one.id) ? buildingIcon(game.device.tables, one.id, int(one.need)) : "avatar_" + one.id;
}

}

RequirementList::RequirementList(const Options&)
    : QEScrollList({.row = "requirement_row", .gap = {rowGap, rowGap}, .bounce = false, .bar = true})
{
}

void RequirementList::show(Game& game, const Plan& plan)
{
    std::map<int, Requirement> fresh;
    for (const Requirement& one : plan.requirements)
        fresh.emplace(int(fresh.size()), one);
    entries_.updateTo(std::move(fresh));
    // The list is bound to entries_ only once; later calls just update them. The exchange sets
    // game_ before the first fill, which needs it.
    if (!std::exchange(game_, &game))
        QEScrollList::show(entries_, [this](ListRow& row, const Requirement& one) { fill(row, one); });
}

void RequirementList::fill(ListRow& row, const Requirement& one)
{
    // Resources at a width of 620: floor(620 / 200) = 3 across, each floor(624 / 3 - 4) = 204
    // wide, and 3 * 204 + 2 * 4 = 620 again. A list narrower than 200 still gets one across.
    const float across = one.kind == Kind::resource ? std::max(std::floor(size().width / resourceWidth), 1.f) : 1;
    row.size(std::floor((size().width + rowGap) / across - rowGap), rowHeight);
    fitPicture(row.picture("icon"), iconOf(*game_, one), {38, 38});
    const bool busy = one.kind == Kind::busy;
    row.label("words").plain(wordsOf(one)).shrink(row.size().width - (busy ? 190 : 104));
    row.label("words").color(colorOf(one.met ? "brown" : "red"));
    row.picture("met").visible(one.met);
    row.part<QECountdown>("left").visible(busy);
    if (busy)
        row.part<QECountdown>("left").until(game_->serverTime, double(one.inTheWay.end));
    // At most one button shows: none for a met condition or for the lord, "more" for a resource,
    // "go" for the rest.
    const std::string_view way = one.met || one.kind == Kind::lord ? "" : one.kind == Kind::resource ? "more" : "go";
    for (const std::string_view name : {"more", "go"})
        row.button(name).onClicked([this, one] { follow(one); }).visible(name == way);
}

void RequirementList::follow(const Requirement& one)
{
    CityMgr& city = game_->get<CityMgr>();
    if (one.kind == Kind::resource)
        return city.openLackResView(one.id, one.need);
    if (one.kind == Kind::busy)
        return city.openSpeedUpView(one.inTheWay);
    // A listener may close or refill the list, and the reference leads into a button's handler.
    // From here on only locals are used.
    const Requirement chosen = one;
    followed.raise(chosen);
    if (chosen.kind == Kind::building)
        city.openBuildSelectView(chosen.id);
}

bool RequirementList::check(const Plan& plan, bool forDiamonds, const char* instead)
{
    const Requirement* unmet = plan.firstUnmet(forDiamonds);
    if (!unmet)
        return true;
    // The pointer leads into the plan's own requirements, so the difference is the position, which
    // is also the row's key: the third one gives 2.
    blinkAt(int(unmet - plan.requirements.data()));
    // The order matters: inHouse comes before the caller's text, and that text replaces the offer
    // of a second crew as well as the messages below.
    if (unmet->inHouse)
        game_->prompts->showMsg("city_busy");
    else if (instead)
        game_->prompts->showMsg(instead);
    else if (unmet->kind == Kind::busy)
        openBuyQueueView(*game_);
    else if (unmet->kind == Kind::resource)
        game_->prompts->showMsg(tr("castle_name_B2", nameOf(*unmet)));
    else
        game_->prompts->showMsg(tr("castle_name_B1", nameOf(*unmet), unmet->need));
    return false;
}

void RequirementList::blinkAt(int place)
{
    // One outline at a time: tapping again while it blinks adds no second one.
    if (highlight_)
        return;
    scrollToItem(std::to_string(place));
    ListRow* row = getItem(std::to_string(place));
    if (!row)
        return;
    Box& outline = row->add<Box>(Size{row->size().width - 4, rowHeight - 4}, Color().withAlpha(0), 8.f);
    outline.border(colorOf("red"), 2).pos(row->size().width / 2, rowHeight / 2);
    outline.run(sequence(blink(3, 3), removal()));
    // Nothing here resets this: the outline removes itself after blinking, and the weak reference
    // must be empty again before the next one.
    highlight_ = &outline;
}

}
