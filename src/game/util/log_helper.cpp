/*
 * Joins header and body with a space and hands the line to the engine's log, where only errors and
 * warnings keep their kind.
 */
#include "game/util/log_helper.h"

namespace com::kvib::lib::util {

void LogHelper::Log(std::string_view header, std::string_view body, Engine::LogKind kind) {
  using Engine::LogKind;
  if (kind == LogKind::Assert) return;
  const bool plain = kind != LogKind::Error && kind != LogKind::Warning;
  Engine::Log::Write(plain ? LogKind::Log : kind, std::string(header) + ' ' + std::string(body));
}

}  // namespace com::kvib::lib::util
