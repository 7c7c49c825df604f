/*
 * Turns drags and taps on the slots and the heroes' list into edits of the lineup, and draws the
 * slots from the lineup again. Touch events come to hear, which asks mayLift before a team is
 * lifted, hands a landing to drop and a click to tap. No figure is moved to another slot by hand:
 * the lineup's edited signal leads to refresh, which gives the area the whole placement. What the
 * guide permits stays in guide_, set by doGuide and consulted by mayLift, drop and tap.
 */
#include "formation/view/board.h"

namespace vq
{

FormationBoard::FormationBoard(Game& game, Lineup& lineup, FormationAreaPanel& area)
    : game_(game), lineup_(lineup), area_(area)
{
    for (int slot = 1; slot <= formationSlots; ++slot) {
        // The area must be laid before this, since its box and team pointers are null until then.
        // The figure goes to the drag item, but the area keeps its pointer, through which drop
        // still reaches it.
        QEDragItem& item = addDragItem(area.box(slot), area.team(slot).detach(), FMT_BOX);
        item.index = slot;
        item.lit = [&area, slot](bool over) { area.light(slot, over); };
    }
    registerStateChange([this](const Event& event) { return hear(event); });
    lineup.edited.bind(*this, [this] { refresh(); });
    refresh();
}

void FormationBoard::addHead(ListRow& row)
{
    // A row can be shown many times, so a head that is already a drag item is passed over.
    if (Node& head = row.part<Node>("head"); !find(head))
        addDragItem(head, std::make_unique<DragHero>(DragHero::Style()), LIST_HERO);
}

void FormationBoard::refresh()
{
    std::map<int, TeamLook> teams;
    for (const auto& [slot, hero] : lineup_.placed())
        teams[slot] = lookOf(lineup_.heroes().at(hero));
    area_.show(teams);
}

std::string FormationBoard::heroOn(const QEDragItem& item) const
{
    // A list item finds its hero by the key of the row around it, a slot's item by its number in
    // the present placement. An empty slot gives an empty string.
    if (item.group == LIST_HERO)
        return static_cast<const ListRow*>(item.getDragBox()->parent())->key();
    return lineup_.placed().contains(item.index) ? lineup_.placed().at(item.index) : "";
}

bool FormationBoard::hear(const Event& event)
{
    QEDragItem& item = event.dragItem;
    auto* carried = item.group == LIST_HERO ? static_cast<DragHero*>(item.getDragObj()) : nullptr;
    switch (event.step) {
    case Step::eDragUpBefore:
        return mayLift(item);
    case Step::eDragMoveBefore:
        if (carried)
            carried->show(lookOf(lineup_.heroes().at(heroOn(item))));
        break;
    case Step::eDragDownBefore:
        if (event.tagItem)
            drop(item, *event.tagItem);
        break;
    case Step::eDragOnClicked:
        tap(item);
        break;
    default:
        break;
    }
    return false;
}

bool FormationBoard::mayLift(QEDragItem& item)
{
    const std::string hero = heroOn(item);
    // A hero who stands on the field can't be lifted from the list as well, or he would be carried
    // from two places.
    if (hero.empty() || (item.group == LIST_HERO && lineup_.slotOf(hero) != 0))
        return false;
    if (guide_.bGuide && ((guide_.org_pos != 0 && item.index != guide_.org_pos) ||
                          (!guide_.org_hero_id.empty() && hero != guide_.org_hero_id)))
        return false;
    if (!lineup_.hasFallen(hero))
        return true;
    game_.prompts->showMsg("Expedition_tips13");
    return false;
}

// However a touch ends, a team from the list is back in its head then, and unseen.
void FormationBoard::touchEnded(const Touch& touch)
{
    QEDragForFormation::touchEnded(touch);
    for (const auto& item : getDragItems())
        if (item->group == LIST_HERO && item->getDragObj())
            static_cast<DragHero*>(item->getDragObj())->show({});
}

void FormationBoard::drop(const QEDragItem& from, const QEDragItem& to)
{
    // The hero is looked up at the drop, not remembered from the lift, so a lineup that changed in
    // between is respected.
    const std::string hero = heroOn(from);
    if (hero.empty()) // a second finger has turned to another formation
        return;
    if (to.group == RECYCLE_BOX && from.group == FMT_BOX && !guide_.bGuide)
        return lineup_.remove(hero);
    if (to.group != FMT_BOX)
        return;
    // With guide_step 2 and tag_pos 5, a hero from the list counts on slot 5 only; on slot 4, or
    // from another slot, nothing happens.
    if (guide_.bGuide && ((guide_.tag_pos != 0 && to.index != guide_.tag_pos) ||
                          from.group != (guide_.guide_step == 2 ? LIST_HERO : FMT_BOX)))
        return;
    if (!lineup_.place(hero, to.index))
        return game_.prompts->showMsg(limitTip(game_.device.tables, lineup_.limit()));

    area_.team(to.index).land();
    game_.device.music.playEffect("click_formation");
    if (from.group == LIST_HERO) {
        voice_.stop();
        voice_ = game_.device.music.playEffect(hero);
    }
    if (guide_.bGuide)
        game_.events.dispatchEvent({fmt::format("FormationMoveEnd_{}", guide_.guide_step)});
}

void FormationBoard::tap(const QEDragItem& item)
{
    const std::string hero = heroOn(item);
    if (hero.empty())
        return;
    if (lineup_.slotOf(hero) == 0)
        return game_.prompts->showMsg("formation_drag");
    if (guide_.bGuide)
        return;
    if (item.group == LIST_HERO)
        lineup_.remove(hero);
    else
        teamTapped.raise(hero);
}

void FormationBoard::doGuide(const FormationGuide& guide, const Node* origin)
{
    guide_ = guide;
    for (const Weak<Node>& node : {guideMask_, finger_})
        if (node)
            node->removeSelf();
    if (!guide.bGuide)
        return;
    // The mask lies one step below the board, at 9 for a board at 10, so it stops touches for what
    // is beneath while the board still gets its own.
    guideMask_ = parent()->add<Node>().anchor(0, 0).size(size()).pos(pos()).z(z() - 1);
    guideMask_->stopTouches();
    if (!origin && guide.org_pos != 0)
        origin = &area_.box(guide.org_pos);
    if (!origin || guide.tag_pos == 0)
        return;

    // The origin may sit in a list row with another parent, so both ends go through world
    // coordinates into the board's.
    const Vec2 from = fromWorld(origin->worldPos()), to = fromWorld(area_.box(guide.tag_pos).worldPos());
    finger_ = add<Node>();
    for (const auto& [name, end] : {std::pair("guide_from", from), std::pair("guide_to", to)})
        finger_->add<Sprite>("formation_guide_ring").size(guide.circle_dia, guide.circle_dia).pos(end).name(name);
    finger_->add<Sprite>("hand")
        .anchor(0.3f, 0.9f)
        .pos(from)
        .run(forever(
            sequence(fadeIn(0.2), ease(Ease::sineInOut, moveTo(0.9, to)), wait(0.2), fadeOut(0.2), moveTo(0, from))));
}

}
