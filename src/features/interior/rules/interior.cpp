/*
 * Takes an affair from open through started to claimed, and prices the time that is skipped. Each
 * of the three actions gets its affair from taskAt(), which refuses one that is gone or at another
 * step. Nothing counts down: a started affair is over once `e_t` is no later than now.
 */
#include "interior/rules/interior.h"

#include "city/rules/city_tables.h"
#include "task/rules/measures.h"

namespace vq
{

namespace
{

using Step = InteriorTask::Step;

InteriorTask& taskAt(Ledger& me, const std::string& idu, Step step)
{
    InteriorTask& task = me.need(me.mine<Interior>().interior.find(idu), "IATASK_gone");
    me.require(task.fn == step, task.fn == Step::claimed ? "claim_taken" : badRequest);
    return task;
}

}

const InteriorRule& interiorRule(Ledger& me)
{
    return me.table<InteriorRule>().at("rule");
}

const InteriorKind& kindOf(Ledger& me, const InteriorTask& task)
{
    // Static, so that the reference returned for an unknown kind stays valid.
    static const InteriorKind unknown;
    const InteriorKind* kind = me.table<InteriorKind>().find(std::to_string(task.id));
    return kind ? *kind : unknown;
}

std::string Interior::running() const
{
    const auto found = std::ranges::find(interior, Step::started, [](const auto& task) { return task.second.fn; });
    return found == interior.end() ? std::string() : found->first;
}

std::int64_t interiorDiamonds(Ledger& me, std::int64_t seconds)
{
    const PurchaseRate* rate = me.table<PurchaseRate>().find("T");
    double price = 0, below = 0;
    // Say tier 1 ends at 3600 with num1 = 60, and tier 2 at 7200 with num2 = 120: then 5400
    // seconds cost 60 + 15 = 75. Each tier rounds down. Time past the last limit, a negative time
    // and a missing rate add nothing.
    for (std::size_t tier = 1; rate && tier <= rate->size() / 2; ++tier) {
        const double limit = rate->at(fmt::format("limit_num{}", tier));
        const double inside = std::clamp(static_cast<double>(seconds), below, limit) - below;
        price += std::floor(inside / rate->at(fmt::format("num{}", tier)));
        below = limit;
    }
    return static_cast<std::int64_t>(price);
}

void acceptInterior(Ledger& me, const InteriorId& of)
{
    InteriorTask& task = taskAt(me, of.idu, Step::open);
    requireOpen(me, "IATASK");
    // An affair that is over but not claimed still counts as running, so its reward must be taken
    // first.
    me.require(me.mine<Interior>().running().empty(), "IATASK_busy");
    task.fn = Step::started;
    task.e_t = me.now() + task.l_t;
}

void speedInterior(Ledger& me, const InteriorId& of)
{
    InteriorTask& task = taskAt(me, of.idu, Step::started);
    if (const std::int64_t price = interiorDiamonds(me, task.e_t - me.now()); price > 0)
        me.pay({{"D", price}});
    // One that is already over keeps its earlier end.
    task.e_t = std::min(task.e_t, me.now() - 1);
}

void claimInterior(Ledger& me, const InteriorId& of)
{
    InteriorTask& task = taskAt(me, of.idu, Step::started);
    me.require(task.e_t <= me.now(), "claim_locked");
    task.fn = Step::claimed;
    me.grant(kindOf(me, task).items);
}

}
