// Settings and constants for command-line tools. The game reads none of them.
#pragma once
#include <string>

#include "engine/assets/asset.h"
#include "engine/describe/description.h"

namespace QIV::Backend {

class BackendCLISettings : public Engine::Resource {
 public:
  static void Describe(Engine::Description<BackendCLISettings>& d);

  std::string gameServiceTemplate;  // the template's name in the content
  /// A full URL, or a path on the level server.
  std::string tuningBasePath = "/qiv/tuning/tuning.php?";
  std::string localizationPath = "Assets/QIV/Localization/";
};

struct Defaults {
  enum class BuildEnvironmentType { Development, QA, Staging, Live };

  static constexpr const char* BackendAsset = "Assets/Backend/Gamesettings.asset";
  static constexpr const char* SettingsKeyFacebookAccessToken = "FacebookAccessToken";
  static constexpr BuildEnvironmentType BuildEnvironment() { return BuildEnvironmentType::Development; }
  static constexpr const char* ConfigBundle() { return "undefined"; }
};

}  // namespace QIV::Backend
