#pragma once

#include "ui/icons/icon.h"
#include "ui/lists/list.h"
#include "ui/widgets/red_dot.h"

namespace vq
{

// A thing that the lord has or may have: a piece of equipment, a part of a suit.
struct ListedPiece {
    std::string key; // names its row
    IconData icon;
    std::string name; // like all words here a key or a finished text
    int quality = 0;  // colours the name
    std::string note; // below the name; may be markup
    std::string ribbon;
    std::vector<RedDotId> dots;
    bool calls = false; // lights the dot by itself
};

// The colour of a quality, dark enough to be read on parchment.
Color inkOfQuality(int quality);

// The pieces at the left of a window, one of which is chosen and shown in detail beside them. In a layout it is
// { "pieces": "pieces", "size": [342, "full-24"] }.
//
//     part<PieceList>("pieces").onChosen([this](const std::string& key) { showDetail(key); });
//     part<PieceList>("pieces").offer(pieces);
class PieceList final : public QEScrollList
{
public:
    struct Options {
        static void fields(auto&) {}
    };
    explicit PieceList(const Options& options = {});

    // In this order, in place of those before. The list stays where it was scrolled, and nothing is chosen by this.
    void offer(std::vector<ListedPiece> pieces);
    // As a tap does, and brings it into sight. An empty key is none.
    void choose(const std::string& key);
    const std::string& chosen() const { return chosen_; }
    void onChosen(std::function<void(const std::string& key)> step) { step_ = std::move(step); }

private:
    using Placed = std::pair<std::size_t, ListedPiece>;

    void fillRow(ListRow& row, const ListedPiece& piece);
    void mark(const std::string& key);

    BindableArray<Placed> pieces_;
    std::string chosen_;
    std::function<void(const std::string&)> step_;
};

}
