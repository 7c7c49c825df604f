/*
 * Scripted walks through the lord's pages. Each function taps widgets by their names, waits, and
 * has pictures taken under the names it gives; the table at the end lists the functions under the
 * names of their walks. The steps build on each other: a tap counts on what the earlier ones have
 * opened, so a step that is moved or dropped changes what the later ones meet.
 */
#include "lord/model/equip_mgr.h"
#include "lord/model/lord_mgr.h"
#include "tour/walk.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

// Lets a walk name a piece by its kind instead of by its key. Of several alike the first in the
// bag is taken; a worn piece is not looked for and ends in the error.
std::string keyOf(Visit& visit, std::string_view id)
{
    for (const auto& [idu, piece] : visit.get<UserLordMgr>().lord.equip_bag)
        if (piece.id == id)
            return idu;
    throw Error(fmt::format("the lord has no {} in his bag", id));
}

void beginner(Visit& visit)
{
    visit.tap("lord");
    visit.picture("");
    visit.tap("pieces/" + keyOf(visit, "EQ1_2"));
    visit.picture("piece");
    visit.tapText("word_wear", 1.2);
    visit.picture("wears");
    visit.tapTab("word_skill");
    visit.tap("tiers/0/skill_1");
    visit.picture("skill-locked");
    visit.tap("name_band");
    visit.tap("to_mount", 0.4);
    visit.picture("locked");
}

void rising(Visit& visit)
{
    visit.tap("lord");
    visit.tap("books");
    visit.tap("EXPL4");
    visit.picture("books");
    // Closes the books and then the page below them, before the level-up is pictured.
    visit.tap("frame_close");
    visit.tap("frame_close");
    visit.wait(1);
    visit.picture("level-up");
    visit.tap("glass", 1);
    visit.picture("flight");
    visit.wait(5);
    visit.picture("title-gained");
    visit.game().routes.goTo("lord_titles");
    visit.wait(1.5);
    visit.tapTab("word_title");
    visit.tap("btn_eqp_title");
    visit.picture("title-worn");
}

void skills(Visit& visit)
{
    visit.tap("lord");
    visit.picture("");
    visit.tap("tiers/2/skill_2");
    visit.picture("tip");
    visit.tapText("word_unlock");
    visit.picture("question");
    visit.tap("btn_msgbox_confirm", 1.5);
    visit.tap("tiers/1/raise", 0.2);
    visit.picture("raised");
    visit.tap("all");
    visit.picture("all");
    visit.tap("reset");
    visit.picture("reset");
    visit.tap("btn_msgbox_confirm");
    visit.picture("forgotten");
}

void pages(Visit& visit)
{
    visit.tap("lord");
    visit.tapTab("word_attribute");
    visit.picture("attributes");
    visit.tapTab("word_equipment");
    visit.tap("slot_2");
    visit.picture("worn");
    visit.tapText("word_takeOff", 1.2);
    visit.picture("taken-off");
    visit.tap("world");
    visit.picture("world");
    visit.tap("frame_close");
    visit.tap("rename");
    visit.picture("rename");
    // The text is put straight into the field, without typing.
    visit.part<QETextInput>("input").setText("Arthur");
    visit.tap("card");
    visit.picture("renamed");
    visit.tap("to_lord_titles");
    visit.tapTab("word_title");
    visit.picture("titles");
    visit.tap("btn_eqp_title");
    visit.tidy();
    visit.tap("head");
    visit.picture("figures");
}

void strengthening(Visit& visit)
{
    visit.tap("lord");
    visit.tap("slot_3/arrow");
    visit.picture("");
    visit.tap("upgrade/go", 0.15);
    visit.picture("blow");
    // The comma makes each round wait before it looks at `blocked`, so that the last order has
    // time to take effect. Nothing else ends the loop, so this walk's player needs material enough
    // to strengthen until the forge is blocked.
    while (visit.wait(0.6), !visit.get<LordEquipMgr>().forgeRest->blocked)
        visit.tap("upgrade/go", 0);
    visit.wait(3);
    visit.picture("too-hot");
    // The forge is blocked by now, so the same button leads to the question about cooling instead
    // of another blow.
    visit.tap("upgrade/go");
    visit.picture("cooling");
    visit.tap("btn_msgbox_confirm");
    visit.tap("pieces/worn1");
    visit.picture("limit");
    // This button shows only for a piece at its limit that has a next one to become, so the piece
    // under "worn1" has to be such a one.
    visit.tap("change");
    visit.picture("advance-short");
    visit.tap("buy");
    visit.picture("buy-missing");
    visit.tap("frame_close");
    visit.tap("pieces/worn2");
    visit.picture("advance");
    visit.tap("upgrade/go", 1.5);
    visit.picture("advanced");
    // The key is looked up only now, and EQ6_1 has to lie in the bag unworn.
    visit.tap("pieces/" + keyOf(visit, "EQ6_1"));
    visit.picture("finest");
    visit.tap("frame_close", 0.8);
    visit.picture("power");
}

void tired(Visit& visit)
{
    visit.tap("addEnergy");
    visit.tap("buy");
    // The question need not come up, so it is confirmed only when it is there. The count below
    // then proves the purchase either way, provided that he had bought none before today.
    if (visit.find("btn_msgbox_confirm"))
        visit.tap("btn_msgbox_confirm");
    require(visit.get<UserLordMgr>().lord.use_power_potion == 1, "no potion was bought");
    visit.picture("potion");
}

void profile(Visit& visit)
{
    visit.stop("", [](Game& game) { game.routes.goTo("check_lord", {{"fid_w", "200_1"}}); });
    visit.tapTab("word_HERO");
    visit.picture("heroes");
    visit.tapTab("word_architecture");
    visit.picture("city");
}

// Three walks begin from "lordSmith", so a change to it touches skills, pages and strengthening
// alike.
const Walk walks[] = {
    {"lord-tired", "lordTired", tired}, {"lord-new", Walk::guest, beginner},
    {"lord-rises", "lord19", rising},   {"lord-skills", "lordSmith", skills},
    {"lord-pages", "lordSmith", pages}, {"lord-forge", "lordSmith", strengthening},
    {"lord-other", "lord60", profile},
};

}

}
