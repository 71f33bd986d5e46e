/*
 * Registers the tools' settings as a resource and lists their fields after those of the base
 * class.
 */
#include "game/player/records/backend_cli_settings.h"

namespace QIV::Backend {

ENGINE_REGISTER(BackendCLISettings);

void BackendCLISettings::Describe(Engine::Description<BackendCLISettings>& d) {
  using S = BackendCLISettings;
  d.Base<Resource>().Fields<&S::gameServiceTemplate, &S::tuningBasePath, &S::localizationPath>();
}

}  // namespace QIV::Backend
