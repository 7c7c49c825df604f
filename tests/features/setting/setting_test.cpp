/*
 * Checks settings, linked accounts and phone notices from the player's side. The tests tap through
 * a Visit, then read the settings it holds and the calls that the desktop platform, playing the
 * phone, has noted in phone.asked. What is put into phone.accounts decides who signs in at each
 * network. A notice needs both the config flag and the player's own switch, so the flag is set
 * before a call is expected.
 */
#include "city/model/city_mgr.h"
#include "guild/model/guild_mgr.h"
#include "server/engine/server.h"
#include "setting/model/bind_account_mgr.h"
#include "setting/model/push_notices.h"
#include "tour/visit.h"
#include "ui/widgets/switch.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

using LoginType = Platform::LoginType;

class SettingTest : public testing::Test
{
protected:
    void openSettings()
    {
        // The button may already be in sight from an earlier call, so the menu is opened only when
        // it isn't. That lets one test open the settings several times.
        if (!visit.find("set"))
            visit.tap("reduceMore");
        visit.tap("set");
    }

    // Must stay the first member: the two references below are taken from it, and members are
    // initialised in the order of their declaration.
    Visit visit;
    Settings& settings = visit.device().settings;
    // A cast to a reference throws when the platform is another one, so a test can't go on without
    // its phone.
    DesktopPlatform& phone = dynamic_cast<DesktopPlatform&>(*visit.device().platform);
};

TEST_F(SettingTest, aChangeHoldsAtOnceAndStaysOnlyWhenItIsConfirmed)
{
    // The refusal has to come first. It puts the music back on, so that the tap of the second
    // round turns it off again, and this time for good.
    for (const bool confirmed : {false, true}) {
        openSettings();
        visit.tap("music");
        EXPECT_FALSE(settings.bgMusic);
        visit.tap("frame_close");
        // The first close only raises the question. Closing that as well counts as a no, and the
        // old value returns.
        confirmed ? visit.tapText("word_ok") : visit.tap("frame_close");
        EXPECT_EQ(visit.views().top(), nullptr);
        EXPECT_EQ(settings.bgMusic, !confirmed);
        visit.comeBack();
        EXPECT_EQ(settings.bgMusic, !confirmed);
    }
    openSettings();
    EXPECT_FALSE(visit.part<QESwitch>("music").isOn());
    visit.tap("frame_close");
    EXPECT_EQ(visit.views().top(), nullptr) << "nothing was changed, so nothing is asked";

    openSettings();
    // The confirmed round left the music off, so this tap turns it on. Nobody confirms it, yet it
    // must still be on after the scene has gone.
    visit.tap("music");
    visit.game().routes.goTo("camelot");
    visit.wait(5);
    visit.comeBack();
    EXPECT_TRUE(settings.bgMusic) << "a window that goes with its scene leaves what holds";
}

TEST_F(SettingTest, aLanguageStartsTheGameAnewAndTakesOtherChangesAlong)
{
    openSettings();
    // Never confirmed by itself: the yes to the new language has to keep this change too, although
    // the game starts anew.
    visit.tap("effects");
    visit.tapTab("setUp_type_4");
    visit.tapText("Deutsch");
    visit.tapText("word_ok");
    EXPECT_EQ(visit.device().language.getNowLang(), "de");
    EXPECT_FALSE(settings.effectMusic);
}

TEST_F(SettingTest, aLinkedAccountOpensTheGuestsGameAndNobodyElsesAfterwards)
{
    const std::string guest = visit.game().user.uid();
    phone.accounts[LoginType::LOGIN_WITH_FACEBOOK] = {"4711", "Ann"};
    phone.accounts[LoginType::LOGIN_WITH_GOOGLE] = {"ann", "Ann"};
    openSettings();
    visit.tapTab("setting_link_account");
    // Row 0 is Facebook and row 1 is Google. Both get linked and the second is let go again, which
    // leaves FB alone for the checks.
    visit.tap("networks/0/link");
    visit.tap("networks/1/link");
    visit.tap("networks/1/unlink");
    EXPECT_TRUE(visit.get<BindAccountMgr>().haveBindThisPlatform("FB"));
    EXPECT_FALSE(visit.get<BindAccountMgr>().haveBindThisPlatform("GP"));

    visit.tap("change");
    visit.tap("networks/0/choose");
    visit.tap("facebook");
    // The uid is empty until the server has answered, so the test waits for one before it compares
    // it with the guest's.
    visit.waitFor("the sign-in", [&] { return !visit.game().user.uid().empty(); });
    EXPECT_EQ(settings.lastLoginType.get(), int(LoginType::LOGIN_WITH_FACEBOOK));
    EXPECT_EQ(visit.game().user.uid(), guest);

    phone.channel = "GooglePlay";
    settings.lastLoginType = std::nullopt; // as on a new device
    // Saved before the restart, so that the stored settings don't name a last login either.
    visit.device().settings.saveSetting();
    visit.game().restart();
    visit.wait();
    visit.tap("facebook");
    visit.waitFor("the sign-in", [&] { return !visit.game().user.uid().empty(); });
    EXPECT_EQ(visit.game().user.uid(), guest) << "what can be linked there can also sign in";

    phone.accounts.clear();
    // From here on another lord asks, while account 4711 still belongs to the guest. A bare id is
    // no valid token, a valid one finds the account taken, and he can't unlink what isn't his.
    visit.enter("lord60");
    const auto refusal = [&](const char* action, const std::string& token) {
        return visit.ask(action, {{"bind_uid", "4711"}, {"type", "FB"}, {"pf_access_token", token}}).at("msg");
    };
    EXPECT_EQ(refusal("UserAction.MbAccountsBinding", "4711"), "msg_code_5");
    EXPECT_EQ(refusal("UserAction.MbAccountsBinding", standInToken("4711")), "setting_account_taken");
    EXPECT_EQ(refusal("UserAction.MbAccountsUnbinding", standInToken("4711")), "setting_account_other");
}

TEST_F(SettingTest, noGuestLeavesHisCastleBehindWithoutKnowingIt)
{
    const std::string guest = visit.game().user.uid();
    phone.accounts[LoginType::LOGIN_WITH_GOOGLE] = {"ann", "Ann"};
    openSettings();
    visit.tapTab("setting_link_account");
    visit.tap("change");
    visit.tap("networks/1/choose");
    // Closing the question changes nothing: the guest stays signed in and no account is linked.
    // Only the explicit answer further down links Google, and it leaves him in the same game.
    visit.tap("frame_close");
    EXPECT_EQ(visit.game().user.uid(), guest);
    EXPECT_FALSE(visit.get<BindAccountMgr>().haveBindAccount());
    visit.tap("networks/1/choose");
    visit.tapText(tr("Mobile_Accsetting_6") + tr("Mobile_Accsetting_8"));
    EXPECT_TRUE(visit.get<BindAccountMgr>().haveBindThisPlatform("GP"));
    EXPECT_EQ(visit.game().user.uid(), guest);
    // Linking isn't signing in, so the last login is still that of a guest.
    EXPECT_EQ(settings.lastLoginType.get(), int(LoginType::LOGIN_WITH_NONE));

    visit.game().restart();
    visit.wait();
    visit.tap("google");
    // No request may be under way before he has agreed, since the sign-in could lead him to
    // another castle.
    EXPECT_EQ(visit.game().network.waiting(), 0) << "any account would do, for all that he knows";
    visit.tapText("word_ok");
    visit.waitFor("the sign-in", [&] { return !visit.game().user.uid().empty(); });
    EXPECT_EQ(visit.game().user.uid(), guest);
}

TEST_F(SettingTest, theNoticeOfRecruitsNamesThem)
{
    visit.enter("city_busy");
    visit.device().config.OPEN_LOCAL_PUSH_NOTICE = true;
    const Town town = visit.get<CityMgr>().town();
    // The prepared city must have work going on at B7, as the test takes its text from that job's
    // subject.
    const Job job = town.workAt(town.slotOf("B7")).value();
    visit.get<PushNoticeHelp>().setOn(PnId::SOLDIER_RECRUIT, true);
    std::map<std::string, std::string> told;
    // The tag is only the number of the troop. With the S put before it, it matches the job's
    // subject, so tag 12 is filed under S12.
    for (const auto& [what, with] : phone.asked)
        if (what == "pushNotice")
            told[fmt::format("S{}", with.value("tag", 0))] = with.value("tips", "");
    EXPECT_EQ(told[job.subject], tr("remind_tips4", tr("arms_name_" + job.subject)));
}

TEST_F(SettingTest, thePhoneKnowsWhenWarGiantsAndHarvestCome)
{
    visit.enter("warLeader");
    visit.device().config.OPEN_LOCAL_PUSH_NOTICE = true;
    for (const PnId kind : {PnId::GUILD_WAR_S, PnId::W_BOSS_S, PnId::RES_PRODUCE_F})
        visit.get<PushNoticeHelp>().setOn(kind, true);
    visit.game().routes.goTo("guild");
    visit.wait(2);
    // Keyed by kind, so a notice that is told repeatedly counts once and its latest moment is the
    // one checked.
    std::map<PnId, double> moments;
    for (const auto& [what, with] : phone.asked)
        if (what == "pushNotice")
            moments[PnId(with.value("id", 0))] = with.value("tip_time", 0.0);
    EXPECT_EQ(moments.size(), 3u);
    for (const auto& [kind, moment] : moments)
        EXPECT_GT(moment, visit.game().serverTime.now()) << int(kind);

    phone.asked.clear();
    visit.get<GuildMgr>().doDisMiss();
    visit.wait();
    // Calling back() on an empty list would be undefined, so the test stops here if nothing was
    // asked.
    ASSERT_FALSE(phone.asked.empty());
    const auto& [what, with] = phone.asked.back();
    EXPECT_EQ(what, "cancelNotice") << "a lord without a guild is called to no war";
    EXPECT_EQ(with.value("id", 0), int(PnId::GUILD_WAR_S));

    // Has to be known to the server before the visit enters as this player. He is the war leader
    // over again, only at level 12.
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("youngWarrior", [](server::Call& call) {
            call.begin("warLeader");
            call.mine<Lord>().lv = 12;
        });
    });
    visit.enter("youngWarrior");
    visit.device().config.OPEN_LOCAL_PUSH_NOTICE = true;
    phone.asked.clear();
    visit.game().routes.goTo("guild");
    visit.wait(2);
    bool isCalled = false;
    for (const auto& [what, with] : phone.asked)
        isCalled |= what == "pushNotice" && with.value("id", 0) == int(PnId::GUILD_WAR_S);
    EXPECT_TRUE(isCalled) << "and any other is, however young";
}

TEST_F(SettingTest, noticesReachThePhoneOnlyWhileBuildAndPlayerWantThem)
{
    auto& notices = visit.get<PushNoticeHelp>();
    const auto now = static_cast<std::int64_t>(visit.game().serverTime.now());
    // The source offers two moments ahead and one already past. As now is read once, the
    // differences below come out the same however long the test takes.
    notices.follow(PnId::BUILD_FREE, [&] { return std::vector<Notice>{{1, now + 60}, {2, now + 90}, {3, now - 1}}; });
    const auto told = [&] {
        std::string all;
        // Takes the list away while reading it, so each call tells only what came since the last
        // one. A cancellation has no moment and therefore shows 0.
        for (const auto& [what, with] : std::exchange(phone.asked, {}))
            if (what.ends_with("Notice"))
                all += fmt::format("{} {} {}; ", what, with.value("tag", 0), with.value("tip_time", now) - now);
        return all;
    };
    notices.setOn(PnId::BUILD_FREE, true);
    // The player's switch alone sends nothing while the build's flag is off.
    EXPECT_EQ(told(), "");
    visit.device().config.OPEN_LOCAL_PUSH_NOTICE = true;
    notices.push(PnId::BUILD_FREE);
    // Both moments are told five seconds later than the source gave them, 60 becoming 65 and 90
    // becoming 95. The third has passed and is dropped.
    EXPECT_EQ(told(), "pushNotice 1 65; pushNotice 2 95; ");
    notices.push(PnId::BUILD_FREE, 2);
    EXPECT_EQ(told(), "pushNotice 2 95; ");
    notices.setOn(PnId::BUILD_FREE, false);
    notices.push(PnId::BUILD_FREE);
    // Switching off cancels the whole kind once with tag -1, and the push after it adds nothing.
    EXPECT_EQ(told(), "cancelNotice -1 0; ");

    notices.setOn(PnId::SUMMON_FREE, true);
    visit.comeBack();
    EXPECT_TRUE(visit.get<PushNoticeHelp>().isOn(PnId::SUMMON_FREE));
}

}

}
