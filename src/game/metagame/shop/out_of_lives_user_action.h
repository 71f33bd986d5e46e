// What the player did about having no life.
#pragma once

namespace QIV {

/// A dialog that is closed without acting reports nothing, so no caller may wait for None.
enum class OutOfLivesUserActionEnum {
  None,
  WatchedAd,
  AskedFriends,
  PurchasedLives,
  NotOutOfLives,
  LivesAccepded,
};

/// There is a life now.
constexpr bool MayPlayAfter(OutOfLivesUserActionEnum action) {
  return action != OutOfLivesUserActionEnum::None && action != OutOfLivesUserActionEnum::AskedFriends;
}

}  // namespace QIV
