/*
 * Asks the level's tutorials for the configured step whenever the bubble on the same object is
 * initialized, and keeps no record of earlier requests.
 */
#include "game/gameplay/bubbles/components/contextual_bubble_ftue_trigger.h"

#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(ContextualBubbleFTUETrigger);

void ContextualBubbleFTUETrigger::Created() {
  if (bubble)
    bubble->OnInitialized().RegisterListener(
        Engine::Listen<&ContextualBubbleFTUETrigger::BubbleInitialized>(this));
}

void ContextualBubbleFTUETrigger::BubbleInitialized(const BubbleComponentDataList&,
                                                    IGameplayServiceForBubbles* service, IRackForBubbles*) {
  // A level may have no tutorials, and then the bubble appears without one.
  if (ITutorialsInLevel* tutorials = service->Tutorials()) tutorials->TriggerStep(stepToTrigger);
}

}  // namespace QIV::Gameplay
