#pragma once

#include "battle/model/battle_mgr.h"
#include "formation/rules/actions.h"
#include "formation/rules/formation_use.h"

#include <set>

namespace vq
{

// On the bus after a preset was saved, with fmt_type and data.
inline constexpr const char* EVENT_PRESET_FMT_CHANGE = "EVENT_PERSET_FMT_CHANGE";

// What a formation screen is opened with. One that only saves needs nothing, one before a battle these two:
//
//     formations.toOpenView(FormationPath::eFormationPreWar, {.battle = request, .enemy = enemiesOf(stage)});
struct FormationArgs {
    BattleRequest battle; // the screen adds the formation
    // The enemy, if he is known already. Else the parameters with which action::scoutEnemy asks for him.
    std::optional<EnemyFormation> enemy;
    Value askEnemy;
    std::optional<std::int64_t> listedSword;         // the player is warned when he has grown beyond that
    std::function<void(std::int64_t)> onSwordChange; // hears what he has now
    // Starts the battle in place of the screen, which closes: after a march, say.
    std::function<void(BattleRequest)> launch;
    std::int64_t soldierPrice = 1; // diamonds for one more in the pool

    // Heroes that aren't the player's own, and that their feature saves. It calls `saved` when the server has agreed;
    // the screen may have closed by then.
    struct Guard {
        HeroesById heroes;
        Placement placed;
        std::function<void(const SlotArrangement&, std::function<void()> saved)> save;
    };
    std::optional<Guard> guard;

    std::string locked; // the text that says why it can only be looked at now
};

// The player's formations in every mode, as far as the server has told them, and the lord's skills that go along.
class FormationMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "formationMgr";
    explicit FormationMgr(Game& its);

    BaseView* toOpenView(const char* path, FormationArgs args = {});

    // At once when it is known, else when the server has answered.
    void getFormation(FormationProxyType mode, Owner& owner, std::function<void(const FormationRecord&)> then);
    // Null until then.
    const FormationRecord* record(FormationProxyType mode) const;
    void forget(FormationProxyType mode) { records_.erase(mode); }

    const Request<action::setFormation> setFormation;
    const Request<action::setLordSkill> setLordSkill;
    const Request<action::scoutEnemy> enemyFormation{*this};
    const Request<action::buyPoolSoldiers> buySoldier;

    // The server has saved it, by a request of its own or with the start of a battle.
    void confirm(const SetFormation& asked, const FormationSaved& saved);
    Signal<const SetFormation&> confirmed;

    Observable<SkillSlots> skillSlots;
    Observable<std::set<std::string>> heroesToAdjust; // on the open screen, for the red dots

private:
    void take(FormationProxyType mode, FormationRecord told);

    const Request<action::viewFormation> viewFormation_;
    std::map<FormationProxyType, FormationRecord> records_;
};

}
