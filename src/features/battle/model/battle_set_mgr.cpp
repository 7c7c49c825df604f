/*
 * Keeps the battle's switches in step with the device's storage, the sound filter and the game's
 * own settings. The constructor loads on_ first, because tellSounds and the shared settings are
 * worked out from it; later changes from either side run through set. It also supplies the
 * function that plays battle sounds, and the simulation tables.
 */
#include "battle/model/battle_set_mgr.h"

#include "core/chance.h"
#include "game/game.h"

namespace vq
{

namespace
{

// Where each is stored, in the order of BattleSwitch.
constexpr std::array keys{"SHOW_SOLDIER_HARM", "SHOW_ATTACK_EFFECT", "SHOW_BUFF_EFFECT", "SHOW_HERO_EFFECT",
                          "SHOW_BLOOD_BAR",    "SHOW_SOLDIER_BLOOD", "SHOW_HERO_BLOOD",  "IS_BUFF_SHOW",
                          "IS_FPS_SHOW",       "IS_CAMERA_FOLLOW",   "MUSIC_EFFECT",     "BattleSetView",
                          "SHOW_HERO_SOUND",   "SHOW_SOLDIER_SOUND", "PLAY_ATK_EFFECT",  "PLAY_MOVE_EFFECT",
                          "PLAY_DIE_EFFECT"};
// This checks the count but not the order: a key in the wrong place would load and save another
// switch's value.
static_assert(keys.size() == static_cast<std::size_t>(BattleSwitch::dieSound) + 1);

// The game's settings have these switches, too. The two move together, so either undoes the other.
constexpr std::pair<BattleSwitch, Observable<bool> Settings::*> shared[] = {
    {BattleSwitch::soundEffects, &Settings::effectMusic}, {BattleSwitch::music, &Settings::bgMusic}};

// No two blows sound quite alike. What belongs to a hero's skill keeps its pitch, as it may be music. The last blow is
// slow, and so is all that is heard of it.
BattleMusicMgr::Play playIn(Game& game)
{
    return [&game](const std::string& name, double volume, int priority) {
        MusicManager& music = game.device.music;
        const double pace = std::min(1.0f, game.stage.timeFactor());
        // BattleMusicMgr gives priority 0 to everything but an ultimate. At half speed a draw of
        // 95 makes 0.475; a stage faster than normal counts as 1.
        music.setTimeFactor(priority == 0 ? pace * anyFrom(93, 107) / 100 : pace);
        Sound sound = music.playEffect(name);
        // Back to the plain pace, so that this sound's random pitch doesn't stay set for whatever
        // plays next.
        music.setTimeFactor(pace);
        sound.setVolume(volume);
        sound.setPriority(priority);
        return sound.length();
    };
}

}

BattleSetMgr::BattleSetMgr(Game& its) : ModuleBase(its), sounds(playIn(its))
{
    for (std::size_t i = 0; i < keys.size(); ++i)
        on_[i] = game.device.local.getDataByInt(keys[i], 1) == 1;
    // This can only switch the effects off: a MUSIC_EFFECT that is off already stays off, whatever
    // was stored.
    game.device.config.MUSIC_EFFECT &= isOn(BattleSwitch::soundEffects);
    tellSounds();

    for (const auto& [which, setting] : shared) {
        Observable<bool>& inSettings = game.device.settings.*setting;
        if (!isOn(which))
            inSettings = false;
        inSettings.bind(*this, [this, which](bool on) {
            // set writes to this same setting. By then on_ has the new value, so the comparison
            // ends the circle.
            if (on != isOn(which))
                set(which, on);
        });
    }
}

void BattleSetMgr::set(BattleSwitch which, bool on)
{
    on_[static_cast<std::size_t>(which)] = on;
    game.device.local.writeDataByInt(keys[static_cast<std::size_t>(which)], on);
    tellSounds();
    if (which == BattleSwitch::soundEffects)
        game.device.config.MUSIC_EFFECT = on;
    for (const auto& [its, setting] : shared)
        if (Observable<bool>& inSettings = game.device.settings.*setting; its == which && inSettings != on) {
            inSettings = on;
            game.device.settings.saveSetting();
        }
}

void BattleSetMgr::tellSounds()
{
    using Kind = BattleMusicMgr::Kind;
    // Kinds that aren't named here, such as block or ultimate, keep what byKind holds.
    sounds.settings.heroSkills = isOn(BattleSwitch::heroSound);
    sounds.settings.soldiers = isOn(BattleSwitch::soldierSound);
    sounds.settings.allows(Kind::atk) = isOn(BattleSwitch::atkSound);
    sounds.settings.allows(Kind::move) = isOn(BattleSwitch::moveSound);
    sounds.settings.allows(Kind::dead) = isOn(BattleSwitch::dieSound);
}

std::shared_ptr<const sim::BattleTables> BattleSetMgr::tables()
{
    // Built at the first request and kept, so later calls get the same object.
    if (!tables_)
        tables_ =
            std::make_shared<sim::BattleTables>([&](std::string_view name) { return game.device.tables.rows(name); });
    return tables_;
}

}
