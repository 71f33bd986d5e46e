// What the player did in the dialog that opens when no lives are left.
#pragma once

namespace QIV {

/// Callbacks never get the value `None`: if the player just closes the dialog, they aren't called.
enum class OutOfLivesUserActionEnum {
  None,
  WatchedAd,
  AskedFriends,
  PurchasedLives,
  NotOutOfLives,
  LivesAccepded,
};

/// Whether the player has a life after this action.
constexpr bool MayPlayAfter(OutOfLivesUserActionEnum action) {
  return action != OutOfLivesUserActionEnum::None && action != OutOfLivesUserActionEnum::AskedFriends;
}

}  // namespace QIV
