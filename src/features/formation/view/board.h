#pragma once

#include "formation/rules/lineup.h"
#include "formation/view/area.h"
#include "ui/view.h"
#include "ui/widgets/drag.h"

namespace vq
{

// A move that the guide wants to see; nothing else can be done until it is switched off.
struct FormationGuide {
    bool bGuide = false;
    int guide_step = 1; // 1 from slot to slot, 2 from the list; "FormationMoveEnd_" and this tells that it was made
    int org_pos = 0, tag_pos = 0;
    std::string org_hero_id;
    float circle_dia = 120;
};

// The sheet on which the player carries teams between the list and the slots. The figures never change boxes: a drop
// edits the lineup, and the slots show that.
class FormationBoard final : public QEDragForFormation
{
public:
    FormationBoard(Game& game, Lineup& lineup, FormationAreaPanel& area);

    // A row of the heroes' list, whose key is a hero and which has a part "head".
    void addHead(ListRow& row);
    // A team that is dropped there leaves the field.
    void addRecycleBox(Node& box) { addDragItem(box, nullptr, RECYCLE_BOX); }

    // `origin` is the head of the guide's hero, where it names one.
    void doGuide(const FormationGuide& guide, const Node* origin = nullptr);

    Signal<const std::string&> teamTapped;

protected:
    void touchEnded(const Touch& touch) override;

private:
    bool hear(const Event& event);
    std::string heroOn(const QEDragItem& item) const;
    bool mayLift(QEDragItem& item);
    void drop(const QEDragItem& from, const QEDragItem& to);
    void tap(const QEDragItem& item);
    void refresh();

    Game& game_;
    Lineup& lineup_;
    FormationAreaPanel& area_;
    FormationGuide guide_;
    Weak<Node> guideMask_, finger_;
    Sound voice_; // of the last hero who came from the list
};

// What the guide may ask of a formation screen.
class GuidedFormation
{
public:
    virtual ~GuidedFormation() = default;
    // Whether the guide is on now.
    virtual bool doGuide(const FormationGuide& guide) = 0;
    virtual void showFmtThumbLight(bool) {}
};

}
