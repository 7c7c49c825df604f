#include "net/curl_http.h"

#include "core/digest.h"
#include "core/errors.h"

#include <curl/curl.h>
#include <openssl/evp.h>

#include <algorithm>
#include <cstdio>

namespace vq
{

namespace
{

constexpr long mostConnections = 8; // to one host; further requests wait for their turn
constexpr long mostRedirects = 3;
constexpr std::chrono::seconds longestRest(118); // after which servers close a connection

// A file on its way: written beside its place, with its digest taken as it comes.
class ArrivingFile
{
public:
    explicit ArrivingFile(const HttpDownload& what) : place_(what.file), aside_(what.file), wanted_(what.digest)
    {
        aside_ += ".part";
        std::error_code failed;
        std::filesystem::create_directories(place_.parent_path(), failed);
        file_.reset(std::fopen(aside_.c_str(), "wb"));
        const bool isMd5 = wanted_.size() == 32;
        if (!wanted_.empty())
            EVP_DigestInit_ex(digest_.get(), isMd5 ? EVP_md5() : EVP_sha256(), nullptr);
    }

    ~ArrivingFile()
    {
        file_.reset();
        std::error_code none;
        std::filesystem::remove(aside_, none);
    }

    bool write(const char* bytes, std::size_t count)
    {
        if (!wanted_.empty())
            EVP_DigestUpdate(digest_.get(), bytes, count);
        return file_ && std::fwrite(bytes, 1, count, file_.get()) == count;
    }

    // Puts the file in its place. Gives the fault that prevents it, if any.
    std::string finish()
    {
        if (!file_ || std::fclose(file_.release()) != 0)
            return "the file can't be written";
        if (!wanted_.empty() && digest() != wanted_)
            return "the file's digest is wrong";
        std::error_code failed;
        std::filesystem::rename(aside_, place_, failed);
        return failed ? failed.message() : std::string();
    }

private:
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
    std::unique_ptr<std::FILE, Close> file_;
    std::unique_ptr<EVP_MD_CTX, Close> digest_{EVP_MD_CTX_new()};
};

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

struct CurlHttp::Transfer final : Tie {
    Transfer(CurlHttp& all, void* its, Owner& owner, Handler whenDone)
        : Tie(owner), home(all), connections(its), handler(std::move(whenDone))
    {
    }
    ~Transfer() override
    {
        curl_multi_remove_handle(connections, easy);
        curl_easy_cleanup(easy);
    }
    void ownerEnded() override { home.take(this); }

    template <class T>
    void set(CURLoption option, T value)
    {
        curl_easy_setopt(easy, option, value);
    }

    static std::size_t receive(char* bytes, std::size_t, std::size_t count, void* self)
    {
        auto& transfer = *static_cast<Transfer*>(self);
        transfer.arrived += count;
        if (transfer.arrived > transfer.sizeLimit) {
            transfer.fault = "the answer is too large";
            return 0;
        }
        if (transfer.file)
            return transfer.file->write(bytes, count) ? count : 0;
        transfer.reply.body.append(bytes, count);
        return count;
    }

    void finish(CURLcode result)
    {
        long status = 0;
        curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
        if (result == CURLE_OK && status == 200 && file)
            fault = file->finish();
        if (result == CURLE_OK && fault.empty()) {
            reply.status = static_cast<int>(status);
            return;
        }
        reply.end = result == CURLE_OPERATION_TIMEDOUT ? HttpReply::End::timedOut : HttpReply::End::failed;
        reply.fault = fault.empty() ? curl_easy_strerror(result) : fault;
        reply.body.clear();
    }

    void tellProgress()
    {
        if (!progress || told == arrived)
            return;
        told = arrived;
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
    std::unique_ptr<ArrivingFile> file;
    std::uint64_t sizeLimit = 0;
    std::uint64_t arrived = 0;
    std::uint64_t told = 0;
};

CurlHttp::CurlHttp(double patience) : patience_(patience)
{
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    require(ready == CURLE_OK, "the network library doesn't start");
    for (void** connections : {&forms_, &fetches_}) {
        *connections = curl_multi_init();
        curl_multi_setopt(*connections, CURLMOPT_MAX_HOST_CONNECTIONS, mostConnections);
    }
}

CurlHttp::~CurlHttp()
{
    transfers_.clear();
    for (void* connections : {forms_, fetches_})
        curl_multi_cleanup(connections);
}

void CurlHttp::send(Owner& owner, HttpRequest request, Handler handler)
{
    void* const connections = request.form.empty() ? fetches_ : forms_;
    auto transfer = std::make_shared<Transfer>(*this, connections, owner, std::move(handler));
    transfer->set(CURLOPT_URL, request.url.c_str());
    transfer->set(CURLOPT_TIMEOUT_MS, static_cast<long>(request.timeLimit * patience_ * 1000));
    transfer->set(CURLOPT_ACCEPT_ENCODING, "gzip");
    transfer->sizeLimit = request.sizeLimit;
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
    transfer->set(CURLOPT_LOW_SPEED_TIME, static_cast<long>(what.stallLimit));
    transfer->set(CURLOPT_FOLLOWLOCATION, 1L);
    transfer->sizeLimit = what.sizeLimit;
    transfer->file = std::make_unique<ArrivingFile>(what);
    transfer->progress = std::move(progress);
    start(std::move(transfer));
}

void CurlHttp::start(std::shared_ptr<Transfer> transfer)
{
    transfer->set(CURLOPT_WRITEFUNCTION, &Transfer::receive);
    transfer->set(CURLOPT_WRITEDATA, transfer.get());
    transfer->set(CURLOPT_PRIVATE, transfer.get());
    transfer->set(CURLOPT_PROTOCOLS_STR, "http,https");
    transfer->set(CURLOPT_MAXREDIRS, mostRedirects);
    transfer->set(CURLOPT_NOSIGNAL, 1L);
    // After a silence the connections from before may all be dead, as when a phone has changed its network.
    const auto sinceSilence = std::chrono::floor<std::chrono::seconds>(std::chrono::steady_clock::now() - silentAt_);
    transfer->set(CURLOPT_MAXAGE_CONN, static_cast<long>(std::min(sinceSilence, longestRest).count()));
    curl_multi_add_handle(transfer->connections, transfer->easy);
    transfers_.push_back(std::move(transfer));
}

std::shared_ptr<CurlHttp::Transfer> CurlHttp::take(const Transfer* transfer)
{
    auto found = std::find_if(transfers_.begin(), transfers_.end(), [&](const auto& t) { return t.get() == transfer; });
    if (found == transfers_.end())
        return nullptr;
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
        const auto transfer = take(ended);
        transfer->finish(result);
        if (result == CURLE_OPERATION_TIMEDOUT)
            silentAt_ = std::chrono::steady_clock::now();
        guard("reply", [&] { transfer->handler(transfer->reply); });
    }
}

}
