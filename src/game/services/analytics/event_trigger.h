// Reports the player's milestones to the attribution service, as defined by a table in content.
#pragma once
#include <string>
#include <vector>

#include "engine/assets/asset.h"
#include "game/player/records/ad_user_data.h"

namespace QIV::Backend {

enum class EventTriggerEnum : std::int32_t {
  None = 0,
  LevelFinished = 10,
  IslandUnlocked = 20,
  TutorialFinished = 30,
  LinkedToFacebook = 40,
  InAppPurchase = 50,
  SocialShare = 60,
  PetShare = 70,
  IslandShare = 80,
  SpecialPurchase = 90,
  AdWatch = 100,
  RateUsTapped = 110,
  PlayerJoinedLevelExperimentA = 120,
  PlayerJoinedLevelExperimentB = 130,
  PlayerJoinedHopperExperimentA = 140,
  PlayerJoinedHopperExperimentB = 150,
  TermsOfServiceAccepted = 160,
  FreeGems = 170,
};
Engine::Enum<EventTriggerEnum::None, EventTriggerEnum::FreeGems> Names(EventTriggerEnum);

enum class EventTriggerTarget : std::int32_t { None = 0, Adjust = 10 };
Engine::Enum<EventTriggerTarget::None, EventTriggerTarget::Adjust> Names(EventTriggerTarget);

/// A row in the table of milestones.
struct EventTriggerData {
  static constexpr int noCondition = -1;
  static void Describe(Engine::Description<EventTriggerData>& d);

  /// Whether this milestone is reported only once, and was already reported.
  bool IsFinished() const;
  bool CheckCompletion(int value) const {
    return !IsFinished() && (intCondition == noCondition || intCondition == value);
  }
  bool IncludesRevenue() const { return boolCondition; }
  std::string ToString() const;

  std::string id;
  EventTriggerEnum trigger = EventTriggerEnum::None;
  bool multiple = false;           // if false, fires only once
  int intCondition = noCondition;  // fires only for this level, island or ad
  bool boolCondition = false;      // if true, reports of purchases include the price
  EventTriggerTarget target = EventTriggerTarget::None;
  std::string targetMetaData;  // the attribution service's event token
};

class EventTriggerDataList : public Engine::Resource {
 public:
  static void Describe(Engine::Description<EventTriggerDataList>& d);
  const std::vector<EventTriggerData>& Data() const { return data; }

 private:
  std::vector<EventTriggerData> data;
};

class EventTrigger {
 public:
  /// Loads the EventTriggerDataList. Before that, no milestone is reported.
  static void Initialize();
  static void CheckEventTrigger(EventTriggerEnum trigger, int intCondition = EventTriggerData::noCondition);

  /// Levels and islands are counted from 0 here, but from 1 in the EventTriggerDataList.
  static void LevelFinished(int levelIndex);
  static void IslandUnlocked(int islandIndex);
  static void SocialShare(EventTriggerEnum shareType);
  static void InAppPurchase(double price, std::string_view currency);
  static void AdWatch(AdId adId);
};

}  // namespace QIV::Backend
