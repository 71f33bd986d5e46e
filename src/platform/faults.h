// Makes embedded services fail on request: for tests, robots and the debug menu.
//
//   Faults::Of(Service::Backend).FailNext(3);
#pragma once

namespace Platform {

enum class Service { Backend, LevelServer, Analytics, Experiments, Store, Ads, Social, Chat };
inline constexpr Service allServices[] = {Service::Backend,     Service::LevelServer, Service::Analytics,
                                          Service::Experiments, Service::Store,       Service::Ads,
                                          Service::Social,      Service::Chat};

/// How one call fails or is delayed.
struct Fault {
  enum class Kind {
    None,
    Fails,        // not carried out
    LosesAnswer,  // carried out, but the caller hears that the connection broke
    CutsAnswer,   // carried out, but half of the answer is missing, without an error
  };
  Kind kind = Kind::None;
  /// The HTTP status of a failed call, or 0 for no connection. With 200, a Wi-Fi's login page comes instead
  /// of the answer.
  int status = 0;
  double delay = 0;        // seconds before the call is carried out
  double answerDelay = 0;  // how many seconds late the answer comes; only for services called over HTTP
};

/// The simulated faults of one service, kept in Engine::State. Main thread only.
class Faults {
 public:
  static Faults& Of(Service service);
  /// Makes all services work again.
  static void Clear();

  /// Delays every call from now on.
  void SetDelay(double seconds) { delay = seconds; }
  /// The next calls are carried out at once, and answered late.
  void DelayNextAnswers(int calls, double seconds) { delayed = calls, answerDelay = seconds; }
  double Delay() const { return delay; }
  void FailNext(int calls, int status = 503) { failures = calls, failureStatus = status; }
  /// If FailNext was called, too, the failures come first.
  void LoseNextAnswers(int calls) { losses = calls; }
  /// If LoseNextAnswers was called, too, the lost answers come first.
  void CutNextAnswers(int calls) { cuts = calls; }
  /// How many faults are still to come.
  int Pending() const { return failures + losses + cuts + delayed; }

  /// Returns the fault for the next request. The service must call this once for each request.
  Fault Take();

 private:
  double delay = 0, answerDelay = 0;
  int failures = 0, failureStatus = 0, losses = 0, cuts = 0, delayed = 0;
};

}  // namespace Platform
