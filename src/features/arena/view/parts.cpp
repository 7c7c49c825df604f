/*
 * Supplies the pieces that several arena windows draw: the sentence about a battle, the medal of a
 * place and the figure of a lord. The sentence is picked from a table by outcome and change of
 * places, and filled with names from nameIn(). A figure builds its labels once, and later only its
 * power and its marker change.
 */
#include "arena/view/parts.h"

namespace vq
{

namespace
{

struct Sentence {
    int win, rank_change;
    const char* key;
};
constexpr Size mostName{140, 40}; // two lines, where one would be tiny
constexpr Sentence sentences[] = {{ownCamp, ArenaBattle::placesStay, "arena_tips26"},
                                  {ownCamp, ArenaBattle::placesChange, "arena_tips27"},
                                  {enemyCamp, ArenaBattle::placesStay, "arena_tips28"},
                                  {enemyCamp, ArenaBattle::placesChange, "arena_tips35"}};

}

void createNewLogText(QERichText& text, const Arena& arena, const ArenaBattle& battle)
{
    const auto found = std::ranges::find_if(
        sentences, [&](const Sentence& it) { return it.win == battle.win && it.rank_change == battle.rank_change; });
    // Set in both cases, so a text hidden for one battle comes back when it's filled with another.
    text.visible(found != std::end(sentences));
    if (found == std::end(sentences))
        return;
    const std::string attacker = nameIn(arena, battle.offensive), defender = nameIn(arena, battle.defensive);
    // The order of the names belongs to the sentence: the defender comes first only where ownCamp
    // hasn't won and the places stay. A missing rank is written as 0.
    if (battle.win == ownCamp)
        text.tr(found->key, attacker, defender, battle.offensive.rank.value_or(0));
    else if (battle.rank_change == ArenaBattle::placesStay)
        text.tr(found->key, defender, attacker);
    else
        text.tr(found->key, attacker, defender, battle.defensive.rank.value_or(0));
}

std::string medalOf(int place)
{
    // The empty entry at 0 lets the place be the index: 3 gives "Arena3rd", while 0, 4 and
    // negative places give an empty string.
    constexpr std::array medals{"", "Arena1st", "Arena2nd", "Arena3rd"};
    return place > 0 && place < std::ssize(medals) ? medals[std::size_t(place)] : "";
}

ArenaActor::ArenaActor(Arena& arena, const ArenaFighter& fighter, Direction direction)
    : CamelotActor(arena.game, {.look = fighter.look(), .name = nameIn(arena, fighter)}),
      power_(add<QELabel>(TextOptions{.size = "qe_18", .color = "goldwhite", .face = "bold", .outline = "darkbrown"})),
      marker_(add<Sprite>("arena_attack"))
{
    setDirection(direction);
    QELabel& name = nameLabel();
    name.shrink(mostName.width, mostName.height).setScale(0.85f);
    // The power stands at -12 under a medal or without a place. A written place takes that line,
    // and the power moves down to -33.
    float below = -12;
    if (const std::string medal = medalOf(fighter.rank); !medal.empty()) {
        // It rises with his mount and his hat, as his name does.
        name.add<Sprite>(medal).setScale(0.75f).pos(name.size().width / 2, name.size().height + 24);
    } else if (fighter.rank > 0) {
        add<QELabel>(TextOptions{.size = "qe_18", .color = "artgold", .face = "bold", .outline = "darkbrown"})
            .tr("arena_place", fighter.rank)
            .pos(0, below)
            .z(101);
        below -= 21;
    }
    add<Sprite>("icon_power").setScale(0.6f).pos(0, below).z(101).name("power_icon");
    power_.pos(8, below).z(101).name("power");
    marker_.pos(0, 20).z(102).name("marker").run(
        forever(sequence(ease(Ease::sineInOut, scaleTo(0.6, 1.1f)), ease(Ease::sineInOut, scaleTo(0.6, 0.95f)))));
    // This must follow the adding of "power_icon", which setStrength() looks up by name and uses
    // without a test.
    setStrength(fighter.sword);
}

ArenaActor& ArenaActor::setStrength(std::int64_t power)
{
    power_.plain(std::to_string(power));
    // The icon keeps to the left of the text as its width changes: a text 40 wide at x 8 puts it
    // at -26.
    child("power_icon")->pos(power_.pos().x - power_.textSize().width / 2 - 14, power_.pos().y);
    return *this;
}

ArenaActor& ArenaActor::setCanAttack(bool can)
{
    marker_.visible(can);
    return *this;
}

}
