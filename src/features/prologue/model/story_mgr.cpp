/*
 * Carries out the steps of the prologue that need the server, the books or the account. Both
 * requests get their answers' handlers in the constructor, and callParade and startBattle merely
 * send them. A refused battle goes straight to selectHero, and chooseLord then leaves the story by
 * loading the account.
 */
#include "prologue/model/story_mgr.h"

#include "battle/model/battle_mgr.h"
#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"

namespace vq
{

namespace
{

constexpr const char* battleMap = "prologue";

}

// Without the battle the guide would wait for ever, so a refusal leads on to the choice.
// clang-format off
LoginStoryMgr::LoginStoryMgr(Game& its)
    : ModuleBase(its),
      cAttackPreInfo_(*this, {.done = [this](auto&, auto& start) {
                                  game.get<UserBattleMgr>().startBattle(
                                      {.order = {.battle_type = BattleType::pvpGuide, .b_id = "1", .map_id = battleMap},
                                       .scene_id = User::storyScene},
                                      start);
                              },
                              .refused = [this](auto&, auto& reply) {
                                  showRefusal(game, reply.msg);
                                  selectHero();
                              }}),
      viewParade_(*this, {.done = [this](auto&, auto& told) {
                              // The answer may come after a lord has been chosen. chooseLord has
                              // emptied the parade by then, and a late answer mustn't fill it
                              // again.
                              if (!game.user.hasSelectLord())
                                  game.get<CitySigns>().paradeHeroes = heroesOnParade(told);
                          },
                          .silent = true})
// clang-format on
{
}

void LoginStoryMgr::selectHero()
{
    // A second call would take from him the lord whom he has picked.
    if (BaseScene* scene = game.scenes.getScene(); scene && !scene->views.get(User::lordChoice))
        scene->views.open(User::lordChoice, {}, scene);
}

void LoginStoryMgr::setTask(const std::string& id)
{
    // Nothing waits for this answer: its handler is empty and no loading sign is asked for.
    game.network.sendMsgToServer(*this, action::passStoryTask.name, writeRecord(StoryTask{id}),
                                 [](const ServerReply&) {}, {.loading = false, .isFree = true});
}

void LoginStoryMgr::raiseTown()
{
    // In startConfig each block's data stands under the block's own name, so one key serves both
    // to find it and to load it.
    const Value town = game.device.tables.rows("startConfig");
    game.get<CityMgr>();
    for (const char* block : {City::block, SoldierList::block})
        game.books.load(block, town.at(block));
}

void LoginStoryMgr::callParade()
{
    viewParade_();
}

void LoginStoryMgr::startBattle()
{
    cAttackPreInfo_();
}

void LoginStoryMgr::chooseLord(int id)
{
    // Listeners hear of the choice first, before the parade is emptied and before initData starts
    // to load the account.
    lordChosen.raise();
    game.get<CitySigns>().paradeHeroes = std::vector<std::string>();
    game.user.initData({{"lord", id}});
}

}
