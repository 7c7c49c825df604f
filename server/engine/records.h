#pragma once

#include "server/engine/database.h"
#include "server/engine/params.h"

#include <memory>

namespace vq::server
{

// What one player keeps, or the world itself. Any record type that names its `block` can be asked for; it is read on
// the first use, and save() writes those that have changed.
//
// Most requests only look at most of what they open, and reading a record costs more than anything else that they do.
// So the world hands what a call has left unchanged to the next one, which begins with settle().
class Records
{
public:
    Records(Database& database, std::string owner) : database_(database), owner_(std::move(owner)) {}

    template <class T>
    T& get()
    {
        std::unique_ptr<Kept>& kept = kept_[T::block];
        if (!kept) {
            auto fresh = std::make_unique<KeptAs<T>>();
            if (auto row = find(T::block); row.next()) {
                fresh->saved = row.text(0);
                record::read(fresh->value, Value::parse(fresh->saved), record::Place{nullptr, T::block});
            } else {
                fresh->saved = fresh->text();
            }
            kept = std::move(fresh);
        }
        kept->isOpen = true;
        auto* its = dynamic_cast<KeptAs<T>*>(kept.get());
        require(its != nullptr, "two types of records have one name");
        return its->value;
    }

    bool has(std::string_view block) { return find(block).next(); }
    void save();
    // Ends a call. What it has changed is dropped and will be read from the database again, so that no later call sees
    // anything that wasn't saved.
    void settle();

private:
    struct Kept {
        virtual ~Kept() = default;
        virtual std::string text() const = 0;
        std::string saved;
        bool isOpen = false, hasChanged = false; // in this call
    };
    template <class T>
    struct KeptAs final : Kept {
        std::string text() const override { return writeJson(writeRecord(value, WrittenFor::store)); }
        T value{};
    };

    Database::Rows find(std::string_view block);

    Database& database_;
    std::string owner_;
    std::map<std::string_view, std::unique_ptr<Kept>> kept_;
};

}
