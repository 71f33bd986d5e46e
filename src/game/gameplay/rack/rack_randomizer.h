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

  /// Builds the rack of a level. Returns the lowest row whose bubbles have no gap between them.
  int Initialize(RackData& data, const BubbleColorTypeConverter& converter);
  void AddEmptyRow() { BuildRow(currentRow + 1); }
  int CurrentRow() const { return currentRow; }  // the last one built
  void Clear();

 private:
  /// A big bubble or an anchor that is set up when all fields exist.
  struct PendingSetup {
    RackHexField* field;
    IBubbleComponentBiggerThan1Bubble* bigBubble;
    IAnchorPoint* anchor;
  };
  void BuildRow(int row);
  /// Adds a field to the rack, and links it to the neighbours that exist already: on its left and above it.
  RackHexField& BuildField(int column, int row);
  void PlaceBubble(RackHexField& field, BubbleData* bubbleData);
  bool HasBubblesWithoutGap(int row) const;
  void SetUpBigBubblesAndAnchors();
  /// Gives a colour to each bubble whose colour the level leaves open.
  void ResolveRandomBubbles();
  /// Chooses the bubble's colour, unless the level sets it. The colour depends on the chain that it would
  /// make: a chain is a cluster of one colour, and long ones are rare.
  void ResolveRandomBubble(RackHexField& field);
  /// Counts the bubbles in the clusters around the field, for each type of bubble.
  void CountAdjacentTypes(RackHexField& field);
  void UpdateColorWeights();
  BubbleColor ChooseColor();
  void JoinChain(RackHexField& field, BubbleColor color);
  int CountAdjacentBubbles(int colorNumber) const;

  Rack& rack;
  RackData* data = nullptr;
  const BubbleColorTypeConverter* converter = nullptr;
  int currentRow = 0;
  std::vector<PendingSetup> pendingSetups;

  // A chain is a cluster of bubbles of one colour.
  RackData::IntByInt chainProbabilities;  // by the chain's length
  RackData::IntByInt remainingChains;     // how many more chains of each length are allowed
  int maxChainLength = 0;
  Vexo::ProbabilityRange<BubbleColor> weightedColors;
  BubbleTypeCounter adjacentTypesCounter;  // sizes of the clusters around the current field
};

}  // namespace QIV::Gameplay
