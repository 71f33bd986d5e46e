/*
 * Copies the rating configuration from the backend into BackendSettings, and works from there.
 * ShowRateUsPopup compares the player's last finished level with it and notifies the listeners of
 * OnRateUsDue. OpenMarketPage sets `hasRated`, which silences later popups.
 */
#include "game/services/rate_us_service.h"

#include "engine/system/device.h"
#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/event_trigger.h"
#include "platform/crash_reports.h"

namespace com::kvib::lib::rateus {

using QIV::Backend::BackendSettings, QIV::Backend::UserService;

void RateUsService::Initialize() {
  const auto* backend = QIV::ServiceLocator::GetBackendService();
  const std::string json = backend ? backend->GetRateUsConfigJson() : "";
  // Without a backend or a configuration, the settings keep their present values.
  if (json.empty()) return;
  // A local object, so that a failure halfway through the text leaves the backend settings
  // untouched.
  RateUsConfigVO config;
  try {
    Engine::FromJsonText(config, json);
  } catch (const std::exception& error) {
    return Platform::ReportCrash("RateUsService config deserialization failed", error.what(),
                                 Engine::StackOfThrow());
  }
  BackendSettings& settings = BackendSettings::Instance();
  settings.initialRateUsLevel = config.initialLevel;
  settings.additionalRateUsDelay = config.additionalDelay;
  settings.androidRateUsLink = config.androidLink;
  settings.iOSRateUsLink = config.iOSLink;
}

/// The popup opens after the initial level, and then after every `additionalRateUsDelay` levels.
void RateUsService::ShowRateUsPopup() {
  const UserService& user = UserService::Instance();
  const BackendSettings& settings = BackendSettings::Instance();
  // LastFinishedLevel counts from 0, and initialRateUsLevel from 1.
  const int levelsSinceFirstPopup = user.LastFinishedLevel + 1 - settings.initialRateUsLevel;
  const int delay = settings.additionalRateUsDelay;
  // With an initial level of 10 and a delay of 5, LastFinishedLevel 9 gives 0 and 14 gives 5, so
  // both are due; 12 gives 3, which isn't. The test of `delay` also prevents a division by zero.
  const bool isDue = levelsSinceFirstPopup == 0 ||
                     (levelsSinceFirstPopup > 0 && delay >= 1 && levelsSinceFirstPopup % delay == 0);
  if (isDue && !user.hasRated) OnRateUsDue.CallListeners();
}

void RateUsService::OpenMarketPage() {
  if (GetMarketURL().empty()) return;
  QIV::Backend::EventTrigger::CheckEventTrigger(QIV::Backend::EventTriggerEnum::RateUsTapped);
  // If the page can't be opened, `hasRated` is left as it was, so the player can be asked again.
  if (!Engine::Device::Open(GetMarketURL())) return;
  UserService::Instance().hasRated = true;
  UserService::Instance().SaveUserData({.deferred = true});
}

const std::string& RateUsService::GetMarketURL() const {
  return BackendSettings::Instance().androidRateUsLink;
}

}  // namespace com::kvib::lib::rateus
