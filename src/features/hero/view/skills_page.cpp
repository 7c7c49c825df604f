/*
 * Lists a hero's own skills and raises them for items, under a cool-down that they share.
 * introduce() builds the rows and refresh() fills them again; a change of the cool-down's end or
 * of its lock asks for a refresh. A tap on a price goes to raise(), which checks the hero's
 * limits, then the cool-down, then the price, and only then sends the request. The row is passed
 * along by its key, so that sparkle() can look it up when the answer comes.
 */
#include "hero/rules/skills.h"
#include "hero/view/item_access.h"
#include "hero/view/look.h"
#include "hero/view/pages.h"
#include "scene/particles.h"
#include "ui/look.h"
#include "ui/tips/tips_heroes.h"
#include "ui/widgets/countdown.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

constexpr const char* skillRune = "MT2";

// His four skills, each with what raises it, above the runes that the player holds and the cool-down.
class HeroMainSkl final : public HeroWindow
{
public:
    explicit HeroMainSkl(Game& its) : HeroWindow(its, "hero_skills") {}

    void build() override
    {
        button("more").onClicked([this] { showWays(game, skillRune, AccessWay::heroSkillItem, hero.id); });
        button("hurry").onClicked([this] { offerToHurry(); });
        heroes.coolDownEnd.bindWrites(*this, [this](double) { refreshSoon(); });
        heroes.skillsLocked.bindWrites(*this, [this](bool) { refreshSoon(); });
    }

private:
    void introduce() override
    {
        // A choice made for the hero before must not mark a row of this one.
        chosen_.clear();
        list("skills").show(ownSkills(tables(), hero.id),
                            [this](ListRow& row, const HeroSkill& skill) { fill(row, skill); });
    }

    void refresh() override
    {
        list("skills").refresh();
        // A hero whom the player doesn't own has neither runes nor a cool-down to show.
        part<Node>("runes").visible(owned);
        label("held").plain(convertNumber(double(game.books.count(skillRune))));
        Node& resting = part<Node>("resting").visible(owned && heroes.getSkillCdTime() > 0);
        part<QECountdown>("left")
            .until(game.serverTime, heroes.coolDownEnd, [&resting] { resting.visible(false); })
            .color(colorOf(heroes.skillsLocked ? "red" : "darkgreen"));
    }

    void fill(ListRow& row, const HeroSkill& skill)
    {
        // For a hero who isn't owned each skill counts as level 0: grey, locked, and with the rank
        // that opens it.
        const int level = owned ? hero.skillLevel(skill.id) : 0;
        // Null when there is no further step; with a level above 0 that means mastered.
        const SkillUpgrade* next = nextUpgrade(tables(), skill.id, level);
        Sprite& back = row.picture("back");
        back.picture(skill.id == chosen_ ? "row_selected" : "row").size(row.size());
        row.onClicked([this, id = skill.id] {
            chosen_ = id;
            // The whole list is refreshed, so that the row chosen before loses its background too.
            list("skills").refresh();
        });
        QEIcons& icon = row.part<QEIcons>("icon").show({.id = skill.id, .grey = level == 0});
        // A skill not yet learnt is explained as it is at level 1.
        icon.onClicked([&icon, id = skill.id, level] { showTips(icon, SkillTips{id, std::max(level, 1)}); });
        row.label("name").setString("name_" + skill.id).color(colorOf(level > 0 ? "darkorange" : "gray"));
        row.label("level").plain(level > 0 ? tr("lord_level", level) : "");
        row.label("note").tr("hero_skill_from", tr(fmt::format("rank_name_RK{}", skill.need_rank))).visible(level == 0);
        row.label("mastered").visible(level > 0 && !next);
        row.picture("lock").visible(level == 0);
        row.part<Node>("price").visible(next != nullptr);
        if (next)
            fillPrice(row, skill.id, *next);
    }

    void fillPrice(ListRow& row, const std::string& skill, const SkillUpgrade& next)
    {
        const bool enough = game.books.count(next.need_item) >= next.item_num;
        row.label("cost").plain(convertNumber(double(next.item_num))).color(colorOf(enough ? "darkgreen" : "red"));
        // One of the two buttons is visible at a time, and both lead to raise(), so a tap with too
        // few items still reaches the price check.
        row.button("raise").onClicked([this, skill, key = row.key()] { raise(skill, key); }).visible(enough);
        row.button("short").onClicked([this, skill, key = row.key()] { raise(skill, key); }).visible(!enough);
        // The guide gets only the first row, and there the button that can be seen.
        if (row.key() == list("skills").getFirstKey())
            markInRow(game, row.button(enough ? "raise" : "short"), {"btn_hero_skl_lv_up"});
    }

    void raise(const std::string& skill, const std::string& rowKey)
    {
        // Level and next step are read at the tap, not taken from when the row was filled.
        const int level = hero.skillLevel(skill);
        const SkillUpgrade* next = nextUpgrade(tables(), skill, level);
        // Two refusals: a next step that the hero isn't allowed yet, or no next step at all.
        if (!next || !next->allows(hero, level))
            return game.prompts->showMsg(next ? "hero_sktips_1" : "hero_tips4");
        // Some rest is tolerated: with a limit of 900, 600 left lets the rise go on, while 901
        // leads to the offer. A lock leads there whatever the time left.
        if (heroes.skillsLocked || heroes.getSkillCdTime() > next->time_limit)
            return offerToHurry();
        // Uses the names of the fields of ItemAccess, so that a search for the item can lead back
        // to this hero.
        const Value wayBack{{"way", AccessWay::heroSkillItem}, {"idu", hero.id}};
        if (checkPrice(*this, game, {{next->need_item, next->item_num}}, wayBack))
            heroes.lvUpSkill({hero.id, skill}, whileShown, [this, rowKey](const auto&) {
                sparkle(rowKey);
                if (!heroes.skillsLocked) // else the next tap asks him to pay for the cool-down's end
                    game.stage.keepDoubleTap();
            });
    }

    void sparkle(const std::string& rowKey)
    {
        // The row may be gone by the time the answer arrives.
        if (ListRow* row = list("skills").getItem(rowKey)) {
            QEIcons& icon = row->part<QEIcons>("icon");
            icon.showStampEft();
            // The particles belong to the window and not to the row, so the icon's world position
            // is converted.
            add<Particles>("hero_sparkle").pos(fromWorld(icon.worldPos()));
        }
    }

    void offerToHurry()
    {
        // Handed over as a function, so that each call works the price out from the time still
        // left.
        const auto offer = [this] {
            const auto price = static_cast<int>(skillRestPrice(heroes.getSkillCdTime()));
            const int vip = game.user.actorInfo.user_info.vip_lv;
            return Spending{.num = price,
                            .tips = tr("forging_tips2", price) + "<br/>" + tr("vip_Reduction_tips1", vip),
                            .promptKey = "lord_skill_upgrade_coolDown_promt_key",
                            .about = price > 0};
        };
        // Once the time is up nothing is offered, even if the lock is still set.
        if (heroes.getSkillCdTime() > 0)
            spendDiamonds(game, offer, *this, [this] { heroes.delSkillCd(); });
    }

    std::string chosen_;
};

}

std::unique_ptr<HeroWindow> makeSkillsPage(Game& game)
{
    return std::make_unique<HeroMainSkl>(game);
}

}
