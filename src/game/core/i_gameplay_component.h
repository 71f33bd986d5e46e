#pragma once

namespace QIV::Gameplay {

/// A part of the level that is cleared and reused for the next level.
class IGameplayComponent {
 public:
  virtual ~IGameplayComponent() = default;
  virtual void Clear() = 0;
};

}  // namespace QIV::Gameplay
