/*
 * Writes the cards about the lord's gear, companions and stores from top to bottom, out of structs
 * that the caller has filled. Levels, limits and conditions come ready in those structs, while
 * name colours and sources are looked up by id through the item helpers. Optional blocks such as
 * sockets, missing conditions and summoning rules bring their dividing line with them, so an empty
 * one leaves no stray line.
 */
#include "ui/tips/tips_lord.h"

#include "ui/tips/tips_items.h"

namespace vq
{

namespace
{

// Zero and negative amounts give an empty text, so an attribute that strengthening hasn't raised
// shows its value alone.
std::string plus(std::int64_t amount)
{
    return amount > 0 ? fmt::format("+{}", amount) : "";
}

void addAttributes(QEIconTips& tips, const std::vector<LordAttribute>& attributes, const char* color = "ricewhite")
{
    for (const LordAttribute& each : attributes)
        tips.value("boss_" + each.key, std::to_string(each.value), plus(each.added), color);
}

std::string levelOf(const FairyTips& fairy)
{
    // Level 0 or below leaves the line under the name empty. At level 3 with 40 of 100 gained, the
    // level is followed by (40/100); when need is 0 the level stands alone, as there is nothing to
    // measure against.
    if (fairy.lv <= 0)
        return {};
    return fairy.need > 0 ? fmt::format("{} ({}/{})", tr("lord_level", fairy.lv), fairy.exp, fairy.need)
                          : tr("lord_level", fairy.lv);
}

void addMissing(QEIconTips& tips, const std::string& missing)
{
    if (missing.empty())
        return;
    tips.line();
    tips.title("word_unlockCondition");
    tips.text(missing, "grassgreen");
}

}

void explain(QEIconTips& tips, const EquipTips& piece)
{
    tips.head({.icon = {.id = piece.id},
               .title = "item_name_" + piece.id,
               .color = colorOfItem(piece.id),
               .note = fmt::format("<color={}>{}</color>", piece.tooHigh ? "lightred" : "ricewhite",
                                   tr("lord_level", piece.lv))});
    tips.line();
    addAttributes(tips, piece.attributes);
    // Tests whether a value is present, not whether it is above zero: a piece with forging 0 still
    // shows 0/10. While forging is closed, the lord's level that opens it takes the place of the
    // count.
    if (piece.forging)
        tips.value("forge_tips13", piece.forgingOpensAt > 0 ? tr("word_rankOfLord", piece.forgingOpensAt)
                                                            : fmt::format("{}/10", *piece.forging));
    tips.value("bk_strengthenLv", fmt::format("{}/{}", piece.streng, piece.mostStreng));
    if (!piece.sockets.empty()) {
        tips.line();
        tips.title("GEM_tips8");
    }
    // The order of the cases matters: a socket with a level still to reach shows the lock even if
    // a gem is set, and only an open one is then checked for being empty. The gem's value and its
    // forging bonus appear in the last case alone.
    for (const EquipTips::Socket& socket : piece.sockets) {
        if (socket.opensAt > 0)
            tips.text("<a img=icon_lock scale=0.5></a> " + tr("seven_task_3", socket.opensAt), "lightbrown");
        else if (socket.gem.empty())
            tips.text("<a img=circle_60x60 scale=0.4></a> " + tr("GEM_tips1"), "grassgreen");
        else
            tips.value(fmt::format("<a img={}_80_80 scale=0.3></a> {}", socket.gem, tr("item_name_" + socket.gem)),
                       std::to_string(socket.value), plus(socket.added));
    }
    addWays(tips, piece.id);
    // The same callback serves both directions; worn only picks the word on the button.
    if (piece.change)
        tips.button(piece.worn ? "word_takeOff" : "word_wear", piece.change);
}

void explain(QEIconTips& tips, const FashionTips& fashion)
{
    // At most five stars are handed to the icon, so strengthening of 7 still gives 5.
    tips.head({.icon = {.id = fashion.id, .star = std::min(fashion.streng, 5)},
               .style = IconType::FASHION,
               .title = "fashion_name_" + fashion.id});
    tips.line();
    addAttributes(tips, fashion.attributes);
    tips.line();
    tips.value("word_setAttribute", fashion.whole ? "word_aA" : "word_notActivated", {},
               fashion.whole ? "grassgreen" : "lightred");
    // The suit's figures are listed even when it isn't whole; only the word and colour of the row
    // above tell whether they count.
    for (const LordAttribute& each : fashion.suit)
        tips.value("boss_" + each.key, fmt::format("+{}", each.value), {}, "grassgreen");
    tips.line();
    tips.value("bk_access", "word_shoppingMall");
}

void explain(QEIconTips& tips, const MountTips& mount)
{
    tips.head({.icon = {.id = mount.id}, .title = "mount_name_" + mount.id});
    tips.line();
    tips.title(mount.special ? "word_additionalAttributes" : "word_basicProperties");
    addAttributes(tips, mount.attributes, mount.special ? "grassgreen" : "ricewhite");
    addMissing(tips, mount.missing);
}

void explain(QEIconTips& tips, const FairyTips& fairy)
{
    tips.head({.icon = {.id = fairy.id},
               .style = IconType::SPRITE,
               .title = "item_name_" + fairy.id,
               .color = colorOfItem(fairy.id),
               .under = levelOf(fairy)});
    // The divider depends on the attributes alone; sources added below bring their own.
    if (!fairy.attributes.empty())
        tips.line();
    for (const auto& [name, value] : fairy.attributes)
        tips.value("word_" + name, value);
    addWays(tips, fairy.id);
}

void explain(QEIconTips& tips, const SummonTips& summon)
{
    tips.title(summon.title);
    tips.value("Spirit_tips15", fmt::format("<a img={}_80_80 scale=0.35></a> {}", summon.item, summon.num), {},
               "orange");
    if (!summon.rules.empty()) {
        tips.line();
        tips.text(summon.rules);
    }
}

void explain(QEIconTips& tips, const StorageTips& storage)
{
    bool full = false;
    for (const StorageTips::Stock& stock : storage.stocks) {
        // Strictly more than the limit: 1000 of 1000 still fits and stays ricewhite, 1001 turns
        // lightred. One such stock is enough to bring the warning and countdown below.
        const bool over = stock.amount > stock.limit;
        full = full || over;
        tips.value(fmt::format("<a img={}_28_28></a> {}", stock.id, tr("item_name_" + stock.id)),
                   convertNumber(double(stock.amount)) + "/" + convertNumber(double(stock.limit)), {},
                   over ? "lightred" : "ricewhite");
    }
    if (!full)
        return;
    tips.line();
    tips.text("storage_over", "lightred");
    // The amounts hold for this day only, so the callback closes the card once the countdown is
    // over.
    tips.countDown("remaining_time", storage.clock, storage.dayEnds, [&tips] { tips.close(); });
}

void explain(QEIconTips& tips, const UntilTips& its)
{
    tips.title(its.title);
    if (!its.text.empty()) {
        tips.line();
        tips.text(its.text);
    }
    tips.countDown("remaining_time", its.clock, its.end);
}

void explain(QEIconTips& tips, const ForgingTips& forging)
{
    tips.columns({"Treasure_team_18", "forge_tips4", "forge_tips5"}, "goldwhite");
    tips.line();
    // Rows are numbered from 1 by their place in the list, so its order matters. A first entry
    // with success_lv 3 and Bottom_lv 2 gives 1, levels 1–3 and level 2; a success_lv of 0 gives a
    // dash.
    int level = 0;
    for (const ForgingTips::Help& help : forging.levels)
        tips.columns({std::to_string(++level),
                      help.success_lv > 0 ? tr("lord_level", fmt::format("1–{}", help.success_lv)) : "–",
                      tr("lord_level", help.Bottom_lv)});
}

}
