// Sounds and music are events, fired by name. Content (Audio/*.sounds) says what a name does:
//
//   BubblePop3 bus=Action volume=0.8          its sound stands in the lines below
//   GameWon bus=Action duck=0.3,2.5           lowers the music to 0.3 for 2.5 s
//   Coin bus=UI apart=0.1                     is heard once in 0.1 s, however many arrive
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
  /// Unknown names are silent.
  static void Fire(std::string_view event);
  /// "Music", "UI", "Action"; glides, so that nothing clicks.
  static void SetMuted(std::string_view bus, bool muted);
  static bool Muted(std::string_view bus);
  static void SetVolume(std::string_view bus, float volume, float seconds = 0.25f);
  /// While the game is away. All goes on where it was.
  static void SetPaused(bool paused);

  /// Reads the names from the open bundles; done by itself at the first Fire and when bundles change.
  static void Reload();
  /// False when there is no device. Without one everything goes on in silence.
  static bool OpenDevice();
  /// Once a frame: the next piece of a playlist, the end of a ducking, a device that has come back.
  static void Step();

  /// The first thousand that have been fired; kept for tests.
  static const std::vector<std::string_view>& Fired();
  /// The next samples as a device would get them.
  static void Mix(std::span<std::int16_t> out);
  /// Waits until pieces that are being unpacked can play.
  static void FinishUnpacking();
};

}  // namespace Engine
