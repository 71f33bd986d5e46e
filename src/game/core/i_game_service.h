// The interface through which lower layers use GameService. In tools and tests, RobotGame implements it.
#pragma once
#include <cstdint>
#include <functional>

#include "game/core/listeners/event_list.h"

class TextureConfiguration;

namespace Vexo {
class UIService;
namespace Audio {
class IAudioService;
}
namespace Input {
class IEventInput;
}
}  // namespace Vexo

namespace QIV {

namespace Gameplay {
enum class GameplayMode : std::int32_t;
class IGameplayService;
}  // namespace Gameplay

namespace Metagame {
class IIslandService;
class IMetagameService;
}  // namespace Metagame

class IGameService {
 public:
  using Action = std::function<void()>;
  virtual ~IGameService() = default;

  virtual Vexo::Input::IEventInput* Input() const = 0;
  virtual Vexo::Audio::IAudioService* Audio() const = 0;
  virtual Vexo::UIService* UI() const = 0;
  virtual Gameplay::IGameplayService* Gameplay() const = 0;
  /// Null before the game has started, and always in a RobotGame.
  virtual Metagame::IMetagameService* Metagame() const { return nullptr; }
  /// Null while no island is loaded.
  virtual Metagame::IIslandService* Island() const { return nullptr; }
  /// Null if content has no TextureConfiguration.
  virtual const TextureConfiguration* TextureConfig() const = 0;

  /// The island and the level listen here to switch themselves on and off.
  virtual EventList<Gameplay::GameplayMode>& OnGameplayStarted() = 0;
  virtual EventList<>& OnMetagameStarted() = 0;
  /// Raising this event resets the player's record, inventory, tutorials and islands.
  virtual EventList<>& OnResetPlayerProgress() = 0;

  /// Whether the island is in view. Always false in a RobotGame.
  virtual bool IsMetagameActive() const { return false; }

  /// Starts a level while the loading screen covers the game.
  virtual void StartGameplay(Action onDoneStarting, Action onDoneLoading,
                             Gameplay::GameplayMode gameplayMode) = 0;
  /// Returns to the island. The loading screen is shown until the island has loaded.
  virtual void StartMetagame(bool levelWon) = 0;
  /// Prepares levels and islands, and shows the island. Call this while a loading screen covers the view.
  void StartGame() { StartGame(/*finishInitialization=*/true); }
  /// If `finishInitialization` is false, prepares levels and islands but shows nothing, so that the player
  /// can connect an account first.
  virtual void StartGame(bool finishInitialization) = 0;
  virtual void FinishInitialization() = 0;

  /// 1 for group A, 2 for B, 0 for neither.
  virtual int GetHopperExperimentGroup() const = 0;

  /// Whether a level was won and LevelEvent::LevelWonBackInMetagame has not been fired yet.
  virtual bool LevelFinishedEventNeedsFiring() const = 0;
  virtual void SetLevelFinishedEventNeedsFiring(bool value) = 0;
  virtual bool StartedGameplayFromCollectionUI() const = 0;
  virtual void SetStartedGameplayFromCollectionUI(bool value) = 0;
};

}  // namespace QIV
