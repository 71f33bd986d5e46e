// Tuning that all bubbles share. The asset is loaded before the first bubble is made.
#pragma once
#include "engine/assets/asset.h"
#include "engine/base/state.h"

namespace QIV::Gameplay {

// Copies the numbers of the loaded asset into one shared Values, which the static getters read.
// Callers need no pointer to the asset, but before AfterRead has run they get the defaults of
// Values.
class GlobalBubbleComponentSettings : public Engine::Resource {
 public:
  static void Describe(Engine::Description<GlobalBubbleComponentSettings>& d) {
    d.Base<Resource>()
        .Fields<&GlobalBubbleComponentSettings::minLifeTimeForDroppingBubbles,
                &GlobalBubbleComponentSettings::maxLifeTimeForDroppingBubbles,
                &GlobalBubbleComponentSettings::matchDelay,
                &GlobalBubbleComponentSettings::turnAmountOfGhostBubbles,
                &GlobalBubbleComponentSettings::turnAmountOfEtherealBubbles,
                &GlobalBubbleComponentSettings::activeBlockerTurnAmount,
                &GlobalBubbleComponentSettings::wheelTurnAmount,
                &GlobalBubbleComponentSettings::wheelTurnAnimationDuration>();
  }

  static float MinLifeTimeForDroppingBubbles() { return SharedState().minLifeTimeForDroppingBubbles; }
  static float MaxLifeTimeForDroppingBubbles() { return SharedState().maxLifeTimeForDroppingBubbles; }
  static float MatchDelay() { return SharedState().matchDelay; }
  static int TurnAmountOfGhostBubbles() { return SharedState().turnAmountOfGhostBubbles; }
  static int TurnAmountOfEtherealBubbles() { return SharedState().turnAmountOfEtherealBubbles; }
  static int ActiveBlockerTurnAmount() { return SharedState().activeBlockerTurnAmount; }
  static int WheelTurnAmount() { return SharedState().wheelTurnAmount; }
  static float WheelTurnAnimationDuration() { return SharedState().wheelTurnAnimationDuration; }

 private:
  // The getters see only this copy. A new setting therefore needs a member here, a field below, an
  // entry in Describe, a place in AfterRead and a getter.
  struct Values {
    float minLifeTimeForDroppingBubbles = 1.5f, maxLifeTimeForDroppingBubbles = 2.5f;  // seconds
    // At 0.06, a distance of 5 units gives 5 * 0.06 = 0.3 seconds.
    float matchDelay = 0.06f;  // seconds for each unit of distance from the shot
    int turnAmountOfGhostBubbles = 2, turnAmountOfEtherealBubbles = 2, activeBlockerTurnAmount = 2;
    int wheelTurnAmount = 1;
    float wheelTurnAnimationDuration = 0.5f;
  };
  static Values& SharedState() { return Engine::State::Get<Values>(); }
  void AfterRead() override {
    // Fills Values by position, so this must be the order of its members. Two swapped numbers of
    // the same type would still compile, and ghost bubbles could get the turns of ethereal ones.
    SharedState() = {minLifeTimeForDroppingBubbles,
                     maxLifeTimeForDroppingBubbles,
                     matchDelay,
                     turnAmountOfGhostBubbles,
                     turnAmountOfEtherealBubbles,
                     activeBlockerTurnAmount,
                     wheelTurnAmount,
                     wheelTurnAnimationDuration};
  }

  // Repeats the defaults of Values. AfterRead copies all of these fields, so a default here
  // replaces the shared one when the asset doesn't change it.
  float minLifeTimeForDroppingBubbles = 1.5f, maxLifeTimeForDroppingBubbles = 2.5f, matchDelay = 0.06f;
  int turnAmountOfGhostBubbles = 2, turnAmountOfEtherealBubbles = 2, activeBlockerTurnAmount = 2,
      wheelTurnAmount = 1;
  float wheelTurnAnimationDuration = 0.5f;
};

}  // namespace QIV::Gameplay
