#pragma once

namespace QIV::Gameplay {

/// Part of a level that is made ready for the next one instead of being made anew.
class IGameplayComponent {
 public:
  virtual ~IGameplayComponent() = default;
  virtual void Clear() = 0;
};

}  // namespace QIV::Gameplay
