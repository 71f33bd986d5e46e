// Converts between a level's colours and the bubble types, which name a place in its list of colours.
#pragma once
#include <span>
#include <vector>

#include "game/collections/dictionary.h"
#include "game/gameplay/contracts/bubble_type_extension.h"

namespace QIV::Gameplay {

/// One for the whole process, refilled for each level.
class BubbleColorTypeConverter {
 public:
  BubbleColorTypeConverter() { SetColors({}); }
  explicit BubbleColorTypeConverter(std::span<const BubbleColor> colors) { SetColors(colors); }

  /// The order of the list makes the places; a colour named twice takes the first. The same list again costs
  /// nothing.
  void SetColors(std::span<const BubbleColor> colors);
  const std::vector<BubbleColor>& AvailableBubbleColorsInThisLevel() const { return available; }
  int AmountOfColorTypesAvailableInThisLevel() const { return typesByColor.Count() - 2; }

  /// The plain type of a colour; None for a colour that the level has not.
  BubbleType Convert(BubbleColor color) const;
  BubbleColor Convert(BubbleType type) const;
  /// The same kind in another colour; None when the level has not that colour.
  BubbleType Convert(BubbleType type, BubbleColor color) const;

  static bool EqualColors(BubbleType a, BubbleType b) {
    return BubbleTypeExtension::IsColored(a) &&
           BubbleTypeExtension::UnitDigit(a) == BubbleTypeExtension::UnitDigit(b);
  }
  /// Random kinds and those without a colour are valid in every level.
  bool CheckIfBubbleTypeIsValidForThisLevel(BubbleType type, bool typeNoneIsValid = true) const;
  bool CheckIfBubbleTypeIsAColor(BubbleType type, bool randomIsNotAColor = false,
                                 bool thisColorShouldBeAllowedInThisLevel = true) const;

 private:
  Vexo::GCFree::Dictionary<BubbleType, BubbleColor> colorsByType{8};
  Vexo::GCFree::Dictionary<BubbleColor, BubbleType> typesByColor{8};
  std::vector<BubbleColor> available;
};

/// Begins with its usual keys at 0; others join when they are counted. A reset keeps them all.
template <class K>
class BubbleCounter : public Vexo::GCFree::Dictionary<K, int> {
 public:
  void Reset() {
    for (int i = 0; i < this->Count(); ++i) this->SetValueAtIndex(i, 0);
  }

 protected:
  BubbleCounter() : Vexo::GCFree::Dictionary<K, int>(48) {}
  void BeginWith(std::initializer_list<K> keys) {
    for (const K key : keys) this->Add(key, 0);
  }
};
struct BubbleTypeCounter : BubbleCounter<BubbleType> {
  BubbleTypeCounter();
};
struct BubbleColorCounter : BubbleCounter<BubbleColor> {
  BubbleColorCounter();
};

}  // namespace QIV::Gameplay
