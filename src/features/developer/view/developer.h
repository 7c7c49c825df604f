#pragma once

namespace vq
{

class Game;
struct Features;

// The developers' console and floating button, and the tools of administrators. Players reach none of it.
void registerDeveloperTools(Features& features);

void registerConsole(Features& features);
void registerDebugDot(Features& features);
void registerAccess(Features& features);
void registerGmView(Features& features);

inline constexpr const char* gmView = "app.View.GM.GMView";
inline constexpr const char* languageSwitch = "app.View.GM.GMChangeLanguage";
// Opens the administrators' window, behind its access code unless the build leaves it open. Everybody else gets
// nothing.
void openGm(Game& game);

}
