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

BubbleData* RackData::Item(int x, int y) {
  if (Columns() < MaxColumns) {
    const int first = (MaxColumns - Columns()) / 2;
    // An odd row has one field less: don't read on into the next row.
    if (x < first || x >= first + Columns() - (y % 2)) return nullptr;
    x -= first;
  }
  // y >> 1 is the number of odd rows above, which have one field less.
  const int index = x + y * Columns() - (y >> 1);
  // Rows() can be too low, as it takes all rows for equally long. So the row with the index Rows() may exist.
  if (x < 0 || y < 0 || y > Rows() || index >= static_cast<int>(rackContent.size())) return nullptr;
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
