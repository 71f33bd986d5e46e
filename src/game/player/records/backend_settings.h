// Settings of the backend and the services around it: content/game/Configurations/BackendSettings.
#pragma once
#include <array>
#include <limits>

#include "engine/assets/asset.h"
#include "game/player/records/doobering_settings.h"
#include "game/player/records/language_vo.h"
#include "game/player/records/links_vo.h"
#include "game/util/time_helper.h"

namespace com::kvib::qiv::vo {

/// The level at which players join an experiment.
struct ExperimentUnlockVO {
  static void Describe(Engine::Description<ExperimentUnlockVO>& d);
  std::string ExperimentName;
  bool isExperimentEnabled = false;
  int UnlockLevel = std::numeric_limits<int>::max();
};

}  // namespace com::kvib::qiv::vo

namespace QIV {
using com::kvib::qiv::vo::ExperimentUnlockVO;
}

namespace QIV::Backend {

/// Title ids, keys and secrets are not stored in the content. PlayFabTitleId, DcApiKey and TuningApiSecret
/// read them from Platform::ServiceSettings.
class BackendSettings : public Engine::Resource {
 public:
  static void Describe(Engine::Description<BackendSettings>& d);
  /// Returns the asset Configurations/BackendSettings or, if it is missing, one with the defaults below.
  static BackendSettings& Instance();

  static constexpr const char* PlayFabCoinsCurrency = "CO";
  static constexpr const char* PlayFabGemsCurrency = "GE";
  static constexpr const char* PlayFabLivesCurrency = "EN";
  static constexpr const char* PlayFabXPCurrency = "XP";
  static constexpr const char* PlayFabRealMoneyCurrency = "RM";

  // ---- names in the catalog
  static constexpr const char* PlayFabPowerUpFireball = "Fireball";
  static constexpr const char* PlayFabPowerUpClusterBomb = "ClusterBomb";
  static constexpr const char* PlayFabPowerUpRainbowBlast = "RainbowBlast";
  static constexpr const char* PlayFabBoosterAdditionalLauncherSlot = "AdditionalLauncherSlot";
  static constexpr const char* PlayFabBoosterExtraBubbles = "AdditionalHopperBubbles";
  static constexpr const char* PlayFabBoosterExtraBubbles1 = "AdditionalHopperBubbles1";
  static constexpr const char* PlayFabBoosterExtraBubbles2 = "AdditionalHopperBubbles2";
  static constexpr const char* PlayFabBoosterAimLineLength = "AimLineExtension";
  static constexpr std::array<const char*, 3> PlayFabPreGameBoosterIdentifier{
      PlayFabBoosterAimLineLength, PlayFabBoosterAdditionalLauncherSlot, PlayFabBoosterExtraBubbles};
  static constexpr const char* UNLIMITED_LIVES_PLAYFAB_ID = "com.lanternfield.qiv.livesoffer";
  static constexpr const char* PlayFabPetShopReroll = "PetShopReroll";
  static constexpr const char* PlayFabPurchasablePet = "PurchasablePet";
  static constexpr const char* PlayFabPreGameBooster = "PreGameBooster";
  static constexpr const char* PlayFabValentinesBundle = "ValentinesBundle";
  static constexpr const char* PlayFabRefillLivesBundle = "RefillLivesBundle";
  static constexpr const char* PlayFabDesperateBuy = "DesperateBuy";
  static constexpr const char* PlayFabBundlePurchaseSuffix = "Bundle";
  static constexpr const char* PlayFabPetPrefix = "Pet";

  static constexpr const char* PlayFabDooberingTitleDataKey = "dooberingV2Settings";

  // ---- settings of the services: each name ends in _live, _stage or _dev, depending on the build
  /// The setting "title_id", created at random if missing. A store build for a hosted title throws instead.
  std::string PlayFabTitleId() const;
  /// The setting "analytics_key". In QA builds, its name ends in _qa.
  std::string DcApiKey() const;
  /// The setting "level_report_secret_live" in store builds, and "level_report_secret_dev" in all others.
  std::string TuningApiSecret() const;

  // ---- full addresses on the servers of Platform::Addresses
  std::string RequestSeedsUrl() const;
  std::string TuningUrl() const;
  std::string TuningValuesUrl() const;

  std::string catalogName = "Dev Catalog Meta3";
  float backendUpdateInterval = 0.5f;
  int SpecificCloudscriptRevisionForTesting = 0;
  /// Updated from the title data at each login.
  DooberingSettings dooberingSettings;

  std::string dcOrganizationName, dcApiUrl;
  /// "{0}" stands for the organisation.
  std::string ExperimentManagerEndPoint;
  std::vector<ExperimentUnlockVO> ExperimentUnlockList;

  /// Each is a full URL or a path. The path in tuningValuesUrl is on the tuning server, and the others are on
  /// the level server.
  std::string requestSeedsUrl = "/qiv/levels/Levels.php?getSeeds&";
  std::string tuningUrl = "/qiv/levels/played.php?";
  std::string tuningValuesUrl = "/tuning.json";
  int levelsToUpdateSeeds = 10;
  int seedUpdateDelay = 12;  // hours
  float expertWinRatio = 0.2f;

  bool useTimerForDesperateBuy = true;  // whether the continue offer has a countdown
  int timerLength = 10;                 // seconds; the length of this countdown
  int petShopUpdateLength = 8;
  int petRefreshTimer = 24;  // hours
  int petsUsedLevelBarrier = 20, petRewardsStartLevel = 4;
  float postGameTimer = 0.5f;

  NotificationSettingsVO notificationsSettings;
  LinksVO links;
  std::vector<LanguageVO> languages;
  int initialRateUsLevel = 25, additionalRateUsDelay = 25;
  std::string androidRateUsLink, iOSRateUsLink;
};

}  // namespace QIV::Backend
