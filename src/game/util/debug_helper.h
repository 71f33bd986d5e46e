// A switch for developers.
#pragma once

namespace com::kvib::lib::util::DebugHelper {

/// The player's files are written as plain JSON, to be read and edited: the setting "plain_saves=yes". Builds
/// for the Store don't know it.
bool IsInEditor();

}  // namespace com::kvib::lib::util::DebugHelper

namespace QIV {
namespace DebugHelper = com::kvib::lib::util::DebugHelper;
}
