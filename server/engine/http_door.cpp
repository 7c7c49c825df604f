#include "server/engine/http_door.h"

#include "core/errors.h"

#include <asio/post.hpp>
#include <httplib.h>

#include <future>

namespace vq::server
{

namespace
{
constexpr std::size_t largestRequest = 1 << 20; // bytes
constexpr std::size_t visitors = 32;            // answered at once; each keeps a thread while it is connected
constexpr time_t idleLimit = 1;                 // seconds that a silent connection is kept
constexpr std::chrono::milliseconds slowness(12000), nap(50); // longer than any client waits

// The form in a request's body; nothing if it didn't arrive whole. The library's own reader takes only short forms.
std::optional<httplib::Params> readForm(const httplib::ContentReader& read)
{
    std::string body;
    const bool isWhole = read([&](const char* bytes, std::size_t count) {
        body.append(bytes, count);
        return true;
    });
    if (!isWhole)
        return std::nullopt;
    httplib::Params form;
    httplib::detail::parse_query_text(body, form);
    return form;
}
}

HttpDoor::HttpDoor(asio::io_context& loop, int port, const std::filesystem::path& files, Answer answer, Log log)
    : loop_(loop), answer_(std::move(answer)), log_(std::move(log)), http_(std::make_unique<httplib::Server>())
{
    http_->new_task_queue = [] { return new httplib::ThreadPool(visitors); };
    http_->set_payload_max_length(largestRequest);
    http_->set_keep_alive_timeout(idleLimit);
    http_->set_keep_alive_max_count(1000);
    http_->set_tcp_nodelay(true);
    // The port of a server that has just ended is free at once, that of a running one is not.
    http_->set_socket_options([](socket_t socket) {
        const int yes = 1;
        setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    });
    http_->set_exception_handler([](const httplib::Request&, httplib::Response& response, std::exception_ptr fault) {
        guard("request", [&] { std::rethrow_exception(fault); });
        response.status = 500;
    });
    http_->Post(R"(/(index|proxy)\.php)", [this](const httplib::Request& request, httplib::Response& response,
                                                 const httplib::ContentReader& read) {
        const auto form = readForm(read);
        if (!form || spoil(response))
            return;
        Value params = Value::object();
        for (const auto& [name, text] : *form)
            params[name] = text;
        response.set_content(ask(request.get_param_value("method"), std::move(params)), "application/json");
    });
    takeLogs();
    if (!files.empty()) {
        std::filesystem::create_directories(files); // it may be filled later
        http_->set_mount_point("/res", files.string());
    }
    constexpr auto here = "127.0.0.1";
    port_ = port == 0 ? http_->bind_to_any_port(here) : http_->bind_to_port(here, port) ? port : -1;
    require(port_ > 0, fmt::format("port {} is taken", port));
    thread_ = std::thread([this] { http_->listen_after_bind(); });
    while (!http_->is_running())
        std::this_thread::yield();
}

HttpDoor::~HttpDoor()
{
    close();
}

void HttpDoor::close()
{
    http_->stop();
    if (thread_.joinable())
        thread_.join();
}

// What a client tells of the pictures that it has shown, and the reports that developers send.
void HttpDoor::takeLogs()
{
    const auto take = [this](std::string record) {
        asio::post(loop_, [this, record = std::move(record)] { log_(record); });
    };
    http_->Post("/", [take](const httplib::Request&, httplib::Response&, const httplib::ContentReader& read) {
        const auto form = readForm(read).value_or(httplib::Params());
        const auto method = form.find("method"), data = form.find("data");
        if (method != form.end() && method->second == "mobileLog.save" && data != form.end())
            take(data->second);
    });
    http_->Post("/res/", [take](const httplib::Request& request, httplib::Response& response) {
        if (!request.has_file("file"))
            response.status = 400;
        else
            take(Value(request.get_file_value("file").content).dump(-1, ' ', false, Value::error_handler_t::replace));
    });
}

std::string HttpDoor::ask(const std::string& action, Value params)
{
    std::packaged_task<std::string()> step([&] { return answer_(action, std::move(params)); });
    auto reply = step.get_future();
    asio::post(loop_, [&] { step(); });
    return reply.get();
}

// Does to an answer what a test asked for. Tells whether that was all.
bool HttpDoor::spoil(httplib::Response& response)
{
    if (fault_ == Fault::none || faults_-- <= 0)
        return false;
    switch (fault_) {
    case Fault::none:
        break;
    case Fault::slow:
        for (auto waited = slowness; waited > slowness.zero() && http_->is_running(); waited -= nap)
            std::this_thread::sleep_for(nap);
        break;
    case Fault::status500:
        response.status = 500;
        break;
    case Fault::half:
        response.set_content_provider(1000, "application/json", [](std::size_t, std::size_t, httplib::DataSink& sink) {
            const std::string_view half = R"({"msg":"succ)";
            sink.write(half.data(), half.size());
            return false;
        });
        break;
    case Fault::noJson:
        response.set_content("<html>Welcome to this hotel's network</html>", "text/html");
        break;
    }
    return true;
}

}
