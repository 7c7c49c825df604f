/*
 * Writes a zip file from pairs of entry name and text, replacing whatever the path held.
 */
#pragma once

#include <gtest/gtest.h>
#include <zip.h>

#include <filesystem>
#include <string>
#include <vector>

namespace vq
{

inline void writeArchive(const std::filesystem::path& file,
                         const std::vector<std::pair<std::string, std::string>>& entries)
{
    zip_t* archive = zip_open(file.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (const auto& [name, text] : entries)
        zip_file_add(archive, name.c_str(), zip_source_buffer(archive, text.data(), text.size(), 0), 0);
    /* libzip reads the texts only now, so `entries` must outlive this call. */
    ASSERT_EQ(zip_close(archive), 0);
}

}
