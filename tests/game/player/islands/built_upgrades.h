// Progress on the first island, in the form in which the game saves it.
#pragma once
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "engine/describe/value_type.h"

/// The ids of the upgrades that a player has built on the first island.
struct BuiltUpgrades {
  std::vector<std::string> majors{}, minors{};
};

inline std::string ProgressJson(const BuiltUpgrades& built) {
  const Engine::Json island{{"IslandIndex", 0},
                            {"Major", built.majors},
                            {"Minor", built.minors},
                            {"Colors", Engine::Json::array()}};
  return Engine::Json{{"Upgrades", Engine::Json::array({island})}}.dump();
}
