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
    CutsAnswer,   // carried out, and half of the answer comes as if it were all
  };
  Kind kind = Kind::None;
  /// Of a call that fails, as in HTTP, with a page such as a hotel's login: also 200. 0: no connection.
  int status = 0;
  double delay = 0;        // seconds of frames before it is carried out and answered
  double answerDelay = 0;  // between the two; for services that keep their HTTP form
};

/// Main thread only. They last as long as the engine's state.
class Faults {
 public:
  static Faults& Of(Service service);
  /// All services work again.
  static void Clear();

  /// For every call from now on.
  void SetDelay(double seconds) { delay = seconds; }
  /// The next calls are carried out at once, and answered late.
  void DelayNextAnswers(int calls, double seconds) { delayed = calls, answerDelay = seconds; }
  double Delay() const { return delay; }
  void FailNext(int calls, int status = 503) { failures = calls, failureStatus = status; }
  /// They come after the failures.
  void LoseNextAnswers(int calls) { losses = calls; }
  /// They come last.
  void CutNextAnswers(int calls) { cuts = calls; }
  /// Calls to which something is still to happen.
  int Pending() const { return failures + losses + cuts + delayed; }

  /// For the service, once for each call.
  Fault Take();

 private:
  double delay = 0, answerDelay = 0;
  int failures = 0, failureStatus = 0, losses = 0, cuts = 0, delayed = 0;
};

}  // namespace Platform
