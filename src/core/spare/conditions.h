#pragma once

#include <functional>
#include <vector>

namespace vq
{

// The checks before an action, each with what follows from its answer: a failed one marks what is missing and says so.
// A whole chain may stand as one check in another.
class Conditions
{
public:
    using Check = std::function<bool()>;
    using Step = std::function<void()>;

    Conditions& add(Check check, Step failed = {}, Step succeeded = {})
    {
        entries_.push_back({std::move(check), std::move(failed), std::move(succeeded)});
        return *this;
    }

    bool execute() const
    {
        bool answer = all_;
        for (const Entry& entry : entries_) {
            const bool holds = entry.check();
            if (const Step& step = holds ? entry.succeeded : entry.failed)
                step();
            if (holds != all_)
                answer = holds;
            if (all_ && !holds)
                break;
        }
        return answer;
    }
    bool operator()() const { return execute(); }

protected:
    explicit Conditions(bool all) : all_(all) {}

private:
    struct Entry {
        Check check;
        Step failed;
        Step succeeded;
    };

    bool all_;
    std::vector<Entry> entries_;
};

// Stops at the first check that fails.
struct AndCondition : Conditions {
    AndCondition() : Conditions(true) {}
};

// Asks every check; one has to hold.
struct OrCondition : Conditions {
    OrCondition() : Conditions(false) {}
};

}
