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
  /// The HTTP status that a failed call returns. 0 simulates a lost connection, and 200 simulates the login
  /// page of a Wi-Fi network.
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
  /// The next calls take effect immediately, but their answers arrive `seconds` late.
  void DelayNextAnswers(int calls, double seconds) { answersToDelay = calls, answerDelay = seconds; }
  double Delay() const { return delay; }
  /// The faults of the next three functions come in this order: failed calls, lost answers, cut answers.
  void FailNext(int calls, int status = 503) { callsToFail = calls, failureStatus = status; }
  void LoseNextAnswers(int calls) { answersToLose = calls; }
  void CutNextAnswers(int calls) { answersToCut = calls; }
  /// How many faults are still to come.
  int Pending() const { return callsToFail + answersToLose + answersToCut + answersToDelay; }

  /// The service must call this once for each request, and simulate the returned fault.
  Fault TakeNext();

 private:
  double delay = 0, answerDelay = 0;
  int callsToFail = 0, failureStatus = 0, answersToLose = 0, answersToCut = 0, answersToDelay = 0;
};

}  // namespace Platform
