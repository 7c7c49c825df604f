/*
 * Presents one Moment: its occasion gives the sound, the light and the delay, the moment itself
 * the picture and the texts. present starts it all at once, but the line that invites the player
 * to go on appears, and is registered for the guide, only after that delay. shine, write and
 * showOpenings each fill their own part of the layout.
 */
#include "ui/windows/moment_view.h"

#include "ui/look.h"
#include "ui/windows/parchment.h"

namespace vq
{

void MomentView::present(const Moment& moment)
{
    const auto& occasion = game.device.tables.get<Moment::Occasion>().at(moment.occasion);
    game.device.music.playEffect(occasion.sound);
    shine(colorOf(occasion.light));
    moment.show(part<Node>("thing"));
    write(moment);
    unroll(part<Node>("scroll"));
    part<Node>("glass").onClick([this](const Touch&) { closeView(); });
    performWithDelay(
        [this] {
            enjoyed_ = true;
            label("go_on").visible(true).opacity(0).run(fadeIn(0.2));
            game.controls.registerControlID("btn_popup_ok", {.ctrl = &label("go_on")});
        },
        occasion.enjoyed);
}

// The light appears with a flash.
void MomentView::shine(Color light)
{
    constexpr double flash = 0.4;
    picture("night").color(light);
    // The two halos take 30 seconds for a turn and go in opposite directions.
    for (const auto& [name, turn] : {std::pair("halo", -360.0f), std::pair("inner_halo", 360.0f)})
        picture(name).glowing(true).color(light).run(forever(rotateBy(30, turn)));
    picture("flash").glowing(true).run(sequence(together(scaleTo(flash, 14), fadeOut(flash)), removal()));
}

void MomentView::write(const Moment& moment)
{
    constexpr Size room{310, 120}, roomAlone{310, 250};
    const bool alone = moment.opens.empty();
    label("name").setString(moment.name);
    label("place").setString(moment.place);
    QELabel& line = label("line").setString(moment.line);
    // The larger room is 130 higher, so its centre moves down by 65 and its top edge stays where
    // it was.
    if (alone)
        line.pos(line.pos().x, line.pos().y - (roomAlone.height - room.height) / 2);
    fitInto(line, alone ? roomAlone : room);
    part<Node>("open").visible(!alone);
    showOpenings(moment.opens);
}

void MomentView::showOpenings(const std::vector<Moment::Opening>& opens)
{
    constexpr float width = 344, widest = 108, gap = 4;
    // Two openings stand 108 apart, four only 86, with their centres at -129, -43, 43 and 129. For
    // none the division gives infinity, the step is 108, and the loop adds nothing.
    const float step = std::min(widest, width / float(opens.size()));
    const Size room{step - 2 * gap, 78};
    Node& row = part<Node>("openings");
    float x = -step * (float(opens.size()) - 1) / 2;
    for (const Moment::Opening& opening : opens) {
        Node& place = row.add<Node>().pos(x, 0);
        auto& sign = place.add<Sprite>(opening.picture);
        // The smaller ratio lets the picture fit both ways without distortion; a small picture is
        // enlarged.
        sign.setScale(std::min(room.width / sign.size().width, room.height / sign.size().height));
        place
            .add<QELabel>(
                TextOptions{.size = "qe_18", .color = "brown", .face = "bold", .shrink = step - gap, .height = 44})
            .setString(opening.name)
            .pos(0, -58);
        place.add<QELabel>(TextOptions{.size = "qe_16", .color = "darkorange", .shrink = step - gap})
            .setString(opening.note)
            .pos(0, -90);
        x += step;
    }
}

}
