/*
 * Checks that of four lines the log keeps only the JSON object and drops deeply nested brackets,
 * plain text and a string of over a mebibyte; the object is written without its space.
 */
#include "server/engine/log_taker.h"

#include "core/files.h"
#include "temp_folder.h"

#include <asio/io_context.hpp>
#include <gtest/gtest.h>

namespace vq::server
{

TEST(LogTaker, keepsOnlyWhatAnHonestClientSays)
{
    asio::io_context loop;
    const TempFolder folder;
    LogTaker logs(loop, 0, folder / "");
    for (const std::string& line : {std::string(30000, '[') + std::string(30000, ']'), std::string("no JSON"),
                                    std::string(R"({"step": 1})"), '"' + std::string(1 << 20, 'a') + '"'})
        logs.take(line);
    EXPECT_EQ(readFile(folder / "clients.log"), "{\"step\":1}\n");
}

}
