// The first time a player meets a kind of bubble, the tutorial says what it does.
#pragma once
#include "game/core/ids/ftue_step.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

class ContextualBubbleFTUETrigger : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<ContextualBubbleFTUETrigger>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .FieldsFromSameObject<&ContextualBubbleFTUETrigger::bubble>()
        .Fields<&ContextualBubbleFTUETrigger::stepToTrigger>();
  }
  void Created() override;

 private:
  void BubbleInitialized(const BubbleComponentDataList&, IGameplayServiceForBubbles* service,
                         IRackForBubbles*);

  Engine::Ref<IBubble> bubble;
  FTUE::FTUEStep stepToTrigger = FTUE::FTUEStep::ContextualIntroToAnimalRescueBubble;
};

}  // namespace QIV::Gameplay
