// The way out of a level.
#pragma once

namespace QIV {
class IGameService;
}

namespace QIV::UI {

class UIHelper {
 public:
  /// Asks first, unless no bubble has been shot yet.
  static void QuitGameplay(IGameService& game);
  static void ConfirmedQuitGameplay(IGameService& game);
};

}  // namespace QIV::UI
