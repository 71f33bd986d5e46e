// Pause, focus, frame rate and end of the running program.
#pragma once
#include "engine/base/listener.h"

namespace Engine {

class App {
 public:
  /// Called with true when the program goes to the background, and with false when it is back. In between, no
  /// frames run and game time stands still.
  static Signal<bool>& OnPause();
  /// Called after OnPause when a pause begins, so that listeners can save what OnPause has changed.
  static Signal<>& OnAway();
  /// Called with true when the window gains the keyboard focus, and with false when it loses it. Neither is a
  /// pause.
  static Signal<bool>& OnFocus();
  /// Called when the program ends: after OnPause, just before all scenes are destroyed.
  static Signal<>& OnQuit();

  /// Ends the program after this frame.
  static void Quit(int exitCode = 0);
  /// True from OnQuit on: nothing new should be created.
  static bool Quitting();

  /// Whether the developers' features are on: the object viewer, cheats, debug lines. Options such as --debug
  /// turn them on.
  static bool DebugBuild();
  static void SetDebugBuild(bool value);

  /// At most 60, whatever the monitor's rate.
  static int FrameRate();
  static void SetFrameRate(int framesPerSecond);

  /// Simulates that the program spends this time in the background. Game time doesn't advance.
  static void SimulateBackground(double seconds);

  // For the program's loop:
  static void SetPaused(bool paused);
  static bool Paused();
  static bool AskedToQuit();
  static int ExitCode();
  /// Pauses, calls OnQuit, then destroys the scenes. After Simulation::Kill it only destroys the scenes.
  static void End();
};

}  // namespace Engine
