/*
 * Ties a feature's manager to its game. Requests leave through the game's network, and replies
 * come back to handleMsg with the name of their action; the version here ignores them until a
 * manager overrides it. Calls about views complete the path and go to the current scene; without a
 * scene they give null or do nothing.
 */
#include "game/module_base.h"

#include "game/game.h"

namespace vq
{

const Value& LoginBlocks::block(std::string_view name) const
{
    static const Value none = Value::object();
    auto found = info.find(name);
    return found == info.end() || found->is_null() ? none : *found;
}

Books& ModuleBase::books() const
{
    return game.books;
}

void ModuleBase::sendMsgToServer(const std::string& action, Value params, SendOptions options)
{
    game.network.sendMsgToServer(
        *this, action, std::move(params), [this, action](const ServerReply& reply) { handleMsg(action, reply); },
        options);
}

void ModuleBase::handleMsg(const std::string&, const ServerReply&) {}

std::string MgrBase::getFullViewPath(std::string_view path) const
{
    if (path.empty() || path.starts_with("app."))
        return std::string(path);
    // For app.mail.MailMgr, view.MailMainView becomes app.mail.view.MailMainView. A module path
    // without a dot puts nothing in front.
    return modulePath_.substr(0, modulePath_.rfind('.') + 1) + std::string(path);
}

BaseView* MgrBase::openView(std::string_view path, const ViewArgs& args)
{
    BaseScene* scene = game.scenes.getScene();
    return scene ? scene->openView(getFullViewPath(path), args) : nullptr;
}

BaseView* MgrBase::getView(std::string_view path) const
{
    const BaseScene* scene = game.scenes.getScene();
    return scene ? scene->getView(getFullViewPath(path)) : nullptr;
}

void MgrBase::removeView(std::string_view path)
{
    if (BaseScene* scene = game.scenes.getScene())
        scene->removeView(getFullViewPath(path));
}

}
