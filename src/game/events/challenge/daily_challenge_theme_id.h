// What threatens the island during a daily challenge.
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace com::kvib::qiv::data {

/// The names stand in the title data, in the paths of the theme assets and in the ids of rewards.
enum class DailyChallengeThemeId : std::int32_t {
  None,
  UFO,
  Moles,
  Gulls,
  Snails,
  Bees,
  Trash,
  Kraken,
  UFODogbeard,
  MolesDogbeard,
  GullsDogbeard,
  SnailsDogbeard,
  BeesDogbeard,
  TrashDogbeard,
  KrakenDogbeard,
};
Engine::Enum<DailyChallengeThemeId::None, DailyChallengeThemeId::KrakenDogbeard> Names(DailyChallengeThemeId);

using DailyChallengeThemeNames = Engine::NamesOf<DailyChallengeThemeId>;

}  // namespace com::kvib::qiv::data

namespace QIV {
using com::kvib::qiv::data::DailyChallengeThemeId;
using com::kvib::qiv::data::DailyChallengeThemeNames;
}  // namespace QIV
