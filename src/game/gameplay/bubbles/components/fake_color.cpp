/*
 * Gives a bubble a colour for show, and tells listeners whether a bubble that settles beside it
 * really has that colour. Initialize picks the colour through ChangeColor, and the neighbour
 * notification later compares it with the newcomer's. The two share currentColor, while inUse
 * separates the first choice of a colour from later ones. Clear ends the use, so the next
 * Initialize counts as a first choice again.
 */
#include "game/gameplay/bubbles/components/fake_color.h"

#include "game/gameplay/contracts/bubble_color_type_converter.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentFakeColorData, BubbleComponentFakeColor);

void BubbleComponentFakeColor::Describe(Engine::Description<BubbleComponentFakeColor>& d) {
  using Self = BubbleComponentFakeColor;
  d.Base<BubbleComponent>().Fields<&Self::colorAnimator, &Self::colorSwitcher>();
}

void BubbleComponentFakeColor::Created() {
  using Self = BubbleComponentFakeColor;
  BubbleComponent::Created();
  bubble->OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood().RegisterListener(
      Listen<&Self::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood>(this));
  bubble->OnClear().RegisterListener(Listen<&Self::Clear>(this));
}

void BubbleComponentFakeColor::Initialize() {
  // Must come before inUse is set, as ChangeColor takes a false inUse to mean the first colour.
  ChangeColor(Data().InitialColor());
  inUse = true;
}

void BubbleComponentFakeColor::Clear() {
  colorAnimator.Clear(currentColor);
  inUse = false;
}

void BubbleComponentFakeColor::ChangeColor(BubbleColor to) {
  // At the start of a level, the screen is still empty. So the first colour is chosen from the whole level.
  const bool isFirstColor = !inUse;
  if (!BubbleColorExtension::IsColor(to))
    to = gameplayService->ColorTypeConverter().Convert(isFirstColor ? rack->GetRandomAvailableBubbleType()
                                                                    : rack->GetRandomVisibleBubbleType());
  // Needs the old colour as well, so currentColor is overwritten only afterwards.
  colorAnimator.Change(currentColor, to);
  if (colorSwitcher) colorSwitcher->Show(to);
  currentColor = to;
}

void BubbleComponentFakeColor::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(
    RackHexField*, RackHexField* neighbour) {
  // Empty fields and bubbles that have just spawned raise neither event.
  if (!neighbour || !neighbour->CurrentBubble() || neighbour->CurrentBubbleJustSpawned()) return;
  const auto* coloured = dynamic_cast<IColoredBubble*>(neighbour->CurrentBubble());
  // Equal colours aren't enough: the newcomer's type must be a coloured one, too.
  const bool matches = coloured && BubbleTypeExtension::IsColored(neighbour->CurrentBubbleType()) &&
                       coloured->Color() == currentColor;
  (matches ? onMatchingColor : onOtherColor).CallListeners(neighbour);
}

}  // namespace QIV::Gameplay::BubbleComponents
