#include "ui/common_views.h"

#include "ui/transition_view.h"

namespace vq
{

void registerCommonViews(Features& features)
{
    features.view<TransitionView>("app.commonView.TransitionView");
}

}
