#pragma once

#include "core/signal.h"
#include "game/platform.h"

namespace vq
{

class Device;

// Features tell here what the player does, and it goes on to the services that the build's channel keeps statistics
// with. No report changes anything in the game, waits for an answer or fails.
class MotionTracking
{
public:
    explicit MotionTracking(Device& device) : device_(device) {}

    void StartUpApp();
    void clickLoginButton();
    void setAccount(const std::string& uid, const std::string& name, int level, int world);
    void setLevel(int level);

    void beginTask(const std::string& id);
    void finishTask(const std::string& id);
    void finishAllGuideStep();
    void useItem(const std::string& id, std::int64_t count);
    void onEvent(const std::string& id, const Value& data = Value::object());

    void onPurchase(const std::string& item, std::int64_t count, double price);
    // `listed` is what the store asks for the product, where that is known.
    void onPurchaseResult(const std::string& product, const std::string& price, const std::string& currency,
                          const Platform::Price& listed = {});
    void onPurchaseSuccessCount(const std::string& product, const std::string& price, const std::string& currency);

    // Stage 1 is the update at the start, 2 the large pack; the phase is "Begin" or "End".
    void DownloadResEvent(int stage, std::string_view phase);

    // How a new player gets on with the guide. These go to our own telemetry, which listens here: a line each.
    Signal<const std::string&> userAction;

    void showDialog(const std::string& name) { userAction.raise("#showDialog_" + name); }
    void closeDialog(const std::string& name) { userAction.raise("#closeDialog_" + name); }
    void clickRectStart() { userAction.raise("#clickRectStart"); }
    void clickRectFinish() { userAction.raise("#clickRectFinish"); }
    void startGuideStep(const std::string& step) { userAction.raise("#startGuideStep_" + step); }
    void finishGuideStep(const std::string& step) { userAction.raise("#finishGuideStep_" + step); }
    void enterBattle() { userAction.raise("#enterBattle"); }
    void finishBattle() { userAction.raise("#finishBattle"); }
    void powerFull(const std::string& hero) { userAction.raise("#powerFull_" + hero); }
    void buildFinish(const std::string& building) { userAction.raise("#buildFinish_" + building); }
    void enterView(const std::string& name) { userAction.raise("#enterView_" + name); }
    void closeView(const std::string& name) { userAction.raise("#closeView_" + name); }

private:
    Device& device_;
};

}
