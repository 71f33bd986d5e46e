/*
 * Answers whether plain saves are on, looking up the setting only outside Store builds.
 */
#include "game/util/debug_helper.h"

#include "game/core/build_info.h"
#include "platform/service_settings.h"

bool com::kvib::lib::util::DebugHelper::IsInEditor() {
  return QIV::BuildInfo::Environment() != QIV::BuildEnvironment::Store &&
         Platform::ServiceSettings::Text("plain_saves") == "yes";
}
