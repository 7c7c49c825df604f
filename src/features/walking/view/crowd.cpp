/*
 * Keeps the other avatars of a walking map in step with the server's reports. Records and pushes
 * arrive by uid: the player's own uid leads to the map's lord, other uids to an entry in members_
 * with an avatar and a priority. When MAX_ACTOR are shown, a newcomer causes somebody to be
 * filtered, and the filtered stay members so that they can be shown again when there is room.
 */
#include "game/game.h"
#include "walking/view/walking_map.h"

namespace vq
{

namespace
{

constexpr int guildPriority = 100;

}

bool Crowd::isOwn(const std::string& uid) const
{
    return uid == map_.game.user.uid();
}

CamelotActor* Crowd::find(const std::string& uid) const
{
    if (isOwn(uid))
        return map_.getLordActor();
    const auto found = members_.find(uid);
    return found == members_.end() ? nullptr : found->second.avatar.get();
}

std::vector<std::string> Crowd::getActorList() const
{
    std::vector<std::string> uids;
    for (const auto& [uid, member] : members_)
        uids.push_back(uid);
    return uids;
}

void Crowd::each(FunctionRef<void(const CamelotActor&)> step) const
{
    for (const auto& [uid, member] : members_)
        step(*member.avatar);
}

int Crowd::shownCount() const
{
    return static_cast<int>(
        std::ranges::count_if(members_, [](const auto& each) { return !each.second.avatar->getFiltered(); }));
}

// With shown it finds the shown member of lowest priority, without it the filtered one of highest.
// The comparisons are strict, so among equals the first in members_ is taken. Null if nobody is in
// that state.
const Crowd::Member* Crowd::nextInLine(bool shown) const
{
    const Member* next = nullptr;
    for (const auto& [uid, member] : members_)
        if (member.avatar->getFiltered() != shown &&
            (!next || (shown ? member.priority < next->priority : member.priority > next->priority)))
            next = &member;
    return next;
}

// Those who have gone make room first.
void Crowd::reconcile(const std::vector<MapActor>& list)
{
    // getActorList gives a copy, so removeActor may erase from members_ during this loop.
    for (const std::string& uid : getActorList())
        if (std::ranges::count(list, uid, &MapActor::u) == 0)
            removeActor(uid);
    for (const MapActor& record : list)
        createActor(record);
}

void Crowd::createActor(const MapActor& record)
{
    const Cell cell = map_.fromWire(record);
    // Once the lord stands on the map his own record is ignored, or a new entry would throw him
    // back to where the server saw him.
    if (record.u.empty() || (isOwn(record.u) && map_.getLordActor()))
        return;
    if (isOwn(record.u)) {
        map_.initPlayer(cell);
    } else if (CamelotActor* known = find(record.u)) {
        known->change(record.look());
        known->setName(record.n);
        known->setTitle(record.title);
        known->mapMoveTo(cell);
    } else {
        admit(record, map_.addAvatar(cell, {record.look(), record.n, record.title, record.vip}));
    }
}

// On a full map the newcomer takes the place of whoever matters least.
void Crowd::admit(const MapActor& record, CamelotActor& avatar)
{
    const MapPolicy& policy = map_.policy;
    // A gid of 0 is no guild, or two players without one would count as guild mates.
    const bool sameGuild = record.gid != 0 && record.gid == map_.game.user.gid;
    const int priority =
        policy.computerActorPriority ? policy.computerActorPriority(record) : (sameGuild ? guildPriority : 0);
    if (policy.hideRules)
        avatar.checkHide(sameGuild, needShow);
    // The newcomer isn't in members_ yet, so the count is of the others. He is filtered himself if
    // even the least of them is alwaysShown.
    if (priority != alwaysShown && shownCount() >= MAX_ACTOR) {
        const Member& least = *nextInLine(true);
        (least.priority == alwaysShown ? avatar : *least.avatar).setFiltered(true);
    }
    members_[record.u] = {avatar, priority};
}

void Crowd::removeActor(const std::string& uid)
{
    // Taken out before the count below, which must not include him. An unknown uid changes
    // nothing.
    const auto gone = members_.extract(uid);
    if (!gone)
        return;
    gone.mapped().avatar->removeNow();
    // Those always shown may have raised the count above MAX_ACTOR; then one departure makes no
    // room yet.
    if (const Member* next = nextInLine(false); next && shownCount() < MAX_ACTOR)
        next->avatar->setFiltered(false);
}

void Crowd::onActorChange(const ActorChange& change)
{
    if (CamelotActor* avatar = find(change.u)) {
        avatar->change(change.look());
        avatar->setName(change.n);
    }
}

// Only the end of a move counts: the way there is found anew from where the avatar is here.
void Crowd::onActorMove(const ActorMove& move)
{
    CamelotActor* avatar = find(move.u);
    const std::size_t points = move.list.size();
    const bool byTargets = map_.policy.moves == MapPolicy::Moves::targets;
    // With targets a move has one point or three. Otherwise one is enough, but the lord's own is
    // skipped.
    if (!avatar || (byTargets ? points != 1 && points != 3 : points == 0 || avatar->isPlayer))
        return;
    const Cell target = map_.fromWire(move.list.back());
    // Nobody sees a filtered avatar walk, so it is put on the target at once.
    if (avatar->getFiltered()) {
        avatar->mapMoveTo(target);
    } else if (byTargets && points == 3) {
        // Three points extend the walk: the new path begins where the queued one ends. If none is
        // found, the target alone is queued.
        const Path path = map_.findPath(avatar->queueEnd(), target);
        avatar->mapRunQueuePath(path.empty() ? Path{target} : path);
    } else {
        avatar->mapRunPath2(map_.findPath(avatar->getGridPos(), target), {.lookAt = avatar->isPlayer});
    }
}

}
