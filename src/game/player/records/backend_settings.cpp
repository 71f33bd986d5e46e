/*
 * Loads the backend's settings once and combines them with values that depend on the build. Plain
 * settings come from the asset, while the title id, the analytics key and the report secret are
 * read from ServiceSettings under a name that ends in the build's suffix. The URL getters complete
 * stored paths with the address of a server.
 */
#include "game/player/records/backend_settings.h"

#include "engine/base/state.h"
#include "game/core/build_info.h"
#include "platform/addresses.h"
#include "platform/service_settings.h"

void QIV::ExperimentUnlockVO::Describe(Engine::Description<ExperimentUnlockVO>& d) {
  using V = ExperimentUnlockVO;
  d.Fields<&V::ExperimentName, &V::isExperimentEnabled, &V::UnlockLevel>();
}

namespace QIV::Backend {

ENGINE_REGISTER(BackendSettings);

namespace {
using Platform::ServiceSettings;

constexpr int titleIdLength = 4;

bool IsStoreBuild() { return BuildInfo::Environment() == BuildEnvironment::Store; }

std::string EnvironmentSuffix() {
  // QA builds have no suffix of their own here and get "_dev", like development builds.
  return IsStoreBuild() ? "_live" : BuildInfo::Environment() == BuildEnvironment::Staging ? "_stage" : "_dev";
}

/// If `url` is only a path, puts the server's address before it.
std::string FullUrl(std::string (*serverAddress)(), const std::string& url) {
  // The address is passed as a function, so it is only asked for when `url` is a path. Other text,
  // even an empty one, comes back unchanged.
  return url.starts_with('/') ? serverAddress() + url : url;
}
}  // namespace

void BackendSettings::Describe(Engine::Description<BackendSettings>& d) {
  using S = BackendSettings;
  // dooberingSettings is not listed, because it comes from the title data and not from this asset.
  d.Base<Resource>()
      .Fields<&S::catalogName, &S::backendUpdateInterval, &S::SpecificCloudscriptRevisionForTesting,
              &S::dcOrganizationName, &S::dcApiUrl, &S::ExperimentManagerEndPoint, &S::ExperimentUnlockList,
              &S::requestSeedsUrl, &S::tuningUrl, &S::tuningValuesUrl, &S::levelsToUpdateSeeds,
              &S::seedUpdateDelay, &S::expertWinRatio, &S::useTimerForDesperateBuy, &S::timerLength,
              &S::petShopUpdateLength, &S::petRefreshTimer, &S::petsUsedLevelBarrier,
              &S::petRewardsStartLevel, &S::postGameTimer, &S::notificationsSettings, &S::links,
              &S::languages, &S::initialRateUsLevel, &S::additionalRateUsDelay, &S::androidRateUsLink,
              &S::iOSRateUsLink>();
}

BackendSettings& BackendSettings::Instance() {
  struct Loaded {
    Loaded() : asset(Engine::Load<BackendSettings>("Configurations/BackendSettings")) {
      // The replacement is kept in `Loaded`, so later calls return the same object and changes
      // made to it last.
      if (!asset) asset = Engine::MakeAsset<BackendSettings>();
    }
    Engine::Asset<BackendSettings> asset;
  };
  return *Engine::State::Get<Loaded>().asset;  // the first call creates `Loaded`
}

std::string BackendSettings::PlayFabTitleId() const {
  const bool isHosted = ServiceSettings::Text("backend_address").starts_with("https://");
  // Must come before the call of Secret, which would create a random id for a missing setting and
  // so hide the error.
  if (isHosted && IsStoreBuild() && ServiceSettings::Text("title_id_live").empty())
    throw std::logic_error("BackendSettings.playFabTitleIds.live is not defined!");
  return ServiceSettings::Secret("title_id" + EnvironmentSuffix(), titleIdLength);
}

std::string BackendSettings::DcApiKey() const {
  const bool isQaBuild = BuildInfo::Environment() == BuildEnvironment::QA;
  // A QA build reads "analytics_key_qa" and a staging build "analytics_key_stage".
  return ServiceSettings::Secret("analytics_key" + (isQaBuild ? "_qa" : EnvironmentSuffix()));
}

std::string BackendSettings::TuningApiSecret() const {
  return ServiceSettings::Secret(IsStoreBuild() ? "level_report_secret_live" : "level_report_secret_dev");
}

std::string BackendSettings::RequestSeedsUrl() const {
  return FullUrl(Platform::Addresses::LevelServer, requestSeedsUrl);
}
std::string BackendSettings::TuningUrl() const {
  // The stored URL must end where a query parameter can follow: "/qiv/levels/played.php?" becomes
  // the server's address plus "/qiv/levels/played.php?dev&" outside store builds.
  return FullUrl(Platform::Addresses::LevelServer, tuningUrl) + (IsStoreBuild() ? "" : "dev&");
}
std::string BackendSettings::TuningValuesUrl() const {
  return FullUrl(Platform::Addresses::Tuning, tuningValuesUrl);
}

}  // namespace QIV::Backend
