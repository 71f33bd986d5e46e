#include "game/metagame/level_flow/pre_game_boost_service.h"

#include "game/core/service_locator.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/tutorial/ftue_service.h"

ENGINE_REGISTER(AllPreGameBoostSettings, PreGameBoostSettings);

void AllPreGameBoostSettings::Describe(Engine::Description<AllPreGameBoostSettings>& d) {
  d.Base<Resource>()
      .Fields<&AllPreGameBoostSettings::availablePreGameBoostAmount,
              &AllPreGameBoostSettings::pregameBoosts>();
}

void PreGameBoostSettings::Describe(Engine::Description<PreGameBoostSettings>& d) {
  using P = PreGameBoostSettings;
  d.Base<Resource>().Fields<&P::displayedItemName, &P::playfabId, &P::reward>();
}

namespace QIV::Gameplay {

using Engine::Listen;
using FTUE::FTUEStep;

FTUEStep PreGameBoostService::TutorialStepOf(ItemType boost) {
  switch (boost) {
    case ItemType::AdditionalHopperBubbles: return FTUEStep::PregameBoosterIntroExtraBubblesLevel13Start1;
    case ItemType::AimLineExtension: return FTUEStep::PregameBoosterIntroExtendedAimLevel9Start3;
    case ItemType::AdditionalLauncherSlot: return FTUEStep::PregameBoosterIntroAdditionalSlotLevel15Start1;
    default: return FTUEStep::None;
  }
}

int PreGameBoostService::GetCount(ItemType type) const {
  if (type == ItemType::Undefined) return 0;
  return std::max(InventoryService::Instance().GetRemainingUses(type).value_or(0), 0);
}

int PreGameBoostService::GetCount(std::string_view name) const {
  return Engine::NamesOf<ItemType>::Value(name) ? GetCount(ItemTypeStringExtension::ToItemType(name)) : 0;
}

bool PreGameBoostService::ValidatePurchase(std::string name) const {
  std::erase(name, ' ');
  return GetCount(ItemTypeStringExtension::ToItemType(name)) > 0;
}

void PreGameBoostService::TriggerSelectedPreGameBoosts() {
  // The launcher and the hopper listen to this, and apply the boosts.
  for (const PreGameBoost& boost : currentlyActivePreGameBoosts) {
    const int addedAmount = boost.grantedInGamePlus;  // such as the number of extra bubbles
    onBoostTriggered.CallListeners(boost.contentType, addedAmount);
  }
  service->Gameplay()->FirstBubbleShot().RegisterListener(
      Listen<&PreGameBoostService::ConsumePreGameBoosts>(this));
  service->OnMetagameStarted().RegisterListener(
      Listen<&PreGameBoostService::DeregisterConsumePreGameBoosts>(this));
}

int PreGameBoostService::GrantedInGamePlus(ItemType boost) const {
  for (const PreGameBoost& offered : Backend::UserService::Instance().PreGameBoosts())
    if (offered.contentType == boost) return offered.grantedInGamePlus;
  return 0;
}

/// Whether a tutorial gives this boost to the player for free. Event levels have no tutorials.
bool PreGameBoostService::IsFree(ItemType boost) const {
  if (service->Gameplay()->GameplayMode() != GameplayMode::Standard) return false;
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  const FTUEStep step = TutorialStepOf(boost);
  return tutorials && step != FTUEStep::None && !tutorials->Progress().HasFTUEStepBeenSaved(step);
}

/// Called by the first shot. Takes the boosts out of the inventory, except those that a tutorial gives for
/// free.
void PreGameBoostService::ConsumePreGameBoosts() {
  std::vector<ItemVO*> usedItems;
  for (const PreGameBoost& boost : currentlyActivePreGameBoosts) {
    if (IsFree(boost.contentType)) continue;
    if (GetCount(boost.contentType) > 0)
      usedItems.push_back(InventoryService::Instance().GetItem(boost.contentType));
    service->Gameplay()->PreGameBoostersUses().push_back(boost.contentType);  // for the level's report
  }
  Backend::UserService::Instance().ConsumeItems(usedItems);
  currentlyActivePreGameBoosts.clear();
}

/// Called when the player returns to the island. Boosts that no shot has used up stay in the inventory.
void PreGameBoostService::DeregisterConsumePreGameBoosts() {
  service->Gameplay()->FirstBubbleShot().DeregisterListener(
      Listen<&PreGameBoostService::ConsumePreGameBoosts>(this));
  service->OnMetagameStarted().DeregisterListener(
      Listen<&PreGameBoostService::DeregisterConsumePreGameBoosts>(this));
  currentlyActivePreGameBoosts.clear();
}

}  // namespace QIV::Gameplay
