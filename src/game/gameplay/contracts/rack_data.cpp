/*
 * Maps a column and row of the hex rack to an entry in one flat list, and holds the default
 * settings for chains of random colours. The list has no gaps: rows follow one another, and odd
 * rows are one field shorter. Item works out the index from that layout, while the animal count is
 * kept until SetContent replaces the list.
 */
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
  // Rows() doesn't consider that odd rows are one field shorter. So there may be one row more.
  const int lastPossibleRow = Rows();
  if (row < 0 || row > lastPossibleRow) return nullptr;
  const int firstColumn = (MaxColumns - Columns()) / 2;  // 0 unless the rack is narrower than others
  const int positionInRow = column - firstColumn;
  const int fieldsInRow = Columns() - row % 2;
  if (positionInRow < 0 || positionInRow >= fieldsInRow) return nullptr;
  const int oddRowsAbove = row / 2;
  // With 7 columns, column 4 in row 3 is position 2. Rows 0 to 2 hold 7 + 6 + 7 = 20 fields, or 3
  // * 7 - 1, so the index is 22.
  const int fieldsAbove = row * Columns() - oddRowsAbove;
  const int index = fieldsAbove + positionInRow;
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

// Lengths with weight 0 don't count: the default weights give 6, not 7. An empty table gives 1.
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
