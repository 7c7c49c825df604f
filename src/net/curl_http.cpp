/*
 * Carries out HTTP requests with libcurl without blocking the caller. send and download each set
 * up a Transfer and pass it to start; nothing moves on until update is called, which carries the
 * data, tells progress and then calls the handlers of what has ended. A download streams through
 * ArrivingFile, which unpacks it, checks it and puts it in place only when it is whole. transfers_
 * keeps the transfers alive; one leaves it when it ends or when its owner does.
 */
#include "net/curl_http.h"

#include "core/digest.h"
#include "core/errors.h"
#include "core/function_ref.h"

#include <curl/curl.h>
#include <openssl/evp.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cstdio>

namespace vq
{

namespace
{

constexpr long mostConnections = 8; // to one host; further requests wait for their turn
constexpr long mostRedirects = 3;
constexpr std::chrono::seconds longestRest(118); // after which servers close a connection

using End = HttpReply::End;

// Unpacks a zlib stream piece by piece.
class Inflater
{
public:
    using Take = FunctionRef<bool(const char* bytes, std::size_t count)>;

    Inflater() { inflateInit(&stream_); }
    // zlib's inner state points back at the stream, so an Inflater has to stay where it was made.
    Inflater(const Inflater&) = delete;
    ~Inflater() { inflateEnd(&stream_); }

    // False when this is no such stream, when something stands behind its end, or when `take` says no.
    bool unpack(const char* bytes, std::size_t count, Take take)
    {
        stream_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes));
        stream_.avail_in = static_cast<uInt>(count);
        // A full room may mean that zlib holds more, even with all input used. So 100,000 unpacked
        // bytes from one piece take four rounds of up to 32,768.
        do {
            if (isWhole_)
                return false;
            stream_.next_out = reinterpret_cast<Bytef*>(room_.data());
            stream_.avail_out = static_cast<uInt>(room_.size());
            const int state = inflate(&stream_, Z_NO_FLUSH);
            isWhole_ = state == Z_STREAM_END;
            // Z_BUF_ERROR only says that nothing could be done now, as when the output had just
            // fitted the room; the next piece goes on from there.
            if (!isWhole_ && state != Z_OK && state != Z_BUF_ERROR)
                return false;
            if (!take(room_.data(), room_.size() - stream_.avail_out))
                return false;
        } while (stream_.avail_in > 0 || (stream_.avail_out == 0 && !isWhole_));
        return true;
    }
    bool isWhole() const { return isWhole_; }

private:
    z_stream stream_{};
    std::array<char, 1 << 15> room_;
    bool isWhole_ = false;
};

// A file on its way: written beside its place, with its digest taken as it comes.
class ArrivingFile
{
public:
    explicit ArrivingFile(const HttpDownload& what)
        : place_(what.file), aside_(what.file), wanted_(what.digest), sizeLimit_(what.sizeLimit)
    {
        if (what.isCompressed)
            inflater_ = std::make_unique<Inflater>();
        // In the same directory, so that the rename in finish stays within one file system.
        aside_ += ".part";
        std::error_code failed;
        std::filesystem::create_directories(place_.parent_path(), failed);
        // A failure isn't told here: `file_` stays null, and write or finish reports it.
        file_.reset(std::fopen(aside_.c_str(), "wb"));
        // 32 hex digits are the 16 bytes of an MD5; a digest of another length is taken for
        // SHA-256.
        const bool isMd5 = wanted_.size() == 32;
        if (!wanted_.empty())
            EVP_DigestInit_ex(digest_.get(), isMd5 ? EVP_md5() : EVP_sha256(), nullptr);
    }

    ~ArrivingFile()
    {
        // Closed first, since some systems don't remove an open file. After a successful finish
        // nothing is left under this name.
        file_.reset();
        std::error_code none;
        std::filesystem::remove(aside_, none);
    }

    // Why it came to nothing.
    struct Fault {
        End end = End::answered;
        std::string text;
    };
    const Fault& fault() const { return fault_; }

    bool take(const char* bytes, std::size_t count)
    {
        const auto keep = [this](const char* part, std::size_t size) { return write(part, size); };
        if (!inflater_)
            return write(bytes, count);
        // If write has failed, unpack gives false as well, but fail keeps the first fault, so the
        // true reason stays.
        return inflater_->unpack(bytes, count, keep) || fail(End::garbled, "the file doesn't unpack");
    }

    // Puts the file in its place.
    bool finish()
    {
        if (inflater_ && !inflater_->isWhole())
            return fail(End::garbled, "the file is cut off");
        // Closing writes out what is still buffered, so a full disk may show only here. release()
        // keeps the destructor from closing the file a second time.
        if (!file_ || std::fclose(file_.release()) != 0)
            return fail(End::unwritten, "the file can't be written");
        // digest() ends the calculation, so finish can be called only once.
        if (!wanted_.empty() && digest() != wanted_)
            return fail(End::wrong, "the file's digest is wrong");
        std::error_code failed;
        std::filesystem::rename(aside_, place_, failed);
        return !failed || fail(End::unwritten, failed.message());
    }

private:
    // The first one counts. Gives false.
    bool fail(End end, std::string text)
    {
        if (fault_.text.empty())
            fault_ = {end, std::move(text)};
        return false;
    }

    bool write(const char* bytes, std::size_t count)
    {
        // Counts unpacked bytes, so the limit holds for the file as it will stand on the disk.
        // Exactly the limit still passes.
        size_ += count;
        if (size_ > sizeLimit_)
            return fail(End::wrong, "the file is too large");
        if (!wanted_.empty())
            EVP_DigestUpdate(digest_.get(), bytes, count);
        return (file_ && std::fwrite(bytes, 1, count, file_.get()) == count) ||
               fail(End::unwritten, "the file can't be written");
    }

    std::string digest()
    {
        unsigned char raw[EVP_MAX_MD_SIZE];
        unsigned int size = 0;
        EVP_DigestFinal_ex(digest_.get(), raw, &size);
        return hex({raw, size});
    }

    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
        void operator()(EVP_MD_CTX* digest) const { EVP_MD_CTX_free(digest); }
    };

    std::filesystem::path place_, aside_;
    std::string wanted_;
    std::uint64_t sizeLimit_, size_ = 0;
    Fault fault_;
    std::unique_ptr<Inflater> inflater_;
    std::unique_ptr<std::FILE, Close> file_;
    std::unique_ptr<EVP_MD_CTX, Close> digest_{EVP_MD_CTX_new()};
};

// Names and values are escaped, so that their own signs don't split the form: a = "1 2" and b =
// "x&y" give "a=1%202&b=x%26y".
std::string encodeForm(const std::map<std::string, std::string>& form)
{
    auto encode = [](const std::string& text) {
        std::unique_ptr<char, decltype(&curl_free)> code(
            curl_easy_escape(nullptr, text.data(), static_cast<int>(text.size())), &curl_free);
        return std::string(code.get());
    };
    std::string text;
    for (const auto& [name, value] : form)
        text += (text.empty() ? "" : "&") + encode(name) + "=" + encode(value);
    return text;
}

}

// One request on its way, with all that libcurl's callbacks need. It takes itself out of libcurl
// when destroyed, so dropping the last pointer to it cancels the request.
struct CurlHttp::Transfer final : Tie {
    Transfer(CurlHttp& all, void* its, Owner& owner, Handler whenDone)
        : Tie(owner), home(all), connections(its), handler(std::move(whenDone))
    {
    }
    ~Transfer() override
    {
        // libcurl wants a handle out of its multi handle before it is cleaned up.
        curl_multi_remove_handle(connections, easy);
        curl_easy_cleanup(easy);
    }
    // The result is dropped, which destroys the transfer unless update or finishEnded still holds
    // it.
    void ownerEnded() override { home.take(this); }

    template <class T>
    void set(CURLoption option, T value)
    {
        curl_easy_setopt(easy, option, value);
    }

    // Called by libcurl with each piece of the body. Returning less than `count` makes it break
    // off the transfer with an error.
    static std::size_t receive(char* bytes, std::size_t, std::size_t count, void* self)
    {
        auto& transfer = *static_cast<Transfer*>(self);
        transfer.arrived += count;
        if (transfer.arrived > transfer.sizeLimit) {
            transfer.fault = "the answer is too large";
            return 0;
        }
        long status = 0;
        if (transfer.file)
            curl_easy_getinfo(transfer.easy, CURLINFO_RESPONSE_CODE, &status);
        // Only the body of a 200 goes into the file. That of an error page is dropped, and the
        // handler learns the status.
        if (transfer.file && status == 200)
            return transfer.file->take(bytes, count) ? count : 0;
        if (!transfer.file)
            transfer.reply.body.append(bytes, count);
        return count;
    }

    void finish(CURLcode result)
    {
        settle(result);
        file.reset(); // whoever hears of the end may ask for it anew
    }

    void settle(CURLcode result)
    {
        long status = 0;
        curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
        // finish runs only for a 200 that came through. With another status the request still
        // counts as answered, and no file is put in place.
        const bool isWhole = result == CURLE_OK && (!file || status != 200 || file->finish());
        if (isWhole && fault.empty()) {
            reply.status = static_cast<int>(status);
            return;
        }
        reply.end = result == CURLE_OPERATION_TIMEDOUT ? End::timedOut
                    : file && !fault.empty()           ? End::wrong
                                                       : End::failed;
        // The file knows best: when the disk is full, libcurl reports just a write error, while
        // this gives `unwritten` and its text.
        if (file && !file->fault().text.empty()) {
            reply.end = file->fault().end;
            fault = file->fault().text;
        }
        reply.fault = fault.empty() ? curl_easy_strerror(result) : fault;
        reply.body.clear();
    }

    void tellProgress()
    {
        if (!progress || told == arrived)
            return;
        told = arrived;
        // libcurl gives -1 when the server names no length; the handler then gets 0.
        curl_off_t whole = 0;
        curl_easy_getinfo(easy, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &whole);
        guard("download's progress",
              [&] { progress(told, static_cast<std::uint64_t>(std::max<curl_off_t>(whole, 0))); });
    }

    CurlHttp& home;
    void* connections;
    CURL* easy = curl_easy_init();
    Handler handler;
    Progress progress;
    HttpReply reply;
    std::string fault;
    // Null for a request from send, whose body goes into `reply`.
    std::unique_ptr<ArrivingFile> file;
    // For a download a little above the file's own limit: 1,000,000 bytes become 1,000,000 +
    // 10,000 + 1,024 = 1,011,024.
    std::uint64_t sizeLimit = 0;
    // As libcurl hands them over: from send with gzip already undone, from download as they came,
    // before the Inflater.
    std::uint64_t arrived = 0;
    std::uint64_t told = 0;
};

CurlHttp::CurlHttp(double patience) : patience_(patience)
{
    // Done once for the whole program, however many objects are made.
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    require(ready == CURLE_OK, "the network library doesn't start");
    for (void** connections : {&forms_, &fetches_}) {
        *connections = curl_multi_init();
        // Counts for each of the two handles by itself, so downloads don't take the connections
        // that forms need.
        curl_multi_setopt(*connections, CURLMOPT_MAX_HOST_CONNECTIONS, mostConnections);
    }
}

CurlHttp::~CurlHttp()
{
    // Before the cleanup below, because each transfer still has to take itself out of its multi
    // handle.
    transfers_.clear();
    for (void* connections : {forms_, fetches_})
        curl_multi_cleanup(connections);
}

void CurlHttp::send(Owner& owner, HttpRequest request, Handler handler)
{
    void* const connections = request.form.empty() ? fetches_ : forms_;
    auto transfer = std::make_shared<Transfer>(*this, connections, owner, std::move(handler));
    transfer->set(CURLOPT_URL, request.url.c_str());
    // Seconds become milliseconds: a limit of 10 with a patience of 1.5 gives 15,000.
    transfer->set(CURLOPT_TIMEOUT_MS, static_cast<long>(request.timeLimit * patience_ * 1000));
    transfer->set(CURLOPT_ACCEPT_ENCODING, "gzip");
    transfer->sizeLimit = request.sizeLimit;
    // COPYPOSTFIELDS makes libcurl keep its own copy, as the encoded text is gone after this
    // statement. It also makes the request a POST; only requests without a form follow redirects.
    if (!request.form.empty())
        transfer->set(CURLOPT_COPYPOSTFIELDS, encodeForm(request.form).c_str());
    else
        transfer->set(CURLOPT_FOLLOWLOCATION, 1L);
    start(std::move(transfer));
}

void CurlHttp::download(Owner& owner, HttpDownload what, Handler handler, Progress progress)
{
    auto transfer = std::make_shared<Transfer>(*this, fetches_, owner, std::move(handler));
    transfer->set(CURLOPT_URL, what.url.c_str());
    transfer->set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    // Less than a byte a second for this long ends the download, which libcurl reports as a
    // timeout too.
    transfer->set(CURLOPT_LOW_SPEED_TIME, static_cast<long>(what.stallLimit));
    transfer->set(CURLOPT_CONNECTTIMEOUT, static_cast<long>(what.stallLimit));
    transfer->set(CURLOPT_TIMEOUT_MS, static_cast<long>(what.timeLimit * patience_ * 1000));
    transfer->set(CURLOPT_FOLLOWLOCATION, 1L);
    // The file watches its own size. What is compressed may be a little longer, if there was nothing to save.
    transfer->sizeLimit = what.sizeLimit + what.sizeLimit / 100 + 1024;
    transfer->file = std::make_unique<ArrivingFile>(what);
    transfer->progress = std::move(progress);
    start(std::move(transfer));
}

void CurlHttp::start(std::shared_ptr<Transfer> transfer)
{
    transfer->set(CURLOPT_WRITEFUNCTION, &Transfer::receive);
    transfer->set(CURLOPT_WRITEDATA, transfer.get());
    // Leads finishEnded from libcurl's handle back to the transfer.
    transfer->set(CURLOPT_PRIVATE, transfer.get());
    transfer->set(CURLOPT_PROTOCOLS_STR, "http,https");
    transfer->set(CURLOPT_MAXREDIRS, mostRedirects);
    // Keeps libcurl from using signals for its timeouts, which don't go with several threads.
    transfer->set(CURLOPT_NOSIGNAL, 1L);
    // After a silence the connections from before may all be dead, as when a phone has changed its network.
    const auto sinceSilence = std::chrono::floor<std::chrono::seconds>(std::chrono::steady_clock::now() - silentAt_);
    // If the last timeout was 5.3 seconds ago, a connection idle for more than 5 isn't used again.
    // After ten minutes the upper bound of 118 holds.
    transfer->set(CURLOPT_MAXAGE_CONN, static_cast<long>(std::min(sinceSilence, longestRest).count()));
    curl_multi_add_handle(transfer->connections, transfer->easy);
    transfers_.push_back(std::move(transfer));
}

std::shared_ptr<CurlHttp::Transfer> CurlHttp::take(const Transfer* transfer)
{
    auto found = std::find_if(transfers_.begin(), transfers_.end(), [&](const auto& t) { return t.get() == transfer; });
    if (found == transfers_.end())
        return nullptr;
    // Moved out before the erase, so that the transfer is destroyed only once the list is in order
    // again.
    auto taken = std::move(*found);
    transfers_.erase(found);
    return taken;
}

void CurlHttp::update()
{
    int running = 0;
    for (void* connections : {forms_, fetches_})
        curl_multi_perform(connections, &running);

    for (std::size_t i = 0; i < transfers_.size(); ++i) {
        // The copy keeps the transfer alive if its progress handler ends the owner. An index is
        // used because such a handler may also start requests, which can move the list's storage.
        const auto transfer = transfers_[i];
        transfer->tellProgress();
    }

    for (void* connections : {forms_, fetches_})
        finishEnded(connections);
}

void CurlHttp::finishEnded(void* connections)
{
    int left = 0;
    while (const CURLMsg* message = curl_multi_info_read(connections, &left)) {
        if (message->msg != CURLMSG_DONE)
            continue;
        const CURLcode result = message->data.result;
        Transfer* ended = nullptr;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &ended);
        // Out of the list before its handler runs, so the handler may end the owner or send anew;
        // this pointer keeps the transfer until then. It is there to be found, because a cancelled
        // one has left libcurl along with its messages.
        const auto transfer = take(ended);
        transfer->finish(result);
        // Noted before the handler, so that a retry from there already avoids the old connections.
        if (result == CURLE_OPERATION_TIMEDOUT)
            silentAt_ = std::chrono::steady_clock::now();
        guard("reply", [&] { transfer->handler(transfer->reply); });
    }
}

}
