#include "core/player_text.h"
#include "island/view/pages.h"
#include "island/view/windows.h"
#include "mail/model/mail_mgr.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

// Somebody of the guild has taken revenge for the player, who can watch it and write him a word of thanks.
class ResThankRevengeView final : public View
{
public:
    explicit ResThankRevengeView(Game& its) : View(its, "island_thanks") {}

    void build() override
    {
        button("video").onClicked([this] {
            game.get<UserBattleMgr>().pkPlayBack({.battle_type = BattleType::pvpHelpRevenge}, helper_.pk_key);
        });
        button("ok").onClicked([this] { thank(); });
    }

    void show(const ViewArgs& args) override
    {
        helper_ = args.as<ThankArgs>();
        part<QERichText>("news").tr("revenge_tips5", helper_.name);
    }

private:
    // What he has written stays until the server has it.
    void thank()
    {
        const std::string words = tidied(part<QETextInput>("words").getText());
        if (!isMessage(words))
            return game.prompts->showMsg("island_thanks_empty");
        button("ok").setIsEnabled(false);
        game.get<MailMgr>().writeMail(
            {.content = words, .fid = helper_.uid, .fname = helper_.name}, *this,
            [this](const MailSent&) { closeView(); }, [this] { button("ok").setIsEnabled(true); });
    }

    ThankArgs helper_;
};

}

void registerThanks(Features& features)
{
    features.view<ResThankRevengeView>(IslandPath::thankRevenge);
}

}
