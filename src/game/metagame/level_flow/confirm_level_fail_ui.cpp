#include "game/metagame/level_flow/confirm_level_fail_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/ui/gameplay_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::Gameplay::UI {

using Audio::AudioActionNames;
namespace Loca = Loc::ScriptLocalization;
ENGINE_REGISTER(ConfirmLevelFailUI);

void ConfirmLevelFailUI::Describe(Engine::Description<ConfirmLevelFailUI>& d) {
  d.Base<UIContainer>()
      .Fields<&ConfirmLevelFailUI::headingFail, &ConfirmLevelFailUI::timeTillAutoDisappearance>();
}

void ConfirmLevelFailUI::Show(IGameService& game) {
  gameService = &game;
  gameplayUI = &game.UI()->GetCachedUIContainer<GameplayUI>();
  headingFail->Set(Loca::PostGame::LevelFailed());
  gameplayUI->SetGameplayUIActive(false);
  Show();
  timeTillAutoDisappearance.Restart();
}

void ConfirmLevelFailUI::Update() {
  if (timeTillAutoDisappearance.JustEnded()) Close();
}

void ConfirmLevelFailUI::Closed() {
  UIContainer::Closed();
  timeTillAutoDisappearance.Reset(false);
  gameplayUI->SetGameplayUIActive(true);
  if (gameService->Gameplay()->State() != IGameplayService::States::Lost) return;  // it has been left
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  gameService->Gameplay()->RestartLevel();
  gameService->Audio()->PlayMusic(AudioActionNames::PlayBubbleShooterBackgroundMusic);
}

}  // namespace QIV::Gameplay::UI
