#include "game/metagame/islands/treasure_chest.h"

#include "game/backend/actions/reward_actions.h"
#include "game/backend/queue/action_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame {

using Engine::Listen;

ENGINE_REGISTER(TreasureChest);

namespace {
/// Whether the player has opened the chest, but the backend hasn't granted its contents yet.
bool IsGrantPending() {
  using Grant = com::kvib::qiv::action::PlayFabGrantTreasureChest;
  const auto* island = IslandUpgradeService::Instance().GetIslandUpgradeData();
  const auto& queue = ActionService::Instance();
  for (const auto& grants : {queue.Running<Grant>(), queue.Waiting<Grant>()})
    for (const Grant* grant : grants)
      if (island && grant->Record().itemId == island->TreasureChestBundleId) return true;
  return false;
}
}  // namespace

void TreasureChest::Describe(Engine::Description<TreasureChest>& d) {
  using Self = TreasureChest;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::triggerOpenSFXAfterSeconds>()
      .FieldsFromSameObject<&Self::animator, &Self::cameraTarget>()
      .Operations<&Self::GrantTreasureChest, &Self::OpenRewardPopup>();
}

/// Shows the chest as open, as ready to be opened, or as still locked.
void TreasureChest::Enabled() {
  IslandUpgradeService& upgrades = IslandUpgradeService::Instance();
  treasureChestContentsGranted =
      treasureChestContentsGranted || upgrades.WasTreasureChestGranted() || IsGrantPending();
  if (treasureChestContentsGranted) return animator->SetTrigger(animatorOpenedTrigger);
  InventoryService::Instance().OnInventoryUpdated.RegisterListener(
      Listen<&TreasureChest::InventoryUpdated>(this));
  if (upgrades.IsTreasureChestAvailable()) return animator->SetTrigger(animatorReadyToBeOpened);
  upgrades.OnMajorUpgradeUnlocked.RegisterListener(Listen<&TreasureChest::IslandUpgradeUnlocked>(this));
  upgrades.OnMinorUpgradeUnlocked.RegisterListener(Listen<&TreasureChest::IslandUpgradeUnlocked>(this));
}

void TreasureChest::Disabled() {
  InventoryService::Instance().OnInventoryUpdated.DeregisterListener(
      Listen<&TreasureChest::InventoryUpdated>(this));
  IslandUpgradeService& upgrades = IslandUpgradeService::Instance();
  upgrades.OnMajorUpgradeUnlocked.DeregisterListener(Listen<&TreasureChest::IslandUpgradeUnlocked>(this));
  upgrades.OnMinorUpgradeUnlocked.DeregisterListener(Listen<&TreasureChest::IslandUpgradeUnlocked>(this));
}

void TreasureChest::InventoryUpdated(InventoryService::Update) {
  const bool isAlreadyOpen = treasureChestContentsGranted;
  if (isAlreadyOpen) return;
  const bool wasOpenedOnOtherDevice = IslandUpgradeService::Instance().WasTreasureChestGranted();
  if (wasOpenedOnOtherDevice) {
    treasureChestContentsGranted = true;
    animator->SetTrigger(animatorOpenedTrigger);
  } else {
    // A new pet may complete the island, but it is added to the island only after this call.
    CallLater(Listen<&TreasureChest::ShowWhenReady>(this), /*seconds=*/0);
  }
}

void TreasureChest::ShowWhenReady() {
  if (Object().Active() && IslandUpgradeService::Instance().IsTreasureChestAvailable())
    animator->SetTrigger(animatorReadyToBeOpened);
}

void TreasureChest::GrantTreasureChest() {
  namespace Terms = Loc::ScriptLocalization::Island;
  Vexo::UIService& ui = *ServiceLocator::GetUIService();
  if (ui.PopupCount() > 0 || ServiceLocator::GetMetagameService()->UI()->IsCinematicModeActive() ||
      treasureChestContentsGranted)
    return;
  IslandUpgradeService& upgrades = IslandUpgradeService::Instance();
  if (!upgrades.IsTreasureChestAvailable())
    return ui.GetUIContainer<ConfirmUI>().Show(Terms::TreasureChestHintHeadline(),
                                               Terms::TreasureChestHintText());
  if (!PurchaseFlow::RequireLogin()) return;

  if (!cameraTarget->AnimateIn(CameraTarget::UpgradeZoom(),
                               Listen<&TreasureChest::HandleUnlockCameraAnimation>(this)))
    return;
  treasureChestContentsGranted = true;  // before the backend answers, so that a second tap does nothing
  upgrades.GrantTreasureChest();
}

/// Called with each state of the camera's flight to the chest. The chest opens when the camera is there.
void TreasureChest::HandleUnlockCameraAnimation(CameraService::State state) {
  if (state == CameraService::State::OnTarget) {
    CallLater(Listen<&TreasureChest::PlayOpenSound>(this), triggerOpenSFXAfterSeconds);
    animator->SetTrigger(animatorOpenTrigger);
  } else if (state == CameraService::State::Idle) {
    // The opened chest counts towards the island's progress.
    ServiceLocator::GetMetagameService()->UI()->ProgressBar().UpdateWidth(/*island=*/nullptr, /*tween=*/true);
  }
}

void TreasureChest::PlayOpenSound() { Audio::PlaySound(Audio::AudioActionNames::PlayTreasureChestOpenSound); }

void TreasureChest::OpenRewardPopup() {
  const std::string& bundleId =
      IslandUpgradeService::Instance().GetIslandUpgradeData()->TreasureChestBundleId;
  const std::vector<Reward>* rewards = CatalogService::Instance().GetItemRewards(bundleId);
  if (!rewards || rewards->empty()) {
    Engine::Log::Error("TreasureChest bundle not found for ID: " + bundleId);
    return cameraTarget->AnimateOut();  // flies the camera back
  }
  // The popup only shows what GrantTreasureChest grants. So nothing is lost if another popup prevents it.
  Vexo::UIService& ui = *ServiceLocator::GetUIService();
  if (ui.PopupCount() > 0) return cameraTarget->AnimateOut();

  CameraTarget::AllowPopupDuringFlight();  // otherwise, the popup's buttons wouldn't work
  auto& popup = ui.GetUIContainer<RewardUIContainer>();
  popup.OnClosed.RegisterOnce(Listen<&TreasureChest::OnRewardPopupClosed>(this));
  popup.Show(*rewards, /*onContinue=*/{}, Backend::Data::PetData::PetId::None);
}

void TreasureChest::OnRewardPopupClosed(Vexo::UIContainer*) { cameraTarget->EndPopupAndFlyBack(); }

}  // namespace QIV::Metagame
