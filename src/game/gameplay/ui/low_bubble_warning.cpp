#include "game/gameplay/ui/low_bubble_warning.h"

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
}

void LowBubbleWarning::CheckRemainingBubbles() {
  const int remaining = hopper->RemainingBubbles();
  if (remaining > softWarningThreshold) warningText->SetActive(false);
  if (remaining == softWarningThreshold) warningText->SetActive(true);
  if (hardWarningAnimator) hardWarningAnimator->Set("warning", remaining <= hardWarningThreshold);
}

}  // namespace QIV::Gameplay::UI
