// The game root, as everybody sees it.
#pragma once
#include <cstdint>
#include <functional>

#include "game/core/listeners/event_list.h"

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

class IGameService {
 public:
  using Action = std::function<void()>;
  virtual ~IGameService() = default;

  virtual Vexo::Input::IEventInput* Input() const = 0;
  virtual Vexo::Audio::IAudioService* Audio() const = 0;
  virtual Vexo::UIService* UI() const = 0;
  virtual Gameplay::IGameplayService* Gameplay() const = 0;

  /// The island and the level switch themselves on and off when they hear of it.
  virtual EventList<Gameplay::GameplayMode>& OnGameplayStarted() = 0;
  virtual EventList<>& OnMetagameStarted() = 0;

  /// Into a level, behind the curtain.
  virtual void StartGameplay(Action onDoneStarting, Action onDoneLoading,
                             Gameplay::GameplayMode gameplayMode) = 0;
  /// Back to the island, which opens the curtain when it is there.
  virtual void StartMetagame(bool levelWon) = 0;
  /// From the start screen, behind the curtain.
  virtual void StartGame() = 0;

  /// A level was won, and the island has not celebrated it yet.
  virtual bool LevelFinishedEventNeedsFiring() const = 0;
  virtual void SetLevelFinishedEventNeedsFiring(bool value) = 0;
};

}  // namespace QIV
