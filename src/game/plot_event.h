#pragma once

// The names of what happens in the game, as the guide, the tasks and the red dots hear it on the event bus. The tables
// of the guide use them too. Behind each stand its fields: scenes, views, tasks, buildings and heroes are told by id.

namespace vq::PlotEvent
{

// Scenes, views and controls.
inline constexpr const char* EnterScene = "EnterScene";             // scene
inline constexpr const char* ExitScene = "ExitScene";               // scene
inline constexpr const char* EnterView = "EnterView";               // view
inline constexpr const char* ExitView = "ExitView";                 // view
inline constexpr const char* ViewTabBarChange = "ViewTabBarChange"; // view, index from 0, h_id: the hero shown, if any
inline constexpr const char* ViewHeroChange = "ViewHeroChange";     //
inline constexpr const char* FloatMsgShow = "FloatMsgShow";         // bShow, view, id, item
inline constexpr const char* RegisteredControl = "RegisteredControl"; // controlId
inline constexpr const char* CameraComplete = "CameraComplete";       // the city's camera is back from the build wheel
inline constexpr const char* UserLongStandby = "UserLongStandby";     // nobody has touched the screen for a while

// The way in.
inline constexpr const char* LoginComplete = "LoginComplete"; //
inline constexpr const char* PrePlayStory = "PrePlayStory";   // bNewUser; the game goes on when the listeners are done
inline constexpr const char* ExtendData = "ExtendData";       // id, response
inline constexpr const char* PreChangeName = "PreChangeName"; // the lord's new name is good and goes to the server

// The player has left for another program, and is back.
inline constexpr const char* EnterBackground = "APP_ENTER_BACKGROUND_EVENT"; //
inline constexpr const char* EnterForeground = "APP_ENTER_FOREGROUND_EVENT"; //

// Midnight has passed in the server's zone, also while the game was in the background.
inline constexpr const char* NewDay = "NewDay"; // day: as dayOf counts it

// The city.
inline constexpr const char* EnterCity = "EnterCity";                     // isFirst: since the program started
inline constexpr const char* EnterPreStCity = "EnterPreStCity";           // the prologue's city, at its stages 1 and 5
inline constexpr const char* PreCityMoveComplete = "PreCityMoveComplete"; // the prologue's camera has arrived
inline constexpr const char* BuildComplete = "BuildComplete";             // build; not for a higher level
inline constexpr const char* StartTrain = "StartTrain";                   // id: of the soldiers
inline constexpr const char* TrainComplete = "TrainComplete";             // id
inline constexpr const char* HarvestSoldiers = "HarvestSoldires";         // id
inline constexpr const char* HarvestResources = "HarvestResources";       // resId

// Tasks, at each change of their state.
inline constexpr const char* TaskStart = "TaskStart";       // task: it is offered
inline constexpr const char* TaskAccept = "TaskAccept";     // task
inline constexpr const char* TaskComplete = "TaskComplete"; // task: its reward waits
inline constexpr const char* TaskOver = "TaskOver";         // task: it was handed in

// Battles. The game goes on after PreBattleEnd, BattleEnd and what comes during the fight when the listeners are done.
inline constexpr const char* PreEnterBattle = "PreEnterBattle"; // the start goes to the server
inline constexpr const char* EnterBattle = "EnterBattle";       // extData: b_id, b_type
inline constexpr const char* PowerFull = "PowerFull";           // hero: his skill is ready
inline constexpr const char* BattleMeet = "BattleMeet";         // self, enemy: the first blow between two teams
inline constexpr const char* BattleSurround = "BattleSurround"; // self: a team changes its row
inline constexpr const char* PreBattleEnd = "PreBattleEnd";     // result: 1 for the player's side, 2 for the other
inline constexpr const char* BattleEnd = "BattleEnd";           // result
inline constexpr const char* BattlePlotEnd = "BattlePlotEnd";   // a task was completed during the battle

// The lord and his heroes.
inline constexpr const char* ActorChange = "ActorChange";         // the lord looks different
inline constexpr const char* LordMountChange = "LordMountChange"; // bFstGuideRideEnd: he rides the only mount he has
inline constexpr const char* MilitarySet = "MilitarySet";         // itemId; none when all posts were filled at once
inline constexpr const char* UserStateChange = "UserStateChange"; // key, value: something was done for the first time

// The guides and what they watch.
inline constexpr const char* GuideStepComplete = "GuideStepComplete";     // stepId
inline constexpr const char* ForceGuideOver = "ForceGuideOver";           //
inline constexpr const char* GuideWeakStepOver = "GuideWeakStepOver";     // step_id
inline constexpr const char* ActivityStateChange = "ActivityStateChange"; // an event of the guild begins

}
