#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vq
{

// Notes when requests went out and when their replies came, for whoever looks for slow lines. The notes are handed over
// fifty at a time, when the next one comes.
class NetLog
{
public:
    // A JSON list of texts, each the JSON of one note.
    using Report = std::function<void(const std::string& notes)>;

    explicit NetLog(Report report) : report_(std::move(report)) {}

    // The id tells requests on the way apart; the times are seconds since the epoch.
    void sent(std::string_view method, std::string_view uid, std::string_view id, double time);
    void received(std::string_view method, std::string_view uid, std::string_view id, double time);

private:
    void add(std::string note);

    Report report_;
    std::vector<std::string> notes_;
    std::map<std::string, double, std::less<>> open_; // when the requests on the way were sent
};

}
