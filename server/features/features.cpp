/*
 * Builds the complete set of actions by passing one Actions object through the add function of
 * each feature. A new feature needs two lines here, a declaration and a call. With the declaration
 * alone everything still builds, but the server doesn't know the feature's actions; a call whose
 * function is defined nowhere fails when linking.
 */
#include "server/features/features.h"

namespace vq::server
{

// Each adds what it can do, in a file of its own.
void addSignIn(Actions& actions);
// These declarations stand in for headers, so name, parameter and namespace must match the
// definition exactly. The function has to stand outside the unnamed namespace of its own file, as
// addFactory does, or the linker won't find it.
void addBinding(Actions& actions);
void addInventedLords(Actions& actions);
void addClientData(Actions& actions);
void addLord(Actions& actions);
void addMounts(Actions& actions);
void addWardrobe(Actions& actions);
void addGems(Actions& actions);
void addFairies(Actions& actions);
void addPeerage(Actions& actions);
void addCity(Actions& actions);
void addHeroes(Actions& actions);
void addBag(Actions& actions);
void addTavern(Actions& actions);
void addKingGifts(Actions& actions);
void addWalking(Actions& actions);
void addFormations(Actions& actions);
void addBattles(Actions& actions);
void addPrologue(Actions& actions);
void addTasks(Actions& actions);
void addCampaign(Actions& actions);
void addTowers(Actions& actions);
void addArenas(Actions& actions);
void addExpeditions(Actions& actions);
void addEscort(Actions& actions);
void addMail(Actions& actions);
void addRankings(Actions& actions);
void addVip(Actions& actions);
void addCharge(Actions& actions);
void addLaunch(Actions& actions);
void addWelfare(Actions& actions);
void addFeast(Actions& actions);
void addTopUps(Actions& actions);
void addChallenges(Actions& actions);
void addFestival(Actions& actions);
void addDailyTasks(Actions& actions);
void addInterior(Actions& actions);
void addIslands(Actions& actions);
void addGuild(Actions& actions);
void addUpdates(Actions& actions);
void addWorldBoss(Actions& actions);
void addStore(Actions& actions);
void addGifts(Actions& actions);
void addOffers(Actions& actions);
void addSurpriseBoxes(Actions& actions);
void addFactory(Actions& actions);
void addGuildWar(Actions& actions);
void addChat(Actions& actions);
void addCheats(Actions& actions);

// Each call builds a fresh list and hands it over by value. addTestActions and addSparring are
// left out, so a server for tests has to add them itself.
Actions allFeatures()
{
    // The order of the calls is the order of registration, which also holds for features that
    // register something for entering, such as addFeast and addFestival. Both lists here keep the
    // same order, which makes a forgotten call easy to spot.
    Actions actions;
    addSignIn(actions);
    addBinding(actions);
    addInventedLords(actions);
    addClientData(actions);
    addLord(actions);
    addMounts(actions);
    addWardrobe(actions);
    addGems(actions);
    addFairies(actions);
    addPeerage(actions);
    addCity(actions);
    addHeroes(actions);
    addBag(actions);
    addTavern(actions);
    addKingGifts(actions);
    addWalking(actions);
    addFormations(actions);
    addBattles(actions);
    addPrologue(actions);
    addTasks(actions);
    addCampaign(actions);
    addTowers(actions);
    addArenas(actions);
    addExpeditions(actions);
    addEscort(actions);
    addMail(actions);
    addRankings(actions);
    addVip(actions);
    addCharge(actions);
    addLaunch(actions);
    addWelfare(actions);
    addFeast(actions);
    addTopUps(actions);
    addChallenges(actions);
    addFestival(actions);
    addDailyTasks(actions);
    addInterior(actions);
    addIslands(actions);
    addGuild(actions);
    addUpdates(actions);
    addWorldBoss(actions);
    addStore(actions);
    addGifts(actions);
    addOffers(actions);
    addSurpriseBoxes(actions);
    addFactory(actions);
    addGuildWar(actions);
    addChat(actions);
    addCheats(actions);
    return actions;
}

}
