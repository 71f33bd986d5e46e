#include "game/debug/journey/mishap_deck.h"

#include <sstream>
#include <stdexcept>

namespace QIV::Debug {

namespace {
struct MishapKind {
  Mishap mishap;
  std::string_view name;
  int cardCount;  // how many cards of the deck show this mishap; 0 if it applies to the whole journey
};
constexpr MishapKind allKinds[] = {
    {Mishap::Offline, "offline", 2},
    {Mishap::Faults, "faults", 3},
    {Mishap::Pause, "pause", 2},
    {Mishap::EventEnds, "event-ends", 1},
    {Mishap::Quit, "quit", 1},
    {Mishap::Kill, "kill", 2},
    {Mishap::KillWhileWriting, "kill-while-writing", 1},
    {Mishap::SlowAnswers, "slow", 2},
    {Mishap::InterceptedCalls, "pages", 2},  // for example by a hotel's login page
    {Mishap::WrongClock, "clock", 1},
    {Mishap::FullDisk, "full-disk", 1},
    {Mishap::OtherAccount, "other-account", 1},
    {Mishap::LongPresses, "long-presses", 0},
    {Mishap::OfflineInTutorials, "offline-lessons", 0},
    {Mishap::SharedAccount, "shared-account", 0},
};
constexpr std::string_view all = "all";
}  // namespace

MishapDeck::MishapDeck(std::string_view names) {
  std::istringstream list{std::string(names)};
  for (std::string name; std::getline(list, name, ',');) Choose(name);
  // Put several cards of the likelier mishaps into the deck.
  for (const MishapKind& kind : allKinds)
    if (Has(kind.mishap)) cards.insert(cards.end(), kind.cardCount, kind.mishap);
}

/// Chooses the mishap with this name, or all of them for "all".
void MishapDeck::Choose(std::string_view name) {
  bool isKnown = false;
  for (const MishapKind& kind : allKinds) {
    if (name != kind.name && name != all) continue;
    chosen.insert(kind.mishap);
    isKnown = true;
  }
  if (!isKnown)
    throw std::invalid_argument("unknown mishap \"" + std::string(name) +
                                "\", expected one of: " + AllNames());
}

std::string MishapDeck::AllNames() {
  std::string names(all);
  for (const MishapKind& kind : allKinds) names += ", " + std::string(kind.name);
  return names;
}

std::optional<Mishap> MishapDeck::Draw(Engine::Random& random) const {
  const auto index = static_cast<std::size_t>(random.Int(0, static_cast<int>(cards.size())));
  return index < cards.size() ? std::optional(cards[index]) : std::nullopt;
}

}  // namespace QIV::Debug
