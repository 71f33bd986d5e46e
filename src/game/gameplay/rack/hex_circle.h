// Visits the fields around a field, ring by ring. Keep the order of the visits: it decides how wheels turn,
// and which fields are chosen at random.
#pragma once
#include <functional>
#include <iterator>
#include <memory>
#include <vector>

#include "game/util/random_range_generator.h"

namespace QIV::Gameplay {

class RackHexField;

/// Ring 1 is only the centre field. Ring 2 is its 6 neighbours, ring 3 the 12 fields around these, and so on.
/// Each place has an index: 0 for the centre, and then clockwise around each ring, starting at the left.
/// Places outside the rack are skipped.
class HexCircle {
 public:
  static constexpr int centerID = 0;
  static int GetMaxIDForCircle(int radius) { return radius < 1 ? 0 : 3 * radius * (radius - 1); }
  static int GetMinIDForCircle(int radius) { return radius <= 1 ? 0 : GetMaxIDForCircle(radius - 1) + 1; }

  /// All fields from the centre to ring `radius`.
  static HexCircle Filled(RackHexField& center, int radius) { return {center, 1, radius}; }
  /// All fields from ring `minRadius` to ring `maxRadius`.
  static HexCircle Hollow(RackHexField& center, int minRadius, int maxRadius) {
    return {center, minRadius, maxRadius};
  }
  static HexCircle Ring(RackHexField& center, int radius) { return {center, radius, radius}; }
  ~HexCircle();
  HexCircle(const HexCircle&) = delete;
  HexCircle& operator=(const HexCircle&) = delete;

  /// Goes on to the next field, ring by ring. Returns false after the last one.
  bool MoveToNextField();
  RackHexField& Current() const;
  int IndexOfCurrent() const { return indexOfCurrent; }
  void Reset();

  /// Selects up to `amountOfFields` random fields that hold a bubble or, if `occupiedField` is false, that
  /// are empty. Returns how many it found. Call MoveToNextSelectedRandomField to visit them.
  int SelectRandomFieldsInRange(int amountOfFields, bool occupiedField, bool onlyVisibleFields = false);
  int SelectRandomFieldsInRange(int amountOfFields, const std::function<bool(const RackHexField&)>& selector,
                                bool onlyVisibleFields = false);
  bool MoveToNextSelectedRandomField();

  class Iterator {
   public:
    explicit Iterator(HexCircle& circle) : circle(circle) { ++*this; }
    RackHexField& operator*() const { return circle.Current(); }
    Iterator& operator++() {
      hasCurrent = circle.MoveToNextField();
      return *this;
    }
    bool operator==(std::default_sentinel_t) const { return !hasCurrent; }

   private:
    HexCircle& circle;
    bool hasCurrent = false;
  };
  Iterator begin() {
    Reset();
    return Iterator(*this);
  }
  std::default_sentinel_t end() const { return {}; }

 private:
  HexCircle(RackHexField& center, int minRadius, int maxRadius);
  void EnterNextRing();
  void AddRingAroundCenter();
  void AddEverySecondSide();
  void AddSidesBetween();
  bool HasNextRing() const;
  bool RingIsFinished() const { return nextInRing == lists->ring.size(); }
  // The ring number `radius` has six sides of `radius - 1` steps, because ring 1 is only the centre.
  int SideLength() const { return radius - 1; }
  int RingLength() const { return 6 * SideLength(); }
  RackHexField* FieldOnRing(int positionOnRing) const;
  bool AddField(int positionOnRing);
  void AddSide(int firstPosition, int direction);

  struct IndexedField {
    RackHexField* field;
    int index;
  };
  /// Reused by later walks, to avoid allocations.
  struct Lists {
    std::vector<IndexedField> ring;    // the fields of the current ring, in the order in which to visit them
    std::vector<bool> isInRing;        // for each position on the current ring
    std::vector<int> selectedIndices;  // ascending
  };
  struct UnusedLists {
    std::vector<std::unique_ptr<Lists>> all;
  };
  std::unique_ptr<Lists> lists;
  RackHexField& center;
  int minRadius, maxRadius;
  int radius = 0;  // of the current ring
  std::size_t nextInRing = 0;
  RackHexField* current = nullptr;
  int indexOfCurrent = 0;
};

}  // namespace QIV::Gameplay
