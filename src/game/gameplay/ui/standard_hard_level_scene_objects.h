// The two looks of a screen: for a standard level and for a hard one.
#pragma once
#include <vector>

#include "game/core/scene_behaviour.h"
#include "game/gameplay/contracts/game_mode.h"

namespace QIV::Gameplay::UI {

/// Some objects are shown only for standard levels, others only for hard ones. Templates list them like this:
/// `standardHardLevelSceneObjects standardLevel=[Ribbon] hardLevel=[HardRibbon Sign]`.
struct StandardHardLevelSceneObjects {
  static void Describe(Engine::Description<StandardHardLevelSceneObjects>& d);

  /// `isHardLevel` is the result of UserService::IsHardLevel. Levels of events always look standard.
  void ToggleVisualsByLevelDifficulty(bool isHardLevel, GameplayMode gameplayMode) const {
    const bool hard = isHardLevel && gameplayMode == GameplayMode::Standard;
    for (const auto& object : hardLevel) object->SetActive(hard);
    for (const auto& object : standardLevel) object->SetActive(!hard);
  }

  std::vector<Engine::Ref<Engine::SceneObject>> standardLevel, hardLevel;
};

}  // namespace QIV::Gameplay::UI
