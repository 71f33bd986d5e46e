/*
 * Keeps the player's switches in the engine's settings as numbers, where 0 means off. Nothing is
 * cached here, so each getter reads the stored value again.
 */
#include "game/player/player_settings.h"

#include "engine/app/app.h"
#include "engine/system/settings.h"

namespace QIV {

using Engine::Settings;

namespace {
constexpr const char *music = "play_music", *effects = "play_sfx", *energySaver = "energy_saver";
constexpr int frameRate = 60, frameRateOfEnergySaver = 30;
}  // namespace

// The default of 1 leaves music on until the player first switches it off.
bool PlayerSettings::PlayMusic() { return Settings::Int(music, 1) != 0; }
void PlayerSettings::SetPlayMusic(bool on) { Settings::SetInt(music, on); }
bool PlayerSettings::PlaySFX() { return Settings::Int(effects, 1) != 0; }
void PlayerSettings::SetPlaySFX(bool on) { Settings::SetInt(effects, on); }

bool PlayerSettings::EnergySaverModeEnabled() { return Settings::Int(energySaver) != 0; }
void PlayerSettings::SetEnergySaverModeEnabled(bool on) {
  Settings::SetInt(energySaver, on);
  // Must follow SetInt, because UpdateEnergySaverMode reads the stored value back to choose the
  // frame rate.
  UpdateEnergySaverMode();
}
void PlayerSettings::UpdateEnergySaverMode() {
  Engine::App::SetFrameRate(EnergySaverModeEnabled() ? frameRateOfEnergySaver : frameRate);
}

}  // namespace QIV
