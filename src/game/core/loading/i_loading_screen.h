// What the core needs of the loading screen and the letterbox. Both are implemented in ui/.
#pragma once
#include <memory>

namespace Vexo {

/// LoadingScreen::HoldSpinner returns a token. The spinner is visible while the token exists, or until the
/// time-out.
using SpinnerToken = std::shared_ptr<const void>;

/// While the loading screen is active, the game ignores gestures and the back key.
class ILoadingScreen {
 public:
  virtual ~ILoadingScreen() = default;
  /// Whether the loading screen is visible, even if it is still fading in or out.
  virtual bool IsActive() const = 0;
  virtual bool IsSpinnerActive() const = 0;
};

/// Two bars, above and below the view, which are shown instead of the main screen during a camera flight.
class ILetterBox {
 public:
  virtual ~ILetterBox() = default;
  virtual void ShowLetterBox() = 0;
  virtual void HideLetterBox() = 0;
};

}  // namespace Vexo
