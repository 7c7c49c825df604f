/*
 * Draws the lord's skills in two windows: a list of tiers where he picks and raises skills, and a
 * table of all skills with a reset. Both share SkillView, which fills the list "tiers" and
 * refreshes it when lord.lv or lord.have_skill changes. A tap on an icon opens tips, whose unlock
 * action leads to choose() and from there to learn(). Requests go out through LordSkillMgr, and
 * the handlers given with them play an effect but don't redraw, since the bindings see to that.
 */
#include "lord/model/skill_mgr.h"
#include "lord/view/parts.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/tips/tips_heroes.h"
#include "ui/widgets/cost_row.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

constexpr const char* seeSkillView = "app.lord.view.LordSeeSKillView";

// A window that shows the lord's skills, and draws them again when they or his level change.
class SkillView : public LordView
{
public:
    using LordView::LordView;

protected:
    // The list takes over fill, and refresh() passes nothing new, so fill has to read the lord's
    // present state rather than values captured when the view was built.
    void showTiers(std::function<void(ListRow&, const SkillTier&)> fill)
    {
        list("tiers").show(skillTiers(tables), std::move(fill));
        lord.lv.bindWrites(*this, [this](int) { list("tiers").refresh(); });
        lord.have_skill.bindUpdate(*this, [this](const std::string&, int) { list("tiers").refresh(); });
    }

    // In colour once he knows it, and with a bright rim while he may choose it.
    void showSkill(QEIcons& icon, const SkillTier& tier, const std::string& id, bool withLevel = false)
    {
        // Level 0 stands for a skill that he hasn't learnt, which is what turns the icon grey.
        const int level = lord.have_skill.get(id);
        // A tier is open from its lord level on and free while none of its skills is chosen; the
        // rim needs both. With a tier at level 20 and a lord at 19, it is free but not open, so
        // there is no rim and the tips name level 20 as missing.
        const bool open = lord.lv >= tier.lord_lv, free = tier.chosen(lord).empty();
        icon.show({.id = id, .num = withLevel ? level : 0, .grey = level == 0, .select = open && free});
        // An unlearnt skill is described by its first level, since max(0, 1) gives 1.
        SkillTips tips{.id = id, .lv = std::max(level, 1), .owner = SkillOwner::lord, .canUnlock = open};
        if (!open)
            tips.missing = tr("lord_lv_tips5", tier.lord_lv);
        // A closed tier gets the action too, with canUnlock telling the tips that it can't be used
        // yet. The view is held weakly because the tips may still be there when it has gone.
        if (free)
            tips.unlock = [view = Weak<SkillView>(this), id] {
                if (view)
                    view->choose(id);
            };
        // The tips are copied into the handler, so they show the state at the last drawing; each
        // refresh puts in a new copy.
        icon.onClicked([&icon, tips] { showTips(icon, tips); });
    }

    // What the tips' unlock action does. A window that wants a question first overrides this and
    // calls learn() itself.
    virtual void choose(const std::string& id) { learn(id); }

    void learn(const std::string& id)
    {
        skills.unlockLordSkill({id}, *this, [this, id](const NoAnswer&) {
            // The icon is looked up when the answer arrives, because the list may have scrolled
            // meanwhile; with the tier out of sight the effect is left out. Otherwise the icon
            // stands at 1.5 for half a second, shrinks to 1 in 0.3 and flashes after 0.8 seconds
            // in all.
            if (QEIcons* icon = iconOf(id)) {
                icon->setScale(1.5f).run(
                    sequence(wait(0.5), scaleTo(0.3, 1), call([icon] { flash(*icon, "lord_skill_unlock"); })));
            }
        });
    }

    // Null while its tier is out of sight.
    virtual QEIcons* iconOf(const std::string& id) = 0;
    // Rows are keyed by their position from 0, while a cell's y counts from 1: y = 3 is the row
    // "2".
    ListRow* rowOf(const std::string& id) { return list("tiers").getItem(std::to_string(cellOf(id).y - 1)); }
    // The place is read from the skill's row for level 1, so id must be a skill that has one.
    LordSkillLevel::Cell cellOf(const std::string& id) const { return lordSkillLevel(tables, id, 1)->type; }

    const LordSkillMgr& skills = game.get<LordSkillMgr>();
};

// A row for each tier: three skills to choose from, or the chosen one with the price of its next level.
class LordSkillPage final : public SkillView
{
public:
    explicit LordSkillPage(Game& its) : SkillView(its, "lord_skills") {}

    void build() override
    {
        showTiers([this](ListRow& row, const SkillTier& tier) { showTier(row, tier); });
        // The colour of a price and the choice of raise button depend on the material held, which
        // the bindings of showTiers() don't watch, hence the refresh here. The "more" button is
        // placed anew as well, since the number before it changes its width.
        bindHeld(game, *this, skillMaterial, [this](std::int64_t held) {
            QELabel& count = label("runes").plain(std::to_string(held));
            button("more").pos(count.bounds().right() + 24, count.pos().y);
            list("tiers").refresh();
        });
        button("more").onClicked([this] { showWayTo(game, skillMaterial, 0); });
        button("all").onClicked([this] { mgr.openView(seeSkillView); });
    }

protected:
    void onScaleOver() override
    {
        game.controls.registerControlID("btn_lord_skl_icon", {.ctrl = list("tiers").getItem("0")});
    }

    // Nothing is sent until he confirms: learn() is called from the confirm handler alone.
    void choose(const std::string& id) override
    {
        askToConfirm(
            game,
            {.text = named("boss_skActivation", fmt::format("<color=darkorange>{}</color>", tr("lord_name_" + id))),
             .moreText = "boss_tips1",
             .btns = {{"word_confirm", "green", true}},
             .viewId = "app.lord.view.UnlockLordSkillTip"},
            *this, [this, id] { learn(id); });
    }

    // Gives the icon in the "chosen" half of the row, not one of the three on offer, because both
    // effects, for learning and for raising, belong to a skill that the tier has chosen.
    QEIcons* iconOf(const std::string& id) override
    {
        ListRow* row = rowOf(id);
        return row ? &row->part<QEIcons>("skill") : nullptr;
    }

private:
    void showTier(ListRow& row, const SkillTier& tier)
    {
        // Both halves are switched at each drawing, as a refresh can turn a row either way: to
        // "chosen" after learning, back to "choice" after a reset.
        const std::string chosen = tier.chosen(lord);
        row.label("opens").tr("lord_level", tier.lord_lv);
        row.part<Node>("choice").visible(chosen.empty());
        row.part<Node>("chosen").visible(!chosen.empty());
        if (!chosen.empty())
            return showChosen(row, tier, chosen);
        row.picture("lock").picture(lord.lv >= tier.lord_lv ? "lord_sign_open" : "icon_lock");
        // The parts count from 1 and the skills from 0, so tier.skills[2] goes to "skill_3".
        for (std::size_t x = 0; x < tier.skills.size(); ++x)
            showSkill(row.part<QEIcons>(fmt::format("skill_{}", x + 1)), tier, tier.skills[x]);
    }

    void showChosen(ListRow& row, const SkillTier& tier, const std::string& id)
    {
        const int level = lord.have_skill.get(id);
        // Null at the highest level, as no row follows it. The row then says "mastered" and drops
        // the whole step, and the return below keeps next from being read.
        const LordSkillLevel* next = lordSkillLevel(tables, id, level + 1);
        showSkill(row.part<QEIcons>("skill"), tier, id);
        row.label("name").tr("lord_skill_level", tr("lord_name_" + id), level);
        row.label("mastered").visible(!next);
        row.part<Node>("step").visible(next != nullptr);
        if (!next)
            return;
        // The check covers all of need_item, though the price shown is the amount of
        // skillMaterial, which every such row must therefore contain.
        const bool enough = missingOf(game.books, next->need_item).empty();
        row.label("cost")
            .plain(std::to_string(next->need_item.at(skillMaterial)))
            .color(colorOf(enough ? "darkgreen" : "red"));
        // Both buttons call raise() and differ in looks; with too little material the second one
        // leads to the message there.
        row.button("raise").onClicked([this, next] { raise(*next); }).visible(enough);
        row.button("raise_short").onClicked([this, next] { raise(*next); }).visible(!enough);
    }

    void raise(const LordSkillLevel& next)
    {
        // The level is checked before the material, so a lord who lacks both is told of the level
        // first.
        if (lord.lv < next.lord_lv)
            return game.prompts->showMsg(tr("lord_lv_tips5", next.lord_lv));
        if (!missingOf(game.books, next.need_item).empty())
            return game.prompts->showMsg("item_unmet_tips1");
        // The id is copied for the handler, which runs after the reference next has left scope.
        skills.lordSkillLvUp({next.skillid}, *this, [this, id = next.skillid](const NoAnswer&) {
            if (QEIcons* icon = iconOf(id))
                flash(*icon, "LordSkillLvUp");
        });
        game.stage.keepDoubleTap();
    }
};

// All skills, a column for each tier, and the button that makes him forget those that he has chosen.
class LordSeeSKillView final : public SkillView
{
public:
    explicit LordSeeSKillView(Game& its) : SkillView(its, "lord_all_skills") {}

    void build() override
    {
        // Unlike the other window, this one keeps all skills of a tier in view after the choice
        // and passes true to print their levels.
        showTiers([this](ListRow& row, const SkillTier& tier) {
            row.label("opens").tr("lord_level", tier.lord_lv);
            row.picture("lock").visible(lord.lv < tier.lord_lv);
            for (std::size_t x = 0; x < tier.skills.size(); ++x)
                showSkill(row.part<QEIcons>(fmt::format("skill_{}", x + 1)), tier, tier.skills[x], true);
        });
        button("reset").onClicked([this] { askToReset(); });
    }

protected:
    QEIcons* iconOf(const std::string& id) override
    {
        // The cell's x names the icon directly, so it must match the skill's position in
        // tier.skills counted from 1.
        ListRow* row = rowOf(id);
        return row ? &row->part<QEIcons>(fmt::format("skill_{}", cellOf(id).x)) : nullptr;
    }

private:
    // The number turns red when he holds less than need: 40 held against 50 is red, 50 against 50
    // is brown.
    std::string priceText(const std::string& id, std::int64_t need) const
    {
        return fmt::format("<a img={}_80_80 scale=0.4></a> <color={}>{}</color>", id,
                           game.books.count(id) < need ? "red" : "brown", need);
    }

    void askToReset()
    {
        if (lord.have_skill.empty())
            return game.prompts->showMsg("hero_tips6");
        // The dialog takes one kind of item, so the first entry of the price is used, and the
        // price must have one. The entry is copied, so it doesn't depend on how long the returned
        // price lives.
        const auto [coin, amount] = *skillResetPrice(game.books).begin();
        const std::string question =
            fmt::format("{}<br/>({})<br/>{} {} {}", tr("hero_tips9"), tr("hero_returnMa", inPercent(skillResetPercent)),
                        named("hero_resetCon", priceText("D", skillResetDiamonds)), tr("word_perhaps"),
                        priceText(skillResetBook, 1));
        askToConfirm(game,
                     {.text = question,
                      .btns = {{"lord_reset_skills", "green", true}},
                      .needItem = ItemCount{coin, static_cast<int>(amount)},
                      .promptKey = "lord_reset_skill",
                      .viewId = "app.lord.view.LordResetSkillView",
                      .about = [this] { return Value(skillResetPrice(game.books)); }},
                     *this, [this] {
                         // The price is worked out again on confirming, because it depends on
                         // game.books and they may have changed while the question stood open.
                         if (missingOf(game.books, skillResetPrice(game.books)).empty())
                             skills.resetLordSkill({});
                         else
                             game.prompts->showMsg("hero_tips8");
                     });
    }
};

}

void registerLordSkills(Features& features)
{
    features.view<LordSkillPage>(lordSkillPage);
    features.view<LordSeeSKillView>(seeSkillView);
}

}
