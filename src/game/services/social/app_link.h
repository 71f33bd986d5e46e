// The address with which a friend's request opens the game.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace com::kvib::lib::facebook {

/// Not empty, and nothing but digits: only such an id may go into a path.
bool IsGraphId(std::string_view id);

/// The "request_ids" of the link's "target_url", or without one its own. Those that are no ids are left out.
std::vector<std::string> RequestIdsOfAppLink(std::string url);

}  // namespace com::kvib::lib::facebook

namespace QIV {
using com::kvib::lib::facebook::RequestIdsOfAppLink;
}
