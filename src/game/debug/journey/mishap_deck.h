// What may go wrong in a journey, by name, and how often each of it does.
#pragma once
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "engine/base/random.h"

namespace QIV::Debug {

enum class Mishap {
  // Drawn from the deck.
  Offline,
  Faults,
  Pause,
  EventEnds,
  Quit,
  Kill,
  KillWhileWriting,
  SlowAnswers,
  Pages,
  WrongClock,
  FullDisk,
  OtherAccount,
  // Traits of a journey, which are never drawn.
  LongPresses,
  OfflineLessons,
  SharedAccount,
};

class MishapDeck {
 public:
  /// Names with commas between them; "all" stands for every one. Throws, with the list, when there is no such
  /// name.
  explicit MishapDeck(std::string_view names);
  static std::string AllNames();

  bool Has(Mishap mishap) const { return chosen.contains(mishap); }
  /// None when it holds only traits.
  std::optional<Mishap> Draw(Engine::Random& random) const;

 private:
  std::set<Mishap> chosen;
};

}  // namespace QIV::Debug
