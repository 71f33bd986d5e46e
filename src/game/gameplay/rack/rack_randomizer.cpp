#include "game/gameplay/rack/rack_randomizer.h"

#include "engine/system/settings.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using HexOrientation::Direction;

namespace {
/// Puts a new field into the cluster of a neighbour that matches it, or into a new one.
void AssignFirstCluster(RackHexField& field) {
  field.CheckNeighbours(/*counter=*/nullptr, /*initialCheck=*/true);
}
}  // namespace

int RackRandomizer::Initialize(RackData& newData, const BubbleColorTypeConverter& newConverter) {
  if (data) throw std::logic_error("The RackRandomizer is already initialized!");
  data = &newData;
  converter = &newConverter;
  chainProbabilities = newData.ChainProbabilities();
  remainingChains = newData.MaxChainCounts();
  maxChainLength = RackData::GetMaxChainLength(chainProbabilities);
  pendingSetups.clear();

  int lowestRowWithoutGap = 0;  // row 0 is the top, so the lowest row has the highest number
  const int rows = newData.Rows() + InitialBufferRows;
  for (int row = 0; row < rows; ++row) {
    BuildRow(row);
    if (HasBubblesWithoutGap(row)) lowestRowWithoutGap = row;
  }
  SetUpBigBubblesAndAnchors();
  rack.UpdateLowestNotEmptyRow();
  ResolveRandomBubbles();
  return lowestRowWithoutGap;
}

void RackRandomizer::SetUpBigBubblesAndAnchors() {
  // Begins with the lowest bubbles. So where two big bubbles overlap, the lower one gets the fields.
  std::ranges::reverse(pendingSetups);
  for (const auto& [field, bigBubble, anchor] : pendingSetups) {
    if (!bigBubble || !field->CurrentBubble()) continue;
    // Puts placeholders ("proxies") into the other fields that the bubble covers.
    if (bigBubble->CheckIfBubbleFitsOnRack(*field))
      bigBubble->FillNeighboursWithProxies(*field, rack.BubblePool());
    else
      Engine::Log::Error("Level data contains bigger than one radius bubble that doesn't fit in the rack");
  }
  // Anchors search for all bubbles that are connected to them. So the rack must be complete.
  for (const PendingSetup& setup : pendingSetups)
    if (setup.anchor) setup.anchor->RackHasBeenConstructed();
}

void RackRandomizer::Clear() {
  if (data) data->Clear();
  data = nullptr;
  converter = nullptr;
  currentRow = 0;
}

RackHexField& RackRandomizer::BuildField(int column, int row) {
  RackHexField& field = rack.AddField();
  const float width = field.Width(), rowDistance = HexMath::GetRowDistance(field.Height());
  // Rows with an even index are centred. The others begin half a field further right.
  const float firstX = -HexMath::columnsInEvenRows * width / 2 + width / 2 + (row % 2 ? width / 2 : 0);
  // Bubbles are round, and as wide as a field. So those of the first row touch the top of the rack.
  const float firstY = -width / 2;
  field.Object().SetParent(&rack.Object(), false);
  field.GetTransform().SetLocalPosition(
      {firstX + static_cast<float>(column) * width, firstY - rowDistance * static_cast<float>(row), 0});
  field.Initialize(rack, column, row);
  auto linkNeighbour = [&](Direction direction, int neighbourColumn, int neighbourRow) {
    if (RackHexField* neighbour = rack.Item(neighbourColumn, neighbourRow))
      field.SetNeighbour(direction, *neighbour);
  };
  const int upLeftColumn = row % 2 ? column : column - 1;
  linkNeighbour(Direction::Left, column - 1, row);
  linkNeighbour(Direction::UpLeft, upLeftColumn, row - 1);
  linkNeighbour(Direction::UpRight, upLeftColumn + 1, row - 1);
  return field;
}

void RackRandomizer::BuildRow(int row) {
  currentRow = row;
  for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
    RackHexField& field = BuildField(column, row);
    BubbleData* bubbleData = data && row < data->Rows() ? data->Item(column, row) : nullptr;
    if (bubbleData) PlaceBubble(field, bubbleData);
    AssignFirstCluster(field);
  }
}

void RackRandomizer::PlaceBubble(RackHexField& field, BubbleData* bubbleData) {
  const auto [bubble, isBig, isAnchor] = rack.BubblePool().GetBubble(bubbleData, {0, 0, 0}, &field);
  if (!bubble) return;
  field.AssignBubble(bubble, {.reposition = true});
  if (!isBig && !isAnchor) return;
  // SetUpBigBubblesAndAnchors needs these bubbles when all fields exist.
  pendingSetups.push_back(
      {.field = &field,
       .bigBubble = isBig ? bubble->GetBubbleComponent<IBubbleComponentBiggerThan1Bubble>() : nullptr,
       .anchor = isAnchor ? bubble->GetBubbleComponent<IAnchorPoint>() : nullptr});
}

bool RackRandomizer::HasBubblesWithoutGap(int row) const {
  int runs = 0;  // of bubbles side by side
  bool isInRun = false;
  for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
    const bool hasBubble = rack.Item(column, row)->CurrentBubble() != nullptr;
    if (hasBubble && !isInRun) ++runs;
    isInRun = hasBubble;
  }
  return runs == 1;
}

void RackRandomizer::ResolveRandomBubbles() {
  constexpr std::string_view bottomUpSetting = "resolveRandomsFromBottomUp";
  // Stores the default, so that the setting can be found and changed.
  if (!Engine::Settings::Has(bottomUpSetting)) Engine::Settings::SetInt(bottomUpSetting, 1);
  const bool isBottomUp = Engine::Settings::Int(bottomUpSetting) > 0;
  // The colours of a level have the types Color1, Color2 and so on. Their weights are set for each bubble.
  std::vector<Vexo::ProbabilityRangeElement<BubbleColor>> colors;
  for (int colorNumber = 1; colorNumber <= converter->AmountOfColorTypesAvailableInThisLevel(); ++colorNumber)
    colors.push_back({converter->Convert(static_cast<BubbleType>(colorNumber))});
  weightedColors.Initialize(std::move(colors));
  const int rows = data->Rows();
  for (int i = 0; i < rows; ++i) {
    const int row = isBottomUp ? rows - 1 - i : i;
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
      if (RackHexField* field = rack.Item(column, row); field && field->CurrentBubble())
        ResolveRandomBubble(*field);
  }
}

void RackRandomizer::ResolveRandomBubble(RackHexField& field) {
  auto* coloredBubble = dynamic_cast<IColoredBubble*>(field.CurrentBubble());
  const BubbleType type = field.CurrentBubbleType();
  const bool needsColor = coloredBubble && BubbleTypeExtension::IsRandom(type);
  if (!needsColor) return field.JoinMatchingNeighbours();
  CountAdjacentTypes(field);
  UpdateColorWeights();
  const BubbleColor color = ChooseColor();
  coloredBubble->SwitchColor(color, converter->Convert(type, color));
  JoinChain(field, color);
}

void RackRandomizer::CountAdjacentTypes(RackHexField& field) {
  adjacentTypesCounter.Reset();
  field.CheckNeighbours(&adjacentTypesCounter);
}

BubbleColor RackRandomizer::ChooseColor() {
  Engine::Random& random = Engine::Random::Gameplay();
  if (weightedColors.ElementsAvailable()) return weightedColors.GetRandomElement(random);
  // All colours have the weight 0, so any colour of the level will do.
  const int colorCount = converter->AmountOfColorTypesAvailableInThisLevel();
  return converter->Convert(static_cast<BubbleType>(random.Int(1, colorCount + 1)));
}

/// Adds the bubble, which has just got its colour, to the chain of this colour around it. The chain now
/// counts towards the limit for its new length, and no longer for its old one.
void RackRandomizer::JoinChain(RackHexField& field, BubbleColor color) {
  const int oldLength = CountAdjacentBubbles(static_cast<int>(converter->Convert(color)));
  field.JoinMatchingNeighbours();
  const int newLength = rack.Clusters().GetClusterSize(field.ClusterID());
  if (int* remaining = remainingChains.Find(oldLength)) ++*remaining;
  if (int* remaining = remainingChains.Find(newLength)) --*remaining;
}

/// Weighs each colour by the length of the chain (the cluster of one colour) that the bubble would make with
/// it. Colours whose chain the level forbids get no weight.
void RackRandomizer::UpdateColorWeights() {
  const int colorCount = converter->AmountOfColorTypesAvailableInThisLevel();
  for (int colorNumber = 1; colorNumber <= colorCount; ++colorNumber) {
    const int chainLength = CountAdjacentBubbles(colorNumber) + 1;
    const int* remaining = remainingChains.Find(chainLength);
    const bool isForbidden = chainLength > maxChainLength || (remaining && *remaining < 1);
    int weight = 0;
    if (!isForbidden) chainProbabilities.TryGetValue(chainLength, weight);
    weightedColors.ChangeProbabilityForElement(weight,
                                               converter->Convert(static_cast<BubbleType>(colorNumber)));
  }
}

/// Counts the bubbles of this colour in all clusters that touch the current field.
int RackRandomizer::CountAdjacentBubbles(int colorNumber) const {
  int count = 0;
  for (const auto [type, clusterSize] : adjacentTypesCounter)  // `type` is that of the cluster's first bubble
    if (BubbleTypeExtension::UnitDigit(type) == colorNumber) count += clusterSize;
  return count;
}

}  // namespace QIV::Gameplay
