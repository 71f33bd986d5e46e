#include "game/debug/journey/mishap_deck.h"

#include <sstream>
#include <stdexcept>

namespace QIV::Debug {

namespace {
struct Card {
  Mishap mishap;
  std::string_view name;
  int count;  // how many of these cards are in the deck; 0 if the mishap applies to the whole journey
};
constexpr Card cards[] = {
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
  for (std::string name; std::getline(list, name, ',');) {
    bool isKnown = false;
    for (const Card& card : cards) {
      if (name != card.name && name != all) continue;
      chosen.insert(card.mishap);
      isKnown = true;
    }
    if (!isKnown)
      throw std::invalid_argument("unknown mishap \"" + name + "\", expected one of: " + AllNames());
  }
}

std::string MishapDeck::AllNames() {
  std::string names(all);
  for (const Card& card : cards) names += ", " + std::string(card.name);
  return names;
}

std::optional<Mishap> MishapDeck::Draw(Engine::Random& random) const {
  // The deck holds `count` cards of each mishap. The greater the count, the likelier the mishap.
  int totalCount = 0;
  for (const Card& card : cards) totalCount += Has(card.mishap) ? card.count : 0;
  int cardIndex = random.Int(0, totalCount);
  for (const Card& card : cards) {
    if (!Has(card.mishap)) continue;
    if (cardIndex < card.count) return card.mishap;
    cardIndex -= card.count;
  }
  return {};
}

}  // namespace QIV::Debug
