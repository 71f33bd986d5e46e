// Tells from a level's id whether it is a main level, a test, or part of an event.
#pragma once
#include <stdexcept>
#include <string>

namespace Bot {

enum class LevelUse { Main, Test, DailyChallenge, CollectionEvent };

constexpr LevelUse LevelUseOf(int levelId) {
  if (levelId > 2000) return LevelUse::CollectionEvent;
  if (levelId > 1000) return LevelUse::DailyChallenge;
  return levelId > 900 ? LevelUse::Test : LevelUse::Main;
}

/// `name` is the file's name without its extension.
inline int NumberOfLevel(const std::string& name) {
  if (name.find_first_not_of("0123456789") != name.npos)
    throw std::runtime_error("expected a number as the name of a level file, got \"" + name + '"');
  return std::stoi(name);
}

}  // namespace Bot
