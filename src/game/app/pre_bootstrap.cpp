#include "game/app/pre_bootstrap.h"

#include "engine/audio/audio.h"
#include "engine/scene/scenes.h"
#include "engine/system/device.h"
#include "engine/system/settings.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/build_info.h"
#include "platform/analytics/attribution.h"
#include "platform/service_settings.h"

namespace com::kvib::lib::bootstrap {

using Engine::Log;
using Engine::Settings;

ENGINE_REGISTER(PreBootstrap, TermsOfServicePopup, PreBootstrapAdjustInitializer,
                PreBootstrapDeltaDNAInitializer);

namespace {
constexpr const char* mainScene = "Main";

/// Throws if the text contains no terms, as players could then play without accepting any.
PreBootstrapConfigVO ParseConfig(std::string_view json) {
  PreBootstrapConfigVO config;
  Engine::FromJsonText(config, json);
  if (config.TermsOfService.empty()) throw std::runtime_error("TermsOfService is missing or empty");
  return config;
}
}  // namespace

void PreBootstrapAdjustInitializer::Execute() {
  using gen::buildsystem::BuildEnvironment;
  const BuildEnvironment environment = gen::buildsystem::BuildInfo::Environment();
  const bool isStoreBuild = environment == BuildEnvironment::Store;
  // The attribution service finds out which advertisement the player came from.
  Platform::Provided<Platform::IAttribution>::Get().Start(
      {.appToken = adjustToken,
       .production = isStoreBuild,
       .onlyErrors = isStoreBuild,
       .toOurLog = environment == BuildEnvironment::Development,
       .offline = Engine::Device::Network() == Engine::Reachability::None});
}

void TermsOfServicePopup::Describe(Engine::Description<TermsOfServicePopup>& d) {
  using Self = TermsOfServicePopup;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::headline, &Self::text, &Self::termsOfServiceButtonText, &Self::okButtonText>();
}
void TermsOfServicePopup::Show(const PreBootstrapConfigTermsOfServiceVO& terms) {
  headline->Set(terms.Headline);
  text->Set(terms.Text);
  termsOfServiceButtonText->Set(terms.ButtonText);
  okButtonText->Set(terms.OkButtonText);
  Object().SetActive(true);
}

void PreBootstrap::Describe(Engine::Description<PreBootstrap>& d) {
  using Self = PreBootstrap;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::localConfig, &Self::termsOfServicePopup, &Self::initializers>()
      .Operations<&Self::OpenTermsOfService, &Self::AcceptTermsOfService, &Self::StartBootstrap>();
}

void PreBootstrap::Created() {
  for (const auto& initializer : initializers)
    if (initializer) Engine::CatchAndLog(initializer.Get(), [&] { initializer->Execute(); });
  LoadConfig();
  DownloadConfig();
}

/// Uses the terms of service in the game's files, or those of the last download if these are newer.
void PreBootstrap::LoadConfig() {
  config = localConfig->Config;
  const std::string cachedJson = Settings::Text(PLAYER_PREFS_KEY_PRE_BOOTSTRAP_CONFIG);
  if (cachedJson.empty()) return;
  try {
    PreBootstrapConfigVO cachedConfig = ParseConfig(cachedJson);
    if (cachedConfig.Version > config.Version) config = std::move(cachedConfig);
  } catch (const std::exception& error) {
    Log::Error(std::string("Something went wrong while loading/deserializing the config cache: ") +
               error.what());
    Settings::Delete(PLAYER_PREFS_KEY_PRE_BOOTSTRAP_CONFIG);
  }
}

void PreBootstrap::DownloadConfig() {
  const std::string address =
      Platform::ServiceSettings::Text("pre_boot_config_address", localConfig->RemoteConfigUrl);
  if (address.empty() || Engine::Device::Network() == Engine::Reachability::None)
    return TriggerTermsOfServicePopupIfNeeded();
  configRequest = Engine::HttpRequest::Start({address}, {this, [this](const Engine::HttpReply& reply) {
                                                           UseRemoteConfig(reply);
                                                           TriggerTermsOfServicePopupIfNeeded();
                                                         }});
  // After this time, go on without the response. TriggerTermsOfServicePopupIfNeeded cancels the download
  // then, or this timeout if the response has come first.
  CallLater(Engine::Listen<&PreBootstrap::TriggerTermsOfServicePopupIfNeeded>(this),
            localConfig->PreBootstrapTimeout);
}

/// Replaces the terms of service by the downloaded ones, and stores them, unless they are older.
void PreBootstrap::UseRemoteConfig(const Engine::HttpReply& reply) {
  if (!reply.error.empty() || reply.body.empty())
    return Log::Error("No remote config: " + (reply.error.empty() ? "the response is empty" : reply.error));
  try {
    PreBootstrapConfigVO remoteConfig = ParseConfig(reply.body);
    if (remoteConfig.Version < config.Version) return;
    config = std::move(remoteConfig);
    Settings::SetText(PLAYER_PREFS_KEY_PRE_BOOTSTRAP_CONFIG, Engine::ToJsonText(config));
  } catch (const std::exception& error) {
    Log::Error(std::string("Something went wrong while deserializing the remote config: ") + error.what());
  }
}

/// Cancels the download and its timeout.
void PreBootstrap::CleanUp() {
  CancelDelayedCalls();
  configRequest.Cancel();
}

/// Loads the game if the player has accepted the current terms of service. Otherwise, asks for that first.
void PreBootstrap::TriggerTermsOfServicePopupIfNeeded() {
  CleanUp();  // cancels the download and its timeout
  if (Settings::Int(PLAYER_PREFS_KEY_ACCEPTED_TERMS_OF_SERVICE_VERSION) >= config.Version)
    return StartBootstrap();
  if (const auto* terms = config.TermsFor(Engine::Device::Language()))
    return termsOfServicePopup->Show(*terms);
  Log::Error(localConfig->LogName() + " has no terms of service");
  StartBootstrap();
}

void PreBootstrap::OpenTermsOfService() {
  const auto* terms = config.TermsFor(Engine::Device::Language());
  if (terms && (terms->Link.starts_with("https://") || terms->Link.starts_with("http://")))
    Engine::Device::Open(terms->Link);
}

void PreBootstrap::AcceptTermsOfService() {
  // Play the sound only at the first start. Later the player may have muted the game, and that setting isn't
  // loaded yet.
  const bool isFirstStart = Settings::Int(PLAYER_PREFS_KEY_ACCEPTED_TERMS_OF_SERVICE_VERSION) == 0;
  if (isFirstStart) Engine::Audio::Fire(QIV::Audio::AudioActionNames::PlayUISelectionSound.name);
  Settings::SetInt(PLAYER_PREFS_KEY_ACCEPTED_TERMS_OF_SERVICE_VERSION, config.Version);
  termsOfServicePopup->Hide();
  StartBootstrap();
}

void PreBootstrap::StartBootstrap() { Engine::LoadScene(mainScene); }

}  // namespace com::kvib::lib::bootstrap
