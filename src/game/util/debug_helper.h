// A switch that lets developers read and edit the player's files.
#pragma once

namespace com::kvib::lib::util::DebugHelper {

/// Whether the player's files are written as plain JSON, for developers to read and edit. To turn this on,
/// set plain_saves=yes in services.txt. Builds for the Store ignore this setting.
bool IsInEditor();

}  // namespace com::kvib::lib::util::DebugHelper

namespace QIV {
namespace DebugHelper = com::kvib::lib::util::DebugHelper;
}
