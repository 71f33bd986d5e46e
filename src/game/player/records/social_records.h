// Data from Facebook: the token of a login, and requests between friends.
#pragma once
#include "engine/describe/description.h"

namespace QIV::Backend {

/// A secret: it is stored in an encrypted file of its own, and never logged. Times are ISO 8601 text.
struct SerializableFacebookAccessToken {
  static void Describe(Engine::Description<SerializableFacebookAccessToken>& d);
  void Clear() { *this = {}; }
  bool operator==(const SerializableFacebookAccessToken&) const = default;

  std::vector<std::string> permissions{};
  std::string expirationTimestamp{}, tokenString{}, userId{}, lastRefresh{};
};

}  // namespace QIV::Backend

namespace com::kvib::qiv::vo {

struct FbAppRequestVO {
  static void Describe(Engine::Description<FbAppRequestVO>& d);
  std::string ToString() const { return "Type: " + type + ", FacebookId: " + fbId + ", PlayFabId: " + pfId; }

  std::string type{};          // "ask_for_lives" or "collection_event"
  std::string fbId{}, pfId{};  // of the sender
};

}  // namespace com::kvib::qiv::vo

namespace QIV {
using com::kvib::qiv::vo::FbAppRequestVO;
}
