#include "game/gameplay/ui/low_bubble_warning.h"

#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/launcher/hopper.h"
#include "game/gameplay/launcher/launcher.h"

namespace QIV::Gameplay::UI {

ENGINE_REGISTER(LowBubbleWarning);

void LowBubbleWarning::Describe(Engine::Description<LowBubbleWarning>& d) {
  using L = LowBubbleWarning;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&L::softWarningThreshold, &L::hardWarningThreshold, &L::launcher, &L::hopper, &L::warningText,
              &L::hardWarningAnimator>();
}

void LowBubbleWarning::Enabled() { warningText->SetActive(false); }

void LowBubbleWarning::Started() {
  launcher->OnSpawnedBubble().RegisterListener(
      Engine::Listen<&LowBubbleWarning::CheckRemainingBubbles>(this));
  ServiceLocator::GetGameService()->Gameplay()->OnLevelEnded().RegisterListener(
      Engine::Listen<&LowBubbleWarning::HideAfterWin>(this));
}

// After a win there is nothing left to warn of.
void LowBubbleWarning::HideAfterWin(bool won) {
  if (!won) return;
  warningText->SetActive(false);
  if (hardWarningAnimator) hardWarningAnimator->Set("warning", false);
}

void LowBubbleWarning::CheckRemainingBubbles() {
  IGameplayService& level = *ServiceLocator::GetGameService()->Gameplay();
  // After a win, the launcher still loads bubbles, but the player needs no warning.
  if (level.State() == IGameplayService::States::Won) return;
  const int remaining = hopper->RemainingBubbles();
  if (remaining > softWarningThreshold) warningText->SetActive(false);
  // The text appears once, when a shot reaches the threshold, and then fades out by itself. It never appears
  // before the first shot, as some levels start with few bubbles.
  const bool hasShot = level.CurrentTurn() > 0;
  if (remaining == softWarningThreshold && hasShot) warningText->SetActive(true);
  if (hardWarningAnimator) hardWarningAnimator->Set("warning", remaining <= hardWarningThreshold);
}

}  // namespace QIV::Gameplay::UI
