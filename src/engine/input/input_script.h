// Input from a file, for tests, robots and recorded sessions. A line is a frame (1 is the next one), what
// happens in it, and where, in pixels of a screen 1080 wide and 1920 high, from the lower left:
//
//   60 tap 540,200             down, and up in the next frame
//   90 down 540,900            finger=1 for a second one
//   95 move 540,700
//   99 up 540,700
//   120 key Escape             pressed and released
//   130 wheel 0,-1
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

  // For Input:
  static void Play();
  static void Note(const InputEvent& event);
};

}  // namespace Engine
