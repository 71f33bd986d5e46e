// Builds a level's rack and gives its random bubbles their colours.
#pragma once
#include "game/gameplay/contracts/bubble_color_type_converter.h"
#include "game/gameplay/contracts/rack_data.h"
#include "game/util/probability_range.h"

namespace QIV::Gameplay {

class IAnchorPoint;
class IBubbleComponentBiggerThan1Bubble;
class Rack;
class RackHexField;

class RackRandomizer {
 public:
  static constexpr int InitialBufferRows = 5;  // empty rows below those of the level

  explicit RackRandomizer(Rack& rack) : rack(rack) {}

  /// Returns the lowest row whose bubbles have no gap between them. It may become the anchor proxy row.
  int Initialize(RackData& data, const BubbleColorTypeConverter& converter);
  void AddEmptyRow() { BuildRow(++currentRow); }
  int CurrentRow() const { return currentRow; }  // the last one built
  void Clear();

 private:
  /// A big bubble or an anchor that is set up when all fields exist.
  struct PendingSetup {
    RackHexField* field;
    IBubbleComponentBiggerThan1Bubble* big;
    IAnchorPoint* anchor;
  };
  /// Returns whether the row has bubbles, and no gap between them.
  bool BuildRow(int row);
  RackHexField& BuildField(int column, int row);
  void ResolveRandomBubbles();
  void ResolveRandomBubble(RackHexField& field);

  Rack& rack;
  RackData* data = nullptr;
  const BubbleColorTypeConverter* converter = nullptr;
  int currentRow = 0;
  std::vector<PendingSetup> pendingSetups;

  RackData::IntByInt chainProbabilities, maxChainCounts;
  int maxChainLength = 0;
  Vexo::ProbabilityRange<BubbleColor> colors;
  BubbleTypeCounter adjacentTypesCounter;
};

}  // namespace QIV::Gameplay
