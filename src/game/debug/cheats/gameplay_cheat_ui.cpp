/*
 * Lets a tester change the running level. Show stores the game, pauses the level's input and fills
 * the controls from the current state, and the controls then call the public methods. Actions that
 * restart or end the level, or refill the hopper, first close the screen through CloseAndGetLevel,
 * which gives the input back. Changing the special power or the charge setting leaves the screen
 * open.
 */
#include "game/debug/cheats/gameplay_cheat_ui.h"

#include "engine/system/settings.h"
#include "game/backend/backend_service.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/gameplay/launcher/hopper.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/gameplay/powers/special_power.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"
#include "game/util/string_builder.h"

namespace QIV::Gameplay::UI {

ENGINE_REGISTER(GameplayCheatUI);

namespace {
constexpr std::string_view fullChargeCheatKey = "Cheats.100PercentCharge";
constexpr int lastTutorialLevel = 3;  // counted from 0
}  // namespace

void GameplayCheatUI::Describe(Engine::Description<GameplayCheatUI>& d) {
  using G = GameplayCheatUI;
  d.Base<UIContainer>()
      .Fields<&G::idAndSeed, &G::levelDropdown, &G::specialPowerDropdown, &G::chargeSacrificeToggle>()
      .Operations<&G::ChangeLevel, &G::ChangeSpecialPower, &G::ChargeSacrificeToggleChanged, &G::RestartLevel,
                  &G::InstantWin, &G::InstantLose, &G::InstantDesperateBuy, &G::SetTo1Bubble,
                  &G::SetTo10Bubbles>();
}

void GameplayCheatUI::Show(IGameService& game, const LevelSeedInfo& seedInfo) {
  // Must come first: filling the special powers below calls Level(), which dereferences
  // `gameService`.
  gameService = &game;
  game.Input()->Pause(this, {.cameraMovement = true, .gestures = true});
  Vexo::GCFree::Strings::StringBuilder(48)
      .AppendFormat("LevelID: {0} Seed: [{1}]{2} ", seedInfo.levelID, seedInfo.seedIndex, seedInfo.seed)
      .Draw(*idAndSeed);
  FillLevelDropdown();
  FillSpecialPowerDropdown();
  // Set silently, as this only displays the stored setting and isn't a change by the tester.
  chargeSacrificeToggle->SetSilently(Engine::Settings::Int(fullChargeCheatKey) > 0);
  Show();  // opens the screen itself
}

void GameplayCheatUI::Close() {
  // Null if the screen is closed before its first Show.
  if (gameService) gameService->Input()->UnPause(this);
  UIContainer::Close();
}

void GameplayCheatUI::Disabled() {
  // In case the screen disappears without a call of Close().
  if (gameService && gameService->Input()) gameService->Input()->UnPause(this);
  UIContainer::Disabled();
}

void GameplayCheatUI::ChangeLevel(int index) {
  // The index counts from 0: 3, listed as "Level 4", leaves the tutorial alone, while 4, listed as
  // "Level 5", completes it.
  if (index > lastTutorialLevel) FTUE::TutorialSteps::SetAsCompleted(FTUE::FTUEStep::FTUEEndFTUE);
  // The progress is changed and saved before the restart, so that the restart finds the new level
  // number.
  Backend::UserService::Instance().ToNextLevel(index);
  Backend::UserService::Instance().SaveUserData();
  RestartLevel();
}

void GameplayCheatUI::ChangeSpecialPower(int index) { Level().SwitchSpecialPower(index); }

void GameplayCheatUI::ChargeSacrificeToggleChanged(bool fillsTheBar) {
  // Stored as 0 or 1; Show treats a value above 0 as on.
  Engine::Settings::SetInt(fullChargeCheatKey, fillsTheBar);
}

void GameplayCheatUI::RestartLevel() { CloseAndGetLevel().RestartLevel(); }
void GameplayCheatUI::InstantWin() { CloseAndGetLevel().InstantWin(); }
void GameplayCheatUI::InstantLose() { CloseAndGetLevel().InstantLose(); }
void GameplayCheatUI::InstantDesperateBuy() { CloseAndGetLevel().CheatDesperateBuy(); }

void GameplayCheatUI::FillLevelDropdown() {
  std::vector<std::string> options;
  // One option per level in order, so an option's position is the index that ChangeLevel receives:
  // "Level 1" is 0.
  for (int i = 0; i < ServiceLocator::GetBackendService()->GetAllLevelData()->Count(); ++i)
    options.push_back("Level " + std::to_string(i + 1));
  levelDropdown->SetOptions(std::move(options));
  levelDropdown->SetSilently(Backend::UserService::Instance().CurrentLevel);
}

void GameplayCheatUI::FillSpecialPowerDropdown() {
  std::vector<std::string> options;
  // Keeps the order of the level's list, because ChangeSpecialPower passes the chosen position on
  // as the power's index.
  for (const auto& entry : Level().SpecialPowers().SpecialPowers()) {
    // typeid needs the object itself to find its dynamic class; applied to the pointer, it would
    // describe the pointer's type.
    const SpecialPower& power = *entry;
    const std::string className(Engine::Detail::LastName(Engine::FullNameOf(typeid(power))));
    options.push_back(power.Name().empty() ? className : power.Name());
  }
  specialPowerDropdown->SetOptions(std::move(options));
  specialPowerDropdown->SetSilently(Level().SpecialPowerIndex());
}

void GameplayCheatUI::SetBubblesInHopper(int count) {
  Hopper& hopper = CloseAndGetLevel().Hopper();
  // The hopper also counts the bubbles on the launcher.
  const int bubblesInHopper = hopper.FinalRemainingBubbles() - Level().Launcher()->FilledSlots();
  // The change may be negative. With 25 bubbles remaining, 3 of them on the launcher, the hopper
  // has 22; a `count` of 10 changes it by -12.
  hopper.IncreaseHopperSize(count - bubblesInHopper);
}

GameplayService& GameplayCheatUI::CloseAndGetLevel() {
  // Close keeps `gameService`, so Level() still works afterwards.
  Close();
  return Level();
}

GameplayService& GameplayCheatUI::Level() const {
  // Throws std::bad_cast if the game runs another implementation of the gameplay interface.
  return dynamic_cast<GameplayService&>(*gameService->Gameplay());
}

}  // namespace QIV::Gameplay::UI
