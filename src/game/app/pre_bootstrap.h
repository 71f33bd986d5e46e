// The first scene: runs the initializers, and opens the game only when the current terms of service are
// accepted.
#pragma once
#include "engine/system/http.h"
#include "engine/ui/control.h"
#include "engine/ui/text.h"
#include "game/app/pre_bootstrap_config.h"
#include "game/core/scene_behaviour.h"
#include "game/services/delta_dna_service.h"

namespace com::kvib::lib::bootstrap {

/// Runs once at every start of the game.
class PreBootstrapInitializer : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PreBootstrapInitializer>& d) { d.Base<Vexo::SceneBehaviour>(); }
  virtual void Execute() = 0;
};

/// Starts the attribution service.
class PreBootstrapAdjustInitializer : public PreBootstrapInitializer {
 public:
  static void Describe(Engine::Description<PreBootstrapAdjustInitializer>& d) {
    d.Base<PreBootstrapInitializer>().Fields<&PreBootstrapAdjustInitializer::adjustToken>();
  }
  void Execute() override;

 private:
  std::string adjustToken;
};

/// Starts the analytics client when the player's id is known.
class PreBootstrapDeltaDNAInitializer : public PreBootstrapInitializer {
 public:
  static void Describe(Engine::Description<PreBootstrapDeltaDNAInitializer>& d) {
    d.Base<PreBootstrapInitializer>().Fields<&PreBootstrapDeltaDNAInitializer::configuration>();
  }
  void Execute() override { deltadna::DeltaDNAService::Instance().Initialize(configuration); }

 private:
  Platform::IAnalytics::Configuration configuration;
};

/// PreBootstrap handles this popup's buttons.
class TermsOfServicePopup : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<TermsOfServicePopup>& d);
  void Show(const PreBootstrapConfigTermsOfServiceVO& terms);
  void Hide() { Object().SetActive(false); }

 private:
  Engine::Ref<Engine::Text> headline, text, termsOfServiceButtonText, okButtonText;
};

/// Asks the player to accept new terms of service. First tries to download them, but waits at most
/// PreBootstrapTimeout seconds.
class PreBootstrap : public Vexo::SceneBehaviour {
 public:
  static constexpr const char* PLAYER_PREFS_KEY_ACCEPTED_TERMS_OF_SERVICE_VERSION =
      "accepted_terms_of_service_version";
  static constexpr const char* PLAYER_PREFS_KEY_PRE_BOOTSTRAP_CONFIG = "pre_bootstrap_config";
  static void Describe(Engine::Description<PreBootstrap>& d);

  void Created() override;
  void Destroyed() override { CleanUp(); }

  void OpenTermsOfService();
  void AcceptTermsOfService();
  /// Loads the main scene.
  void StartBootstrap();

 private:
  void LoadConfig();
  void DownloadConfig();
  void UseRemoteConfig(const Engine::HttpReply& reply);
  void TriggerTermsOfServicePopupIfNeeded();
  void CleanUp();

  Engine::Asset<PreBootstrapConfig> localConfig;
  Engine::Ref<TermsOfServicePopup> termsOfServicePopup;
  std::vector<Engine::Ref<PreBootstrapInitializer>> initializers;
  PreBootstrapConfigVO config;  // version and texts of the newest known terms of service
  Engine::HttpRequest configRequest;
};

}  // namespace com::kvib::lib::bootstrap

namespace QIV {
using com::kvib::lib::bootstrap::PreBootstrap;
}
