#pragma once

#include "core/digest.h"
#include "core/errors.h"
#include "core/value.h"

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

// What the art and the sound builder share.
namespace vq
{

// A recipe; it may have comments. Throws when a name stands twice in one of its maps.
Value readRecipe(const std::filesystem::path& file);

// Writes a file and the folders on the way to it.
void keepFile(const std::filesystem::path& file, std::string_view text);

// Whether the cache has a file. From now on it counts as used.
bool isKept(const std::filesystem::path& file);

// Throws out of the cache what no build has used for a month. It looks once a day.
void tidy(const std::filesystem::path& cache);

// Calls work(0) ... work(count - 1) on all cores. When one of them fails, the rest is still done, then it throws.
void inParallel(size_t count, const std::function<void(size_t)>& work);

}
