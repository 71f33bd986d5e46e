// What threatens the island during a daily challenge.
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace com::kvib::qiv::data {

/// Don't rename these themes: their names are used in title data, in the paths of assets and in the ids of
/// rewards.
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
