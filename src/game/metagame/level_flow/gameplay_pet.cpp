#include "game/metagame/level_flow/gameplay_pet.h"

#include "engine/base/log.h"
#include "game/core/listeners/delayed_event_caller.h"
#include "game/core/service_locator.h"
#include "game/core/time/date_utilities.h"
#include "game/gameplay/contracts/i_rack.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/pets/pet_graphics_pools.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"
#include "game/util/time_helper.h"

namespace QIV::Gameplay {

using Backend::BackendSettings;
using Backend::UserService;
using Engine::Listen;
using Metagame::AnimationParameter;
ENGINE_REGISTER(GameplayPet);

namespace {
const Engine::Vec3 petOffScreen{1000, 1000, 0};

/// Returns the end of the current rest period, in server time. Each day's first period starts at midnight in
/// the player's time zone.
std::int64_t EndOfPetRest() {
  namespace Dates = Vexo::DateUtilities;
  const std::int64_t local = Dates::GetCurrentLocalTimestamp();
  const Vexo::DateTime end = TimeHelper::GetNextIntervalByHours(BackendSettings::Instance().petRefreshTimer,
                                                                Dates::ConvertFromUnixTimestamp(local));
  return Dates::GetCurrentTimestamp() + Dates::ConvertToUnixTimestamp(end) - local;
}
}  // namespace

void GameplayPet::Initialize(PetId pet, IGameService& game) {
  Clear();
  gameService = &game;
  currentPet = pet;
  Metagame::PetGraphicsPools* pools = ServiceLocator::GetPetGraphicsPools();
  graphics = pools ? pools->Spawn(pet, petOffScreen, GetTransform().Rotation(), &Object()) : nullptr;
  if (!graphics) {
    if (pet != PetId::None)
      Engine::Log::Warning("GameplayPet: there is no model for pet " + std::to_string(static_cast<int>(pet)) +
                           ", so the level has no pet and no pet reward");
    return;
  }
  graphics->SetupForEnvironment(PetGraphicsTemplate::DisplayEnvironment::InGame);
  graphics->Initialize(pools->Configuration().Scaling());
  animator = graphics->AnimationStateMachine();
  randomAnimationProbabilities = &settings->GameplayAnimationTriggerProbabilities();
  petIsPlayingOnBackAnimations = false;
  ListenToLevel(true);
  jumpInDelay.SetDurationLength(settings->JumpInAnimationDelay());
  jumpInDelay.Start();
}

void GameplayPet::Clear() {
  restsUntil = 0;
  if (graphics) graphics->Despawn();
  graphics = nullptr;
  animator = nullptr;
  jumpInDelay.Reset(false);
  if (gameService) ListenToLevel(false);
}

void GameplayPet::ListenToLevel(bool listen) {
  const auto set = [listen](auto& list, const auto& listener) {
    listen ? list.RegisterListener(listener) : list.DeregisterListener(listener);
  };
  IGameplayService& level = *gameService->Gameplay();
  set(level.RackEvents()->OnCompletelyResoloved(), Listen<&GameplayPet::TurnResolved>(this));
  set(level.OnLevelEndAnimationStart(), Listen<&GameplayPet::LevelEndAnimationStarts>(this));
  set(level.OnPowerUpIsRequired(), Listen<&GameplayPet::PowerUpRequired>(this));
  set(level.OnPowerUpGotRemoved(), Listen<&GameplayPet::PowerUpGone>(this));
  set(level.OnPowerUpPutBack(), Listen<&GameplayPet::PowerUpGone>(this));
  set(level.OnSpecialBubbleIsRequired(), Listen<&GameplayPet::SpecialBubbleRequired>(this));
  set(level.OnSpecialBubbleGotUsed(), Listen<&GameplayPet::DeactivateJiggleAnimation>(this));
  set(level.OnSpecialBubblePutBack(), Listen<&GameplayPet::DeactivateJiggleAnimation>(this));
}

void GameplayPet::Update() {
  if (!animator) return;
  if (jumpInDelay.Running() && LevelPlay::Current().IsCovered()) jumpInDelay.Restart();
  if (jumpInDelay.JustEnded()) {
    jumpInDelay.Reset(false);
    TriggerAnimation(AnimationParameter::shooter_jumpIn);
    GrantLevelStartReward();
    // The jump begins in the next frame; until then the pet stays off the screen.
    Vexo::DelayedEventCaller::CallMeDelayed(Listen<&GameplayPet::RepositionPetGraphics>(this), 1);
  }
  if (!jumpInDelay.Running()) PetBase::Update();
}

void GameplayPet::RepositionPetGraphics() {
  if (graphics) graphics->GetTransform().SetLocalPosition({0, 0, 0});
}

void GameplayPet::GrantLevelStartReward() {
  UserService& user = UserService::Instance();
  IGameplayService& level = *gameService->Gameplay();
  if (level.State() != IGameplayService::States::Playing) return;
  if (user.CurrentLevel + 1 < BackendSettings::Instance().petRewardsStartLevel) return;
  const bool exhausted = std::ranges::count(user.exhaustedPets.pets, currentPet) > 0;
  user.currentPetIfExhausted = exhausted ? currentPet : PetId::None;
  if (exhausted) return;
  restsUntil = EndOfPetRest();

  const Reward reward = CatalogHelper::GetPetBonusItem(currentPet);
  if (reward.itemId.empty()) return;
  switch (reward.itemType) {
    case ItemType::AdditionalHopperBubbles:
    case ItemType::AdditionalHopperBubbles1:
    case ItemType::AdditionalHopperBubbles2:
      if (const int amount = CatalogHelper::GetAdditionalBubblesAmount(reward.itemType); amount > 0)
        level.BoostAditionalBubbles(amount);
      break;
    default:
      if (ItemTypeStringExtension::IsPowerUp(reward.itemType))
        level.OnPetPowerUpIsRequired().CallListeners(reward.itemType);
  }
}

void GameplayPet::RestAfterReward() {
  const std::int64_t end = std::exchange(restsUntil, 0);
  if (end == 0) return;
  auto& resting = UserService::Instance().exhaustedPets;
  resting.pets.push_back(currentPet);
  if (resting.nextRefresh <= 0) resting.nextRefresh = end;
}

// ---- motions

void GameplayPet::TriggerAnimation(AnimationParameter trigger) {
  if (animator) animator->SetTrigger(Metagame::AnimationParameterExtension::ToGCFreeString(trigger));
}

void GameplayPet::TriggerAnimation(AnimationParameter parameter, bool value) {
  if (animator) animator->Set(Metagame::AnimationParameterExtension::ToGCFreeString(parameter), value);
}

void GameplayPet::TurnResolved(TurnVariables turn) {
  RestAfterReward();
  const auto bubbles =
      static_cast<float>(std::max({turn.bubblesDestroyed, turn.bubblesDropped, turn.bubblesMatched}));
  if (bubbles >= settings->GreatShotBubbles())
    TriggerAnimation(AnimationParameter::welcomeBack_wave_instant);
  else if (bubbles >= settings->GoodShotBubbles() && animator)
    Metagame::AnimationParameterExtension::TriggerRandomAnimation(
        settings->GameplayAnimationGoodHitTriggerProbabilities(), *animator, petIsPlayingOnBackAnimations);
}

void GameplayPet::LevelEndAnimationStarts(bool won) {
  RestAfterReward();
  DeactivateJiggleAnimation();
  if (!won) return;
  TriggerAnimation(AnimationParameter::welcomeBack_instant);
  TriggerAnimation(AnimationParameter::welcomeBack_wave);
  TriggerAnimation(AnimationParameter::welcomeBack_loop, true);
}

}  // namespace QIV::Gameplay
