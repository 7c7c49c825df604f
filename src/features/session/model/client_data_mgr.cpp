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

void ClientDataMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    blocks.read(data);
}

Value ClientDataMgr::getData(const std::string& name, const std::string& type) const
{
    const Value* values = data.find(type);
    return values && values->is_object() ? values->value(name, Value()) : Value();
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
    setDataEx({{"key", name}, {"value", value}, {"type", type}}, name, value, type);
}

void ClientDataMgr::setDataEx(Value params, const std::string& name, const Value& value, const std::string& type)
{
    auto saved = [this, name, value, type](const ServerReply& reply) {
        if (check(reply.success(), "设置数据时服务器端返回错误" + reply.msg))
            mirror(type, {{name, value}});
    };
    game.network.sendMsgToServer(*this, "UserAction.setClientData", std::move(params), saved, {.loading = false});
}

void ClientDataMgr::delData(const std::string& type, const std::string& name)
{
    Value params{{"type", type}};
    if (!name.empty())
        params["key"] = name;
    game.network.sendMsgToServer(*this, "UserAction.delClientData", params,
                                 [this, type, name](const ServerReply& reply) {
                                     const Value* values = data.find(type);
                                     if (!reply.success() || !values)
                                         return;
                                     Value left = name.empty() || !values->is_object() ? Value::object() : *values;
                                     left.erase(name);
                                     data.set(type, left);
                                 },
                                 {.loading = false});
}

void ClientDataMgr::setDataAtNextRequest(const std::string& name, const Value& value)
{
    game.network.setExtendData(name, value, [self = Weak<ClientDataMgr>(this), name, value](bool saved) {
        if (self && saved)
            self->data.set(mirrorName(name), value);
    });
}

void ClientDataMgr::pushDataAtNextRequest(const std::string& type, const std::string& name, const Value& value)
{
    waiting_[type][name] = value;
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
