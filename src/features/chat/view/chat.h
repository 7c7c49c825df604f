#pragma once

namespace vq
{

struct Features;
class WalkingMap;

void registerChat(Features& features);
void registerHeadlines(Features& features);

// Whoever stands on a map says there what he says in the chat.
void letSpeak(WalkingMap& map);

}
