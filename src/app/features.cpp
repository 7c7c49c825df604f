#include "app/features.h"

#include "home/view/home.h"
#include "login/view/login.h"
#include "showcase/view/dialogs.h"
#include "ui/screen_prompts.h"

namespace vq
{

Features allFeatures()
{
    Features features;
    features.prompts = makeScreenPrompts;
    registerLogin(features);
    registerHome(features);
    registerDialogShowcase(features);
    return features;
}

}
