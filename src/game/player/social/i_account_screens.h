// How the linking of an account reaches the screens, which stand above it.
#pragma once
#include <functional>

namespace QIV::Backend {

class IAccountScreens {
 public:
  virtual ~IAccountScreens() = default;
  /// The Facebook account has a game of its own: the player takes that one, or goes on with this one. The
  /// dialog closes itself before it calls back, and may close without an answer.
  virtual void ShowConflict(std::function<void()> restore, std::function<void()> cancel) = 0;
  virtual bool IsStartScreenShowing() const = 0;
  /// Behind the loading screen, which opens again 3 frames after it is there.
  virtual void LoadActiveIsland() = 0;
};

}  // namespace QIV::Backend
