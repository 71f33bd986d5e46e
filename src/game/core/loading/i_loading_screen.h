// What the core needs of the loading screen and the letterbox, which stand on a higher floor.
#pragma once
#include <memory>

namespace Vexo {

/// Of a wait that the player sees, from LoadingScreen::Wait.
using SpinnerToken = std::shared_ptr<const void>;

/// While it is active there is no input.
class ILoadingScreen {
 public:
  virtual ~ILoadingScreen() = default;
  /// From the moment it begins to cover the game until it has gone.
  virtual bool IsActive() const = 0;
  virtual bool IsSpinnerActive() const = 0;
};

/// Bars above and below the world, in place of the usual screen, while the camera shows something.
class ILetterBox {
 public:
  virtual ~ILetterBox() = default;
  virtual void ShowLetterBox() = 0;
  virtual void HideLetterBox() = 0;
};

}  // namespace Vexo
