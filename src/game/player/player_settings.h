// What the player has switched on and off, kept from start to start.
#pragma once

namespace QIV {

class PlayerSettings {
 public:
  static bool PlayMusic();
  static void SetPlayMusic(bool on);
  static bool PlaySFX();
  static void SetPlaySFX(bool on);
  /// 30 pictures a second instead of 60. Takes effect at once.
  static bool EnergySaverModeEnabled();
  static void SetEnergySaverModeEnabled(bool on);
  /// At the start of the game.
  static void UpdateEnergySaverMode();
};

}  // namespace QIV
