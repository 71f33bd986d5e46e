// Input from a file, for tests, robots and recorded sessions. Each line names a frame (1 is the next one),
// what happens in it, and where: in pixels from the lower left of a screen 1080 wide and 1920 high.
//
//   60 tap 540,200             down, and up in the next frame
//   90 down 540,900            add finger=1 for a second finger
//   95 move 540,700
//   99 up 540,700
//   120 key Escape             pressed and released
//   130 wheel 0,-1
//   140 wait Play              until it can be tapped; delays the lines below
//   140 tap SettingsUI/Close   waits in the same way, then taps (for names, see engine/app/tap_targets.h)
//   150 away 86400             seconds in the background
//   160 shot start.png
#pragma once
#include <string>

#include "engine/input/input.h"

namespace Engine {

class InputScript {
 public:
  /// Plays the script from the next frame on. The file's name is only for error messages. Throws
  /// ContentError.
  static void Start(std::string file, std::string text);
  /// Whether lines are left to play.
  static bool Running();

  /// Records all input from now on, in the format above.
  static void Record();
  static const std::string& Recorded();

  /// A line such as "wait Play", which isn't an input event. Code in engine/app carries it out.
  struct Command {
    enum class Kind { Tap, Wait, Background, Screenshot };
    Kind kind;
    std::string name;  // of the target or the file
    double seconds = 0;
    std::string where;  // "file:line"
  };
  /// Returns the command for this frame, or null. Later lines of the script wait until it is finished.
  static const Command* DueCommand();
  static void FinishCommand();
  static void Stop();

  /// Called by Input::Step: passes the events of the next frame to Input::Take, until a command is due.
  static void PlayFrame();
  /// Called by Input::Take. Adds a line to Recorded() if Record was called.
  static void RecordEvent(const InputEvent& event);
};

}  // namespace Engine
