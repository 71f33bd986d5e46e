// What the core asks of the screens that stand above it.
#pragma once

namespace Vexo {

/// While it covers the game, nobody hears of fingers and keys.
class ILoadingScreen {
 public:
  virtual ~ILoadingScreen() = default;
  /// The curtain: from the moment it begins to close until it is open again.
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
