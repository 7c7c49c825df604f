/*
 * Picks the other lord out of a battle's start data and shows him on a card. opponentOf decides
 * whether this kind of battle has anybody to show and completes his name and picture;
 * BattlePlayerView then fills the card once in build and slides it on taps.
 */
#include "battle/view/player_view.h"

#include "arena/rules/arena.h"
#include "ui/icons/player_head.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/vip_sign.h"

namespace vq
{

namespace
{

// A lord with an npc_id is named by his arena rank, whatever name he brought. A guild follows in
// brackets.
std::string nameOf(Tables& tables, const BattleOpponent& opponent)
{
    std::string name = opponent.name.empty() ? tr("nick_name") : opponent.name;
    if (!opponent.npc_id.is_null())
        name = tr(arenaNpcName(tables, opponent.rank));
    return opponent.gName.empty() ? name : fmt::format("{} ({})", name, opponent.gName);
}

}

std::optional<BattleOpponent> opponentOf(const BattleArgs& args, const BattleKind& kind, int ownCamp)
{
    using enum BattleKind::Opponent;
    // Camps are 1 and 2, so 3 - ownCamp is the other: camp 1 reads "/lord/2". A missing path gives
    // null, which fails the type checks below.
    const auto ofOther = [&](const char* field) {
        const Value::json_pointer path(fmt::format("/{}/{}", field, 3 - ownCamp));
        return args.start.contains(path) ? args.start[path] : Value();
    };
    if (kind.opponent == none || !ofOther("lord").is_object() || (kind.opponent == named && args.enemyName.empty()))
        return std::nullopt;
    std::optional<BattleOpponent> opponent;
    // If the record can't be read, the optional stays empty and nobody is shown.
    guard("opponent", [&] { opponent = readWire<BattleOpponent>(ofOther("lord"), "lord"); });
    if (!opponent || (kind.opponent == player && opponent->is_npc))
        return std::nullopt;
    if (kind.opponent == named) {
        opponent->name = args.enemyName;
        opponent->gName = args.guildName;
    } else if (ofOther("names").is_string()) {
        // The record's own fields don't include the name, so it comes from here or from args.
        // Without either it stays empty, and nameOf puts a general one in its place.
        opponent->name = ofOther("names");
    }
    // The cast limits the assignment to the picture part of the opponent; his name, level and the
    // rest stay.
    if (!opponent->npc_id.is_null() || (opponent->head == 0 && opponent->img.empty()))
        static_cast<PlayerPicture&>(*opponent) = {.head = headAbove(opponent->fashion)};
    return opponent;
}

BattlePlayerView::BattlePlayerView(Game& its, BattleOpponent opponent, bool withMedals)
    : View(its, "battle_player"), opponent_(std::move(opponent)), withMedals_(withMedals)
{
}

void BattlePlayerView::build()
{
    part<QEPlayerHead>("head").show(game, opponent_);
    label("level").tr("lord_level", opponent_.lv);
    auto& vip = part<VipSign>("vip");
    vip.setVip(opponent_.vip.value_or(0)).setGray(!opponent_.active).visible(opponent_.vip.has_value());
    // The name gives way to the VIP sign: a sign 30 wide takes 34, which moves the name right by
    // that much and leaves it 116.
    const float taken = vip.visible() ? vip.bounds().width + 4 : 0;
    label("name")
        .plain(nameOf(game.device.tables, opponent_))
        .shrink(150 - taken, withMedals_ ? 26 : 38)
        .pos(label("name").pos() + Vec2{taken, 0});
    part<QEAtlasNum>("sword").number(opponent_.sword);
    part<QEAtlasNum>("medal").number(opponent_.medal);
    part<Node>("medals").visible(withMedals_);
    if (!withMedals_)
        part<Node>("power").pos(part<Node>("power").pos() + Vec2{0, 8});
    part<Node>("card").onClick([this](const Touch&) { showOpen(false); });
    button("drop").onClicked([this] { showOpen(!open_); });
}

void BattlePlayerView::showOpen(bool open)
{
    Node& sliding = part<Node>("sliding");
    // The order matters: during a slide the exchange isn't reached, so open_ still tells where the
    // card is going. As the moves are relative, a second one in the same direction would carry the
    // card off its place.
    if (sliding.running() || std::exchange(open_, open) == open)
        return;
    sliding.run(ease(Ease::sineInOut, moveBy(0.5, {0, open ? -card.height - 4 : card.height + 4})));
    part<Node>("card").run(open ? fadeIn(0.1) : fadeOut(0.3));
    button("drop").rotation(open ? 0 : 180);
}

}
