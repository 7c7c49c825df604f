/*
 * Registers the shared views with the features, each under the path that names it there.
 */
#include "ui/common_views.h"

#include "ui/windows/claim_view.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/transition_view.h"

namespace vq
{

void registerCommonViews(Features& features)
{
    features.view<TransitionView>("app.commonView.TransitionView");
    features.view<ClaimView>(ClaimView::path);
    features.view<RulesView>(RulesView::path);
}

}
