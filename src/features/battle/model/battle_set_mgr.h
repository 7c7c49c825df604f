#pragma once

#include "battle/model/battle_music.h"
#include "game/module_base.h"
#include "sim/battle.h"

#include <bitset>

namespace vq
{

// What a battle shows and lets hear. Each is kept on the device, and on until it is switched off.
enum class BattleSwitch {
    dropBlood, // numbers
    attackEffect,
    buffEffect,
    heroEffect,
    bloodBar,
    soldierBlood,
    heroBlood,
    buffIcons,
    fps,
    cameraFollow,
    soundEffects, // these two of the whole game
    music,
    heroSound,
    soldierSound,
    atkSound,
    moveSound,
    dieSound,
};

// What holds from one battle to the next: the player's switches, the developers', the sounds and the fight's tables.
class BattleSetMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "battleSetMgr";
    explicit BattleSetMgr(Game& its);

    bool isOn(BattleSwitch which) const { return on_[static_cast<std::size_t>(which)]; }
    void set(BattleSwitch which, bool on);

    bool autoFight = false; // heroes use their ultimate skills without waiting for the player
    BattleMusicMgr sounds;

    struct Debug {
        bool open = false;      // an overlay of tools; skills at no cost, and a camera that stays
        bool showBlood = false; // every figure's health as a number
        sim::BattleSwitches switches;
    } debug;

    // Read when they are first needed. A battle keeps those that it began with.
    std::shared_ptr<const sim::BattleTables> tables();
    void reloadTables() { tables_.reset(); }

private:
    void tellSounds();

    std::bitset<32> on_;
    std::shared_ptr<const sim::BattleTables> tables_;
};

}
