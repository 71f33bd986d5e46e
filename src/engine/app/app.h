// The running program, as the system sees it.
#pragma once
#include "engine/base/listener.h"

namespace Engine {

class App {
 public:
  /// True when it goes to the background, false when it is back. Meanwhile there are no frames, and game time
  /// stands still.
  static Signal<bool>& OnPause();
  /// When all have heard of a pause that begins: the last moment to save what that has changed.
  static Signal<>& OnAway();
  /// The window gains or loses the keyboard focus. That is no pause.
  static Signal<bool>& OnFocus();
  /// The last call before all scenes go; a pause comes before it.
  static Signal<>& OnQuit();

  /// After this frame; tools say with their exit code whether all is well.
  static void Quit(int exitCode = 0);
  /// True from OnQuit on: nothing new should be created.
  static bool Quitting();

  /// A debug build has what players never see: the object viewer, cheats, debug lines. Tools always are one;
  /// the game is one with --debug.
  static bool DebugBuild();
  static void SetDebugBuild(bool value);

  /// 60 frames a second, whatever the monitor does, or less.
  static int FrameRate();
  static void SetFrameRate(int framesPerSecond);

  /// Pauses, lets that time pass for all clocks but the game's, and comes back: to try what happens
  /// meanwhile.
  static void Away(double seconds);

  // For the program's loop:
  static void SetPaused(bool paused);
  static bool Paused();
  static bool AskedToQuit();
  static int ExitCode();
  /// Pause, OnQuit, then the scenes go. After Simulation::Kill only the scenes go.
  static void End();
};

}  // namespace Engine
