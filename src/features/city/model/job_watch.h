#pragma once

#include "city/rules/job.h"

namespace vq
{

class CityMgr;

// Notices when the city's jobs begin and end, whether by the clock or by an answer of the server, and tells the
// manager's listeners, the bus and the phone. Each job ends once, also when a reply sets the clock back for a moment.
class JobWatch : public Owner
{
public:
    explicit JobWatch(CityMgr& manager);

    // Begins to watch. The jobs that run by now aren't told of as new ones.
    void begin();
    // Compares what runs with what ran. It follows every change of the records by itself, a frame later.
    void review();
    // For a job that never ran, because it was bought whole.
    void doneAtOnce(const Job& job);
    // For a job that takes its time. `ordered` is the moment of the order: the job may be over when the answer comes.
    void answered(const Job& job, std::int64_t ordered);
    void collected(const Job& job);

    // The server tells only when a cure or a composition ends, so their length is the longest that was seen.
    Job withLength(Job job) const;

private:
    std::vector<Job> runningNow() const;
    void reviewSoon();
    void setAlarm();
    void started(const Job& job);
    void ended(const Job& job);
    void tell(const char* event, Value fields = Value::object()) const;
    void tellOfUnlocks();

    CityMgr& city_;
    std::vector<Job> running_;
    std::vector<Job> over_;             // the last of each, with the moment at which its end was noticed
    std::vector<std::string> unlocked_; // technologies
    Owner alarm_;
    bool begun_ = false;
};

}
