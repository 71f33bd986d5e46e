// Reads the link that opens the game when the player taps a friend's request.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace com::kvib::lib::facebook {

/// Whether `id` is non-empty and all digits. Only such an id may go into a path.
bool IsGraphId(std::string_view id);

/// Returns the request ids in the link. Leaves out invalid ones.
std::vector<std::string> RequestIdsOfAppLink(std::string url);

}  // namespace com::kvib::lib::facebook

namespace QIV {
using com::kvib::lib::facebook::RequestIdsOfAppLink;
}
