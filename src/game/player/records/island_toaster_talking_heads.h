// The characters that speak when an upgrade has been built.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/describe/description.h"
#include "game/core/ids/talking_head_character.h"

namespace QIV::Metagame {

struct IslandToasterTalkingHeadsVO {
  static void Describe(Engine::Description<IslandToasterTalkingHeadsVO>& d);
  int IslandId = 0;  // not the island's index
  std::string IslandUpgradeId;
  FTUE::TalkingHeadCharacter TalkingHeadCharacter = FTUE::TalkingHeadCharacter::HeroCharacter;
};

/// This title data is also stored in a file, for players who start offline.
struct IslandToasterTalkingHeads {
  static void Describe(Engine::Description<IslandToasterTalkingHeads>& d);
  static constexpr std::string_view SAVE_FILE = "islandToasterTalkingHeads.dat";

  /// Returns HeroCharacter if there is no entry for the upgrade.
  FTUE::TalkingHeadCharacter GetCharacter(int islandId, std::string_view upgradeId) const;

  void SerializeToDisk() const;
  /// Keeps the current entries if the file has none.
  void DeserializeFromDisk();

  std::vector<IslandToasterTalkingHeadsVO> Entries;
};

}  // namespace QIV::Metagame
