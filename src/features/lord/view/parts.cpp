#include "lord/view/parts.h"

#include "core/exp_levels.h"
#include "core/time_text.h"
#include "gem/rules/gems.h"
#include "lord/model/equip_mgr.h"
#include "lord/model/outfit.h"
#include "scene/animation.h"
#include "scene/figure.h"
#include "scene/gpu/filters.h"
#include "scene/particles.h"
#include "ui/tips/tips_lord.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

void showLord(Node& place, const LordLook& look, std::string_view greeting)
{
    place.removeAllChildren();
    auto& figure = place.add<Figure>();
    putOn(figure, largeOutfitOf(look));
    figure.setScale(place.size().height / std::max(1.0f, figure.size().height)).pos(place.size().width / 2, 0);
    figure.play(greeting, [&figure] { figure.loop("stand"); });
}

LordLook lookOf(const ProfileLord& other)
{
    return {other.fashion, other.weapon > 0 ? other.weapon : other.fashion / 1000 * 1000 + 101,
            std::atoi(other.wing.c_str())};
}

void followExperience(Game& game, QEProgressBar& bar)
{
    constexpr int tag = 1307;
    constexpr double staysFull = 1;
    const Lord& lord = game.get<UserLordMgr>().lord;
    const auto& levels = game.device.tables.get<LordLevel>();
    const auto show = [&bar, &lord, &levels] {
        const LevelProgress progress = getCurrentLevelExp(levels, lord.lv, lord.exp);
        bar.label().plain(progress.span == 0 ? "MAX" : fmt::format("{}/{}", progress.learned, progress.span));
        bar.updateScale(bar.running(tag) ? 1 : progress.rate());
    };
    lord.exp.bind(bar, [show](std::int64_t) { show(); });
    lord.lv.bindWrites(bar, [&bar, show](int) {
        // The bar is full as long as this wait runs. It is over when `show` comes a moment later.
        bar.run(wait(staysFull), tag);
        bar.performWithDelay(show, staysFull + 0.05, tag + 1);
        show();
    });
}

Sprite& flash(Node& on, std::string_view animation, float scale)
{
    auto& light = on.add<Sprite>();
    light.setScale(scale).pos(on.size().width / 2, on.size().height / 2).z(10);
    light.run(sequence(getAnimation(animation), removal()));
    return light;
}

void strikeAnvil(Node& hammer, Node& piece, int blows)
{
    constexpr float raised = 70;
    constexpr int tag = 1329;
    const auto hit = [&piece] {
        flash(piece, "ForgingHouseBingBang", 1.3f);
        piece.parent()->add<Particles>("spark").pos(piece.pos());
    };
    hammer.visible(true).opacity(255).rotation(raised);
    hammer.run(sequence(repeat(blows, sequence(ease(Ease::powerIn, rotateTo(0.12, 0)), call(hit),
                                               ease(Ease::sineOut, rotateTo(0.2, raised)))),
                        fadeOut(0.2)),
               tag);
}

void showTitle(Node& place, const std::string& id, bool owned)
{
    place.removeAllChildren();
    auto& badge = place.add<Sprite>("lord_title_" + id);
    badge.pos(place.size().width / 2, place.size().height / 2).name("badge");
    auto& name = badge.add<QELabel>(
        TextOptions{.size = "qe_18", .color = "goldwhite", .face = "bold", .outline = "#561a04", .shrink = 134});
    name.setString("title_name_" + id).pos(badge.size().width / 2, badge.size().height / 2 - 15).name("words");
    if (!owned)
        badge.filter(greyFilter()).opacity(190);
}

namespace
{

std::vector<EquipTips::Socket> socketsOf(Game& game, const LordEquip& piece)
{
    Tables& tables = game.device.tables;
    std::vector<EquipTips::Socket> all;
    for (int socket = 1; socket <= socketsPerPiece; ++socket) {
        const auto set = piece.gem.find(socket);
        const int opensAt = socketOpensAt(tables, socket);
        if (const GemGrade gem = GemGrade::of(set == piece.gem.end() ? "" : std::string_view(set->second));
            gem.kind > 0)
            all.push_back({0, gem.id(), gem.value(tables), forgedBonus(tables, gem.value(tables), piece.gem_s)});
        else
            all.push_back({.opensAt = game.get<UserLordMgr>().getLordLv() < opensAt ? opensAt : 0});
    }
    return all;
}

}

void showEquipTips(Game& game, Node& beside, const std::string& idu, bool withButton)
{
    UserLordMgr& mgr = game.get<UserLordMgr>();
    const LordEquip* piece = findEquipByIdu(mgr.lord, idu);
    if (!piece)
        return;
    const EquipKind kind = equipKind(game.device.tables, piece->id);
    const int gemsFrom = game.unlocks.getConfigById("GEM").lord_lv, slot = slotWorn(mgr.lord, idu);
    const bool withGems = !game.device.config.CLOSE_GEM_Entrance;
    EquipTips tips{.id = piece->id,
                   .lv = kind.need_lordlv,
                   .tooHigh = mgr.getLordLv() < kind.need_lordlv,
                   .streng = piece->streng,
                   .mostStreng = kind.intensify_limit,
                   .forging = withGems ? std::optional(piece->gem_s) : std::nullopt,
                   .forgingOpensAt = mgr.getLordLv() < gemsFrom ? gemsFrom : 0,
                   .worn = slot > 0};
    const LordAttributes bonus = strengthBonus(game.device.tables, piece->id, piece->streng);
    for (const auto& attribute : lordAttributeKinds)
        if (kind.base.*attribute.of > 0)
            tips.attributes.push_back({attribute.name, kind.base.*attribute.of, bonus.*attribute.of});
    if (withGems && kind.slot != relicSlot)
        tips.sockets = socketsOf(game, *piece);
    tips.change = [&game, &mgr, idu, slot, need = kind.need_lordlv] {
        if (slot > 0)
            game.get<LordEquipMgr>().offLordEquip({slot});
        else if (mgr.getLordLv() < need)
            game.prompts->showMsg(tr("lord_lv_tips5", need));
        else
            game.get<LordEquipMgr>().setLordEquip({idu});
    };
    if (!withButton)
        tips.change = {};
    if (Node* wear = showTips(beside, tips).child("word_wear"))
        game.controls.registerControlID("btn_lord_equip_wear", {.ctrl = wear});
}

RedDotId forgeDot(ForgeWork work, int slot)
{
    return {work == ForgeWork::strengthen ? RedDot::LORD_EQ_STR : RedDot::LORD_EQ_UP_ASCEND,
            fmt::format("lord_eq_{}", slot)};
}

void showSheet(QEScrollList& list, std::vector<SheetRow> rows, int columns)
{
    list.show(std::move(rows), [&list, columns](ListRow& row, const SheetRow& line) {
        constexpr float margin = 12, signRoom = 30;
        if (columns > 1)
            row.size(std::floor(list.size().width / static_cast<float>(columns)), row.size().height);
        const bool heads = line.value.empty() && line.added.empty();
        const float right = row.size().width - margin, left = margin + (line.sign.empty() ? 0 : signRoom);
        row.picture("band").visible(heads);
        row.label("heading").setString(heads ? line.text : "");
        row.picture("rule").visible(!heads);
        if (Sprite& sign = row.picture("sign"); sign.visible(!line.sign.empty()).visible())
            sign.picture(line.sign).size(26, 26);
        const Node& added = row.label("added").plain(line.added);
        QELabel& value = row.label("value").plain(line.value);
        value.pos(right - (line.added.empty() ? 0 : added.size().width + 6), value.pos().y);
        QELabel& text = row.label("text").setString(heads ? "" : line.text);
        text.shrink(value.bounds().x - left - 8).pos(left, text.pos().y);
    });
}

std::vector<SheetRow> attributeRows(const LordAttributes& base, const LordAttributes& added)
{
    std::vector<SheetRow> rows;
    for (const auto& [name, of] : lordAttributeKinds)
        rows.push_back({std::string("boss_") + name, std::to_string(base.*of),
                        added.*of != 0 ? fmt::format("{:+}", added.*of) : "", std::string("lord_sign_") + name});
    return rows;
}

void showAttributes(QEScrollList& list, const std::optional<LordAttributes>& base, const LordAttributes& bonus,
                    int columns)
{
    std::vector<SheetRow> rows;
    for (const auto& [name, of] : gearAttributeKinds)
        rows.push_back({std::string("boss_") + name, base ? std::to_string((*base).*of) : "",
                        bonus.*of != 0 || !base ? fmt::format("{:+}", bonus.*of) : "",
                        std::string("lord_sign_") + name});
    showSheet(list, std::move(rows), columns);
}

std::string attributesInLine(const LordAttributes& gives)
{
    std::string line;
    for (const auto& [name, of] : gearAttributeKinds)
        if (gives.*of != 0)
            line += fmt::format("{}<a img=lord_sign_{} scale=0.6></a>+{}", line.empty() ? "" : "  ", name, gives.*of);
    return line;
}

std::vector<LordAttribute> attributeTips(const LordAttributes& base, const LordAttributes& added)
{
    std::vector<LordAttribute> rows;
    for (const auto& [name, of] : gearAttributeKinds)
        rows.push_back({name, base.*of, added.*of});
    return rows;
}

std::vector<Upgrade::Line> compareAttributes(const LordAttributes& now, const LordAttributes& next)
{
    std::vector<Upgrade::Line> lines;
    for (const auto& [name, of] : gearAttributeKinds)
        lines.push_back({std::string("boss_") + name, fmt::format("{:+}", now.*of), fmt::format("{:+}", next.*of)});
    return lines;
}

void connectArrows(UIScrollView& strip, QEButton& earlier, QEButton& later, float step)
{
    constexpr double glide = 0.2;
    earlier.onClicked([&strip, step] { strip.scrollBy({-step, 0}, glide); });
    later.onClicked([&strip, step] { strip.scrollBy({step, 0}, glide); });
    const auto follow = [&strip, &earlier, &later] {
        earlier.setIsEnabled(!strip.isSideLeft());
        later.setIsEnabled(!strip.isSideRight());
    };
    strip.onScroll(earlier, follow);
    earlier.performWithDelay(follow, 0); // when the strip has been filled
}

bool hasBigPackage(Game& game)
{
    return game.unlocks.reaches(Fact::packHere, 1, "big");
}

void showTimeLeft(Game& game, QECountdown& countdown, double end)
{
    constexpr int day = 24 * 3600;
    countdown.format([](double left) {
        return tr("word_timeTips8", static_cast<int>(left) / day) + " " + getTimeString(static_cast<int>(left) % day);
    });
    countdown.until(game.serverTime, end);
}

}
