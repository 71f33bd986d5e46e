// Bubbles that cover several fields.
#pragma once
#include "game/gameplay/bubbles/components/bubble_component.h"

namespace QIV::Gameplay::BubbleComponents {

/// The bubble itself lies in its centre field, a proxy in each other field that it covers. Matched, it takes
/// along its colour all around; matched, destroyed or dropped, it leaves all its fields.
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
  /// A field that holds a bubble keeps it.
  void SpawnProxyOnNeighbourHexField(RackHexField& field, BubbleTemplatesPool& factory);

  std::vector<RackHexField*> surroundingHexFields;  // just outside; none where the rack ends

 private:
  void AboutToBeMatched(const PendingMatch& match);
  void LeaveTheRack();
  void Popped(IBubble*);
  void AboutToBeDestroyed(RackHexField*);
  void Clear();

  RackHexField* matchedIn = nullptr;  // its centre, until it has left the rack
  std::vector<RackHexField*> fieldsOfTheProxies;
  std::vector<IBubble*> proxies;  // in the field of the same index
};

class BubbleComponentBigBubbleData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentBigBubbleData>& d) {
    d.Base<BubbleComponentData>();
  }
};

/// Round: radius 2 covers 7 fields, radius 3 covers 19.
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

/// Three fields: its own, and the two below it or, with the flat side on top, above it.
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
