// Finds the colours that are on the rack, and picks random ones.
#pragma once
#include <vector>

#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay {

class BubbleColorTypeConverter;
class Rack;

class RackColors {
 public:
  explicit RackColors(const Rack& rack) : rack(rack) {}

  void Initialize(const BubbleColorTypeConverter& levelConverter) { converter = &levelConverter; }
  void Clear();
  const BubbleColorTypeConverter& Converter() const { return *converter; }

  /// Returns the colours of the bubbles on the rack. In boss levels, returns all colours of the level. The
  /// list is valid until the next call.
  const std::vector<BubbleColor>& Available() const;
  /// Always true for a bubble without a colour.
  bool StillAvailable(BubbleType type) const;
  /// Updates the list of colours on the screen.
  void UpdateVisible();

  /// Returns a random colour that is on the screen, except `exclude`. If the screen has no such colour,
  /// returns RandomAvailable.
  BubbleColor RandomVisible(BubbleColor exclude) const;
  /// Returns a random colour from the rack, or else from the level. Returns `exclude` only if there is no
  /// other colour.
  BubbleColor RandomAvailable(BubbleColor exclude) const;

 private:
  const Rack& rack;
  const BubbleColorTypeConverter* converter = nullptr;
  std::vector<BubbleColor> visibleColors;
  mutable std::vector<BubbleColor> availableColors;  // the result of Available(), kept to avoid allocations
};

}  // namespace QIV::Gameplay
