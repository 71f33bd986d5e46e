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
  const std::int64_t localNow = Dates::GetCurrentLocalTimestamp();
  const Vexo::DateTime localEnd = TimeHelper::GetNextIntervalByHours(
      BackendSettings::Instance().petRefreshTimer, Dates::ConvertFromUnixTimestamp(localNow));
  return Dates::GetCurrentTimestamp() + Dates::ConvertToUnixTimestamp(localEnd) - localNow;
}

void WarnAboutMissingModel(GameplayPet::PetId pet) {
  if (pet == GameplayPet::PetId::None) return;  // the player has no pet yet
  Engine::Log::Warning("GameplayPet: there is no model for pet " + std::to_string(static_cast<int>(pet)) +
                       ", so the level has no pet and no pet reward");
}
}  // namespace

void GameplayPet::Initialize(PetId pet, IGameService& game) {
  Clear();
  gameService = &game;
  currentPet = pet;
  graphics = SpawnModel(pet);
  if (!graphics) return WarnAboutMissingModel(pet);
  animator = graphics->AnimationStateMachine();
  randomAnimationProbabilities = &settings->GameplayAnimationTriggerProbabilities();
  petIsPlayingOnBackAnimations = false;  // the last pet may have been lying on its back
  ListenToLevel(/*listen=*/true);
  jumpInDelay.SetDurationLength(settings->JumpInAnimationDelay());
  jumpInDelay.Start();
}

/// Returns null for a pet without a model.
PetGraphicsTemplate* GameplayPet::SpawnModel(PetId pet) const {
  Metagame::PetGraphicsPools* pools = ServiceLocator::GetPetGraphicsPools();
  PetGraphicsTemplate* model =
      pools ? pools->Spawn(pet, petOffScreen, GetTransform().Rotation(), &Object()) : nullptr;
  if (!model) return nullptr;
  model->SetupForEnvironment(PetGraphicsTemplate::DisplayEnvironment::InGame);
  model->Initialize(pools->Configuration().Scaling());
  return model;
}

/// Removes the pet from the level.
void GameplayPet::Clear() {
  // If the player leaves before the end of the first turn, the pet needn't rest for its reward.
  endOfNextRest.reset();
  if (graphics) graphics->Despawn();
  graphics = nullptr;
  animator = nullptr;
  jumpInDelay.Reset(/*restartDirectly=*/false);
  if (gameService) ListenToLevel(/*listen=*/false);
}

void GameplayPet::ListenToLevel(bool listen) {
  const auto update = [listen](auto& list, const auto& listener) {
    if (listen)
      list.RegisterListener(listener);
    else
      list.DeregisterListener(listener);
  };
  IGameplayService& level = *gameService->Gameplay();
  update(level.RackEvents()->OnCompletelyResoloved(), Listen<&GameplayPet::TurnResolved>(this));
  update(level.OnLevelEndAnimationStart(), Listen<&GameplayPet::LevelEndAnimationStarts>(this));
  update(level.OnPowerUpIsRequired(), Listen<&GameplayPet::PowerUpRequired>(this));
  update(level.OnPowerUpGotRemoved(), Listen<&GameplayPet::PowerUpGone>(this));
  update(level.OnPowerUpPutBack(), Listen<&GameplayPet::PowerUpGone>(this));
  update(level.OnSpecialBubbleIsRequired(), Listen<&GameplayPet::SpecialBubbleRequired>(this));
  update(level.OnSpecialBubbleGotUsed(), Listen<&GameplayPet::DeactivateJiggleAnimation>(this));
  update(level.OnSpecialBubblePutBack(), Listen<&GameplayPet::DeactivateJiggleAnimation>(this));
}

void GameplayPet::Update() {
  if (!animator) return;
  // Waits until the player can see the level.
  if (jumpInDelay.Running() && LevelPlay::Current().IsCovered()) jumpInDelay.Restart();
  if (jumpInDelay.JustEnded()) JumpIn();
  if (!jumpInDelay.Running()) PetBase::Update();  // plays random idle motions
}

/// The pet jumps to its place beside the launcher, and brings its reward.
void GameplayPet::JumpIn() {
  jumpInDelay.Reset(/*restartDirectly=*/false);
  TriggerAnimation(AnimationParameter::shooter_jumpIn);
  GrantLevelStartReward();
  // The animation begins in the next frame. Until then, the pet stays off the screen.
  Vexo::DelayedEventCaller::CallMeDelayed(Listen<&GameplayPet::RepositionPetGraphics>(this),
                                          /*frameDelay=*/1);
}

void GameplayPet::RepositionPetGraphics() {
  if (graphics) graphics->GetTransform().SetLocalPosition({0, 0, 0});
}

/// Gives the player the pet's reward: more shots, or a free power-up. An exhausted pet gives none: it has
/// already given its reward, and still rests.
void GameplayPet::GrantLevelStartReward() {
  UserService& user = UserService::Instance();
  if (gameService->Gameplay()->State() != IGameplayService::States::Playing) return;
  const int levelNumber = user.CurrentLevel + 1;  // counted from 1, as is petRewardsStartLevel
  if (levelNumber < BackendSettings::Instance().petRewardsStartLevel) return;
  const bool isExhausted = std::ranges::count(user.exhaustedPets.pets, currentPet) > 0;
  user.currentPetIfExhausted = isExhausted ? currentPet : PetId::None;
  if (isExhausted) return;
  // The pet must rest for the remainder of the current period. Its rest begins only after the first turn: a
  // player who leaves before that gets the reward again.
  endOfNextRest = EndOfPetRest();
  const Reward reward = CatalogHelper::GetPetBonusItem(currentPet);
  if (!reward.itemId.empty()) GiveToPlayer(reward);
}

/// Adds the reward's bubbles to the hopper, or starts its power-up.
void GameplayPet::GiveToPlayer(const Reward& reward) {
  IGameplayService& level = *gameService->Gameplay();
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

/// If the pet has given its reward in this level, marks it as exhausted. It then gives no other reward until
/// its rest ends. Does nothing when called again.
void GameplayPet::BeginRestAfterReward() {
  if (!endOfNextRest) return;
  auto& exhaustedPets = UserService::Instance().exhaustedPets;
  exhaustedPets.pets.push_back(currentPet);
  // All exhausted pets recover together.
  if (exhaustedPets.nextRefresh <= 0) exhaustedPets.nextRefresh = *endOfNextRest;
  endOfNextRest.reset();
}

// ---- motions

void GameplayPet::TriggerAnimation(AnimationParameter trigger) {
  const std::string_view triggerName = Metagame::AnimationParameterExtension::ToGCFreeString(trigger);
  if (animator) animator->SetTrigger(triggerName);
}

void GameplayPet::SetAnimation(AnimationParameter parameter, bool value) {
  const std::string_view parameterName = Metagame::AnimationParameterExtension::ToGCFreeString(parameter);
  if (animator) animator->Set(parameterName, value);
}

/// Called when a turn is over.
void GameplayPet::TurnResolved(TurnVariables turn) {
  BeginRestAfterReward();
  CheerForGoodShot(turn);
}

void GameplayPet::CheerForGoodShot(const TurnVariables& turn) {
  const auto bubbles =
      static_cast<float>(std::max({turn.bubblesDestroyed, turn.bubblesDropped, turn.bubblesMatched}));
  if (bubbles < settings->GoodShotBubbles()) return;
  if (bubbles >= settings->GreatShotBubbles())
    TriggerAnimation(AnimationParameter::welcomeBack_wave_instant);
  else if (animator)
    PlayRandomAnimation(settings->GameplayAnimationGoodHitTriggerProbabilities());
}

void GameplayPet::LevelEndAnimationStarts(bool won) {
  BeginRestAfterReward();  // the level may end without another turn after the pet's reward
  DeactivateJiggleAnimation();
  if (won) WaveUntilCleared();
}

/// Plays the animations with which a pet on the island greets the returning player.
void GameplayPet::WaveUntilCleared() {
  TriggerAnimation(AnimationParameter::welcomeBack_instant);
  TriggerAnimation(AnimationParameter::welcomeBack_wave);
  SetAnimation(AnimationParameter::welcomeBack_loop, true);
}

}  // namespace QIV::Gameplay
