// The screens of live events, for the floors below them.
#pragma once
#include <functional>

#include "engine/base/state.h"
#include "engine/base/tracked.h"
#include "game/events/challenge/daily_challenge_theme_id.h"

namespace Vexo {
class UIContainer;
}

namespace QIV {

/// As it stands here it opens nothing, and says so: that is what Get gives until the events' screens have
/// joined.
class IEventScreens : public Engine::Tracked {
 public:
  using Action = std::function<void()>;
  using Answer = std::function<void(Vexo::UIContainer& offer)>;
  using ChallengeTheme = com::kvib::qiv::data::DailyChallengeThemeId;

  static IEventScreens& Get();
  static void Set(IEventScreens* screens);

  /// The overview of the last daily challenge, after so many seconds. Answers with that screen, or with none.
  virtual Vexo::UIContainer* ShowOverview(float /*delay*/) { return nullptr; }
  /// The continue offer of a daily challenge, for the catalog's "DesperateBuy".
  virtual bool ShowContinueOffer(int /*bubbles*/, const Answer& /*confirm*/, const Answer& /*cancel*/) {
    return false;
  }
  /// Asks whether the player wants to give the challenge up. Staying calls nobody.
  virtual bool ShowDontLeave(const Action& /*onLeave*/) { return false; }
  /// With the time until the next challenge.
  virtual bool ShowEndOfChallenge(const Action& /*onContinue*/, ChallengeTheme /*ended*/) { return false; }
  virtual bool ShowNoMoreChallenges(const Action& /*onContinue*/, ChallengeTheme /*ended*/) { return false; }
  /// After a won level; false when no introduction is due.
  virtual bool ShowChallengeIntroduction(const Action& /*onClosed*/) { return false; }
  /// False when the collection event can't be played any more.
  virtual bool ShowCollectionMain() { return false; }
  /// Before the event's first level; false when it has been shown. Declining it calls nobody.
  virtual bool ShowCollectionIntroduction(const Action& /*onPlay*/) { return false; }

 private:
  struct Joined;
};

struct IEventScreens::Joined {
  Engine::Ref<IEventScreens> screens;
  IEventScreens nobody;
};

inline IEventScreens& IEventScreens::Get() {
  Joined& joined = Engine::State::Part<Joined>();
  return joined.screens ? *joined.screens : joined.nobody;
}
inline void IEventScreens::Set(IEventScreens* screens) { Engine::State::Part<Joined>().screens = screens; }

}  // namespace QIV
