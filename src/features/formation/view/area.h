#pragma once

#include "formation/rules/formation.h"
#include "scene/figure.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

// One team on a slot: its hero in his row, and a soldier in each of the other two.
class DragHero final : public Node
{
public:
    struct Style {
        bool front = false; // it faces the player
        bool red = false;
        bool hp = false;    // a bar above the hero
        bool count = false; // of the soldiers, where they are too few
    };
    explicit DragHero(const Style& style);

    // Without a team it shows nothing.
    void show(const std::optional<TeamLook>& team);
    const std::string& hero() const { return team_.id; }
    // It has just been put down.
    void land();

    // Of its feet below its centre: a finger takes it by the body.
    static constexpr float feetBelow = 24;

private:
    Vec2 placeOfRow(int row) const;

    Style style_;
    TeamLook team_;
    Node& body_;
    std::array<Figure*, teamRows> rows_{};
    std::array<std::string, teamRows> models_;
    QEProgressBar& health_;
    Sprite& badge_;
    QELabel& count_;
};

// Where a slot lies from the middle one, in steps. The front slots of two sides face each other.
Vec2 slotStep(int slot, bool enemySide);

// The nine slots of one side, seen from above and aslant. Its position is that of the middle one.
class FormationAreaPanel final : public Node
{
public:
    struct Options {
        static void fields(auto&) {}
    };
    explicit FormationAreaPanel(const Options&) {}

    // Lays the slots, named "slot1" to "slot9", in the orientation of the style's teams.
    void lay(const DragHero::Style& style);
    void show(const std::map<int, TeamLook>& teams);
    // A dragged team is over it.
    void light(int slot, bool over);

    Node& box(int slot) { return *at(slot).box; }
    DragHero& team(int slot) { return *at(slot).team; }

private:
    struct Slot {
        Node* box = nullptr;
        Sprite *tile = nullptr, *light = nullptr;
        DragHero* team = nullptr;
    };
    Slot& at(int slot) { return slots_.at(std::size_t(slot - 1)); }

    std::array<Slot, formationSlots> slots_;
    DragHero::Style style_;
};

// An enemy's formation in small: a head on each slot that is taken.
void showThumb(Node& room, const EnemyFormation& enemy);

}
