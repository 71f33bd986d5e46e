// Lets SocialAccount open screens without including their code.
#pragma once
#include <functional>

namespace QIV::Backend {

class IAccountScreens {
 public:
  virtual ~IAccountScreens() = default;
  /// Asks whether to load the progress of the Facebook account or to keep the player's own. The dialog closes
  /// before it calls `restore` or `cancel`. It may also close without calling either.
  virtual void ShowConflict(std::function<void()> restore, std::function<void()> cancel) = 0;
  virtual bool IsStartScreenShowing() const = 0;
  /// Shows the loading screen while the island loads, and for 3 frames more.
  virtual void LoadActiveIsland() = 0;
};

}  // namespace QIV::Backend
