#include "game/gameplay/bubbles/components/color_copy.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/contracts/bubble_color_type_converter.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentColorCopyData, BubbleComponentColorCopy);

namespace {
/// How many bubbles have started to change colour in this turn.
int& TransitionsThisTurn() {
  struct Transitions {
    int count = 0;
  };
  return Engine::State::Get<Transitions>().count;
}
}  // namespace

void BubbleComponentColorCopy::Describe(Engine::Description<BubbleComponentColorCopy>& d) {
  using Self = BubbleComponentColorCopy;
  d.Base<ColoredBubbleComponent>()
      .Fields<&Self::colorAnimator, &Self::colorSwitcher, &Self::colorSwitcherForUncolored,
              &Self::durationForColorSwitcher, &Self::relativeDelayBettweenColorChangers,
              &Self::uncoloredBlockerBubbleStatus>()
      .Operations<&Self::OnAnimationFinished>();  // called by animation clips
}

void BubbleComponentColorCopy::Created() {
  using Self = BubbleComponentColorCopy;
  ColoredBubbleComponent::Created();
  bubble->OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood().RegisterListener(
      Listen<&Self::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood>(this));
  coloredBubble->OnColorSwitched().RegisterListener(Listen<&Self::ColorSwitched>(this));
  bubble->OnResolveBubbleComponents().RegisterListener(Listen<&Self::ResolveBubbleComponents>(this));
  bubble->OnClear().RegisterListener(Listen<&Self::Clear>(this));
}

void BubbleComponentColorCopy::Initialize() {
  TransitionsThisTurn() = 0;  // a level may have been left in the middle of a turn
  RemoveColor();
}

void BubbleComponentColorCopy::Clear() {
  colorAnimator.Clear(shownColor);
  shownColor = uncolored;
  currentState = States::Initialized;
}

void BubbleComponentColorCopy::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(
    RackHexField* parent, RackHexField* neighbour) {
  if (neighbour == parent || neighbour->CurrentBubbleJustSpawned() ||
      !BubbleTypeExtension::IsColored(neighbour->CurrentBubbleType()))
    return;
  if (auto* coloured = dynamic_cast<IColoredBubble*>(neighbour->CurrentBubble()))
    ChangeColor(coloured->Color());
}

/// Turns the bubble into a blocker without a colour, as it was at first. It can then take a colour again.
void BubbleComponentColorCopy::RemoveColor() {
  currentState = States::Initialized;
  bubble->SetStatus(uncoloredBlockerBubbleStatus);
  if (coloredBubble->Color() != uncolored) {
    const BubbleType uncoloredType = gameplayService->ColorTypeConverter().Convert(bubble->Type(), uncolored);
    coloredBubble->SwitchColor(uncolored, uncoloredType);
    UpdateClusters();
  }
  ShowUncolored();
}

void BubbleComponentColorCopy::ShowUncolored() {
  colorAnimator.Change(shownColor, uncolored);
  if (colorSwitcher) colorSwitcher->Hide();
  if (colorSwitcherForUncolored) colorSwitcherForUncolored->Show(uncolored);
  shownColor = uncolored;
}

/// If several bubbles on the rack take a colour in the same turn, they change one after another. If a second
/// colour comes while this bubble still waits to change, it takes that colour immediately.
void BubbleComponentColorCopy::ChangeColor(BubbleColor to) {
  if (to == uncolored) return RemoveColor();
  if (!IsUncolored()) return;  // the bubble keeps its colour
  const bool isAlreadyWaiting = currentState == States::WaitingForColorTransition;
  if (RackHexField* field = bubble->ParentHexField())
    KeepTurnWaitingUntil(*field, [this] { return WaitForColorTransition(); });
  if (isAlreadyWaiting)
    StartTransition(to);
  else
    StartTransitionAfterOthers(to);
}

/// Each bubble that takes a colour in this turn begins a little later than the one before.
void BubbleComponentColorCopy::StartTransitionAfterOthers(BubbleColor to) {
  const int earlierTransitions = TransitionsThisTurn();
  ++TransitionsThisTurn();
  if (earlierTransitions == 0) return StartTransition(to);
  currentState = States::WaitingForColorTransition;
  colorToChangeToAfterDelay = to;
  delayDurationForColorSwitcher.SetDurationLength(durationForColorSwitcher.DurationLength() *
                                                  relativeDelayBettweenColorChangers *
                                                  static_cast<float>(earlierTransitions));
  delayDurationForColorSwitcher.Start();
}

/// Gives the bubble its new colour, and starts the animation that shows it.
void BubbleComponentColorCopy::StartTransition(BubbleColor to) {
  currentState = States::ColorTransition;
  coloredBubble->SwitchColor(to, gameplayService->ColorTypeConverter().Convert(bubble->Type(), to));
  bubble->SetStatus(BubbleStatus::Default);
  UpdateClusters();
  ShowColored(to);
  Audio::PlaySound(Audio::AudioActionNames::PlayColorCopiedSound);
}

/// Shows the colour with an animation clip, or with graphics that replace those of the uncoloured bubble.
void BubbleComponentColorCopy::ShowColored(BubbleColor color) {
  colorAnimator.Change(shownColor, color);
  shownColor = color;
  BubbleGraphics* coloredGraphics = colorSwitcher.Get();
  BubbleGraphics* uncoloredGraphics = colorSwitcherForUncolored.Get();
  if (!coloredGraphics) return;      // the clip shows the colour
  durationForColorSwitcher.Start();  // the turn waits until this timer ends
  coloredGraphics->Show(color);
  if (uncoloredGraphics) uncoloredGraphics->Hide();
}

void BubbleComponentColorCopy::UpdateClusters() {
  // While the rack is being built, the field doesn't have its bubble yet.
  if (RackHexField* field = bubble->ParentHexField(); field && field->CurrentBubble())
    field->CheckNeighbours();
}

void BubbleComponentColorCopy::OnAnimationFinished() {
  if (currentState == States::ColorTransition) currentState = States::Colored;
}

/// Called by the rack in each frame, while the turn waits. Returns true when the bubble has taken its colour,
/// or when Clear has cancelled this.
bool BubbleComponentColorCopy::WaitForColorTransition() {
  UpdateColorTransition();
  const bool isStillChanging =
      currentState == States::WaitingForColorTransition || currentState == States::ColorTransition;
  return !isStillChanging;
}

/// Starts the change of colour after its delay, and ends it when the new colour is fully shown.
void BubbleComponentColorCopy::UpdateColorTransition() {
  if (currentState == States::WaitingForColorTransition && delayDurationForColorSwitcher.Ended())
    StartTransition(colorToChangeToAfterDelay);  // the state becomes ColorTransition
  if (currentState != States::ColorTransition) return;
  const bool isShownByClip = !colorSwitcher;
  if (isShownByClip) return;  // the clip itself calls OnAnimationFinished at its end
  if (durationForColorSwitcher.Ended()) OnAnimationFinished();
}

/// Called when the bubble's colour changes. Only this component may change it.
void BubbleComponentColorCopy::ColorSwitched(BubbleColor newColor) {
  switch (currentState) {
    case States::Uninitialized:
      Engine::Log::Error("Bubble color was switched before BubbleComponenColorCopy on it was initialized!");
      break;
    case States::Initialized:  // the level has given the bubble a colour, but it must start without one
      if (newColor != uncolored) RemoveColor();
      break;
    case States::WaitingForColorTransition:
      Engine::Log::Error(
          "Bubble color was switched while BubbleComponenColorCopy was still waiting for transition!");
      break;
    case States::ColorTransition: break;  // this component has set the new colour
    case States::Colored:
      Engine::Log::Error("Bubble color was switched while BubbleComponenColorCopy still had it colored in!");
      break;
  }
}

void BubbleComponentColorCopy::ResolveBubbleComponents(RackHexField*) { TransitionsThisTurn() = 0; }

}  // namespace QIV::Gameplay::BubbleComponents
