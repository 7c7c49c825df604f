#pragma once

#include "core/signal.h"
#include "core/workers.h"
#include "net/http.h"
#include "scene/pictures.h"

#include <deque>

namespace vq
{

// Pictures that lie on a server, such as the heads that players have given themselves. Each is fetched once and then
// kept in a folder, under a name made of its whole address.
class ServerPictures
{
public:
    ServerPictures(Http& http, Workers& workers, std::filesystem::path folder)
        : http_(http), workers_(workers), folder_(std::move(folder))
    {
    }

    // Hears the picture, at once when it is in use already, or null when there is none to be had.
    using Done = std::function<void(const Picture*)>;
    void get(Owner& owner, const std::string& url, Done done);

private:
    using Asked = Signal<const Picture*>;
    struct Entry {
        std::weak_ptr<const Texture> texture;
        std::unique_ptr<Asked> asked; // while it is on its way
    };

    void fetch(const std::string& url);
    void arrived(const std::string& url, const std::optional<Image>& image);
    std::filesystem::path fileOf(const std::string& url) const;

    Http& http_;
    Workers& workers_;
    std::filesystem::path folder_;
    std::map<std::string, Entry> entries_;
    std::deque<std::shared_ptr<const Texture>> lately_; // a row that scrolls back into sight has its picture at once
    Owner own_;
};

// The whole address of a picture that is given as one or as a path on the game server, "/heads/7.png"; empty for
// anything else.
std::string pictureUrl(std::string_view given, std::string_view server);

}
