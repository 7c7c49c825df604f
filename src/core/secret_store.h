#pragma once

#include <filesystem>
#include <string>

namespace vq
{

// Keeps credentials apart from everything else: with the system's secret service where one answers, else in a file that
// only its owner can read. A secret that is empty is none.
class SecretStore
{
public:
    // The file also tells apart what several installations keep with the system.
    explicit SecretStore(std::filesystem::path file) : file_(std::move(file)) {}

    // Throws when the system keeps the secret but doesn't hand it out now. Whoever made a new one would lose the old.
    std::string get(const std::string& key) const;
    // Tells whether the secret will still be there at the next start. The log says why not.
    bool set(const std::string& key, const std::string& secret);

private:
    std::filesystem::path file_;
};

}
