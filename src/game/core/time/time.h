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
  static EventList<float>& OnTimeScaleChanged() { return Own().onTimeScaleChanged; }
  static EventList<float>& Paused() { return Own().paused; }
  static EventList<float>& Resumed() { return Own().resumed; }

  static double Now() { return Own().time; }
  static float CurrentTime() { return static_cast<float>(Own().time); }
  static float TimeSinceLevelLoad() { return static_cast<float>(Own().timeSinceLevelLoad); }
  static float TimeScale() { return Own().scale; }
  static float DeltaTime() { return Engine::Frame::Delta() * Own().scale; }
  static float FixedDeltaTime() { return 1.f / 60 * Own().scale; }
  static bool IsPaused() { return Own().isPaused; }
  /// Sets only this flag, and neither stops nor starts the clock.
  static void SetIsPaused(bool value) { Own().isPaused = value; }
  /// For routines: co_await Time::UI::WaitForSeconds(2).
  static auto WaitForSeconds(float seconds) {
    return Engine::Until([end = Now() + double(seconds)] { return Now() >= end; });
  }

  static void Pause() {
    Own().scale = 0;
    Own().isPaused = true;
    Own().paused.CallListeners(0);
    Own().onTimeScaleChanged.CallListeners(TimeScale());
  }
  static void Resume() {
    Own().scale = 1;
    Own().isPaused = false;
    Own().resumed.CallListeners(1);
    Own().onTimeScaleChanged.CallListeners(TimeScale());
  }
  static void SetTimeScale(float scale) {
    Own().scale = std::clamp(scale, 0.f, maxTimeScale);
    Own().onTimeScaleChanged.CallListeners(TimeScale());
  }
  static void Update() {
    const double delta = double(Engine::Frame::Delta()) * double(Own().scale);
    Own().time += delta;
    Own().timeSinceLevelLoad += delta;
  }

 private:
  /// The state of this clock, as each derived class has one of its own.
  static Clock& Own() { return Engine::State::Get<Clock>(); }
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
