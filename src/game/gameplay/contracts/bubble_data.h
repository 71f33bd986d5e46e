// The data that a level has for each of its bubbles.
#pragma once
#include <optional>

#include "engine/assets/asset.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay {

/// Settings of one kind of component. Don't change them during a level, because several bubbles can share
/// them. Level files use short names: "Wheel" means BubbleComponentWheelData. AfterRead can throw on invalid
/// values.
class BubbleComponentData : public Engine::Resource {
 public:
  static void Describe(Engine::Description<BubbleComponentData>& d) { d.Base<Resource>(); }
};
using BubbleComponentDataList = std::vector<Engine::Asset<BubbleComponentData>>;

/// A bubble's type, and the settings of its components. Usually belongs to the level or the hopper.
/// SetBubbleType changes the type until Clear is called.
class BubbleData {
 public:
  static void Describe(Engine::Description<BubbleData>& d);
  BubbleData() = default;
  explicit BubbleData(QIV::Gameplay::BubbleType type, BubbleComponentDataList components = {})
      : bt(type), bcd(std::move(components)) {}

  QIV::Gameplay::BubbleType BubbleType() const { return changeableBubbleType.value_or(bt); }
  void SetBubbleType(QIV::Gameplay::BubbleType type) { changeableBubbleType = type; }
  QIV::Gameplay::BubbleType OriginalBubbleType() const { return bt; }
  float LaunchDelay() const { return launchDelay; }  // seconds
  const BubbleComponentDataList& BubbleComponentData() const { return bcd; }
  void Clear() { changeableBubbleType.reset(); }

 private:
  QIV::Gameplay::BubbleType bt = QIV::Gameplay::BubbleType::None;
  std::optional<QIV::Gameplay::BubbleType> changeableBubbleType;
  float launchDelay = 0;
  BubbleComponentDataList bcd;
};

}  // namespace QIV::Gameplay
