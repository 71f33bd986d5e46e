#include "game/gameplay/launcher/hopper_bubble_probabilities.h"

#include "game/gameplay/contracts/bubble_color_type_converter.h"
#include "game/gameplay/contracts/bubble_type_extension.h"

namespace QIV::Gameplay {

static std::string NameOf(BubbleType type) { return std::string(Engine::NamesOf<BubbleType>::Name(type)); }

ENGINE_REGISTER(HopperBubbleProbabilities);

void HopperBubbleProbabilities::Initialize(const BubbleColorTypeConverter& levelConverter) {
  converter = &levelConverter;
  const int weight = 100 / std::max(1, converter->AmountOfColorTypesAvailableInThisLevel());
  std::vector<Vexo::ProbabilityRangeElement<BubbleColor>> elements;
  const auto& colors = converter->AvailableBubbleColorsInThisLevel();
  for (auto color = colors.begin(); color != colors.end(); ++color)
    if (BubbleColorExtension::IsColor(*color) && std::find(colors.begin(), color, *color) == color)
      elements.push_back({*color, weight, true});
  probabilityRange.Initialize(std::move(elements));
}

BubbleType HopperBubbleProbabilities::AssignRandomBubbleColorToBubbleType(
    BubbleType type, const std::vector<BubbleColor>& onRack, BubbleColor fallbackColor) {
  if (!BubbleTypeExtension::IsColoredOrRandom(type))
    throw std::invalid_argument("You can't assign a random bubble color to the given bubble type '" +
                                NameOf(type) + "' as it is not a colored or random one!");
  const BubbleColor own = converter->Convert(type);
  if (BubbleColorExtension::IsColor(own) && std::find(onRack.begin(), onRack.end(), own) == onRack.end())
    probabilityRange.ChangeProbabilityForElement(0, own);

  BubbleColor drawn = fallbackColor;
  const auto left = std::find_if(onRack.begin(), onRack.end(), BubbleColorExtension::IsColor);
  if (probabilityRange.ElementsAvailable())
    drawn = probabilityRange.GetRandomElement(Engine::Random::Rules(), probabilityReduction);
  else if (left != onRack.end())
    drawn = *left;
  return drawn == BubbleColor::None ? type : converter->Convert(type, drawn);
}

void HopperBubbleProbabilities::ReduceProbability(BubbleType type, int reduction) {
  if (!BubbleTypeExtension::IsColoredOrRandom(type))
    throw std::invalid_argument("You can't reduce the probability of a non random or non colored bubble! " +
                                NameOf(type));
  probabilityRange.ChangeProbabilityForElementsInRelation(converter->Convert(type), reduction);
}

}  // namespace QIV::Gameplay
