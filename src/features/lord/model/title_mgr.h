#pragma once

#include "game/server_action.h"
#include "lord/rules/actions.h"

namespace vq
{

// The titles that the lord has earned, and the one that he wears (`Lord::title`).
class LordTitleMgr final : public MgrBase
{
public:
    static constexpr const char* key = "LordTitleMgr";
    explicit LordTitleMgr(Game& its);

    // On the game's event bus.
    static constexpr auto SWEAR_TITLE = "lord_swear_title";  // id
    static constexpr auto NO_SWEAR_TITLE = "no_swear_title"; // id

    BindableArray<OwnedTitle> titles; // as far as the client has heard of them
    Signal<const std::string&> titleGained;
    // Asks the server once; pushes keep them up to date for as long as the line holds.
    void loadTitles(Owner& owner, std::function<void()> then);
    bool hasTitle(const std::string& id) const;
    // For the guide.
    bool bolGainFirstTitle() const { return titles.size() == 1; }
    const Request<action::wearTitle> requestSwearTitle;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void watchTitle();
    void swore(const WearTitle& order);
    void titlePushed(const TitleNews& news);

    const Request<action::viewTitles> viewTitles_;
    const Lord& lord_;
    std::string lastTitle_; // that he wore
    bool titlesLoaded_ = false;
    Owner untilOver_;
};

}
