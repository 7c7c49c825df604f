#pragma once

#include "core/record.h"
#include "core/signal.h"

#include <map>
#include <memory>
#include <string>

namespace vq
{

// An open set of values by key (items by id, heroes by id) that tells of every write.
//
// A write tells, in this order: whoever bound the key; "add" for a key that had no value, "remove" for one that loses
// it, "set" for any other; then "update". Writing an equal value tells all of that again. Values stay where they are
// for as long as their key has one, so a record in the set may hold observable fields of its own, and a reload leaves
// their bindings alone.
template <class V, class K = std::string>
class BindableArray
{
public:
    using mapped_type = V;
    using key_type = K;
    using Change = std::function<void(const K&, const V&)>;
    using KeyHandler = std::function<void(const V*)>;

    BindableArray() = default;
    explicit BindableArray(std::map<K, V> values) : values_(std::move(values)) {}
    BindableArray(const BindableArray& other) : values_(other.values_) {}
    BindableArray& operator=(const BindableArray& other)
    {
        updateTo(other.values_);
        return *this;
    }

    const V* find(const K& key) const
    {
        auto found = values_.find(key);
        return found == values_.end() ? nullptr : &found->second;
    }
    V* find(const K& key) { return const_cast<V*>(std::as_const(*this).find(key)); }

    // The value of a key, or the type's own default.
    V get(const K& key) const
    {
        const V* value = find(key);
        return value ? *value : V{};
    }

    void set(const K& key, V value)
    {
        const Write write(*this);
        auto [place, isNew] = values_.try_emplace(key);
        place->second = std::move(value);
        tell(key, isNew ? added_ : set_);
    }

    void remove(const K& key)
    {
        const auto found = values_.find(key);
        if (found == values_.end())
            return;
        const Write write(*this);
        gone_.push_back(values_.extract(found));
        tellGone(gone_.back().key(), gone_.back().mapped());
    }

    // Takes over another set key by key: first every value it holds, then the removal of what it lacks, then
    // "updateTo".
    void updateTo(std::map<K, V> fresh)
    {
        for (auto& [key, value] : fresh)
            set(key, std::move(value));
        std::vector<K> gone;
        for (const auto& [key, value] : values_)
            if (!fresh.contains(key))
                gone.push_back(key);
        for (const K& key : gone)
            remove(key);
        updatedTo_.raise();
    }

    // Becomes like another set, and leaves in the news what there is to tell of that. `settle` does the same for a
    // value that both hold; either tells whether anything differed.
    bool settleQuietly(const BindableArray& fresh, record::News& news, FunctionRef<bool(V&, const V&)> settle)
    {
        // Values that have gone stay alive until all of the news has been told.
        const auto write = std::make_shared<Write>(*this);
        const std::size_t before = news.size();
        for (auto old = values_.begin(); old != values_.end();) {
            const auto* entry = &*old;
            if (const auto place = old++; !fresh.contains(place->first)) {
                gone_.push_back(values_.extract(place));
                news.push_back([this, entry] { tellGone(entry->first, entry->second); });
            }
        }
        for (const auto& [key, value] : fresh.values_) {
            const auto [place, isNew] = values_.try_emplace(key, value);
            if (isNew || settle(place->second, value))
                news.push_back([this, name = &place->first, kind = isNew ? &added_ : &set_] { tell(*name, *kind); });
        }
        if (news.size() == before)
            return false;
        news.push_back([this, write] { updatedTo_.raise(); });
        return true;
    }

    // Hears the key's value now and after every write; null when it has none.
    void bind(Owner& owner, const K& key, KeyHandler handler, int priority = 1) const
    {
        const Write write(const_cast<BindableArray&>(*this)); // the handler may remove what it hears of
        byKey_[key].bind(owner, handler, priority);
        guard("listener", [&] { handler(find(key)); });
    }
    void bindAdd(Owner& owner, Change handler, int priority = 1) const
    {
        added_.bind(owner, std::move(handler), priority);
    }
    void bindRemove(Owner& owner, Change handler, int priority = 1) const
    {
        removed_.bind(owner, std::move(handler), priority);
    }
    void bindSet(Owner& owner, Change handler, int priority = 1) const
    {
        set_.bind(owner, std::move(handler), priority);
    }
    // Hears every write. A key that was removed is no longer found in the set.
    void bindUpdate(Owner& owner, Change handler, int priority = 1) const
    {
        updated_.bind(owner, std::move(handler), priority);
    }
    void bindUpdateTo(Owner& owner, std::function<void()> handler, int priority = 1) const
    {
        updatedTo_.bind(owner, std::move(handler), priority);
    }

    auto begin() const { return values_.begin(); }
    auto end() const { return values_.end(); }
    std::size_t size() const { return values_.size(); }
    bool empty() const { return values_.empty(); }
    bool contains(const K& key) const { return values_.contains(key); }

private:
    // A handler may remove what others are being told of, so values go only when the outermost write is done.
    struct Write {
        explicit Write(BindableArray& its) : array(its) { ++array.writes_; }
        Write(const Write&) = delete;
        ~Write()
        {
            if (--array.writes_ == 0)
                std::exchange(array.gone_, {});
        }
        BindableArray& array;
    };

    // A handler may remove the key, so each step looks for the value again.
    void tell(const K& key, const Signal<const K&, const V&>& kind)
    {
        const K held = key;
        if (auto bound = byKey_.find(held); bound != byKey_.end())
            bound->second.raise(find(held));
        if (const V* value = find(held))
            kind.raise(held, *value);
        if (const V* value = find(held))
            updated_.raise(held, *value);
    }

    void tellGone(const K& key, const V& value)
    {
        if (auto bound = byKey_.find(key); bound != byKey_.end())
            bound->second.raise(find(key));
        removed_.raise(key, value);
        updated_.raise(key, value);
    }

    std::map<K, V> values_;
    std::vector<typename std::map<K, V>::node_type> gone_;
    int writes_ = 0;
    mutable std::map<K, Signal<const V*>> byKey_;
    Signal<const K&, const V&> mutable added_, removed_, set_, updated_;
    mutable Signal<> updatedTo_;
};

}
