// The threatened pet, alive inside a popup.
#pragma once
#include "game/events/challenge/daily_challenge_vo.h"
#include "game/metagame/pets/pet_ui_display.h"

namespace QIV::DailyChallenge {

/// Stands beside a PetUIDisplay, which takes the model from its pool, places it and gives it back.
class DailyChallengeUIPetController : public Vexo::SceneBehaviour {
 public:
  using Player = DailyChallengePlayerVO;
  static void Describe(Engine::Description<DailyChallengeUIPetController>& d);

  void Setup(const Player& player) { LoadPet(player); }
  void LoadPet(const Player& player);
  void DespawnPet() { display->Clear(); }

  void Started() override;
  void Update() override;

 private:
  Engine::Ref<UI::PetUIDisplay> display;
  Engine::Ref<Engine::Image> fallbackImage;  // for a challenge without a pet
  Metagame::AnimationParameter petAnimation = Metagame::AnimationParameter::none;
  bool threatened = false;  // it moves as the theme says, in place of petAnimation

  Engine::Ref<PetGraphicsTemplate> petGraphicsTemplate;  // the model that has been given its animation
};

}  // namespace QIV::DailyChallenge
