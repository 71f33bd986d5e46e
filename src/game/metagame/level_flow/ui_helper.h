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
  /// To the collection event's screen if the level came from there. If that event has ended, the player is
  /// told so, and comes to the island as from any other level.
  static void LeaveFinishedLevel(IGameService& game, bool levelWon);
};

}  // namespace QIV::UI
