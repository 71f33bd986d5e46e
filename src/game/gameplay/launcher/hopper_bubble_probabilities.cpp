/*
 * Holds a weighted range of the level's colours and draws bubble colours from it. Initialize fills
 * the range and has to run before the other methods, which use the converter it stores. Draws and
 * reductions work on the same range, so each one affects the draws that follow.
 */
#include "game/gameplay/launcher/hopper_bubble_probabilities.h"

#include "game/gameplay/contracts/bubble_color_type_converter.h"
#include "game/gameplay/contracts/bubble_type_extension.h"

namespace QIV::Gameplay {

static std::string NameOf(BubbleType type) { return std::string(Engine::NamesOf<BubbleType>::Name(type)); }

ENGINE_REGISTER(HopperBubbleProbabilities);

// Only a pointer to the converter is kept, so it has to stay alive until Clear or the next
// Initialize.
void HopperBubbleProbabilities::Initialize(const BubbleColorTypeConverter& levelConverter) {
  converter = &levelConverter;
  // Integer division: six colours get 16 each. The max avoids dividing by zero.
  const int weight = 100 / std::max(1, converter->AmountOfColorTypesAvailableInThisLevel());
  std::vector<Vexo::ProbabilityRangeElement<BubbleColor>> elements;
  const auto& colors = converter->AvailableBubbleColorsInThisLevel();
  for (auto color = colors.begin(); color != colors.end(); ++color) {
    // Searches only the entries before this one, so in red, blue, red the second red is skipped
    // and doesn't get a double chance.
    const bool isFirstOfItsKind = std::find(colors.begin(), color, *color) == color;
    if (BubbleColorExtension::IsColor(*color) && isFirstOfItsKind)
      elements.push_back({.element = *color, .probability = weight, .active = true});
  }
  probabilityRange.Initialize(std::move(elements));
}

/// Returns the same kind of bubble in a random colour. Avoids the old colour if it has left the rack.
BubbleType HopperBubbleProbabilities::AssignRandomBubbleColorToBubbleType(
    BubbleType type, const std::vector<BubbleColor>& colorsOnRack, BubbleColor fallbackColor) {
  if (!BubbleTypeExtension::IsColoredOrRandom(type))
    throw std::invalid_argument("You can't assign a random bubble color to the given bubble type '" +
                                NameOf(type) + "' as it is not a colored or random one!");
  const BubbleColor oldColor = converter->Convert(type);
  const bool hasLeftRack =
      std::find(colorsOnRack.begin(), colorsOnRack.end(), oldColor) == colorsOnRack.end();
  // Has to come before the draw below to influence it. The weight is changed in the range itself,
  // not just for this bubble.
  if (BubbleColorExtension::IsColor(oldColor) && hasLeftRack)
    probabilityRange.ChangeProbabilityForElement(/*probability=*/0, oldColor);

  // Used only if the range has nothing to offer and the rack holds no real colour.
  BubbleColor newColor = fallbackColor;
  const auto firstOnRack =
      std::find_if(colorsOnRack.begin(), colorsOnRack.end(), BubbleColorExtension::IsColor);
  if (probabilityRange.ElementsAvailable())
    newColor = probabilityRange.GetRandomElement(Engine::Random::Gameplay(), probabilityReduction);
  else if (firstOnRack != colorsOnRack.end())
    newColor = *firstOnRack;
  // With None as the fallback, the bubble may keep the type it came with.
  return newColor == BubbleColor::None ? type : converter->Convert(type, newColor);
}

/// Makes the colour of this bubble less likely, and all others more likely.
void HopperBubbleProbabilities::ReduceProbability(BubbleType type, int reduction) {
  if (!BubbleTypeExtension::IsColoredOrRandom(type))
    throw std::invalid_argument("You can't reduce the probability of a non random or non colored bubble! " +
                                NameOf(type));
  // The hopper passes 300 for a sacrificed bubble, while a starting weight is at most 100.
  probabilityRange.ChangeProbabilityForElementsInRelation(converter->Convert(type), reduction);
}

}  // namespace QIV::Gameplay
