// Input from a file, for tests, robots and recorded sessions. A line is a frame (1 is the next one), what
// happens in it, and where, in pixels of a screen 1080 wide and 1920 high, from the lower left:
//
//   60 tap 540,200             down, and up in the next frame
//   90 down 540,900            finger=1 for a second one
//   95 move 540,700
//   99 up 540,700
//   120 key Escape             pressed and released
//   130 wheel 0,-1
//   140 wait Play              until a finger would reach it; later lines move back
//   140 tap SettingsUI/Close   waits in the same way, then taps (engine/app/tap_targets.h: the names)
//   150 away 86400             seconds in the background
//   160 shot start.png
#pragma once
#include <string>

#include "engine/input/input.h"

namespace Engine {

class InputScript {
 public:
  /// From now on; the file's name is for reports of mistakes. Throws ContentError.
  static void Start(std::string file, std::string text);
  /// Lines are left.
  static bool Running();

  /// Writes down all that comes, in the same form.
  static void Record();
  static const std::string& Recorded();

  /// A line that is more than input.
  struct Command {
    enum class Word { Tap, Wait, Away, Shot };
    Word word;
    std::string name;  // of the target or the file
    double seconds = 0;
    std::string where;  // "file:line"
  };
  /// For the frame. Until it is finished the script's frames don't count on.
  static const Command* DueCommand();
  static void FinishCommand();
  static void Stop();

  // For Input:
  static void Play();
  static void Note(const InputEvent& event);
};

}  // namespace Engine
