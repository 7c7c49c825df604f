/*
 * Keeps a local copy of values that the server stores by type and key, filled at login. A value is
 * saved by a request of its own or rides along with a later one, and is deleted by request. The
 * copy changes in the success callbacks, so readers see the old value until then.
 */
#include "session/model/client_data_mgr.h"

namespace vq
{

namespace
{

// The guide's progress travels under a name of its own.
std::string mirrorName(const std::string& name)
{
    return name == "guide_id" ? "task" : name;
}

}

ClientDataMgr::ClientDataMgr(Game& its)
    : ModuleBase(its),
      keep_(*this,
            {.refused = [](auto&, auto& reply) { report("设置数据时服务器端返回错误" + reply.msg); }, .silent = true}),
      drop_(*this, {.done =
                        [this](auto& it, auto&) {
                            const Value* values = data.find(it.type);
                            if (!values)
                                return;
                            // With key "a", {a:1, b:2} becomes {b:2}. Without a key this starts
                            // from an empty object, so the type ends up empty.
                            Value left = it.key && values->is_object() ? *values : Value::object();
                            left.erase(it.key.value_or(""));
                            data.set(it.type, left);
                        },
                    .silent = true})
{
}

void ClientDataMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    blocks.read(data);
}

Value ClientDataMgr::getData(const std::string& name, const std::string& type) const
{
    const Value* values = data.find(type);
    return values ? readField<Value>(*values, name) : Value();
}

// Puts values beside those that the type has already.
void ClientDataMgr::mirror(const std::string& type, const Value& values)
{
    Value all = data.get(type);
    if (!all.is_object())
        all = Value::object();
    all.update(values);
    data.set(type, all);
}

void ClientDataMgr::setData(const std::string& name, const Value& value, const std::string& type)
{
    // A string goes out as it is, anything else as JSON text: 5 is sent as "5", while the copy
    // keeps the number.
    const std::string text = value.is_string() ? value.get<std::string>() : value.dump();
    keep_({.type = type, .key = name, .value = text}, *this, [=, this](auto&) { mirror(type, {{name, value}}); });
}

void ClientDataMgr::delData(const std::string& type, const std::string& name)
{
    // An empty name leaves the key out, which drops the whole type.
    drop_({.type = type, .key = name.empty() ? std::nullopt : std::optional(name)});
}

void ClientDataMgr::setDataAtNextRequest(const std::string& name, const Value& value)
{
    // The name serves as the type here, so the value replaces what the copy holds there instead of
    // being merged.
    game.network.setExtendData(name, value, [self = Weak<ClientDataMgr>(this), name, value](bool saved) {
        if (self && saved)
            self->data.set(mirrorName(name), value);
    });
}

void ClientDataMgr::pushDataAtNextRequest(const std::string& type, const std::string& name, const Value& value)
{
    waiting_[type][name] = value;
    // All that still waits for the type goes along: a=1, then b=2 sends both.
    const Value values = waiting_[type];
    game.network.setExtendData(type, values, [self = Weak<ClientDataMgr>(this), type, values](bool saved) {
        if (!self)
            return;
        // What was pushed while these were on their way goes with the next request.
        if (Value& waiting = self->waiting_[type]; waiting == values)
            self->waiting_.erase(type);
        if (saved)
            self->mirror(type, values);
    });
}

}
