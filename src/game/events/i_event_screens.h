// Lets lower layers open the screens of live events.
#pragma once
#include <functional>

#include "engine/base/state.h"
#include "engine/base/tracked.h"
#include "game/events/challenge/daily_challenge_theme_id.h"

namespace Vexo {
class UIContainer;
}

namespace QIV {

class IEventScreens : public Engine::Tracked {
 public:
  using Action = std::function<void()>;
  using Answer = std::function<void(Vexo::UIContainer& offer)>;
  using ChallengeTheme = DailyChallengeThemeId;

  /// The event screens that the game root has set.
  static IEventScreens& Get() { return *Engine::State::Part<Joined>().screens; }
  static void Set(IEventScreens* screens) { Engine::State::Part<Joined>().screens = screens; }

  // ---- When a screen can't be shown, these return null or false, and call nothing.

  /// Opens the overview of the last daily challenge after `delay` seconds, and returns that screen.
  virtual Vexo::UIContainer* ShowOverview(float delay) = 0;
  /// Offers to continue a level of a daily challenge, by buying the catalog's "DesperateBuy".
  virtual bool ShowContinueOffer(int bubbles, const Answer& confirm, const Answer& cancel) = 0;
  /// Asks whether the player wants to give the challenge up. Staying calls nothing.
  virtual bool ShowDontLeave(const Action& onLeave) = 0;
  /// Includes the time until the next challenge.
  virtual bool ShowEndOfChallenge(const Action& onContinue, ChallengeTheme ended) = 0;
  virtual bool ShowNoMoreChallenges(const Action& onContinue, ChallengeTheme ended) = 0;
  /// After a won level; false when no introduction is due.
  virtual bool ShowChallengeIntroduction(const Action& onClosed) = 0;
  /// False when the collection event can't be played any more.
  virtual bool ShowCollectionMain() = 0;
  /// Before the event's first level; false if the introduction was already shown. Declining it calls nothing.
  virtual bool ShowCollectionIntroduction(const Action& onPlay) = 0;

 private:
  struct Joined {
    Engine::Ref<IEventScreens> screens;
  };
};

}  // namespace QIV
