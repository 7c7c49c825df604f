#pragma once

#include "bag/rules/items.h"

#include <algorithm>

namespace vq
{

// The numbers are those by which a speed-up names its job.
enum class JobKind { build = 1, train = 2, cure = 5, soldierUpgrade = 6, research = 7, composition };

// Whatever takes its time in the city: started, sped up, helped with, finished at once, collected.
struct Job {
    JobKind kind = JobKind::build;
    int slot = 0;
    std::string subject; // the kind of building or of soldiers, or the technology
    int amount = 0;      // the level that it leads to, so 1 for a construction; of a training, how many
    std::int64_t end = 0;
    std::int64_t total = 0; // seconds: the whole length of its bar
    int queue = 0;          // of builders

    std::int64_t left(std::int64_t now) const { return std::max<std::int64_t>(end - now, 0); }
    // From 0 to 1.
    double done(double now) const
    {
        return total > 0 ? std::clamp(1 - (double(end) - now) / double(total), 0., 1.) : 1;
    }
    // Of a kind of soldiers: 7 for "S7", and 0 for one that another server calls otherwise.
    int kindNumber() const;
    // The same job, though it may have been sped up or moved since.
    bool is(const Job& other) const
    {
        return kind == other.kind && queue == other.queue && subject == other.subject && amount == other.amount;
    }
};

// In what the kinds differ.
struct JobRow {
    JobKind kind;
    ItemType speedUp;      // these items shorten it, and those of ItemType::SPD
    int help;              // the type under which the guild is asked for help; 0 when it can't
    bool collected;        // it waits at its end until the player fetches what it made
    const char* finish;    // caption of the button that finishes it for diamonds,
    const char* question;  // what the player is asked then,
    const char* promptKey; // and under which key he may waive that
};
const JobRow& rowOf(JobKind kind);

// One condition of a job.
struct Requirement {
    enum class Kind { resource, building, lord, technology, busy };

    Kind kind = Kind::resource;
    std::string id;        // the letter, the kind of building or the technology
    std::int64_t need = 0; // amount or level
    bool met = false;
    Job inTheWay;         // of a busy one
    bool inHouse = false; // it goes on in the very building that is needed

    // Diamonds make up for resources and for a crew, but they don't empty a building.
    bool canBeBought() const { return kind == Kind::resource || (kind == Kind::busy && !inHouse); }
};

// A job before it is started: what it costs, with all reductions, and its conditions in the order they are shown.
struct Plan {
    Items need_res;
    std::int64_t need_time = 0;
    std::vector<Requirement> requirements;

    // Null when it can start.
    const Requirement* firstUnmet(bool forDiamonds = false) const;
};

}
