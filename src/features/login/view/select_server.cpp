#include "login/view/select_server.h"

#include "ui/view.h"
#include "ui/widgets/check_box.h"

#include <fstream>

namespace vq
{

namespace
{

// Lets a developer take updates from the local resource server, from the next start on. The choice is a file: while it
// exists, the configuration takes the other address.
class SelectServerDebugView final : public View
{
public:
    explicit SelectServerDebugView(Game& its) : View(its, "select_server") {}

    void build() override
    {
        auto& box = part<QECheckBoxGroup>("local");
        box.setCheckedAt(0, std::filesystem::exists(marker()));
        box.onSelectChanged(*this, [this](int, bool on) {
            std::error_code fault;
            if (on)
                std::ofstream(marker()).close();
            else
                std::filesystem::remove(marker(), fault);
        });
    }

private:
    std::filesystem::path marker() const { return game.device.folder / "__useLocalResURL"; }
};

}

void registerSelectServer(Features& features)
{
    features.view<SelectServerDebugView>("app.login.SelectServerDebug");
}

}
