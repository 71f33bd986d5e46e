// Bubbles that cover several fields.
#pragma once
#include "game/gameplay/bubbles/components/bubble_component.h"

namespace QIV::Gameplay::BubbleComponents {

/// The bubble lies in its centre field, with a proxy in each other field that it covers. A match spreads to
/// matching bubbles all around it. When matched, destroyed or dropped, it leaves all its fields.
template <class T>
class BubbleComponentBiggerThan1Bubble : public BubbleComponent<T>, public IBubbleComponentBiggerThan1Bubble {
 public:
  static void Describe(Engine::Description<BubbleComponentBiggerThan1Bubble>& d) {
    d.template Base<BubbleComponent<T>>();
  }
  void Created() override;
  void DestroyProxies() override;

 protected:
  void Initialize() override;
  int OrderOnCover() const override { return 2; }
  virtual int AmountOfFieldsToBeCoveredAccordingToData() const = 0;
  virtual int AmountOfSurroundingFieldsAccordingToData() const = 0;
  /// Does nothing if the field already has a bubble.
  void SpawnProxyOnNeighbourHexField(RackHexField& field, BubbleTemplatesPool& factory);

  std::vector<RackHexField*> surroundingHexFields;  // directly around the bubble; may contain nulls

 private:
  void ReserveFieldLists();
  void AboutToBeMatched(const PendingMatch& match);
  void LeaveTheRack();
  void LeaveCenter(RackHexField& center);
  void PlayPopSound(IBubble*);
  void AboutToBeDestroyed(RackHexField*);
  void ForgetFields();

  RackHexField* centerWhenMatched = nullptr;  // null unless a matched bubble is about to leave the rack
  std::vector<RackHexField*> fieldsOfTheProxies;
  std::vector<IBubble*> proxies;  // in the same order as fieldsOfTheProxies
};

class BubbleComponentBigBubbleData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentBigBubbleData>& d) {
    d.Base<BubbleComponentData>();
  }
};

/// A round bubble. With radius 2 it covers 7 fields, with radius 3 it covers 19.
class BubbleComponentBigBubble : public BubbleComponentBiggerThan1Bubble<BubbleComponentBigBubbleData> {
 public:
  static void Describe(Engine::Description<BubbleComponentBigBubble>& d) {
    d.Base<BubbleComponentBiggerThan1Bubble>().Fields<&BubbleComponentBigBubble::bubbleRadius>();
  }
  int Radius() const { return bubbleRadius; }
  bool CheckIfBubbleFitsOnRack(RackHexField& center) override;
  void ClearOutOverlappingNeighbours(RackHexField& center, const DestroyAction& destroy) override;
  void FillNeighboursWithProxies(RackHexField& center, BubbleTemplatesPool& factory) override;

 private:
  int AmountOfFieldsToBeCoveredAccordingToData() const override;
  int AmountOfSurroundingFieldsAccordingToData() const override;
  int bubbleRadius = 2;
};

class BubbleComponentTriangleBubbleData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentTriangleBubbleData>& d) {
    d.Base<BubbleComponentData>().Fields<&BubbleComponentTriangleBubbleData::f>();
  }
  bool FlatTopped() const { return f; }

 private:
  bool f = false;
};

/// Covers three fields: its own and the two below it, or the two above it if the flat side is on top.
class BubbleComponentTriangleBubble
    : public BubbleComponentBiggerThan1Bubble<BubbleComponentTriangleBubbleData> {
 public:
  static void Describe(Engine::Description<BubbleComponentTriangleBubble>& d) {
    d.Base<BubbleComponentBiggerThan1Bubble>();
  }
  bool CheckIfBubbleFitsOnRack(RackHexField& center) override;
  void ClearOutOverlappingNeighbours(RackHexField& center, const DestroyAction& destroy) override;
  void FillNeighboursWithProxies(RackHexField& center, BubbleTemplatesPool& factory) override;

 private:
  int AmountOfFieldsToBeCoveredAccordingToData() const override { return 3; }
  int AmountOfSurroundingFieldsAccordingToData() const override { return 9; }
};

}  // namespace QIV::Gameplay::BubbleComponents
