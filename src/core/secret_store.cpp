/*
 * Stores each secret with the system's service if it can, and otherwise as plain text in a JSON
 * file. The file is also the index: a string there is the secret itself, a null says that the
 * service has it. Reading therefore starts with the file, while writing tries the service first
 * and then records the outcome in the file.
 */
#include "core/secret_store.h"

#include "core/files.h"
#include "core/log.h"
#include "core/value.h"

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

// Lookup and store must both pass these two attributes under the same names, or a stored secret
// isn't found again.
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
    // Lives for one call to the service: the call fills in the error through the overloaded &, and
    // the destructor logs and frees it. A copy would free the same error twice.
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

// A bus without a service says so at once. One that says nothing counts as absent after a second, for the player waits.
bool serviceAnswers()
{
    const char* folder = std::getenv("XDG_RUNTIME_DIR");
    std::error_code ignored;
    if (!std::getenv("DBUS_SESSION_BUS_ADDRESS") &&
        !(folder && std::filesystem::exists(folder + std::string("/bus"), ignored)))
        return false;

    const std::unique_ptr<GCancellable, Free> cancel(g_cancellable_new());
    std::mutex mutex;
    std::condition_variable_any answered;
    // The call below blocks, so this thread cancels it after a second. Leaving the function
    // requests a stop, which ends the wait early, and joins the thread. It must be declared after
    // what it uses, so that it ends before the mutex, the condition and the cancellable go.
    const std::jthread patience([&](std::stop_token stop) {
        std::unique_lock lock(mutex);
        if (!answered.wait_for(lock, stop, std::chrono::seconds(1), [&] { return stop.stop_requested(); }))
            g_cancellable_cancel(cancel.get());
    });
    const std::unique_ptr<SecretService, Free> service(
        secret_service_get_sync(SECRET_SERVICE_OPEN_SESSION, cancel.get(), nullptr));
    return service != nullptr;
}

// By key; null for one that the service keeps.
Value readSecrets(const std::filesystem::path& file)
{
    std::error_code ignored;
    if (!std::filesystem::exists(file, ignored))
        return Value::object();
    try {
        if (Value secrets = Value::parse(readFile(file)); secrets.is_object())
            return secrets;
    } catch (const std::exception&) {
        // The parser's words aren't logged: they may quote a secret.
    }
    printError("{} is broken and counts as empty", file.string());
    return Value::object();
}

}

std::string SecretStore::get(const std::string& key) const
{
    const Value secrets = readSecrets(file_);
    const auto found = secrets.find(key);
    // A string in the file wins over whatever the service may still hold from an earlier set().
    if (found != secrets.end() && found->is_string())
        return *found;
    std::unique_ptr<char, Free> secret;
    if (serviceAnswers()) {
        Fault fault;
        secret.reset(
            secret_password_lookup_sync(&schema, nullptr, &fault, "store", file_.c_str(), "key", key.c_str(), nullptr));
    }
    // A key that neither side knows yields an empty string. If the file has an entry but no secret
    // came back, this throws instead.
    require(secret || found == secrets.end(), "the system doesn't hand out a secret that it keeps");
    return secret ? secret.get() : "";
}

bool SecretStore::set(const std::string& key, const std::string& secret)
{
    bool kept = false;
    if (serviceAnswers()) {
        Fault fault;
        kept = secret_password_store_sync(&schema, SECRET_COLLECTION_DEFAULT, "Vorquill", secret.c_str(), nullptr,
                                          &fault, "store", file_.c_str(), "key", key.c_str(), nullptr);
    }
    return guard("secret store", [&] {
        Value secrets = readSecrets(file_);
        // The null is what lets get() tell a secret that the service withholds from one that was
        // never set.
        secrets[key] = kept ? Value() : Value(secret);
        replaceFile(file_, secrets.dump(), FileRights::ownerOnly);
    });
}

}
