#pragma once

#include "server/engine/actions.h"

namespace vq::server
{

// Each feature adds what it can do, in a file of its own.
void addSignIn(Actions& actions);
void addBinding(Actions& actions);
void addPlayers(Actions& actions);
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
void addCheats(Actions& actions);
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

Actions allFeatures();

// Only for a server that is started for tests.
void addTestActions(Actions& actions);
void addSparring(Actions& actions);

}
