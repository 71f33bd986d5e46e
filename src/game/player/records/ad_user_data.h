// How many ads the player has watched today.
#pragma once
#include "engine/describe/description.h"
#include "game/util/date_time.h"

namespace com::kvib::lib::ads {

/// Where the game offers an ad.
enum class AdId : std::int32_t { LevelFailed, OutOfLives };
Engine::Enum<AdId::LevelFailed, AdId::OutOfLives> Names(AdId);

struct AdUserDataEntryVO {
  static void Describe(Engine::Description<AdUserDataEntryVO>& d);
  AdId id{};
  int views = 0;
};

struct AdUserDataVO {
  static void Describe(Engine::Description<AdUserDataVO>& d);
  /// In local time.
  Vexo::DateTime NextDataReset() const { return Vexo::ParseDateTime(nextDataReset); }
  void SetNextDataReset(Vexo::DateTime date) { nextDataReset = Vexo::ToIso8601(date); }

  std::string nextDataReset;
  std::vector<AdUserDataEntryVO> dataEntries;
};

}  // namespace com::kvib::lib::ads

namespace QIV {
using namespace com::kvib::lib::ads;
}
