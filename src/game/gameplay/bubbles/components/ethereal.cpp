/*
 * Switches a bubble between solid and see-through, at initialization and again at the turn ends
 * that IsTurnToAct picks. Both paths go through the virtual ChangeFadeStatus, which keeps the
 * flag, status, collisions, graphics and animation event in step. A colour change only redraws the
 * current state. The ghost adds its own status and passes the change on to its field in the rack.
 */
#include "game/gameplay/bubbles/components/ethereal.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentEtherealData, BubbleComponentGhostData, BubbleComponentEthereal,
                BubbleComponentGhost);

void BubbleComponentEthereal::Describe(Engine::Description<BubbleComponentEthereal>& d) {
  using Self = BubbleComponentEthereal;
  d.Base<ColoredBubbleComponent>()
      .FieldsFromSameObject<&Self::bubblePhysics>()
      .Fields<&Self::graphics, &Self::transparentBubbleStatus>();
}

void BubbleComponentEthereal::Created() {
  using Self = BubbleComponentEthereal;
  ColoredBubbleComponent::Created();
  // Clear and ResolveBubbleComponents are virtual, so these listeners also reach the ghost's
  // overrides.
  bubble->OnClear().RegisterListener(Listen<&Self::Clear>(this));
  bubble->OnResolveBubbleComponents().RegisterListener(Listen<&Self::ResolveBubbleComponents>(this));
  coloredBubble->OnColorSwitched().RegisterListener(Listen<&Self::ColorSwitched>(this));
}

// Resets only the flag and the graphics. The status and collisions are set again when Initialize
// calls ChangeFadeStatus.
void BubbleComponentEthereal::Clear() {
  transparent = false;
  if (graphics) graphics->Hide();
}

void BubbleComponentEthereal::ResolveBubbleComponents(RackHexField* field) {
  if (IsTurnToAct(Data().TurnsUntilFadeChange())) {
    ChangeFadeStatus(!transparent, /*onInit=*/false);
    // Must follow ChangeFadeStatus, because the sound is chosen by the new value of `transparent`.
    PlayChangeSound();
  }
  field->CheckNeighbours();  // updates the clusters
}

void BubbleComponentEthereal::PlayChangeSound() const {
  Audio::PlaySound(transparent ? Audio::AudioActionNames::PlayGhostFadesSound
                               : Audio::AudioActionNames::PlayGhostAppearsSound);
}

/// Makes the bubble see-through or solid. `onInit` is true if the bubble is new and begins in this state.
void BubbleComponentEthereal::ChangeFadeStatus(bool newTransparent, bool onInit) {
  transparent = newTransparent;
  bubble->SetStatus(transparent ? transparentBubbleStatus : BubbleStatus::Default);
  bubblePhysics->SetCollidable(!transparent);
  // A coloured bubble initializes its components twice. The first time, it has no colour yet.
  const bool hasColor = coloredBubble->Color() != BubbleColor::Random;
  // Without a colour, only the graphics are held back. ColorSwitched draws them later from
  // `transparent`, which is already set by then.
  if (hasColor) ExecuteVisualChange(transparent);
  const BubbleEvent change =
      transparent ? BubbleEvent::OnGhostDematerializes : BubbleEvent::OnGhostMaterializes;
  OnNeedsAnimation.CallListeners({.event = change, .skipTransition = onInit});
}

/// Swaps the graphics of the solid bubble and those of the see-through one.
void BubbleComponentEthereal::ExecuteVisualChange(bool seeThrough) {
  coloredBubble->ShowVisuals(!seeThrough);
  if (graphics) graphics->Show(coloredBubble->Color(), seeThrough);
}

void BubbleComponentEthereal::ColorSwitched(BubbleColor newColor) {
  coloredBubble->ShowVisuals(!transparent);
  if (graphics) graphics->Show(newColor, transparent);
}

// ---- the ghost

void BubbleComponentGhost::ResolveBubbleComponents(RackHexField* field) {
  // Stored before the base call, which may lead to the ghost's ChangeFadeStatus, where the field
  // is needed.
  parentHexField = field;
  BubbleComponentEthereal::ResolveBubbleComponents(field);
}

void BubbleComponentGhost::Clear() {
  // Without this, initializing the bubble again would switch the mode of the field it was in
  // before.
  parentHexField = nullptr;
  BubbleComponentEthereal::Clear();
}

void BubbleComponentGhost::ChangeFadeStatus(bool seeThrough, bool onInit) {
  BubbleComponentEthereal::ChangeFadeStatus(seeThrough, onInit);
  // Comes after the base call, which has just set transparentBubbleStatus and would otherwise
  // overwrite this. A solid ghost keeps the Default status.
  if (seeThrough) bubble->SetStatus(BubbleStatus::Ghosting);
  if (parentHexField) parentHexField->SwitchBubbleGhostingMode(seeThrough);
}

}  // namespace QIV::Gameplay::BubbleComponents
