// Lines with a heading.
#pragma once
#include <string>

#include "engine/base/log.h"

namespace com::kvib::lib::util::LogHelper {

/// Header, blank, body. Asserts are not written, and exceptions are plain lines: those that were thrown go to
/// the log with their stack by themselves.
void Log(std::string_view header, std::string_view body, Engine::LogKind kind = Engine::LogKind::Log);
inline void LogMessage(std::string_view message, Engine::LogKind kind = Engine::LogKind::Log) {
  Log(message, {}, kind);
}

}  // namespace com::kvib::lib::util::LogHelper
