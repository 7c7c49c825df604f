#include "tour/walk.h"

namespace vq
{

namespace
{

void openSettings(Visit& visit)
{
    visit.tap("reduceMore");
    visit.tap("set");
}

void pages(Visit& visit)
{
    visit.device().config.OPEN_LOCAL_PUSH_NOTICE = true;
    openSettings(visit);
    visit.tap("effects");
    visit.picture("sound");
    for (const auto& [tab, name] : {std::pair{"setUp_type_2", "battle"},
                                    {"setUp_type_3", "map"},
                                    {"setting_notices", "notices"},
                                    {"setUp_type_4", "language"}}) {
        visit.tapTab(tab);
        visit.picture(name);
    }
    visit.tapText("Deutsch");
    visit.picture("language-question");
    visit.tapText("word_cancel");
    visit.tap("frame_close");
    visit.picture("keep");
    visit.tapText("word_ok");
    visit.stop("tables", [&](Game&) { visit.open("app.View.setting.SettingView"); });
}

const Walk walks[] = {
    {"setting", Walk::guest, pages},
};

}

}
