#pragma once

namespace vq
{

struct Features;

// The expedition and the ancient one: a chain of battles each, with an army that doesn't heal.
void registerExpeditions(Features& features);

}
