#pragma once

#include "core/owner.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <string>

// HTTP as the game sees it. Each request ends in exactly one way: its handler is called once with the reply, or its
// owner ends first and it is never called. Either way the handler is destroyed with the request, so whatever the
// handler holds (a loading mask, for instance) is released in every case.

namespace vq
{

struct HttpRequest {
    std::string url;
    std::map<std::string, std::string> form; // posted as an HTML form; an empty one only fetches the address
    double timeLimit = 10;                   // seconds for the whole exchange
    std::size_t sizeLimit = 16 << 20;        // bytes of the answer after unpacking
};

struct HttpDownload {
    std::string url;
    std::filesystem::path file; // appears when all of it has arrived and is right; until then an older one stays
    std::string digest;         // MD5 or SHA-256 in hex; empty when none is known
    double stallLimit = 30;     // seconds without a byte after which it is given up
    double timeLimit = 0;       // seconds for the whole of it; 0: as long as bytes come
    std::uint64_t sizeLimit = std::uint64_t(2) << 30;
    bool isCompressed = false; // with zlib; file, digest and limit are those of the content
};

struct HttpReply {
    enum class End {
        answered,
        failed,
        timedOut,
        wrong,     // a download isn't what it should be
        garbled,   // it doesn't unpack
        unwritten, // the device doesn't take it
    };

    End end = End::answered;
    int status = 0;    // what the server said; 0 when no whole answer came
    std::string body;  // empty after a download
    std::string fault; // for the log, when there is no answer

    bool ok() const { return end == End::answered && status == 200; }
};

class Http
{
public:
    using Handler = std::function<void(const HttpReply&)>;
    // The size of the whole is 0 while the server hasn't told it.
    using Progress = std::function<void(std::uint64_t arrived, std::uint64_t whole)>;

    virtual ~Http() = default;
    virtual void send(Owner& owner, HttpRequest request, Handler handler) = 0;
    virtual void download(Owner& owner, HttpDownload what, Handler handler, Progress progress = {}) = 0;
    // Calls the handlers of what has ended; once a frame.
    virtual void update() = 0;
};

}
