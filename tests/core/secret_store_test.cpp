/*
 * Checks that SecretStore falls back to a file when no secret service answers on the session bus.
 * The fixture points the bus address into its own temporary folder, where nothing listens unless a
 * test binds a socket. Stores opened anew on the same path show what reached the file.
 */
#include "core/log.h"
#include "core/secret_store.h"

#include "temp_folder.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <chrono>

namespace vq
{

// None of these tests may touch the secrets of whoever runs them, so each names a bus of its own.
class SecretStoreTest : public testing::Test
{
protected:
    SecretStoreTest() { setenv("DBUS_SESSION_BUS_ADDRESS", ("unix:path=" + (folder / "bus").string()).c_str(), 1); }

    Log log{{.quiet = true}};
    TempFolder folder;
    // Built from folder, so it has to be declared after it.
    std::filesystem::path file = folder / "secrets";
};

TEST_F(SecretStoreTest, withoutAServiceAFileOfTheOwnerKeepsThem)
{
    {
        // The block ends this store before others read the file, so they can't be answered from
        // its memory.
        SecretStore secrets(file);
        EXPECT_EQ(secrets.get("guest"), "");
        // A quote and bytes beyond ASCII have to survive the file's own quoting.
        EXPECT_TRUE(secrets.set("guest", "s\"3\xc3\xa4"));
        EXPECT_TRUE(secrets.set("token", "t"));
        EXPECT_TRUE(secrets.set("token", ""));
    }
    EXPECT_EQ(SecretStore(file).get("guest"), "s\"3\xc3\xa4");
    EXPECT_EQ(SecretStore(file).get("token"), "");
    EXPECT_EQ(std::filesystem::status(file).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);

    // An unreadable file doesn't block the store: the next set succeeds and can be read back.
    replaceFile(file, "{ broken");
    SecretStore secrets(file);
    EXPECT_EQ(secrets.get("guest"), "");
    EXPECT_TRUE(secrets.set("guest", "new"));
    EXPECT_EQ(secrets.get("guest"), "new");
    // The folder doesn't exist, so set reports the failure by its result and doesn't throw.
    EXPECT_FALSE(SecretStore(folder / "no folder/secrets").set("guest", "lost"));
}

TEST_F(SecretStoreTest, aServiceThatIsAwayDoesntMeanThatThereIsNoSecret)
{
    // A null entry makes get throw, so that callers can tell this from a secret that was never
    // set. Saving another name must keep the entry.
    folder.write("secrets", R"({"guest": null})");
    SecretStore secrets(file);
    EXPECT_THROW(secrets.get("guest"), Error);
    EXPECT_TRUE(secrets.set("token", "t"));
    EXPECT_THROW(secrets.get("guest"), Error);
}

TEST_F(SecretStoreTest, aBusThatSaysNothingDoesntHoldUpTheStart)
{
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    (folder / "bus").string().copy(address.sun_path, sizeof address.sun_path - 1);
    // The socket listens but nobody accepts or replies, so a client can connect and then waits for
    // an answer. The limit below covers opening the store and both calls.
    const int bus = socket(AF_UNIX, SOCK_STREAM, 0);
    ASSERT_EQ(bind(bus, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(listen(bus, 5), 0);
    const auto started = std::chrono::steady_clock::now();
    SecretStore secrets(file);
    EXPECT_TRUE(secrets.set("guest", "secret"));
    EXPECT_EQ(secrets.get("guest"), "secret");
    EXPECT_LT(std::chrono::steady_clock::now() - started, std::chrono::seconds(20));
    close(bus);
}

}
