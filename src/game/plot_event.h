#pragma once

// The names of what happens in the game, as the guide, the tasks and the red dots hear it on the event bus.

namespace vq::PlotEvent
{

inline constexpr const char* EnterScene = "EnterScene";               // scene
inline constexpr const char* ExitScene = "ExitScene";                 // scene
inline constexpr const char* EnterView = "EnterView";                 // view
inline constexpr const char* ExitView = "ExitView";                   // view
inline constexpr const char* FloatMsgShow = "FloatMsgShow";           // bShow, view, id, item
inline constexpr const char* LoginComplete = "LoginComplete";         //
inline constexpr const char* PrePlayStory = "PrePlayStory";           // bNewUser
inline constexpr const char* UserLongStandby = "UserLongStandby";     //
inline constexpr const char* ExtendData = "ExtendData";               // id, response
inline constexpr const char* RegisteredControl = "RegisteredControl"; // controlId

}
