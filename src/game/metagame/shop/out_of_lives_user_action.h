// What the player did in the dialog that opens when no lives are left.
#pragma once

namespace QIV {

/// None is never reported: a dialog that is closed without an action doesn't call back.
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
