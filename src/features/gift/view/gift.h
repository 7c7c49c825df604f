#pragma once

namespace vq
{

struct Features;

// The windows of the gifts with their red dots, and the widget that shows a young lord's next target.
void registerGifts(Features& features);

}
