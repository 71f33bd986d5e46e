// The game's five clocks. Each has its own scale, and can stop while the others run.
#pragma once
#include "engine/scene/frame.h"
#include "engine/scene/routine.h"
#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"

namespace Vexo {

/// T is the derived clock. Clocks advance once a frame, before everything else.
template <class T>
class TimeGeneric {
 public:
  struct Clock {
    EventList<float> onTimeScaleChanged{32}, paused{32}, resumed{32};
    double time = Engine::Frame::Time();  // a float would stop counting after some days
    double timeSinceLevelLoad = 0;
    float scale = 1;
    bool isPaused = false;
  };
  static constexpr float maxTimeScale = 1;

  /// Called with the new scale after every pause, resume and change.
  static EventList<float>& OnTimeScaleChanged() { return ThisClock().onTimeScaleChanged; }
  static EventList<float>& Paused() { return ThisClock().paused; }
  static EventList<float>& Resumed() { return ThisClock().resumed; }

  static double Now() { return ThisClock().time; }
  static float CurrentTime() { return static_cast<float>(ThisClock().time); }
  static float TimeSinceLevelLoad() { return static_cast<float>(ThisClock().timeSinceLevelLoad); }
  static float TimeScale() { return ThisClock().scale; }
  static float DeltaTime() { return Engine::Frame::Delta() * ThisClock().scale; }
  static float FixedDeltaTime() { return 1.f / 60 * ThisClock().scale; }
  static bool IsPaused() { return ThisClock().isPaused; }
  /// Sets only this flag, and neither stops nor starts the clock.
  static void SetIsPaused(bool value) { ThisClock().isPaused = value; }
  /// For routines: co_await Time::UI::WaitForSeconds(2).
  static auto WaitForSeconds(float seconds) {
    return Engine::Until([end = Now() + double(seconds)] { return Now() >= end; });
  }

  static void Pause() {
    ThisClock().scale = 0;
    ThisClock().isPaused = true;
    ThisClock().paused.CallListeners(0);
    ThisClock().onTimeScaleChanged.CallListeners(TimeScale());
  }
  static void Resume() {
    ThisClock().scale = 1;
    ThisClock().isPaused = false;
    ThisClock().resumed.CallListeners(1);
    ThisClock().onTimeScaleChanged.CallListeners(TimeScale());
  }
  static void SetTimeScale(float scale) {
    ThisClock().scale = std::clamp(scale, 0.f, maxTimeScale);
    ThisClock().onTimeScaleChanged.CallListeners(TimeScale());
  }
  static void Update() {
    const double delta = double(Engine::Frame::Delta()) * double(ThisClock().scale);
    ThisClock().time += delta;
    ThisClock().timeSinceLevelLoad += delta;
  }

 private:
  /// The state of this clock, as each derived class has one of its own.
  static Clock& ThisClock() { return Engine::State::Get<Clock>(); }
};

/// The general clock, for bubbles, the launcher, dialogs and loading.
class Time : public TimeGeneric<Time> {
 public:
  class UI : public TimeGeneric<UI> {};
  class GamePlay : public TimeGeneric<GamePlay> {};
  class Animation : public TimeGeneric<Animation> {};
  class LevelTime : public TimeGeneric<LevelTime> {};
};

/// Advances the clocks. The game's instance is in Main.tree.
class TimeManager : public SceneSingleton<TimeManager> {
 public:
  static void Describe(Engine::Description<TimeManager>& d) { d.Base<SceneBehaviour>().Order(-300); }
  void Update() override;
};

}  // namespace Vexo
