#include "core/secret_store.h"

#include "core/files.h"
#include "core/log.h"
#include "core/record.h"

#include <libsecret/secret.h>

#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <thread>

namespace vq
{

namespace
{

using Secrets = std::map<std::string, std::string>;

const SecretSchema schema = {
    "vorquill.Account",
    SECRET_SCHEMA_NONE,
    {{"store", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"key", SECRET_SCHEMA_ATTRIBUTE_STRING}, {nullptr, {}}}};

struct Free {
    void operator()(GCancellable* cancel) const { g_object_unref(cancel); }
    void operator()(SecretService* service) const { g_object_unref(service); }
    void operator()(char* secret) const { secret_password_free(secret); }
};

// What the service says when it fails; the log gets it.
class Fault
{
public:
    Fault() = default;
    Fault(const Fault&) = delete;
    ~Fault()
    {
        if (error_) {
            printError("the system's secret service: {}", error_->message);
            g_error_free(error_);
        }
    }
    GError** operator&() { return &error_; }

private:
    GError* error_ = nullptr;
};

// A bus without a service says so at once. One that says nothing counts as absent after a second, for the game's start
// waits for this.
bool serviceAnswers()
{
    const char* folder = std::getenv("XDG_RUNTIME_DIR");
    if (!std::getenv("DBUS_SESSION_BUS_ADDRESS") && !(folder && std::filesystem::exists(folder + std::string("/bus"))))
        return false;

    const std::unique_ptr<GCancellable, Free> cancel(g_cancellable_new());
    std::mutex mutex;
    std::condition_variable_any answered;
    const std::jthread patience([&](std::stop_token stop) {
        std::unique_lock lock(mutex);
        if (!answered.wait_for(lock, stop, std::chrono::seconds(1), [&] { return stop.stop_requested(); }))
            g_cancellable_cancel(cancel.get());
    });
    const std::unique_ptr<SecretService, Free> service(
        secret_service_get_sync(SECRET_SERVICE_OPEN_SESSION, cancel.get(), nullptr));
    return service != nullptr;
}

Secrets readSecrets(const std::filesystem::path& file)
{
    if (!std::filesystem::exists(file))
        return {};
    try {
        return readRecord<Secrets>(Value::parse(readFile(file)));
    } catch (const std::exception&) {
        // What a parser says may quote the text.
        printError("{} is broken and counts as empty", file.string());
        return {};
    }
}

}

SecretStore::SecretStore(std::filesystem::path file) : file_(std::move(file)), hasService_(serviceAnswers()) {}

// The file holds what the service didn't take, so it is the newer one.
std::string SecretStore::get(const std::string& key) const
{
    const Secrets secrets = readSecrets(file_);
    if (const auto found = secrets.find(key); found != secrets.end())
        return found->second;
    if (!hasService_)
        return {};
    Fault fault;
    const std::unique_ptr<char, Free> secret(
        secret_password_lookup_sync(&schema, nullptr, &fault, "store", file_.c_str(), "key", key.c_str(), nullptr));
    return secret ? secret.get() : "";
}

bool SecretStore::set(const std::string& key, const std::string& secret)
{
    bool kept = false;
    if (hasService_) {
        Fault fault;
        kept = secret_password_store_sync(&schema, SECRET_COLLECTION_DEFAULT, "Vorquill", secret.c_str(), nullptr,
                                          &fault, "store", file_.c_str(), "key", key.c_str(), nullptr);
    }
    return guard("secret store", [&] {
        Secrets secrets = readSecrets(file_);
        if (kept && secrets.erase(key) == 0)
            return;
        if (!kept)
            secrets[key] = secret;
        replaceFile(file_, writeRecord(secrets).dump(), FileRights::ownerOnly);
    });
}

}
