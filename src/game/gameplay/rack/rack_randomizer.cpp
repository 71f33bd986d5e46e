#include "game/gameplay/rack/rack_randomizer.h"

#include "engine/system/settings.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using HexOrientation::Direction;

int RackRandomizer::Initialize(RackData& newData, const BubbleColorTypeConverter& newConverter) {
  if (data) throw std::logic_error("The RackRandomizer is already initialized!");
  data = &newData;
  converter = &newConverter;
  chainProbabilities = newData.ChainProbabilities();
  maxChainCounts = newData.MaxChainCounts();  // counted down as chains are made
  maxChainLength = RackData::GetMaxChainLength(chainProbabilities);
  pendingSetups.clear();

  int ceiling = 0;
  const int rows = newData.Rows() + InitialBufferRows;
  for (currentRow = -1; currentRow + 1 < rows;) {
    ++currentRow;
    if (BuildRow(currentRow)) ceiling = currentRow;
  }
  for (std::size_t i = pendingSetups.size(); i-- > 0;) {
    const PendingSetup& w = pendingSetups[i];
    if (!w.big || !w.field->CurrentBubble()) continue;
    if (w.big->CheckIfBubbleFitsOnRack(*w.field))
      w.big->FillNeighboursWithProxies(*w.field, rack.BubblePool());
    else
      Engine::Log::Error("Level data contains bigger than one radius bubble that doesn't fit in the rack");
  }
  for (std::size_t i = pendingSetups.size(); i-- > 0;)
    if (pendingSetups[i].anchor) pendingSetups[i].anchor->RackHasBeenConstructed();
  rack.FindLowestNotEmptyRow();
  ResolveRandomBubbles();
  return ceiling;
}

void RackRandomizer::Clear() {
  if (data) data->Clear();
  data = nullptr;
  converter = nullptr;
  currentRow = 0;
}

RackHexField& RackRandomizer::BuildField(int column, int row) {
  RackHexField& field = rack.TakeField();
  const float width = field.Width(), distance = HexMath::GetRowDistance(field.Height());
  const float left = -HexMath::evenColumns * width / 2 + width / 2 + (row % 2 ? width / 2 : 0);
  field.Object().SetParent(&rack.Object(), false);
  field.GetTransform().SetLocalPosition(
      {left + static_cast<float>(column) * width, -width / 2 - distance * static_cast<float>(row), 0});
  field.Initialize(rack, column, row);
  auto link = [&](Direction d, int x, int y) {
    if (RackHexField* neighbour = rack.Item(x, y)) field.SetNeighbour(d, *neighbour);
  };
  const int above = row % 2 ? column : column - 1;
  link(Direction::Left, column - 1, row);
  link(Direction::UpLeft, above, row - 1);
  link(Direction::UpRight, above + 1, row - 1);
  return field;
}

bool RackRandomizer::BuildRow(int row) {
  int runs = 0;
  bool inRun = false;
  for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
    RackHexField& field = BuildField(column, row);
    BubbleData* entry = data && row < data->Rows() ? data->Item(column, row) : nullptr;
    const auto made =
        entry ? rack.BubblePool().GetBubble(entry, {0, 0, 0}, &field) : BubbleTemplatesPool::Made{};
    if (made.bubble) {
      field.AssignBubble(made.bubble, {.reposition = true});
      if (made.isBiggerThan1 || made.isAnchor)
        pendingSetups.push_back({&field,
                                 made.isBiggerThan1
                                     ? made.bubble->GetBubbleComponent<IBubbleComponentBiggerThan1Bubble>()
                                     : nullptr,
                                 made.isAnchor ? made.bubble->GetBubbleComponent<IAnchorPoint>() : nullptr});
    }
    field.CheckNeighbours(nullptr, true);
    if (made.bubble && !inRun) ++runs;
    inRun = made.bubble != nullptr;
  }
  return runs == 1;
}

void RackRandomizer::ResolveRandomBubbles() {
  constexpr std::string_view direction = "resolveRandomsFromBottomUp";
  if (!Engine::Settings::Has(direction)) Engine::Settings::SetInt(direction, 1);
  const bool bottomUp = Engine::Settings::Int(direction) > 0;
  std::vector<Vexo::ProbabilityRangeElement<BubbleColor>> elements;
  for (int slot = 1; slot <= converter->AmountOfColorTypesAvailableInThisLevel(); ++slot)
    elements.push_back({converter->Convert(static_cast<BubbleType>(slot))});
  colors.Initialize(std::move(elements));
  const int rows = data->Rows();
  for (int i = 0; i < rows; ++i) {
    const int row = bottomUp ? rows - 1 - i : i;
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
      if (RackHexField* field = rack.Item(column, row); field && field->CurrentBubble())
        ResolveRandomBubble(*field);
  }
}

// Weighs each colour by the length of the chain that it would make. Chains that the level forbids get no
// weight.
void RackRandomizer::ResolveRandomBubble(RackHexField& field) {
  auto* coloured = dynamic_cast<IColoredBubble*>(field.CurrentBubble());
  const BubbleType type = field.CurrentBubbleType();
  if (!coloured || !BubbleTypeExtension::IsRandom(type)) {
    field.CheckNeighbours();
    return;
  }
  adjacentTypesCounter.Reset();
  field.CheckNeighbours(&adjacentTypesCounter);
  auto neighbours = [this](int slot) {
    int size = 0;
    for (const auto [kind, count] : adjacentTypesCounter)  // `kind` is the type of the chain's first bubble
      if (BubbleTypeExtension::UnitDigit(kind) == slot) size += count;
    return size;
  };
  const int slots = converter->AmountOfColorTypesAvailableInThisLevel();
  for (int slot = 1; slot <= slots; ++slot) {
    const int chain = neighbours(slot) + 1;
    int weight = 0, budget = 1;
    chainProbabilities.TryGetValue(chain, weight);
    if (maxChainCounts.ContainsKey(chain)) budget = maxChainCounts[chain];
    if (budget < 1 || chain > maxChainLength) weight = 0;
    colors.ChangeProbabilityForElement(weight, converter->Convert(static_cast<BubbleType>(slot)));
  }
  Engine::Random& random = Engine::Random::Rules();
  const BubbleColor color = colors.ElementsAvailable()
                                ? colors.GetRandomElement(random)
                                : converter->Convert(static_cast<BubbleType>(random.Int(1, slots + 1)));
  coloured->SwitchColor(color, converter->Convert(type, color));

  const int before = neighbours(static_cast<int>(converter->Convert(color)));
  field.CheckNeighbours();
  const int after = rack.Clusters().GetClusterSize(field.ClusterID());
  // The chain has grown, so it counts towards the limit for its new length, and no longer for its old one.
  if (int* budget = maxChainCounts.Find(before)) ++*budget;
  if (int* budget = maxChainCounts.Find(after)) --*budget;
}

}  // namespace QIV::Gameplay
