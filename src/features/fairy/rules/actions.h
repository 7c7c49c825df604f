/*
 * Pairs what is sent and what is answered with the name of each action on the server. Locking,
 * unlocking and moving bring a rule from fairies.h and have no FairyNews; the other changes get
 * their rule in SpriteMgr.
 */
#pragma once

#include "fairy/rules/fairies.h"
#include "session/rules/agreed.h"

// What can be done with fairies.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, Fairies, FairyNews> viewFairies{"FairyAction.fairyView"};

inline constexpr Agreed<CallFairy, FairyNews> callFairy{"FairyAction.fairyCall"};
inline constexpr Agreed<NoParams, FairyNews> buyKingCall{"FairyAction.buyKingCall"};
// SpriteMgr calls this one collectFairyOne, and its collectFairy is collectFairies below.
inline constexpr Agreed<OfFairy, FairyNews> collectFairy{"FairyAction.collectFairyOne"};
inline constexpr Agreed<NoParams, FairyNews> collectFairies{"FairyAction.collectFairy"};

// The vq:: is needed: without it the name would mean the constant being declared, not the
// function.
inline constexpr Agreed<OfFairy> lockFairy{"FairyAction.lockFairy", vq::lockFairy};
inline constexpr Agreed<OfFairy> unlockFairy{"FairyAction.unlockFairy", vq::unlockFairy};
inline constexpr Agreed<OpenCells, FairyNews> openFairyCells{"FairyAction.unlockStoreSpace"};
inline constexpr Agreed<CombineFairies, FairyNews> combineFairies{"FairyAction.Combine"};
inline constexpr Agreed<ExchangeFairy, FairyNews> exchangeFairy{"FairyAction.exchangeFairy"};

inline constexpr Agreed<FairyOfHero, FairyNews> wearFairy{"FairyAction.setHeroFairy"};
inline constexpr Agreed<FairyOfHero, FairyNews> takeOffFairy{"FairyAction.unsetHeroFairy"};
inline constexpr Agreed<MoveFairy> moveFairy{"FairyAction.changeFairyPostion", vq::moveFairy};

}
