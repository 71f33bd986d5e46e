// What a level is for. Its id tells.
#pragma once

namespace Bot {

enum class Use { Main, Test, DailyChallenge, CollectionEvent };

constexpr Use UseOf(int levelId) {
  if (levelId > 2000) return Use::CollectionEvent;
  if (levelId > 1000) return Use::DailyChallenge;
  return levelId > 900 ? Use::Test : Use::Main;
}

}  // namespace Bot
