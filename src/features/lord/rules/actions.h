/*
 * Binds server commands to the types of their parameters and replies and, where one is given, to
 * the rule that changes the ledger. The lord's managers build their requests from these constants.
 * strongerBy stands where the reply may carry the lord's new power: it runs the plain rule on the
 * parameters first and then stores that power. Views and records name no rule here.
 */
#pragma once

#include "lord/rules/equipment.h"
#include "lord/rules/fashion.h"
#include "lord/rules/growth.h"
#include "lord/rules/profile.h"
#include "lord/rules/skills.h"
#include "lord/rules/titles.h"
#include "session/rules/agreed.h"

// What the player can ask for his lord, and what the server says of him by itself.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, Lord> viewLord{"LordAction.lordView"};
inline constexpr AgreedView<NoParams, LordStatistics> viewStatistics{"LordAction.LordInfo"};
inline constexpr AgreedView<OfPlayer, Profile> viewProfile{"UserAction.view"};
inline constexpr Agreed<ChangeName> changeName{"LordAction.changeName", rename};
// The vq:: is needed: inside its own initializer readBooks already means this constant, which
// hides the function of the same name.
inline constexpr Agreed<ItemAmount, NewSword> readBooks{"LordAction.lvUp", strongerBy<vq::readBooks>};
inline constexpr AgreedView<AskServerLevel, ServerLevel> viewServerLevel{"AttackAction.serverLevelAddition"};

// Every reply tells his stamina.
inline constexpr AgreedView<NoParams> viewStamina{"LordAction.reflashLordStamina"};
inline constexpr Agreed<GainStamina> eat{"LordAction.addLordStamina",
                                         [](Ledger& me, const GainStamina& food) { takeStamina(me, food); }};

inline constexpr Agreed<WearEquip, NewSword> wearEquip{"LordAction.setLordEquip", strongerBy<wear>};
inline constexpr Agreed<TakeOffEquip, NewSword> takeOffEquip{"LordAction.offLordEquip", strongerBy<takeOff>};

inline constexpr AgreedView<NoParams, ForgeCooldown> viewForge{"BuildingAction.forgingView"};
// Forged needs a `sword` that can be tested and dereferenced like that of NewSword, since
// takeSword reads it from either reply.
inline constexpr Agreed<DoForging, Forged> forge{"BuildingAction.doForging", strongerBy<vq::forge>};
// vq::coolForge wants the seconds left, which NoParams can't tell, so no rule is named here.
inline constexpr Agreed<NoParams> coolForge{"BuildingAction.delForgingCd"};

inline constexpr Agreed<OfLordSkill> learnLordSkill{"LordAction.unlockLordSkill", vq::learnLordSkill};
inline constexpr Agreed<OfLordSkill> raiseLordSkill{"LordAction.lordSkillLvUp", vq::raiseLordSkill};
// A lambda, because the refund comes with the reply and not with the parameters.
inline constexpr Agreed<NoParams, SkillRefund> resetLordSkills{
    "LordAction.resetLordSkill",
    [](Ledger& me, const NoParams&, const SkillRefund& refund) { vq::resetLordSkills(me, refund); }};

inline constexpr Agreed<OfFashion, NewSword> buyFashion{"LordAction.buyLordFashion", strongerBy<vq::buyFashion>};
inline constexpr Agreed<OfFashion, NewSword> strengthenFashion{"LordAction.intensifyFashion",
                                                               strongerBy<vq::strengthenFashion>};
inline constexpr Agreed<WearFashion> wearFashion{"LordAction.setLordFashion", vq::wearFashion};

inline constexpr AgreedView<NoParams, OwnedTitles> viewTitles{"LordAction.lordTitleView"};
// LordTitleMgr gives the rule along with its request.
inline constexpr Agreed<WearTitle, TitleNews> wearTitle{"LordAction.setLordTitle"};
inline constexpr AgreedView<NoParams, Achievements> viewAchievements{"LordAction.lordAchievementView"};

}

namespace vq::push
{

inline constexpr AgreedPush<TitleNews> title{SOCKET_STP::TITLE_TIMELINESS};

}
