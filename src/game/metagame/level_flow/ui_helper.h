// Functions that leave a level, during play or after its end.
#pragma once

namespace QIV {
class IGameService;
}

namespace QIV::UI {

class UIHelper {
 public:
  /// Leaves the level. After the first turn, first asks the player to confirm.
  static void QuitGameplay(IGameService& game);
  static void ConfirmedQuitGameplay(IGameService& game);
  /// Returns to the collection event's screen if the level was started there. If that event has ended, says
  /// so and returns to the island, as from any other level.
  static void LeaveFinishedLevel(IGameService& game, bool levelWon);
};

}  // namespace QIV::UI
