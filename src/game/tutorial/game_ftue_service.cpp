#include "game/tutorial/game_ftue_service.h"

#include "engine/base/state.h"
#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"

namespace QIV::FTUE {

void FTUEService::Describe(Engine::Description<FTUEService>& d) { d.Base<Vexo::FTUE::FTUEService>(); }

ENGINE_REGISTER(FTUEService, ReconstructFirstPetPurchaseFlow);

namespace {
struct TutorialSetup {
  bool switchedOff = false;
  std::function<std::string(std::string_view)> eventText;
};
}  // namespace

FTUEService* FTUEService::Current() { return dynamic_cast<FTUEService*>(ServiceLocator::GetFTUEService()); }
void FTUEService::SwitchOff() { Engine::State::Get<TutorialSetup>().switchedOff = true; }
bool FTUEService::IsSwitchedOff() { return Engine::State::Get<TutorialSetup>().switchedOff; }
std::function<std::string(std::string_view)>& FTUEService::EventText() {
  return Engine::State::Get<TutorialSetup>().eventText;
}

void FTUEService::ConnectToGame(IGameService& connectedGame) {
  game = &connectedGame;
  // Through recordAdapter, the player's record loads and saves the progress.
  Backend::UserService::Instance().SetTutorialProgress(&recordAdapter);
  OnProgressDataNeedsSaving.RegisterListener(Engine::Listen<&FTUEService::FTUENeedsSaving>(this));
  Gameplay::IGameplayService& level = *game->Gameplay();
  // For the tutorials, a level has started when its rack has scrolled in and its objective banner has closed.
  // Both fire LevelStarted, and the second one counts. So each level has to count from 0 again.
  level.OnLevelStarted().RegisterListener(
      Engine::Listen<&Vexo::FTUE::LevelEventHandler::ResetLevelStartedCount>(&LevelEventHandler()));
  level.OnObjectiveUIClosed().RegisterListener(Engine::Listen<&FTUEService::FireLevelStartedIfPlaying>(this));
  level.OnLevelEnded().RegisterListener(Engine::Listen<&FTUEService::LevelEnded>(this));
}

// On the island, GameplayMode() still returns the mode of the last level.
bool FTUEService::IsInEventLevel() const {
  return game && !game->IsMetagameActive() &&
         game->Gameplay()->GameplayMode() != Gameplay::GameplayMode::Standard;
}

bool FTUEService::IsOnline() const { return ServiceLocator::GetBackendService()->IsOnlineAndLoggedIn(); }

bool FTUEService::ChargeBarIsKnown() const {
  return Progress().HasFTUEStepCompleted(FTUEStep::FinishedLevel3Step2WaitForMetaGame);
}

void FTUEService::ExplainFullChargeBar() {
  Progress().TriggerFTUEStep(FTUEStep::ContextualIntroToChargeBarFull);
}

bool FTUEService::SwappingIsHeldBack() const {
  return std::ranges::count(CurrentAndNextContextuals(), FTUEStep::ContextualIntroToChargeBarFull) > 0;
}

bool FTUEService::MayQuitLevel() const { return Progress().HasFTUEStepCompleted(FTUEStep::FTUEEndFTUE); }

bool FTUEService::RecordAdapter::IsPetFeedingTapInProgress() const {
  return service.Progress().FTUEStepInProgress(FTUEStep::PetFeedingTap);
}

void FTUEService::FTUENeedsSaving(Vexo::FTUE::FTUEService*) {
  Backend::UserService::Instance().SaveUserData({.deferred = true});
}

void FTUEService::FireForCurrentLevel(LevelEvent event) {
  LevelEventHandler().FireLevelEvent(event, Backend::UserService::Instance().CurrentLevel);
}

// Called when the objective banner has closed. This also happens after a win, when no level starts.
void FTUEService::FireLevelStartedIfPlaying() {
  if (game->Gameplay()->State() == Gameplay::IGameplayService::States::Playing)
    FireForCurrentLevel(LevelEvent::LevelStarted);
}

void FTUEService::LevelEnded(bool won) {
  if (!won) FireForCurrentLevel(LevelEvent::LevelLostPostGameScreen);
}

// If the game was closed right after the purchase, the record has the pet, but not the lesson's steps.
void ReconstructFirstPetPurchaseFlow::ReconstructState() {
  const Backend::UserService& user = Backend::UserService::Instance();
  if (!user.InventoryContainsPet(user.FirstPetToPurchase())) return;
  Vexo::FTUE::FTUEService& service = *ServiceLocator::GetFTUEService();
  // Begins with the last step. So whoever hears that a step has completed finds the later ones saved already.
  for (const FTUEStep step :
       {FTUEStep::IntroductionToThePetShop5WaitForpPetUnlockZoom, FTUEStep::IntroductionToThePetShop4,
        FTUEStep::IntroductionToThePetShop3, FTUEStep::IntroductionToThePetShop2WaitForFirstPet,
        FTUEStep::IntroductionToThePetShop1})
    service.Progress().SetFTUEStepAsSaved(step);
  // The record may even lack the welcome. The player has seen it before buying the pet, so skip it, too.
  const bool wouldBeginWithWelcome = flowElement->Step() == FTUEStep::IntroductionToTheWorld1;
  if (wouldBeginWithWelcome) {
    service.Progress().SetFTUEStepAsSaved(FTUEStep::IntroductionToTheWorld2);
    service.Progress().SetFTUEStepAsSaved(FTUEStep::IntroductionToTheWorld1);
  }
  service.OnProgressDataNeedsSaving.CallListeners(&service);
}

}  // namespace QIV::FTUE
