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
  /// To the collection event's screen if the level came from there and the event still runs; else to the
  /// island.
  static void LeaveFinishedLevel(IGameService& game, bool levelWon);
};

}  // namespace QIV::UI
