#pragma once

namespace vq
{

struct Features;
class WalkingMap;

void registerChat(Features& features);
void registerHeadlines(Features& features);

// Shows over the heads of the lords on a map what they say in the chat.
void letSpeak(WalkingMap& map);

}
