// A switch that lets developers read and edit the player's files.
#pragma once

namespace com::kvib::lib::util::DebugHelper {

/// Whether the player's files are written as plain JSON, for developers to read and edit. Set by
/// "plain_saves=yes", which builds for the Store ignore.
bool IsInEditor();

}  // namespace com::kvib::lib::util::DebugHelper

namespace QIV {
namespace DebugHelper = com::kvib::lib::util::DebugHelper;
}
