// Writes log lines that begin with a header.
#pragma once
#include <string>

#include "engine/base/log.h"

namespace com::kvib::lib::util::LogHelper {

/// Writes header and body as one line. Writes nothing if `kind` is Assert. If `kind` is Exception, writes an
/// ordinary message, because the exception itself is logged elsewhere.
void Log(std::string_view header, std::string_view body, Engine::LogKind kind = Engine::LogKind::Log);
inline void LogMessage(std::string_view message, Engine::LogKind kind = Engine::LogKind::Log) {
  Log(message, {}, kind);
}

}  // namespace com::kvib::lib::util::LogHelper
