// What threatens the island during a daily challenge.
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace com::kvib::qiv::data {

/// Title data, the paths of the theme assets and the ids of rewards contain these names.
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
