// Sounds and music are events, fired by name. Content (Audio/*.sounds) says what a name does:
//
//   BubblePop3 bus=Action volume=0.8          followed by indented lines that describe the sound
//   GameWon bus=Action duck=0.3,2.5           lowers the music to 0.3 for 2.5 s
//   Coin bus=UI apart=0.1                     is heard at most once in 0.1 s
//   IslandMusic bus=Music playlist=[Music/Bay Music/Evening]
//   StopIslandMusic stop=[IslandMusic]        "all" stops everything
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

class Audio {
 public:
  /// Plays nothing if the name is unknown.
  static void Fire(std::string_view event);
  /// `bus` is "Music", "UI", "Action" or the name of a bus in content. The volume fades quickly, as a sudden
  /// change would be heard as a click.
  static void SetMuted(std::string_view bus, bool muted);
  static bool Muted(std::string_view bus);
  static void SetVolume(std::string_view bus, float volume, float seconds = 0.25f);
  /// Pauses all sounds while the game is in the background. They continue where they stopped.
  static void SetPaused(bool paused);

  /// Reads the events from the open bundles. Fire does this itself when a bundle was opened or closed.
  static void Reload();
  /// Returns false when there is no device. The game then goes on in silence.
  static bool OpenDevice();
  /// Called once a frame. Starts the next piece of a playlist, restores the volume of music that a sound
  /// has lowered, and reopens a lost audio device.
  static void Step();

  /// The first thousand events that were fired; kept for tests.
  static const std::vector<std::string_view>& Fired();
  /// Fills `out` with the next samples, as a device would play them.
  static void Mix(std::span<std::int16_t> out);
  /// Waits until music that is being unpacked is ready to play.
  static void FinishUnpacking();
};

}  // namespace Engine
