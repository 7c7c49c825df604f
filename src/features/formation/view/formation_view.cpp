/*
 * Runs the screen on which a formation is arranged, saved or led into a battle, as far as the
 * table row of its path allows. build makes the lineup and wires the widgets; show fetches the
 * saved record, and begin then opens the tools and loads one formation through changeFormation.
 * From there on each edit of the lineup comes back to refresh, which renews counts, tips and list.
 * Closing and changing tabs pass through afterSavePrompt, a battle through challenge, which checks
 * heroes and soldiers before goToBattle.
 */
#include "city/model/city_mgr.h"
#include "formation/model/formation_mgr.h"
#include "formation/view/board.h"
#include "formation/view/pages.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"
#include "lord/rules/skills.h"
#include "ui/lists/page_view.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/tab_bar.h"
#include "ui/windows/message_box.h"
#include "ui/windows/rules_view.h"

namespace vq
{

namespace
{

constexpr int soldierWarningLevel = 8; // a younger lord can't do much about it yet

std::vector<std::string> rulesOf(const FormationUse& use)
{
    // Rows with rules of their own show them as they stand. The others get numbers and a common
    // ending: three rules become 1 to 3, then a heading follows and two lines that count from 1
    // again.
    if (use.own_rules)
        return use.rules;
    std::vector<std::string> lines;
    for (const std::string& rule : use.rules)
        lines.push_back(fmt::format("{}. {}", lines.size() + 1, tr(rule)));
    lines.push_back(fmt::format("<color=darkorange>{}:</color>", tr("wall_tips23")));
    for (const auto& [number, rule] : {std::pair{1, "wall_tips21"}, {2, "wall_tips22"}})
        lines.push_back(fmt::format("<color=darkgreen>{}. {}</color>", number, tr(rule)));
    return lines;
}

// The field on which the player places his heroes, to save them so or to lead them into a battle. What it offers is in
// the row of its path.
class FormationView final : public View, public GuidedFormation
{
public:
    explicit FormationView(Game& its) : View(its, "formation") {}

    void build() override;
    void show(const ViewArgs& args) override;

    bool doGuide(const FormationGuide& guide) override;
    void showFmtThumbLight(bool lit) override { part<Node>("thumb_light").visible(lit); }

private:
    using Then = std::function<void()>;

    void onEnter() override { swordAtEntry_ = lord().sword; }
    void onExit() override;
    bool onCloseView() override;

    FormationMgr& formations() const { return game.get<FormationMgr>(); }
    const Lord& lord() const { return game.get<UserLordMgr>().lord; }
    bool isDuel() const { return use_->button == FormationUse::Button::duel; }

    void buildMenu();
    void buildField();
    void buildHeroList();
    void showEnemy(const EnemyFormation& enemy);
    void compareSwords();
    void askForEnemy();
    void begin(const FormationRecord& record);
    void changeFormation(int number);
    void restock();
    void refresh();
    std::string roomTip() const;

    void adjust(const std::string& hero = {});
    SetFormation request() const;
    void save(Then then = {});
    void afterSavePrompt(Then then);

    bool canStand();
    void challenge();
    void checkSoldiers();
    void offerSoldiers();
    void goToBattle();

    const FormationUse* use_ = nullptr;
    FormationArgs args_;
    std::shared_ptr<Lineup> lineup_;
    FormationBoard* board_ = nullptr;
    BindableArray<int> listed_; // each hero's place in the list
    EnemyFormation enemy_;
    int number_ = 1;
    std::int64_t swordAtEntry_ = 0;
    // Set just before the screen closes itself, so that onCloseView lets it go without asking
    // again.
    bool leaving_ = false;
};

// ---- Building

void FormationView::build()
{
    // The row and the lineup come first, because the steps below read use_ and buildField hands
    // lineup_ to the board.
    use_ = &game.device.tables.get<FormationUse>().at(path());
    lineup_ = std::make_shared<Lineup>(game.device.tables, use_->soldiers, heroLimit(game.books));
    if (Pictures::current().has(use_->background))
        picture("background").picture(use_->background);
    label("title").tr(use_->title);
    // The tools stay hidden until begin knows whether this formation may be edited.
    part<Node>("tools").visible(false);
    button("back").onClicked([this] { closeView(); });

    const auto openRules = [this] { showRules(game, rulesOf(*use_)); };
    button("rules").onClicked(openRules);
    part<Node>("count").onClick([openRules](const Touch&) { openRules(); });
    button("intro").onClicked([this] { openSoldierIntro(game); }).visible(use_->soldier_intro);
    part<Node>("power").visible(use_->power);
    part<QETabBar>("tabs").visible(use_->tabs);
    part<QETabBar>("tabs").setSelectIndex(0);
    // Tabs count from 0 and formations from 1, so the tab with index 2 opens formation 3, once the
    // save prompt is settled.
    part<QETabBar>("tabs").onTabClicked(
        *this, [this](int index) { afterSavePrompt([this, index] { changeFormation(index + 1); }); });
    buildMenu();
    buildField();
    buildHeroList();
}

void FormationView::buildMenu()
{
    button("adjust").onClicked([this] { adjust(); }).visible(use_->adjust);
    bindRedDot(button("adjust"), {.ids = {{RedDot::FORMAT_SOLDIER}}, .offset = {-15, -15}});
    button("save").onClicked([this] { save(); }).visible(use_->button == FormationUse::Button::save);
    button("duel").onClicked([this] { challenge(); }).visible(isDuel());

    // The click reads enemy_ at that moment, so an enemy who was told by the server later is the
    // one compared.
    part<Node>("thumb").visible(isDuel()).onClick([this](const Touch&) {
        game.scenes.getScene()->views.open(compareView, CompareArgs{lineup_, enemy_});
    });
    part<Node>("thumb_light").run(forever(sequence(fadeOut(0.75), fadeIn(0.75))));
}

void FormationView::buildField()
{
    // The area has to be laid before the board is made, since the board takes the boxes and
    // figures of the slots from it.
    auto& area = part<FormationAreaPanel>("area");
    area.lay(
        {.front = use_->defends, .count = use_->soldiers == SoldierRule::ready || use_->soldiers == SoldierRule::pool});
    board_ = &add<FormationBoard>(game, *lineup_, area);
    board_->z(10);
    board_->addRecycleBox(part<Node>("strip"));
    board_->teamTapped.bind(*this, [this](const std::string& hero) { adjust(hero); });
    lineup_->edited.bind(*this, [this] { refresh(); });
    game.get<CityMgr>().changed.bind(*this, [this] { restock(); });
    // An answer may arrive after the player has turned to another tab, so it counts only for the
    // mode and form on view. What was sent is marked as saved, not the present arrangement, since
    // teams may have been moved meanwhile.
    formations().confirmed.bind(*this, [this](const SetFormation& saved) {
        if (saved.type == use_->mode && saved.form == request().form)
            lineup_->markSaved(saved.form_json);
    });
}

void FormationView::buildHeroList()
{
    auto& heroes = part<QEPageView>("heroes");
    heroes.show(
        listed_,
        [this](ListRow& row, const int&) {
            // The row's key is the hero; the value behind it is merely his place, by which the
            // list is sorted.
            const Hero& hero = lineup_->heroes().at(row.key());
            IconData head = headOf(hero);
            head.check = lineup_->slotOf(hero.id) != 0;
            // Grey are those on the field and those with no health left. A hero without a health
            // rate counts as 1, thus as fit.
            head.grey = head.check || hero.rate_hp.value_or(1) <= 0;
            const bool hasBars = hero.rate_hp.has_value(); // below it
            row.part<QEIcons>("head")
                .show(head)
                .pos(row.size().width / 2, row.size().height / 2 + (hasBars ? 11 : 1))
                .setScale(hasBars ? 0.92f : 1);
            board_->addHead(row);
        },
        std::less<int>());
    button("page_left").onClicked([&heroes] { heroes.turnPage(-1); });
    button("page_right").onClicked([&heroes] { heroes.turnPage(1); });
}

void FormationView::show(const ViewArgs& args)
{
    args_ = args.as<FormationArgs>();
    label("locked").tr(args_.locked);
    // The enemy is asked for separately, and the player's own formation doesn't wait for that
    // answer.
    if (isDuel())
        askForEnemy();
    // A guard brings heroes and placement in the arguments, so nothing is fetched and an empty
    // record will do.
    if (args_.guard)
        return begin({});
    // Forgetting must come before the request, or it would throw away the record that was just
    // asked for.
    if (use_->fresh)
        formations().forget(use_->mode);
    formations().getFormation(use_->mode, *this, [this](const FormationRecord& record) { begin(record); });
}

void FormationView::askForEnemy()
{
    // What the caller knows is shown at once, and the server's answer replaces it later. Without
    // an enemy the power is a plain 0, not an unknown one.
    showEnemy(args_.enemy.value_or(EnemyFormation{.sword = 0}));
    if (args_.askEnemy.is_null())
        return;
    formations().enemyFormation(args_.askEnemy, *this, [this](const Value& told) {
        showEnemy(readEnemyFormation(told));
        // The message comes when the list had named a lower power, say 900 where it is 950 now. An
        // unknown power compares as less than any number and so stays silent.
        if (args_.listedSword && enemy_.sword > args_.listedSword)
            game.prompts->showMsg("GP_tips1");
        if (args_.onSwordChange && enemy_.sword)
            args_.onSwordChange(*enemy_.sword);
    });
}

void FormationView::showEnemy(const EnemyFormation& enemy)
{
    enemy_ = enemy;
    showThumb(part<Node>("thumb_field"), enemy);
    // An empty power means that it isn't known, which is something else than 0.
    enemy.sword ? label("enemy_sword").setNum(*enemy.sword) : label("enemy_sword").plain("???");
    compareSwords();
}

// The enemy's power stands in red while it is the greater one.
void FormationView::compareSwords()
{
    // An unknown power counts as 0 and gives no warning, nor does an equal one. refresh calls this
    // too, because the player's own side of the comparison changes with each edit.
    const bool isWarning = enemy_.sword.value_or(0) > lineup_->sword();
    label("enemy_sword").color(colorOf(isWarning ? "lightred" : "goldwhite"));
}

void FormationView::begin(const FormationRecord& record)
{
    // Any text in locked makes the formation one to look at: no tools, and no touch on the board.
    const bool editable = args_.locked.empty();
    part<Node>("tools").visible(editable);
    board_->enableTouch(editable);
    // Where the lord's skills are not offered or not unlocked yet, the intro button moves down or
    // up to their height.
    const bool hasSkills = use_->lord_skills && lord().lv >= FUNCTION_UNLOCK_LV;
    part<Node>("skills").visible(hasSkills);
    if (hasSkills)
        showLordSkills(*this, record.lord_skill.unused);
    else
        button("intro").pos(button("intro").pos().x, part<Node>("skills").pos().y - 22);

    // A form fixed by the row wins. Otherwise tabs, or a record with nothing in it, start at 1,
    // and a screen without tabs opens the first formation that the record holds.
    changeFormation(use_->form                               ? *use_->form
                    : use_->tabs || record.formation.empty() ? 1
                                                             : record.formation.begin()->first);
    if (use_->guided) {
        // The guide's area around the button is 40 larger each way, so 120 by 60 becomes 160 by
        // 100.
        const Size button = this->button("duel").size();
        game.controls.registerControlID(
            "btn_warF_challenge", {.ctrl = this->button("duel"), .size = Size{button.width + 40, button.height + 40}});
        game.controls.registerControlID("btn_enemyF", {part<Node>("thumb")});
    }
    // This comes last, when the list is filled and the controls are registered, so that whoever
    // hears it can use them.
    tellEntered();
}

void FormationView::changeFormation(int number)
{
    number_ = number;
    if (use_->tabs)
        part<QETabBar>("tabs").setSelectIndex(number - 1);
    HeroesById heroes;
    Placement saved;
    if (args_.guard) {
        heroes = args_.guard->heroes, saved = args_.guard->placed;
    } else {
        const Roster& roster = game.get<HeroMgr>().roster;
        heroes = roster.in(heroModeOf(use_->mode));
        // A mode that has no heroes of its own falls back on the normal ones.
        if (heroes.empty())
            heroes = roster.in(HeroMode::normal);
        // If a row fixes form 3 and that was never saved, formation 1 serves as the start. On a
        // screen with tabs an unsaved formation 3 starts empty instead, unless its row fixes a
        // form.
        if (const FormationRecord* record = formations().record(use_->mode);
            record && record->formation.contains(number))
            saved = placementOf(record->formation.at(number));
        else if (record && use_->form && record->formation.contains(1))
            saved = placementOf(record->formation.at(1));
    }
    // Rows look up their hero in the lineup, so the list is emptied before load replaces the
    // heroes; a row left over could ask for one who is gone.
    listed_.updateTo({});
    lineup_->load(std::move(heroes), std::move(saved));
    restock();

    // The size is read before the hero goes in, so the first gets place 0, the second 1, and so
    // on.
    std::map<std::string, int> places;
    for (const std::string& hero : lineup_->listOrder())
        places.emplace(hero, int(places.size()));
    listed_.updateTo(places);
    // Six heads fill a page, so the arrows appear from the seventh hero on.
    constexpr std::size_t HERO_NUM_PER_PAGE = 6;
    for (const char* name : {"page_left", "page_right"})
        button(name).visible(places.size() > HERO_NUM_PER_PAGE);
}

void FormationView::restock()
{
    // Without a record, as for a guard or before a first save, the number of soldiers from it is
    // 0.
    const FormationRecord* record = formations().record(use_->mode);
    lineup_->restock(stocksOf(game.books), record ? record->soldier_num.value_or(0) : 0);
}

void FormationView::refresh()
{
    const int placed = int(lineup_->placed().size()), limit = lineup_->limit();
    // With 3 of 5 heroes placed the 3 is red; from 5 on it is green, even when there are too many.
    part<QERichText>("count").tr(
        "formation_count", tr("word_playHero"),
        Markup{fmt::format("<color={}>{}</color>", placed < limit ? "lightred" : "grassgreen", placed)}, limit);
    label("sword").setNum(lineup_->sword());
    compareSwords();
    if (use_->soldiers == SoldierRule::pool)
        label("hint").plain(named("Expedition_tips1", lineup_->pool()));
    else
        label("hint").tr(roomTip());
    // The marks and the grey of the heads depend on who is placed, so the rows are drawn again
    // too.
    list("heroes").refresh();

    // The set is built anew and replaces the old one whole, so a hero who has been supplied loses
    // his red dot. A lack of soldiers doesn't count where their number is fixed.
    std::set<std::string> toAdjust;
    for (const auto& [slot, hero] : lineup_->placed())
        if ((lineup_->lackOf(hero) > 0 && use_->soldiers != SoldierRule::fixed) || lineup_->couldLeadBetter(hero))
            toAdjust.insert(hero);
    formations().heroesToAdjust = std::move(toAdjust);
}

// How more heroes come into the field, or better soldiers.
std::string FormationView::roomTip() const
{
    if (lineup_->lacksHeroes())
        return "formation_room";
    const auto couldLeadBetter = [this](const auto& team) { return lineup_->couldLeadBetter(team.second); };
    if (use_->adjust && std::ranges::any_of(lineup_->placed(), couldLeadBetter))
        return "formation_better_soldiers";
    const int limit = lineup_->limit();
    // Below the limit at this point, no hero is left to fill the room, so the tip speaks of
    // recruits; at 5 of 5 limitTip chooses it.
    return std::ssize(lineup_->placed()) < limit ? "formation_recruits" : limitTip(game.device.tables, limit);
}

bool FormationView::doGuide(const FormationGuide& guide)
{
    const std::string& hero = guide.org_hero_id;
    const auto isTaken = [this](int slot) { return lineup_->placed().contains(slot); };
    // If the slot is taken, the move has been made already, as when the game was started anew in the battle that
    // followed.
    if (!use_->guided || (!hero.empty() && (!listed_.contains(hero) || lineup_->slotOf(hero) != 0)) ||
        (guide.org_pos != 0 && !isTaken(guide.org_pos)) || isTaken(guide.tag_pos))
        return false;
    if (!hero.empty())
        list("heroes").scrollToItem(guide.org_hero_id);
    // The list has been scrolled there first, since the row might not exist while it is out of
    // sight. If there is none, the board starts the finger at the slot org_pos.
    const ListRow* row = list("heroes").getItem(guide.org_hero_id);
    board_->doGuide(guide, row ? row->findPart("head") : nullptr);
    return guide.bGuide;
}

// ---- Saving and leaving

void FormationView::adjust(const std::string& hero)
{
    if (!use_->adjust)
        return;
    if (lineup_->placed().empty())
        return game.prompts->showMsg("Expedition_tips14");
    // The other screen gets the same lineup, not a copy, so its changes come back here through
    // edited.
    game.scenes.getScene()->views.open(heroInBattleView, HeroInBattleArgs{lineup_, hero});
}

// There may be one hero too many since VIP time is over. The player chooses who stays at home.
bool FormationView::canStand()
{
    const int limit = lineup_->limit();
    if (lineup_->placed().empty())
        game.prompts->showMsg("formation_tips1");
    else if (std::ssize(lineup_->placed()) > limit)
        game.prompts->showMsg(tr("formation_too_many", limit));
    else
        return true;
    return false;
}

SetFormation FormationView::request() const
{
    return {use_->mode, saveNumber(use_->mode, number_), lineup_->arrangement(), use_->s_hp};
}

void FormationView::save(Then then)
{
    // With nothing to save, then is not called either; afterSavePrompt has already gone on by
    // itself in that case.
    if (!lineup_->isChanged())
        return;
    const SetFormation asked = request();
    if (args_.guard) {
        // The screen may be closed before the guard's answer comes, so the callback holds the
        // lineup itself and not this view.
        args_.guard->save(asked.form_json, [lineup = lineup_, asked] { lineup->markSaved(asked.form_json); });
        return then ? then() : void();
    }
    // A formation that can't stand is not sent, and then is dropped, so the player stays here to
    // mend it.
    if (!canStand())
        return;
    // Marking the lineup as saved is left to the handler of confirmed in buildField; here only the
    // message and the next step follow.
    formations().setFormation(asked, *this, [this, then](const FormationSaved&) {
        if (use_->saved_tip)
            game.prompts->showMsg("word_saveComplete");
        if (then)
            then();
    });
}

// Who wants to save goes on when the server has agreed; until then the screen stays as it is. Only guards are sent off
// without waiting for that.
void FormationView::afterSavePrompt(Then then)
{
    if (!use_->save_prompt || !lineup_->isChanged())
        return then();
    // The tab bar may already show the tab that was touched. It goes back to the formation on view
    // until the player has answered, and changeFormation moves it on.
    if (use_->tabs)
        part<QETabBar>("tabs").setSelectIndex(number_ - 1);
    // Whoever declines goes on without saving, but after a delay of 0, so that the next step
    // doesn't run inside the box's own callback.
    createMsgBox(
        game, {.text = "formation_tips2", .btns = {{"word_preservation", "green", true}}}, *this,
        [this, then](const MsgBoxAnswer& answer) { answer.confirmed ? save(then) : performWithDelay(then, 0); });
}

bool FormationView::onCloseView()
{
    // A close is first held back with true. When the prompt is settled, leaving_ is set and
    // closeView comes here a second time, and false lets it through. With nothing to save, both
    // calls happen within one touch.
    if (leaving_)
        return false;
    afterSavePrompt([this] {
        leaving_ = true;
        closeView();
    });
    return true;
}

void FormationView::onExit()
{
    formations().heroesToAdjust = std::set<std::string>();
    // A lord who came with 100 and leaves with 120 is told of 120; one whose power fell or stayed
    // the same hears nothing. Duels are left out.
    if (!isDuel() && lord().sword > swordAtEntry_)
        game.events.dispatchEvent({UserLordMgr::HISTORY_SWORD_UP, {{"sword", lord().sword.get()}}});
    View::onExit();
}

// ---- The challenge

void FormationView::challenge()
{
    if (!canStand())
        return;
    // With a common pool only missing soldiers are asked about, and they can be bought on the
    // spot. Elsewhere up to two questions follow each other, first about heroes, then about
    // soldiers.
    if (use_->soldiers == SoldierRule::pool)
        return lineup_->missingSoldiers() > 0 ? offerSoldiers() : goToBattle();
    if (!lineup_->lacksHeroes())
        return checkSoldiers();
    askToConfirm(game,
                 {.text = "formation_tips6",
                  .btns = {{"word_battle", "red", true}},
                  .promptKey = use_->lack_key,
                  .ticked = true,
                  .viewId = "view_lack_hero_pop"},
                 *this, [this] { checkSoldiers(); });
}

void FormationView::checkSoldiers()
{
    if (lineup_->missingSoldiers() == 0 || lord().lv < soldierWarningLevel)
        return goToBattle();
    createMsgBox(game,
                 {.text = "castle_tips10",
                  .moreText = "formation_tips4",
                  .btns = {{"word_adjustS"}, {"word_battle", "red", true}},
                  .promptKey = "format_soldier_lack_prompt_key",
                  .viewId = "view_addsoldier"},
                 *this, [this](const MsgBoxAnswer& answer) {
                     // Closing the box without choosing a button does neither, and the player
                     // remains on the screen.
                     if (answer.confirmed)
                         goToBattle();
                     else if (answer.btnTag == 1)
                         adjust();
                 });
}

void FormationView::offerSoldiers()
{
    // The number is taken once, so the price on the box and the purchase belong together. A
    // fraction of the price is cut off: 25 soldiers at 0.5 each would ask for 12.
    const int missing = lineup_->missingSoldiers();
    createMsgBox(game,
                 {.text = "formation_tips3",
                  .moreText = "Expedition_tips15",
                  .btns = {{""}, {"word_battle", "red", true}},
                  .needItem = ItemCount{"D", int(missing * args_.soldierPrice)}},
                 *this, [this, missing](const MsgBoxAnswer& answer) {
                     if (answer.confirmed)
                         return goToBattle();
                     if (answer.btnTag != 1)
                         return;
                     // The box stays open while the purchase is under way and is closed by its
                     // answer. It is held weakly there, since it may be gone by then.
                     answer.instance->stay();
                     formations().buySoldier({missing, use_->mode}, *this,
                                             [this, box = Weak<QEMsgBox>(*answer.instance)](const SoldiersBought&) {
                                                 // Buying refills the lineup but doesn't start the
                                                 // battle; the player has to ask for that again.
                                                 restock();
                                                 if (box)
                                                     box->closeView();
                                             });
                 });
}

void FormationView::goToBattle()
{
    // This is a copy, so args_ stays whole for a further attempt from the same screen.
    BattleRequest battle = args_.battle;
    battle.order.form = request().form;
    // The arrangement travels with the order only where it differs from the saved one; otherwise
    // the form's number is enough.
    if (lineup_->isChanged())
        battle.order.form_json = lineup_->arrangement();
    if (use_->saves_too)
        save();
    if (!args_.launch) {
        // This is worked out before the request is moved away, because battle must not be read
        // after that. For a kind fought byServer, save is called here after the start.
        const bool startSaves =
            battleKind(game.device.tables, battle.order.battle_type).fought != BattleKind::Fought::byServer;
        game.get<UserBattleMgr>().startBattleToServer(std::move(battle));
        return startSaves ? void() : save();
    }
    args_.launch(std::move(battle));
    // The battle has been launched, so the closing must not stop at the save prompt.
    leaving_ = true;
    closeView();
}

}

void registerFormationView(Features& features)
{
    using namespace FormationPath;
    // One class serves all these paths; build finds the row of its own path, and that makes the
    // difference between them.
    for (const char* path :
         {eFormationNor, eFormationPreWar, eFormationDefence, eDungeonPre, eArena, eArenaPreWar, eCrossArenaPreWar,
          eFormationGuildWar, eFormationExpeditionPre, eFormationAncientEpPre, eFormationWorldBoss, eResPoint})
        features.view<FormationView>(path);
}

}
