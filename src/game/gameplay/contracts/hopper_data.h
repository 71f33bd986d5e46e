// How many shots a level gives, and the bubbles planned for them.
#pragma once
#include "game/gameplay/contracts/bubble_data.h"

namespace QIV::Gameplay {

/// The list may be shorter than the hopper: what follows has random colours. What lies past the end of the
/// hopper is never used.
class HopperData {
 public:
  static void Describe(Engine::Description<HopperData>& d);
  HopperData() = default;
  HopperData(int size, std::vector<BubbleData> bubbles) : hopperSize(size), bubbles(std::move(bubbles)) {}

  int HopperSize() const { return hopperSize; }
  std::vector<BubbleData>& Bubbles() { return bubbles; }
  const std::vector<BubbleData>& Bubbles() const { return bubbles; }

 private:
  int hopperSize = 0;
  std::vector<BubbleData> bubbles;
};

}  // namespace QIV::Gameplay
