// What goes wrong with an embedded service on request: for tests, the robot and the debug menu.
//
//   Faults::Of(Service::Backend).FailNext(3);
#pragma once

namespace Platform {

enum class Service { Backend, LevelServer, Analytics, Experiments, Store, Ads, Social, Chat };
inline constexpr Service allServices[] = {Service::Backend,     Service::LevelServer, Service::Analytics,
                                          Service::Experiments, Service::Store,       Service::Ads,
                                          Service::Social,      Service::Chat};

/// What happens to one call.
struct Fault {
  enum class Kind {
    None,
    Fails,        // not carried out
    LosesAnswer,  // carried out, but the caller hears that the connection broke
  };
  Kind kind = Kind::None;
  int status = 0;    // of a call that fails, as in HTTP; 0: no connection
  double delay = 0;  // seconds of frames before it is carried out and answered
};

/// Main thread only. They last as long as the engine's state.
class Faults {
 public:
  static Faults& Of(Service service);
  /// All services work again.
  static void Clear();

  /// For every call from now on.
  void SetDelay(double seconds) { delay = seconds; }
  double Delay() const { return delay; }
  void FailNext(int calls, int status = 503) { failures = calls, failureStatus = status; }
  /// They come after the failures.
  void LoseNextAnswers(int calls) { losses = calls; }
  /// Calls that are still to fail or to lose their answer.
  int Pending() const { return failures + losses; }

  /// For the service, once for each call.
  Fault Take();

 private:
  double delay = 0;
  int failures = 0, failureStatus = 0, losses = 0;
};

}  // namespace Platform
