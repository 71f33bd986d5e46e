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

  /// The event screens that GameService has set.
  static IEventScreens& Get() { return *Engine::State::Get<CurrentScreens>().screens; }
  static void Set(IEventScreens* screens) { Engine::State::Get<CurrentScreens>().screens = screens; }

  // ---- When a screen can't be shown, these return null or false, and call nothing.

  /// Returns the screen with the overview of the last daily challenge. It opens after `delay` seconds.
  virtual Vexo::UIContainer* ShowOverview(float delay) = 0;
  /// Offers to continue a level of a daily challenge, by buying the catalog's "DesperateBuy".
  virtual bool ShowContinueOffer(int bubbles, const Answer& confirm, const Answer& cancel) = 0;
  /// Asks whether the player really wants to give the challenge up, and calls `onLeave` if so.
  virtual bool ShowDontLeave(const Action& onLeave) = 0;
  /// Announces the end of the challenge, and the time until the next one.
  virtual bool ShowEndOfChallenge(const Action& onContinue, ChallengeTheme ended) = 0;
  virtual bool ShowNoMoreChallenges(const Action& onContinue, ChallengeTheme ended) = 0;
  /// Introduces the daily challenge after a won level. Returns false when no introduction is due.
  virtual bool ShowChallengeIntroduction(const Action& onClosed) = 0;
  /// False when the collection event can't be played any more.
  virtual bool ShowCollectionMain() = 0;
  /// Introduces the collection event before its first level, and calls `onPlay` if the player wants to play.
  /// Returns false if the introduction was already shown.
  virtual bool ShowCollectionIntroduction(const Action& onPlay) = 0;

 private:
  struct CurrentScreens {
    Engine::Ref<IEventScreens> screens;
  };
};

}  // namespace QIV
