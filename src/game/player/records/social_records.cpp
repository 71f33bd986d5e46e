/*
 * Lists the members that are stored for a Facebook token and for a friend's request; their names
 * serve as keys, so renaming one changes the stored format.
 */
#include "game/player/records/social_records.h"

namespace QIV::Backend {

void SerializableFacebookAccessToken::Describe(Engine::Description<SerializableFacebookAccessToken>& d) {
  using T = SerializableFacebookAccessToken;
  d.Fields<&T::permissions, &T::expirationTimestamp, &T::tokenString, &T::userId, &T::lastRefresh>();
}

}  // namespace QIV::Backend

namespace com::kvib::qiv::vo {

void FbAppRequestVO::Describe(Engine::Description<FbAppRequestVO>& d) {
  using T = FbAppRequestVO;
  d.Fields<&T::type, &T::fbId, &T::pfId>();
}

}  // namespace com::kvib::qiv::vo
