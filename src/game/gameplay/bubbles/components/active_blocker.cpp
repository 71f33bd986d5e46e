#include "game/gameplay/bubbles/components/active_blocker.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentActiveBlockerData, BubbleComponentActiveBlocker);

void BubbleComponentActiveBlocker::Describe(Engine::Description<BubbleComponentActiveBlocker>& d) {
  using Self = BubbleComponentActiveBlocker;
  d.Base<ColoredBubbleComponent>().Fields<&Self::graphics, &Self::activeBlockerBubbleStatus>();
}

void BubbleComponentActiveBlocker::Created() {
  using Self = BubbleComponentActiveBlocker;
  ColoredBubbleComponent::Created();
  bubble->OnClear().RegisterListener(Listen<&Self::Clear>(this));
  bubble->OnResolveBubbleComponents().RegisterListener(Listen<&Self::ResolveBubbleComponents>(this));
  coloredBubble->OnColorSwitched().RegisterListener(Listen<&Self::ShowInColor>(this));
}

void BubbleComponentActiveBlocker::Clear() {
  active = false;
  if (graphics) graphics->Hide();
}

void BubbleComponentActiveBlocker::ResolveBubbleComponents(RackHexField* field) {
  if (!IsTurnToAct(Data().TurnsUntilActiveChange())) return;
  ChangeActiveStatus(!active, /*onInit=*/false);
  field->CheckNeighbours();  // updates the clusters, as the bubble matches others now, or no longer does
  Audio::PlaySound(active ? Audio::AudioActionNames::PlayShellClosesSound
                          : Audio::AudioActionNames::PlayShellOpensSound);
}

/// Turns the bubble into a blocker, or back into a normal coloured bubble. With `onInit`, plays no
/// transition.
void BubbleComponentActiveBlocker::ChangeActiveStatus(bool newActive, bool onInit) {
  active = newActive;
  bubble->SetStatus(active ? activeBlockerBubbleStatus : BubbleStatus::Default);
  // A coloured bubble initializes its components twice. The first time, it has no colour yet.
  const bool hasColor = coloredBubble->Color() != BubbleColor::Random;
  if (hasColor) ShowInColor(coloredBubble->Color());
  OnNeedsAnimation.CallListeners({.event = active ? BubbleEvent::OnDynamicBlockerChangedStateToBlocker
                                                  : BubbleEvent::OnDynamicBlockerChangedStateToColored,
                                  .skipTransition = onInit});
}

void BubbleComponentActiveBlocker::ShowInColor(BubbleColor newColor) {
  coloredBubble->ShowVisuals(!active);
  if (graphics) graphics->Show(newColor, active);
}

}  // namespace QIV::Gameplay::BubbleComponents
