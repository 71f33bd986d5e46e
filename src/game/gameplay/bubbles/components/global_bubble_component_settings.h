// Tuning that all bubbles share. The asset is loaded before the first bubble is made.
#pragma once
#include "engine/assets/asset.h"
#include "engine/base/state.h"

namespace QIV::Gameplay {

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

  static float MinLifeTimeForDroppingBubbles() { return Now().minLifeTimeForDroppingBubbles; }
  static float MaxLifeTimeForDroppingBubbles() { return Now().maxLifeTimeForDroppingBubbles; }
  static float MatchDelay() { return Now().matchDelay; }
  static int TurnAmountOfGhostBubbles() { return Now().turnAmountOfGhostBubbles; }
  static int TurnAmountOfEtherealBubbles() { return Now().turnAmountOfEtherealBubbles; }
  static int ActiveBlockerTurnAmount() { return Now().activeBlockerTurnAmount; }
  static int WheelTurnAmount() { return Now().wheelTurnAmount; }
  static float WheelTurnAnimationDuration() { return Now().wheelTurnAnimationDuration; }

 private:
  struct Values {
    float minLifeTimeForDroppingBubbles = 1.5f, maxLifeTimeForDroppingBubbles = 2.5f;  // seconds
    float matchDelay = 0.06f;  // seconds for each unit of distance from the shot
    int turnAmountOfGhostBubbles = 2, turnAmountOfEtherealBubbles = 2, activeBlockerTurnAmount = 2;
    int wheelTurnAmount = 1;
    float wheelTurnAnimationDuration = 0.5f;
  };
  static Values& Now() { return Engine::State::Part<Values>(); }
  void AfterRead() override {
    Now() = {minLifeTimeForDroppingBubbles,
             maxLifeTimeForDroppingBubbles,
             matchDelay,
             turnAmountOfGhostBubbles,
             turnAmountOfEtherealBubbles,
             activeBlockerTurnAmount,
             wheelTurnAmount,
             wheelTurnAnimationDuration};
  }

  float minLifeTimeForDroppingBubbles = 1.5f, maxLifeTimeForDroppingBubbles = 2.5f, matchDelay = 0.06f;
  int turnAmountOfGhostBubbles = 2, turnAmountOfEtherealBubbles = 2, activeBlockerTurnAmount = 2,
      wheelTurnAmount = 1;
  float wheelTurnAnimationDuration = 0.5f;
};

}  // namespace QIV::Gameplay
