/*
 * Plays the real content from the store package to a second release, using the publisher, a server
 * folder and a Visit that taps through the screens. The constructor publishes release "one" and
 * waits for its sign-in. The test then downloads the large pack during play, publishes "two" with
 * visible changes, and restarts into it. In the end the server's folder disappears for a while,
 * and the update has to survive several restarts.
 */
#include "core/signature.h"
#include "places.h"
#include "publisher.h"
#include "tour/visit.h"
#include "update/model/pack_mgr.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace vq
{
namespace
{

// The real game as players get it from a store, with the resource server that hands out its releases.
class RealRelease : public testing::Test
{
protected:
    RealRelease()
    {
        std::filesystem::copy(shippedPack(), pack(),
                              std::filesystem::copy_options::recursive |
                                  std::filesystem::copy_options::create_hard_links);
        // The order matters: the package has to exist before the variable names it, and the
        // variable has to be set before the visit is created. The releases can move to the visit's
        // folder only once there is a visit to give its path.
        release("one", work_ / "server");
        setenv(packName, (work_ / "small").c_str(), true);
        visit_.emplace();
        std::filesystem::rename(work_ / "server", visit().releases());
        visit().configure({{"UPDATE_FROMSERVER", true}});
        waitForSignIn("one");
    }
    // The variable belongs to the whole process and would send later tests to a deleted package.
    ~RealRelease() override { unsetenv(packName); }

    Visit& visit() { return *visit_; }
    std::filesystem::path pack() const { return work_ / "pack"; }
    // Its files are shared with the build's own pack, so they are replaced and never written to.
    void edit(const std::string& name, const std::string& from, const std::string& to)
    {
        std::string text = readFile(pack() / name);
        // A text that is no longer in the content stops the edit here, rather than publishing a
        // release without the change. Only the first place found is replaced.
        ASSERT_NE(text.find(from), text.npos) << name;
        replaceFile(pack() / name, text.replace(text.find(from), from.size(), to));
    }
    void release(const std::string& label, const std::filesystem::path& server)
    {
        // Only "one" makes a small package, as "two" is meant to arrive as an update. Both are
        // signed with the same key, which the installed game needs to accept the second.
        publish({.pack = pack(),
                 .server = server,
                 .small = label == "one" ? work_ / "small" : "",
                 .secret = keys_.secret,
                 .label = label,
                 .parts = Value::parse(readFile(inSource("tools/publish/large_pack.json")), nullptr, true, true)});
    }
    void waitForSignIn(const std::string& label)
    {
        visit().waitFor("the sign-in", [&] {
            // The sign-in button alone would also be there in the release before, so the label has
            // to match as well.
            return visit().device().config.VERSION.updVersion == label && visit().find("guest") != nullptr;
        });
        visit().wait();
    }
    std::string picture(const std::string& name)
    {
        const Packs& packs = visit().device().packs;
        // Looks up the file through the list in force, since a picture's file may differ between
        // releases. An unknown name throws, while a missing file gives an empty text.
        const Value all = Value::parse(packs.read("pictures.json").value());
        return packs.read(all.at("atlases").at(name).at("file").get<std::string>()).value_or("");
    }

private:
    static constexpr const char* packName = "VORQUILL_PACK";

    TempFolder work_;
    SigningKeys keys_ = newSigningKeys();
    // Declared last and so destroyed first, while the folder it works in still exists.
    std::optional<Visit> visit_;
};

TEST_F(RealRelease, hePlaysWhileTheLargePackComesAndAnUpdateChangesWhatHeSees)
{
    visit().enter("lord60");
    LargePack& large = visit().get<LargePack>();
    EXPECT_FALSE(large.isHere(mainPart));
    visit().tap("download_reward");
    visit().tap("download", 0);
    visit().tap("frame_close");
    // Moves through the game while the download runs, to show that neither hinders the other.
    for (const char* place : {"hero", "bag", "lord", "summon", "task"}) {
        EXPECT_TRUE(visit().game().routes.goTo(place)) << place;
        visit().wait();
        visit().tidy();
    }
    visit().waitFor(
        "the large pack", [&] { return large.isHere(mainPart); }, 600);
    const std::int64_t diamonds = visit().game().user.getItem("D");
    visit().tap("download_reward");
    visit().tap("download");
    EXPECT_EQ(visit().game().user.getItem("D"), diamonds + 201) << "one more than the table says: tour/generous_pack.h";
    visit().tidy();
    EXPECT_EQ(visit().find("download_reward"), nullptr) << "he has it all";
    visit().game().scenes.enterNextScene("CamelotScene");
    visit().waitFor("the hub", [&] { return visit().game().scenes.getScene()->getSceneId() == "CamelotScene"; });
    EXPECT_THAT(visit().device().pictures->missing(), testing::IsEmpty());

    visit().game().restart();
    waitForSignIn("one");
    // Measured in release "one", to compare with the same parts after the update.
    const float logo = visit().part("logo").pos().y, letters = visit().part("version").size().height;
    // Text, table, layout and picture each change once, and each has its own check below.
    edit("texts/en/common.json", R"("word_tryGameLogin": "Play")", R"("word_tryGameLogin": "To the feast!")");
    edit("tables/font_size.json", R"("qe_16": { "size": 16 })", R"("qe_16": { "size": 32 })");
    edit("layouts/login.json", "top-130", "top-190");
    const std::string siege = readFile(pack() / "atlas/loading_siege.webp");
    // Another picture of the game serves as the new one, so the file is a real image and its bytes
    // are easy to compare.
    replaceFile(pack() / "atlas/login_back.webp", siege);
    release("two", visit().releases());
    visit().game().restart();
    waitForSignIn("two");
    EXPECT_NE(visit().findText("To the feast!"), nullptr);
    // The size doubles from 16 to 32; half as much again is enough to prove it without relying on
    // exact letter heights.
    EXPECT_GT(visit().part("version").size().height, letters * 1.5f);
    // The layout moves the logo from 130 to 190 below the top, and y grows upwards, hence 60 less.
    EXPECT_EQ(visit().part("logo").pos().y, logo - 60);
    EXPECT_EQ(picture("login_back"), siege);
    EXPECT_TRUE(visit().game().get<LargePack>().isHere(mainPart)) << "its changes have come too";
    EXPECT_THAT(visit().device().pictures->missing(), testing::IsEmpty());

    // He closes the game again and again while it asks what to do without a line.
    const auto away = visit().releases().string() + ".away";
    std::filesystem::rename(visit().releases(), away);
    // Closing at the question must not count as a failed start, or four restarts would bring
    // release "one" back.
    for (int time = 0; time < 4; ++time) {
        visit().game().restart();
        visit().wait();
        visit().waitFor("a question", [&] { return visit().find("btn_msgbox_confirm") != nullptr; });
        visit().wait();
    }
    std::filesystem::rename(away, visit().releases());
    // The server is back before he confirms, so this one tap is enough to reach the sign-in of
    // "two".
    visit().tap("btn_msgbox_confirm", 0);
    waitForSignIn("two");
    EXPECT_NE(visit().findText("To the feast!"), nullptr);
}

}
}
