#include "ui/common_views.h"

#include "ui/rules_view.h"
#include "ui/transition_view.h"

namespace vq
{

void registerCommonViews(Features& features)
{
    features.view<TransitionView>("app.commonView.TransitionView");
    features.view<RulesView>(RulesView::path);
}

}
