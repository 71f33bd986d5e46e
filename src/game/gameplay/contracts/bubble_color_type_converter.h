// Converts between colours and bubble types: Color2, for instance, is the second colour in the level's list.
#pragma once
#include <span>
#include <vector>

#include "game/collections/dictionary.h"
#include "game/gameplay/contracts/bubble_type_extension.h"

namespace QIV::Gameplay {

/// All levels share one converter. SetColors is called for each level.
class BubbleColorTypeConverter {
 public:
  BubbleColorTypeConverter() { SetColors({}); }
  explicit BubbleColorTypeConverter(std::span<const BubbleColor> colors) { SetColors(colors); }

  /// The first colour in the list gets the type Color1, the next one Color2, and so on. Skips repeated
  /// colours. Cheap if the list hasn't changed.
  void SetColors(std::span<const BubbleColor> colors);
  const std::vector<BubbleColor>& AvailableBubbleColorsInThisLevel() const { return availableColors; }
  int AmountOfColorTypesAvailableInThisLevel() const {
    return typesByColor.Count() - 2;  // None and Random aren't colours
  }

  /// Returns the plain type of a colour, or None if the level lacks that colour.
  BubbleType Convert(BubbleColor color) const;
  BubbleColor Convert(BubbleType type) const;
  /// Returns the same kind in another colour, or None if the level lacks that colour.
  BubbleType Convert(BubbleType type, BubbleColor color) const;

  static bool EqualColors(BubbleType a, BubbleType b) {
    return BubbleTypeExtension::IsColored(a) &&
           BubbleTypeExtension::UnitDigit(a) == BubbleTypeExtension::UnitDigit(b);
  }
  /// Returns false if the type has a colour that the level lacks.
  bool CheckIfBubbleTypeIsValidForThisLevel(BubbleType type, bool typeNoneIsValid = true) const;
  bool CheckIfBubbleTypeIsAColor(BubbleType type, bool randomIsNotAColor = false,
                                 bool thisColorShouldBeAllowedInThisLevel = true) const;

 private:
  Vexo::GCFree::Dictionary<BubbleType, BubbleColor> colorsByType{8};
  Vexo::GCFree::Dictionary<BubbleColor, BubbleType> typesByColor{8};
  std::vector<BubbleColor> availableColors;
};

/// Counts bubbles by type or colour. Reset sets all counts to 0, but keeps the keys.
template <class K>
class BubbleCounter : public Vexo::GCFree::Dictionary<K, int> {
 public:
  void Reset() {
    for (int i = 0; i < this->Count(); ++i) this->SetValueAtIndex(i, 0);
  }

 protected:
  BubbleCounter() : Vexo::GCFree::Dictionary<K, int>(48) {}
  void AddZeroCounts(std::initializer_list<K> keys) {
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
