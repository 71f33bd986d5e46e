// The pet that keeps the player company in a level.
#pragma once
#include <optional>

#include "game/core/ids/reward.h"
#include "game/core/time/duration.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/turn.h"
#include "game/metagame/pets/pet_base.h"
#include "game/metagame/pets/pet_graphics_template.h"

namespace QIV::Gameplay {

/// The pet beside the launcher. It appears when the player can see the level, and cheers for good shots. It
/// also brings a reward, unless it is resting. The pet's rest begins at the end of the first turn. So a
/// player who leaves the level before that gets the reward again in the next level.
class GameplayPet : public PetBase {
 public:
  using PetId = Backend::Data::PetData::PetId;
  static void Describe(Engine::Description<GameplayPet>& d) { d.Base<PetBase>(); }

  /// A pet without a model is ignored: the level then has no pet and no pet reward.
  void Initialize(PetId pet, IGameService& game);
  PetId CurrentPet() const { return graphics ? currentPet : PetId::None; }
  void Clear() override;
  void Update() override;

 private:
  PetGraphicsTemplate* SpawnModel(PetId pet) const;
  void ListenToLevel(bool listen);
  void JumpIn();
  void GrantLevelStartReward();
  void GiveToPlayer(const Reward& reward);
  void BeginRestAfterReward();
  void RepositionPetGraphics();

  void TriggerAnimation(Metagame::AnimationParameter trigger);
  void SetAnimation(Metagame::AnimationParameter parameter, bool value);
  void ActivateJiggleAnimation() { SetAnimation(Metagame::AnimationParameter::jig_loop, true); }
  void DeactivateJiggleAnimation() { SetAnimation(Metagame::AnimationParameter::jig_loop, false); }
  void PowerUpRequired(PowerUpRequest) { ActivateJiggleAnimation(); }
  void PowerUpGone(ItemType) { DeactivateJiggleAnimation(); }
  void SpecialBubbleRequired(Charger*) { ActivateJiggleAnimation(); }
  void TurnResolved(TurnVariables turn);
  void CheerForGoodShot(const TurnVariables& turn);
  void LevelEndAnimationStarts(bool won);
  void WaveUntilCleared();

  Engine::Ref<PetGraphicsTemplate> graphics;
  Vexo::DurationGamePlay jumpInDelay;
  PetId currentPet = PetId::None;
  /// A pet that has given its reward must rest, but only from the end of the first turn. Until then, this is
  /// the server time at which the rest will end.
  std::optional<std::int64_t> endOfNextRest;
};

}  // namespace QIV::Gameplay
