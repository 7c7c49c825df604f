#include "ui/windows/item_count_box.h"

#include "ui/icons/icon.h"
#include "ui/named.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/slider_bar.h"

namespace vq
{

namespace
{

// How many of an item: a slider, what it comes to, and the button that agrees.
class ItemCountBox final : public View
{
public:
    ItemCountBox(Game& its, ItemCountOptions options)
        : View(its, "item_count", options.viewId), options_(std::move(options))
    {
    }

    void build() override
    {
        registerViewType(ViewType::UNKNOWN_TYPE_VIEW); // what it is about stays in sight
        setTitleName(options_.titleName);
        part<QEIcons>("icon").show({.id = options_.id});
        label("name").setString("item_name_" + options_.id);
        if (isPaid())
            keepWithinPurse();
        Node& place = part<Node>("slider");
        auto& slider = place.add<QESliderBar>(
            QESliderBar::Options{.num = options_.num, .maxNum = options_.most, .interval = options_.interval});
        slider.size(place.size()).pos(place.size().width / 2, place.size().height / 2);
        slider.onChanged(*this, [this](int count) { refresh(count); });
        refresh(slider.getNum());
        button("ok").setLabelString(options_.button).onClicked([this, &slider] { choose(slider.getNum()); });
        closeWithout(chosen);
    }

    Signal<int> chosen;

private:
    // He can choose as many as he can pay for, but always the first `num`: for those he is shown the way to more coins.
    void keepWithinPurse()
    {
        const std::int64_t held = game.books.count(options_.coin);
        const int least = std::min(options_.most, std::max(options_.num, options_.interval));
        const auto more = std::views::iota(least + 1, options_.most + 1);
        const auto tooDear =
            std::ranges::partition_point(more, [&](int count) { return options_.price(count) <= held; });
        options_.most = least + static_cast<int>(tooDear - more.begin());
    }

    void choose(int count)
    {
        const bool forDiamonds = options_.coin == "D";
        if (forDiamonds && !game.user.checkItem("D", options_.price(count)))
            return offerTopUp(game, this);
        if (isPaid() && !forDiamonds && !checkPrice(*this, game, {{options_.coin, options_.price(count)}}))
            return;
        closeView();
        chosen.raise(count);
        chosen.clear(); // a second finger chooses no more
    }

    void refresh(int count)
    {
        part<QERichText>("count").setString(
            named("castle_number", fmt::format("<color=darkgreen>{}</color>/{}", count, options_.most)));
        if (options_.price)
            showPrice(count);
        button("ok").setIsEnabled(count > 0);
    }

    bool isPaid() const { return options_.price && options_.coin != "G"; }

    // A price that he pays is written in full, and for all pieces together: a single one may cost less than one coin,
    // or more than the piece before.
    void showPrice(int count)
    {
        auto& price = part<QERichText>("price");
        const std::int64_t all = options_.price(count);
        const std::string coin = fmt::format("<a img={}_28_28></a>\u00a0", options_.coin);
        if (isPaid())
            price.setString(named("word_price2", fmt::format("{}<color=darkorange>{}</color>", coin, all)));
        else
            price.setString(fmt::format("{} {}{} · {} {}<color=darkorange>{}</color>", tr("word_price"), coin,
                                        options_.price(1), tr("word_salePrice"), coin, convertNumber(double(all))));
    }

    ItemCountOptions options_;
};

}

View& askItemCount(Game& game, ItemCountOptions options, Owner& owner, std::function<void(int count)> chosen)
{
    auto box = std::make_unique<ItemCountBox>(game, std::move(options));
    box->chosen.bind(owner, std::move(chosen));
    return openAbove(std::move(box));
}

}
