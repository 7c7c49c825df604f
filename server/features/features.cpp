#include "server/features/features.h"

namespace vq::server
{

Actions allFeatures()
{
    Actions actions;
    addSignIn(actions);
    addBinding(actions);
    addPlayers(actions);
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
