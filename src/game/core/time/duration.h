// Restartable timers on the game's clocks.
#pragma once
#include <algorithm>

#include "game/core/time/time.h"

namespace Vexo {

class IDuration {
 public:
  virtual ~IDuration() = default;
  virtual float DurationLength() const = 0;
  virtual void SetDurationLength(float seconds) = 0;
  virtual float TimeRemaining() const = 0;
  virtual float TimeElapsed() const = 0;
  virtual float PercentageRemaining() const = 0;
  virtual float PercentagePassed() const = 0;
  virtual bool Ended() const = 0;
  virtual bool Running() = 0;
  virtual bool JustEnded() = 0;
  virtual void Start() = 0;
  virtual void Restart() = 0;
  virtual void Reset(bool restartDirectly) = 0;
};

/// A timer on one of the game's clocks. Content files store only the timer's length, in seconds.
template <class Clock>
class DurationOn final : public IDuration {
 public:
  explicit DurationOn(float durationLength = 0, bool startDirectly = false) : length(durationLength) {
    if (startDirectly) Start();
  }

  float DurationLength() const override { return length; }
  void SetDurationLength(float seconds) override {
    if (seconds != length) lastCheck = -1;  // JustEnded must check again, even in this frame
    length = seconds;
  }
  /// Negative after the end.
  float TimeRemaining() const override {
    return startedAt >= 0 ? length - static_cast<float>(Clock::Now() - startedAt) : length;
  }
  float TimeElapsed() const override { return length - TimeRemaining(); }
  float PercentageRemaining() const override {
    return startedAt >= 0 && length > 0 ? std::clamp(TimeRemaining() / length, 0.f, 1.f) : 1;
  }
  float PercentagePassed() const override { return 1 - PercentageRemaining(); }
  bool Ended() const override { return TimeRemaining() <= 0; }

  bool Running() override {
    if (Ended()) {
      JustEnded();  // remembers that the timer ended in this frame, before `running` becomes false
      running = false;
    }
    return running;
  }
  /// If this is false, the timer doesn't report its end. Its time still passes.
  void SetRunning(bool value) { running = value; }
  /// True only in the frame in which the timer's end is first noticed.
  bool JustEnded() override {
    if (Clock::Now() != lastCheck && Ended()) {
      justEnded = running;
      running = false;
    }
    lastCheck = Clock::Now();
    return justEnded;
  }

  void Start() override { Reset(/*restartDirectly=*/true); }
  void Restart() override { Reset(/*restartDirectly=*/true); }
  void Reset(bool restartDirectly) override {
    lastCheck = -1;
    justEnded = false;
    running = restartDirectly;
    startedAt = restartDirectly ? Clock::Now() : -1;
  }
  /// Returns a timer of the same length that isn't started.
  DurationOn Copy() const { return DurationOn(length); }

  // Called by the engine: Read for content, WriteJson and ReadJson for stored JSON, and CopyFrom for copied
  // objects.
  void Read(std::string_view text, const Engine::ReadContext& c) { Engine::ReadValue(length, text, c); }
  void WriteJson(Engine::Json& to) const { Engine::WriteJson(length, to); }
  void ReadJson(const Engine::Json& from) { Engine::ReadJson(length, from); }
  void CopyFrom(const DurationOn& from, const Engine::CopyMap&) { *this = from.Copy(); }

 private:
  float length;
  bool running = false, justEnded = false;
  double startedAt = -1, lastCheck = -1;
};

using Duration = DurationOn<Time>;
using DurationUI = DurationOn<Time::UI>;
using DurationGamePlay = DurationOn<Time::GamePlay>;
using DurationAnimation = DurationOn<Time::Animation>;
using DurationLevelTime = DurationOn<Time::LevelTime>;

}  // namespace Vexo
