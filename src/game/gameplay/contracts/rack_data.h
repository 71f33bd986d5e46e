// A level's rack: which bubble hangs where, and how random colours are chosen.
#pragma once
#include "game/collections/dictionary.h"
#include "game/gameplay/contracts/bubble_data.h"

namespace QIV::Gameplay {

class RackData {
 public:
  static constexpr int MaxColumns = 11, MaxRows = 500, MinRows = 12;
  using IntByInt = Vexo::GCFree::IntByInt;

  static void Describe(Engine::Description<RackData>& d);
  RackData();

  int Columns() const { return std::clamp(columns, 1, MaxColumns); }
  int Rows() const;
  static int GetColumnAmountByRow(int row) { return row % 2 ? 10 : 11; }
  /// Returns null for an empty field. A rack with fewer than 11 columns is centred: the first of 7 columns
  /// has the index 2.
  BubbleData* Item(int column, int row);
  int AnimalAmount();
  /// Weights for the choice of random colours. Key: the length of the chain that a colour would make. Value:
  /// the weight of this colour.
  const IntByInt& ChainProbabilities() const { return chainProbabilities; }
  void SetChainProbabilities(IntByInt value) { chainProbabilities = std::move(value); }
  /// Key: the length of a chain. Value: how many chains of this length the random colours may make.
  const IntByInt& MaxChainCounts() const { return maxChainCounts; }
  void SetMaxChainCounts(IntByInt value) { maxChainCounts = std::move(value); }
  static int GetMaxChainLength(const IntByInt& probabilities);
  /// Resets the bubble types that have changed during the level.
  void Clear();

  /// Row after row: 11 fields in even rows, 10 in odd rows. Empty fields have BubbleType::None.
  void SetContent(std::vector<BubbleData> content) { rackContent = std::move(content), animalAmount = -1; }
  const std::vector<BubbleData>& Content() const { return rackContent; }

 private:
  int version = 2, animalAmount = -1, columns = MaxColumns;
  std::vector<BubbleData> rackContent;
  IntByInt chainProbabilities, maxChainCounts;
};

}  // namespace QIV::Gameplay
