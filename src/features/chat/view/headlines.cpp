#include "battle/model/battle_args.h"
#include "chat/model/chat_mgr.h"
#include "chat/view/chat.h"
#include "chat/view/notice_text.h"
#include "game/game_scene.h"
#include "overlay/model/ui_mgr.h"
#include "scene/clip.h"
#include "scene/text/plain_text.h"
#include "ui/view.h"

// The chat outside its window: the newest line on the main screen, and the marquee with the greatest news.

namespace vq
{

namespace
{

// The newest line of the channel that the player has chosen last. A tap opens the chat.
class ChatMiniView final : public View
{
public:
    explicit ChatMiniView(Game& its) : View(its, "chat_line"), chat_(its.get<ChatMgr>()) {}

    void build() override
    {
        part<UIScrollView>("room").setScrollEnabled(false);
        part<Node>("back").onClick([this](const Touch&) { game.routes.goTo("chat"); });
        // Where the second row of icons comes up, there is no room for it.
        game.get<CommunicateUIMgr>().moreOpen.bind(*this, [this](bool) { isStale_ = true; });
        chat_.channel.bind(*this, [this](CHAT_CHANNEL_TYPE channel) {
            following_.endTies();
            chat_.at(channel).messages.bind(following_, [this](auto&) { isStale_ = true; });
        });
        onFrame([this](float) {
            if (std::exchange(isStale_, false))
                refresh();
        });
        refresh();
    }

private:
    void refresh()
    {
        const std::vector<ChatRecord>& all = chat_.at(chat_.channel).messages;
        if (visible(!all.empty() && !game.get<CommunicateUIMgr>().moreOpen).visible())
            showLine(all.back());
    }

    void showLine(const ChatRecord& record)
    {
        const FormattedNotice words = getData(game, record);
        const bool toGuild = record.chat_type == CHAT_CHANNEL_TYPE::GUILD;
        std::string line = toGuild ? "<color=green>[" + words.title + "]</color>" : "[" + words.title + "]";
        if (!record.isNotice()) {
            line = toGuild || record.g_name.empty() ? "" : "<color=gold>[" + plainText(record.g_name) + "]</color>";
            line +=
                "<color=orange>[" + plainText(record.name) + "]</color><color=ricewhite>" + words.content + "</color>";
        } else {
            line += words.content;
        }
        auto& room = part<UIScrollView>("room");
        auto& text = part<QERichText>("line");
        text.setString(line);
        room.contentSize({text.size().width, room.size().height});
        text.pos(0, room.size().height / 2);
        readOut(room, text);
    }

    // What is too long for the line passes by once, and then the line shows again who speaks.
    void readOut(UIScrollView& room, Node& text)
    {
        constexpr double untilRead = 2, pace = 60; // seconds; the line's units a second
        const float hidden = text.size().width - room.size().width;
        room.scrollTo({});
        text.stopAll();
        if (hidden <= 0)
            return;
        const double way = hidden / pace;
        text.run(sequence(wait(untilRead), call([&room, hidden, way] {
                              room.scrollTo({hidden, 0}, way);
                          }),
                          wait(way + untilRead), call([&room] { room.scrollTo({}, 0.5); })));
    }

    ChatMgr& chat_;
    Owner following_;
    bool isStale_ = false;
};

// News that runs from right to left at the upper edge, as often as it asks to. It is no window and takes no touches.
// Over an open one it would hide something, so it waits until that is closed, and then begins anew.
class BroadcastView final : public View
{
public:
    explicit BroadcastView(Game& its) : View(its, "marquee"), chat_(its.get<ChatMgr>()) {}

    void build() override
    {
        bar_ = &part<Node>("bar").visible(false);
        onFrame([this](float) { follow(); });
    }

private:
    void follow()
    {
        const bool hasRoom = !game.scenes.getScene()->views.top();
        if (hasRoom && !notice_)
            notice_ = chat_.takeHeadline();
        const bool shows = hasRoom && notice_;
        if (shows == bar_->visible())
            return;
        bar_->visible(shows);
        shows ? play(*notice_) : part<Node>("news").stopAll();
    }

    void play(const ChatRecord& notice)
    {
        place();
        const FormattedNotice words = getData(game, notice);
        QELabel& title = label("title").plain("【" + words.title + "】");
        Node& room = part<Node>("room");
        const float left = title.pos().x + title.size().width + 6;
        room.size(bar_->size().width - left - 12, room.size().height).pos(left, room.pos().y);
        part<QERichText>("news").setString(words.content);
        run(std::max(1, notice.replay));
    }

    // Where a scene keeps room for messages; elsewhere below its upper edge.
    void place()
    {
        constexpr float fromTop = 26, widest = 610, fromTopElsewhere = 125;
        const Controls::Control* kept = game.controls.getControlById("messages");
        if (kept && kept->ctrl) {
            const Rect room = kept->ctrl->worldBounds();
            bar_->size(std::min(room.width, widest), bar_->size().height).pos(room.centre().x, room.top() - fromTop);
        } else {
            bar_->size(widest, bar_->size().height)
                .pos(size().width / 2, game.stage.safeArea().top() - fromTopElsewhere);
        }
    }

    void run(int times)
    {
        constexpr float MSG_MOVE_SPEED = 75; // a second
        Node& news = part<Node>("news");
        const float width = part<Node>("room").size().width, height = part<Node>("room").size().height / 2;
        news.pos(width, height).stopAll();
        news.run(sequence(moveTo((width + news.size().width) / MSG_MOVE_SPEED, {-news.size().width, height}),
                          call([this, times] { times > 1 ? run(times - 1) : end(); })));
    }

    void end()
    {
        notice_.reset();
        bar_->visible(false);
    }

    ChatMgr& chat_;
    Node* bar_ = nullptr;
    std::optional<ChatRecord> notice_; // that runs, or waits to
};

}

void registerHeadlines(Features& features)
{
    features.view<ChatMiniView>("app.View.chat.ChatMiniView");
    // There is no marquee in a battle: its notices wait until afterwards.
    features.inEveryScene.push_back([](GameScene& scene) {
        if (scene.getSceneId() == battleScene)
            return;
        auto marquee = std::make_unique<BroadcastView>(scene.game);
        marquee->prepare();
        scene.getUILayer()
            .addChild(std::move(marquee), SceneManager::TOP_LEVEL_1)
            .pos(scene.game.stage.centre())
            .name("marquee");
    });
}

}
