/*
 * Draws formations on a slanted field of nine slots. slotStep() turns a slot's number into a
 * position, which the large board and the thumbnail both scale. FormationAreaPanel::lay() builds
 * the tiles, boxes and teams and has to run before show() and light(), which use the nodes it
 * made. show() then hands each slot's team to a DragHero, which draws three rows of figures, the
 * health and the number of soldiers.
 */
#include "formation/view/area.h"

namespace vq
{

namespace
{

// Neighbours in a row are 120 apart across and 60 in height. Slots straight above each other are
// 120 apart, so square boxes of 120 meet edge to edge.
constexpr Vec2 slotSpacing{120, 60};
constexpr Size boxSize{120, 120}; // so the boxes cover the field without a gap
// Teams are sorted by minus their height on the field, which stays within 120 either way, so the
// ground lies below them all.
constexpr int groundZ = -1000;

bool isFront(int slot)
{
    return slot <= 3;
}

std::string tileOf(int slot, bool red)
{
    return !isFront(slot) ? "formation_pos_rear" : red ? "formation_pos_enemy" : "formation_pos_front";
}

bool hasSoldiers(const TeamLook& team)
{
    return !team.soldier_id.empty() && team.soldier_id != Hero::noSoldiers;
}

}

// The bar and the badge are added to body_, and the count to badge_. Members are initialised in
// the order of their declaration, so the class has to declare them in this order too.
DragHero::DragHero(const Style& style)
    : style_(style), body_(add<Node>()),
      health_(body_.add<QEProgressBar>(QEProgressBar::Options{.color = style.red ? "red" : "green"})),
      badge_(body_.add<Sprite>("badge_red")),
      count_(badge_.add<QELabel>(TextOptions{.size = "qe_18", .face = "bold", .outline = "darkbrown"}))
{
    size(boxSize);
    body_.pos(boxSize.width / 2, boxSize.height / 2 - feetBelow).visible(false);
    for (int row = 0; row < teamRows; ++row) {
        Figure& figure = *(rows_[std::size_t(row)] = &body_.add<Figure>());
        figure.pos(placeOfRow(row)).z(-int(placeOfRow(row).y));
    }
    health_.size(64, 12).z(100);
    badge_.size(32, 32).pos(40, -22).z(100);
    count_.pos(16, 16);
}

Vec2 DragHero::placeOfRow(int row) const
{
    // Seen from the front, row 0 stands at (-40, -24), row 1 at (0, -4) and row 2 at (40, 16).
    // From behind, rows 0 and 2 change places.
    constexpr Vec2 step{40, 20};
    return step * float((1 - row) * (style_.front ? -1 : 1)) - Vec2{0, 4};
}

void DragHero::show(const std::optional<TeamLook>& team)
{
    team_ = team.value_or(TeamLook());
    body_.visible(team.has_value());
    if (!team)
        return;
    for (std::size_t row = 0; row < rows_.size(); ++row) {
        // The hero takes his own row and soldiers fill the other two. Without an id all three rows
        // are soldiers, and without soldiers the other rows stay hidden.
        const bool isHero = int(row) == team_.hero_pos && !team_.id.empty();
        const std::string model = isHero ? "M" + team_.id : hasSoldiers(team_) ? "M" + team_.soldier_id : "";
        Figure& figure = *rows_[row];
        // A figure is dressed only when its model changes, so a redraw doesn't restart its
        // movement. The skip differs by row, which keeps the soldiers of a team out of step.
        if (std::exchange(models_[row], model) != model && !model.empty())
            figure.costume(model, style_.red ? "red" : "blue")
                .face(style_.front ? Facing::front : Facing::back)
                .loop("stand")
                .skip(0.37 * double(row + model.size()));
        figure.visible(!model.empty()).setScale(isHero ? 1.08f : 1);
        // Soldiers fade only at a known number of 0; a missing number counts as a full team, for
        // the badge below as well.
        figure.opacity(!isHero && team_.soldier_num == 0 && style_.count ? 110 : 255);
    }
    health_.updateScale(float(team_.rate_hp.value_or(1)));
    health_.visible(style_.hp).pos(placeOfRow(team_.hero_pos) + Vec2{0, 122});
    badge_.visible(style_.count && team_.soldier_num.value_or(SOLDIER_MAX_NUM) < SOLDIER_MAX_NUM);
    count_.plain(std::to_string(team_.soldier_num.value_or(0)));
}

void DragHero::land()
{
    constexpr int tag = 1;
    body_.setScale(1.12f, 0.86f);
    body_.run(ease(Ease::backOut, scaleTo(0.25, 1)), tag);
    // hero_pos must be a row from 0 to 2, or at() throws.
    Figure& leader = *rows_.at(std::size_t(team_.hero_pos));
    leader.play("cheer", [&leader] { leader.loop("stand"); });
}

Vec2 slotStep(int slot, bool enemySide)
{
    // Slot 6 has lane 1 and depth 0, which gives (1, -1). For the enemy the depth is turned round:
    // slot 1 lies at (-2, 0) on the player's side and at (0, 2) on the other.
    const float lane = float((slot - 1) % 3 - 1), depth = float((slot - 1) / 3 - 1) * (enemySide ? 1 : -1);
    return {lane + depth, depth - lane};
}

void FormationAreaPanel::lay(const DragHero::Style& style)
{
    style_ = style;
    for (int id = 1; id <= formationSlots; ++id) {
        const Vec2 step = slotStep(id, style.front);
        const Vec2 ground{step.x * slotSpacing.x, step.y * slotSpacing.y};
        Slot& slot = at(id);
        slot.tile = &add<Sprite>(tileOf(id, style.red));
        slot.tile->pos(ground).z(groundZ);
        if (isFront(id))
            add<Sprite>("formation_pos_arrow").pos(ground).rotation(style.front ? 180 : 0).z(groundZ + 1);
        slot.light = &add<Sprite>("formation_pos_col");
        slot.light->pos(ground).z(groundZ + 2).visible(false);
        slot.box = &add<Node>().size(boxSize).name(fmt::format("slot{}", id));
        // A team's feet are drawn feetBelow under the middle of its box, so the box is raised by
        // as much to set them on the tile.
        slot.box->pos(ground + Vec2{0, DragHero::feetBelow}).z(-int(ground.y));
        slot.team = &add<DragHero>(style);
        slot.team->pos(slot.box->pos()).z(slot.box->z() + 1);
    }
}

void FormationAreaPanel::show(const std::map<int, TeamLook>& teams)
{
    // Goes through all nine slots, not just the given teams, so that a slot which has become empty
    // is cleared and its tile loses the mark for lacking soldiers.
    for (int id = 1; id <= formationSlots; ++id) {
        const auto team = teams.contains(id) ? std::optional(teams.at(id)) : std::nullopt;
        const bool lacks = team && !style_.red && team->soldier_num.value_or(SOLDIER_MAX_NUM) < SOLDIER_MAX_NUM;
        at(id).team->show(team);
        at(id).tile->picture(lacks ? "formation_pos_lack" : tileOf(id, style_.red));
    }
}

void FormationAreaPanel::light(int slot, bool over)
{
    at(slot).light->visible(over);
}

void showThumb(Node& room, const EnemyFormation& enemy)
{
    constexpr Vec2 spacing{33, 19};
    room.removeAllChildren();
    for (int id = 1; id <= formationSlots; ++id) {
        const Vec2 step = slotStep(id, true);
        const Vec2 ground{room.size().width / 2 + step.x * spacing.x, room.size().height / 2 - 8 + step.y * spacing.y};
        const auto team = enemy.teams.find(id);
        Sprite& tile = room.add<Sprite>(tileOf(id, true));
        tile.setScale(0.28f, 0.32f).pos(ground).z(groundZ).opacity(team == enemy.teams.end() ? 110 : 255);
        if (team == enemy.teams.end())
            continue;
        const TeamLook& look = team->second;
        // A team with neither hero nor soldiers keeps its bright tile but gets no head. One
        // without a hero shows its soldiers' picture instead.
        if (look.id.empty() && !hasSoldiers(look))
            continue;
        Node& head = room.add<Node>().pos(ground + Vec2{0, 13}).z(-int(ground.y));
        head.add<Sprite>("formation_thumb_frame");
        head.add<Sprite>("avatar_" + (look.id.empty() ? look.soldier_id : look.id)).size(30, 30);
    }
}

}
