/*
 * Makes the object available through ServiceLocator once it has started, and answers each lookup
 * with the text from EnumService.
 */
#include "game/ui/localisation_service.h"

#include "game/core/service_locator.h"

namespace Vexo {

ENGINE_REGISTER(LocalisationService);

void LocalisationService::Started() { ServiceLocator::SetLocalizationService(this); }

const std::string& LocalisationService::Find(std::string_view category, std::string_view term) const {
  return EnumService::Translate(category, term);
}

}  // namespace Vexo
