// Which colours are on the rack, and a random one of them.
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

  /// On the rack now; against a boss all that the level has. Good until the next call.
  const std::vector<BubbleColor>& Available() const;
  /// A bubble without a colour is never missing.
  bool StillAvailable(BubbleType type) const;
  /// Looks which colours are on the screen.
  void FindVisible();

  /// Among those on the screen, and from those on the rack when none is left there.
  BubbleColor RandomVisible(BubbleColor exclude) const;
  /// Where only the excluded one is left, it is that.
  BubbleColor RandomAvailable(BubbleColor exclude) const;

 private:
  const Rack& rack;
  const BubbleColorTypeConverter* converter = nullptr;
  std::vector<BubbleColor> visible;
  mutable std::vector<BubbleColor> available;  // scratch
};

}  // namespace QIV::Gameplay
