/*
 * Grants one catalog item's reward through the backend action queue and shows it in a popup.
 * Update waits until the island is at rest, then enqueues the grant and opens the popup. Closing
 * the popup completes the step, which doesn't wait for the grant to arrive. GrantIfOwed closes
 * that gap: it enqueues the grant again if the tracking event has fired but the item isn't in the
 * inventory.
 */
#include "game/metagame/tutorials/reward_granting_flow_element.h"

#include "game/backend/actions/reward_actions.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/metagame/tutorials/metagame_ftue.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/data_cortex_flow_element_component.h"
#include "game/ui/ui_service.h"

namespace QIV::FTUE {

ENGINE_REGISTER(RewardGrantingFlowElement);

namespace {
const std::string& RewardItemId() {
  return ServiceLocator::GetBackendService()->GetRewardData()->FTUERewardItemId();
}
}  // namespace

void RewardGrantingFlowElement::Describe(Engine::Description<RewardGrantingFlowElement>& d) {
  d.Base<Vexo::FTUE::FlowElement>().Fields<&RewardGrantingFlowElement::dataCortexTrackingEvent>();
}

void RewardGrantingFlowElement::GrantIfOwed() {
  if (std::ranges::count(Backend::UserService::Instance().FiredDataCortexFTUEEvents,
                         DataCortexFTUEEvent::RewardGrantedAfterLevel2) > 0)
    Grant();
}

// Grants the reward only once: after that, its item is in the inventory.
void RewardGrantingFlowElement::Grant() {
  auto& actions = ActionService::Instance();
  // The inventory shows a grant that has arrived, the queue one that is still waiting. Without the
  // second check, GrantIfOwed and Update could enqueue the same grant twice.
  if (InventoryService::Instance().ContainsItem(RewardItemId()) ||
      actions.IsInQueue<PlayFabGrantFTUEReward>())
    return;
  actions.EnqueueAction(std::make_shared<PlayFabGrantFTUEReward>());
}

void RewardGrantingFlowElement::Update() {
  if (!IsActive() || hasBegun || !Metagame::MetagameFTUE::IslandIsAtRest()) return;
  // Set before the grant, so that later frames don't open a second popup while this one is
  // showing.
  hasBegun = true;
  const std::vector<Reward>* rewards = CatalogService::Instance().GetItemRewards(RewardItemId());
  if (!rewards) return Complete();  // the catalog doesn't have the reward
  Grant();
  Audio::PlaySound(Audio::AudioActionNames::PlayRewardSound);
  auto& popup = ServiceLocator::GetUIService()->GetUIContainer<RewardUIContainer>();
  popup.OnClosed.RegisterOnce(Engine::Listen<&RewardGrantingFlowElement::PopupClosed>(this));
  popup.Show(*rewards, /*onContinue=*/{});
}

void RewardGrantingFlowElement::PopupClosed(Vexo::UIContainer*) {
  // The step may have been deactivated while the popup was open.
  if (!IsActive()) return;
  if (dataCortexTrackingEvent != DataCortexFTUEEvent::None)
    DataCortexFlowElementComponent::FireEvent(dataCortexTrackingEvent);
  Complete();
}

}  // namespace QIV::FTUE
