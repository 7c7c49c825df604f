/*
 * Keeps the client's copies of the server's records, which belong to managers and are reached
 * through functions chosen by their type. A rule works on a Draft, whose copies are settled into
 * the records once it has come through; load() and loadBlocks() settle what the server tells.
 * These three gather their news first and spread it last, so that observers find the finished
 * state. Blocks without a living manager are answered from blanks_, which audit() goes through
 * later.
 */
#include "game/books.h"

#include "session/rules/actions.h"

namespace vq
{

namespace
{

const Value& blockOf(const Value& basicInfo, std::string_view block)
{
    // Static, because the function returns a reference that has to outlive the call.
    static const Value none = Value::object();
    const auto found = basicInfo.find(block);
    return found == basicInfo.end() ? none : *found;
}

void compare(const Value& ours, const Value& theirs, const std::string& field, std::vector<std::string>& lines)
{
    if (ours == theirs)
        return;
    if (!ours.is_object() || !theirs.is_object())
        return lines.push_back(fmt::format("{}: the client has {}, the server {}", field, ours.dump(), theirs.dump()));
    // The union of both sets of keys, so that a field on one side alone is found too. With {a: 1}
    // here and {a: 1, b: 2} there, b is reported as null against 2.
    Value both = ours;
    both.update(theirs);
    for (const auto& [key, any] : both.items())
        compare(ours.value(key, Value()), theirs.value(key, Value()), field + "." + key, lines);
}

}

// The copies on which one rule works.
class Books::Draft final : public Ledger
{
public:
    explicit Draft(Books& books) : books_(books) {}

    void commit()
    {
        record::News news;
        // Every block that the rule has opened counts as changed, even if it was only read. The
        // copy of a block that nobody keeps is dropped here.
        for (const auto& [block, copy] : copies_)
            if (Kept* kept = books_.find(block)) {
                ++kept->changes;
                kept->type->settle(kept->record, copy.get(), false, news);
            }
        record::spread(news);
    }

    Tables& tables() override { return books_.tables(); }
    std::int64_t now() const override { return books_.now(); }
    bool decides() const override { return false; }

private:
    Opened open(std::string_view block, AnyRecord (*blank)()) override
    {
        // The first opening makes the copy and later ones get the same, so a rule sees its own
        // changes.
        auto copy = copies_.find(block);
        if (copy == copies_.end()) {
            const Kept* kept = books_.find(block);
            if (!kept)
                books_.open(block, blank); // so that the audit names it
            copy = copies_.emplace(block, kept ? kept->type->copy(kept->record) : blank()).first;
        }
        return Opened(copy->second);
    }

    Books& books_;
    std::map<std::string_view, AnyRecord> copies_;
};

Books::Books(Tables& tables, const ServerTime& time) : tables_(tables), time_(time) {}

Books::~Books() = default;

// A block whose owner has gone may be taken over: find() passes over it, and the new entry
// replaces the old one, with its count of changes back at 0. The map holds only a view of the
// name, so the name must outlive the books.
void Books::keep(std::string_view block, Kept kept)
{
    vq::require(!find(block), fmt::format("two managers keep {}", block));
    kept_.insert_or_assign(block, std::move(kept));
}

// Reads twice if need be. The first pass notes what it had to leave out; those places are filled
// from the record we have, and the second pass reads the mended value.
Books::AnyRecord Books::read(const Kept& kept, const Value& value)
{
    record::LeftOut leftOut;
    AnyRecord fresh = kept.type->read(value, leftOut);
    if (leftOut.empty())
        return fresh;
    record::LeftOut stillWrong;
    return kept.type->read(leftOut.mended(value, kept.type->write(kept.record, WrittenFor::wire)), stillWrong);
}

Books::Kept* Books::find(std::string_view block)
{
    const auto found = kept_.find(block);
    return found != kept_.end() && found->second.owner ? &found->second : nullptr;
}

Ledger::Opened Books::open(std::string_view block, AnyRecord (*blank)())
{
    if (const Kept* kept = find(block))
        return {kept->record, kept->type->its};
    const auto known = blanks_.find(block);
    return Opened((known != blanks_.end() ? known : blanks_.emplace(block, blank()).first)->second);
}

void Books::change(Rule rule)
{
    Draft draft(*this);
    try {
        rule(draft);
    } catch (const Refusal& refusal) {
        // A refusal here means that the client's state and the event disagree, so it goes on as an
        // Error. commit() isn't reached, and the draft is thrown away with its copies.
        throw Error("the client's records don't allow what has happened: " + refusal.msg);
    }
    draft.commit();
}

void Books::load(std::string_view block, const Value& value, Loader from)
{
    Kept* kept = find(block);
    vq::require(kept != nullptr, fmt::format("no manager keeps {}", block));
    record::News news;
    kept->type->settle(kept->record, read(*kept, value).get(), true, news);
    // Remembered so that audit() can ask for the same record again. A load doesn't raise the count
    // of changes.
    kept->loader = std::move(from);
    record::spread(news);
}

int Books::changesOf(std::string_view block) const
{
    const auto kept = kept_.find(block);
    return kept == kept_.end() ? 0 : kept->second.changes;
}

void Books::loadBlocks(const Value& basicInfo)
{
    record::News news;
    for (const auto& entry : kept_) {
        const Kept& kept = entry.second;
        // A block that the answer lacks leaves its record as it was.
        if (kept.owner && kept.source == Source::ownBlock && basicInfo.contains(entry.first))
            guard("block", [&] {
                kept.type->settle(kept.record, read(kept, blockOf(basicInfo, entry.first)).get(), true, news);
            });
    }
    record::spread(news);
}

std::vector<std::string> Books::audit(FunctionRef<Value(const Loader&)> ask) const
{
    std::vector<std::string> lines;
    const Value basicInfo = ask({action::enter.name, Value::object()});
    // A blank stays in the map when a manager takes the block later, hence the look into kept_.
    for (const auto& [block, blank] : blanks_)
        if (!kept_.contains(block) && basicInfo.contains(block))
            lines.push_back(fmt::format("{}: no manager keeps it, so it reads as blank", block));
    for (const auto& [block, kept] : kept_) {
        // Without an action there is nothing to ask the server with: the record hasn't been loaded
        // by a request yet.
        if (!kept.owner || (kept.source == Source::later && kept.loader.action.empty()))
            continue;
        const Value told = kept.source == Source::later      ? ask(kept.loader)
                           : kept.source == Source::ownBlock ? blockOf(basicInfo, block)
                                                             : basicInfo;
        compare(kept.type->write(kept.record, WrittenFor::comparison),
                kept.type->write(read(kept, told).get(), WrittenFor::comparison), std::string(block), lines);
    }
    return lines;
}

}
