/*
 * Lists the described fields of the aim line's settings and of their entries for each bubble type.
 */
#include "game/gameplay/launcher/aim/aim_line_configuration.h"

namespace QIV::Gameplay {

void AimLineConfiguration::AimLineSetup::Describe(Engine::Description<AimLineSetup>& d) {
  d.Fields<&AimLineSetup::typeWhenThisAimLineIsShown, &AimLineSetup::materialToUse>();
}

void AimLineConfiguration::Describe(Engine::Description<AimLineConfiguration>& d) {
  // cachedSetup isn't listed, because Init fills it from setup.
  d.Base<Resource>()
      .Fields<&AimLineConfiguration::setup, &AimLineConfiguration::aimLineBoxCastWidth,
              &AimLineConfiguration::aimLineBounceLength,
              &AimLineConfiguration::bubblesWithExtendedAimLine>();
}

}  // namespace QIV::Gameplay
