// How many shots a level gives, and the bubbles planned for them.
#pragma once
#include "game/gameplay/contracts/bubble_data.h"

namespace QIV::Gameplay {

/// A level has hopperSize shots: first those in `bubbles`, then shots in random colours. Surplus bubbles are
/// used only when shots are added.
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
