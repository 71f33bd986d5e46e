#pragma once
#include "engine/ui/dropdown.h"
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/gameplay/contracts/level_seed_info.h"
#include "game/ui/ui_container.h"

namespace QIV::Gameplay {
class GameplayService;
}

namespace QIV::Gameplay::UI {

/// The cheat screen of a level. While this screen is open, the level takes no input.
class GameplayCheatUI : public QIV::UI::UIContainer {
 public:
  static void Describe(Engine::Description<GameplayCheatUI>& d);

  using UIContainer::Show;
  void Show(IGameService& game, const LevelSeedInfo& seedInfo);
  void Close() override;
  void Disabled() override;

  // ---- for the controls
  /// Moves the player to this level. From the fifth level on, the tutorial is marked as completed.
  void ChangeLevel(int index);
  void ChangeSpecialPower(int index);
  void ChargeSacrificeToggleChanged(bool fillsTheBar);
  void RestartLevel();
  void InstantWin();
  void InstantLose();
  void InstantDesperateBuy();
  void SetTo1Bubble() { SetBubblesInHopper(1); }
  void SetTo10Bubbles() { SetBubblesInHopper(10); }

 private:
  void FillLevelDropdown();
  void FillSpecialPowerDropdown();
  /// `count` doesn't include the bubbles on the launcher.
  void SetBubblesInHopper(int count);
  /// Closes this screen, and returns the current level.
  GameplayService& CloseAndGetLevel();
  GameplayService& Level() const;

  Engine::Ref<Engine::Text> idAndSeed;
  Engine::Ref<Engine::Dropdown> levelDropdown, specialPowerDropdown;
  Engine::Ref<Engine::Toggle> chargeSacrificeToggle;
  Engine::Ref<IGameService> gameService;
};

}  // namespace QIV::Gameplay::UI
