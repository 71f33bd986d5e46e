// Writes log lines that begin with a header.
#pragma once
#include <string>

#include "engine/base/log.h"

namespace com::kvib::lib::util::LogHelper {

/// Writes header and body as one line. Ignores LogKind::Assert, and writes LogKind::Exception as an ordinary
/// message.
void Log(std::string_view header, std::string_view body, Engine::LogKind kind = Engine::LogKind::Log);
inline void LogMessage(std::string_view message, Engine::LogKind kind = Engine::LogKind::Log) {
  Log(message, {}, kind);
}

}  // namespace com::kvib::lib::util::LogHelper
