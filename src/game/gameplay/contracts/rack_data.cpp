#include "game/gameplay/contracts/rack_data.h"

#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"

namespace QIV::Gameplay {

RackData::RackData()
    : chainProbabilities{{1, 100}, {2, 90}, {3, 80}, {4, 50}, {5, 20}, {6, 10}, {7, 0}},
      maxChainCounts{{4, 20}, {5, 10}, {6, 5}, {7, 0}} {}

void RackData::Describe(Engine::Description<RackData>& d) {
  d.Fields<&RackData::version, &RackData::columns, &RackData::rackContent, &RackData::chainProbabilities,
           &RackData::maxChainCounts>();
}

int RackData::Rows() const { return std::min(static_cast<int>(rackContent.size()) / Columns(), MaxRows); }

BubbleData* RackData::Item(int column, int row) {
  // Rows() can be too low, as it takes all rows for equally long. So the row with the index Rows() may exist.
  if (row < 0 || row > Rows()) return nullptr;
  // Odd rows have one field less than the others.
  const int fieldsInRow = Columns() - row % 2, oddRowsAbove = row / 2;
  const int firstColumn = (MaxColumns - Columns()) / 2;  // 0 unless the rack is narrower than others
  const int positionInRow = column - firstColumn;
  if (positionInRow < 0 || positionInRow >= fieldsInRow) return nullptr;
  const int index = row * Columns() - oddRowsAbove + positionInRow;
  if (index >= static_cast<int>(rackContent.size())) return nullptr;
  BubbleData& entry = rackContent[static_cast<std::size_t>(index)];
  return entry.BubbleType() == BubbleType::None ? nullptr : &entry;
}

int RackData::AnimalAmount() {
  if (animalAmount < 0)  // not counted since the last SetContent
    animalAmount =
        static_cast<int>(std::count_if(rackContent.begin(), rackContent.end(), [](const BubbleData& b) {
          return BubbleTypeExtension::IsAnimalRescue(b.BubbleType());
        }));
  return animalAmount;
}

int RackData::GetMaxChainLength(const IntByInt& probabilities) {
  int longest = 1;
  for (auto [length, weight] : probabilities)
    if (weight > 0) longest = std::max(longest, length);
  return longest;
}

void RackData::Clear() {
  for (BubbleData& entry : rackContent) entry.Clear();
}

}  // namespace QIV::Gameplay
