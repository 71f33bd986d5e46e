// The mishaps of a journey, their names, and how often each one happens.
#pragma once
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/random.h"

namespace QIV::Debug {

enum class Mishap {
  // These happen at random moments.
  Offline,
  Faults,
  Pause,
  EventEnds,
  Quit,
  Kill,
  KillWhileWriting,
  SlowAnswers,
  InterceptedCalls,
  WrongClock,
  FullDisk,
  OtherAccount,
  // These apply to the whole journey.
  LongPresses,
  OfflineInTutorials,
  SharedAccount,
};

class MishapDeck {
 public:
  /// Takes names separated by commas, or "all". Throws for an unknown name, and lists the known ones.
  explicit MishapDeck(std::string_view names);
  static std::string AllNames();

  bool Has(Mishap mishap) const { return chosen.contains(mishap); }
  /// Chooses one of the mishaps that happen at random moments. Returns nullopt if the deck has none of them.
  std::optional<Mishap> Draw(Engine::Random& random) const;

 private:
  void Choose(std::string_view name);

  std::set<Mishap> chosen;
  std::vector<Mishap> cards;  // has the likelier mishaps several times
};

}  // namespace QIV::Debug
