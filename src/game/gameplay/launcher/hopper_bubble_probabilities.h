// The probabilities of the hopper's colours.
#pragma once
#include "engine/assets/asset.h"
#include "game/core/i_gameplay_component.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/contracts/bubble_type.h"
#include "game/util/probability_range.h"

namespace QIV::Gameplay {

class BubbleColorTypeConverter;

/// Chooses random colours for the hopper's bubbles. A chosen colour becomes less likely, so that it doesn't
/// come too often in a row. Levels with four, five and six colours use different assets.
class HopperBubbleProbabilities : public Engine::Resource, public IGameplayComponent {
 public:
  static void Describe(Engine::Description<HopperBubbleProbabilities>& d) {
    d.Base<Resource>().Fields<&HopperBubbleProbabilities::probabilityReduction>();
  }

  /// Gives all colours of the level the same weight.
  void Initialize(const BubbleColorTypeConverter& converter);
  void Clear() override { converter = nullptr; }

  BubbleType AssignRandomBubbleColorToBubbleType(BubbleType type,
                                                 const std::vector<BubbleColor>& colorsOnRack,
                                                 BubbleColor fallbackColor);
  void ReduceProbability(BubbleType type) { ReduceProbability(type, probabilityReduction); }
  void ReduceProbability(BubbleType type, int reduction);
  int Weight(BubbleColor color) const { return probabilityRange.GetElement(color).CurrentProbability(); }

 private:
  int probabilityReduction = 12;
  Vexo::ProbabilityRange<BubbleColor> probabilityRange;
  const BubbleColorTypeConverter* converter = nullptr;
};

}  // namespace QIV::Gameplay
