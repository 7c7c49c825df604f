/*
 * Posts one file as a multipart form and blocks until the transfer ends or the timeout passes.
 * Success needs both a completed transfer and a status of exactly 200.
 */
#include "net/upload.h"

#include <curl/curl.h>

#include <memory>

namespace vq
{

bool uploadFile(const std::string& url, const std::string& field, const std::filesystem::path& file)
{
    constexpr long patience = 60; // seconds
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> easy(curl_easy_init(), &curl_easy_cleanup);
    // Declared after the handle, so it is freed before it.
    const std::unique_ptr<curl_mime, decltype(&curl_mime_free)> form(curl_mime_init(easy.get()), &curl_mime_free);
    curl_mimepart* const part = curl_mime_addpart(form.get());
    curl_mime_name(part, field.c_str());
    curl_mime_filedata(part, file.c_str());
    curl_easy_setopt(easy.get(), CURLOPT_URL, url.c_str());
    curl_easy_setopt(easy.get(), CURLOPT_MIMEPOST, form.get());
    curl_easy_setopt(easy.get(), CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy.get(), CURLOPT_TIMEOUT, patience);
    curl_easy_setopt(easy.get(), CURLOPT_NOSIGNAL, 1L);
    // Swallows the answer's body, which libcurl would otherwise write to stdout. A count smaller
    // than the one given would abort the transfer.
    curl_easy_setopt(
        easy.get(), CURLOPT_WRITEFUNCTION, +[](char*, std::size_t, std::size_t count, void*) { return count; });
    long status = 0;
    const bool sent = curl_easy_perform(easy.get()) == CURLE_OK;
    curl_easy_getinfo(easy.get(), CURLINFO_RESPONSE_CODE, &status);
    return sent && status == 200;
}

}
