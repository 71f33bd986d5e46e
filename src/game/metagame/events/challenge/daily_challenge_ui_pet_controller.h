// Shows the threatened pet in a popup, and animates it.
#pragma once
#include "game/events/challenge/daily_challenge_vo.h"
#include "game/metagame/pets/pet_ui_display.h"

namespace QIV::DailyChallenge {

/// Needs a PetUIDisplay on the same object, which gets the pet's model from a pool and places it.
class DailyChallengeUIPetController : public Vexo::SceneBehaviour {
 public:
  using Progress = DailyChallengePlayerVO;
  static void Describe(Engine::Description<DailyChallengeUIPetController>& d);

  void Setup(const Progress& progress) { LoadPet(progress); }
  void LoadPet(const Progress& progress);
  void DespawnPet() { display->Clear(); }

  void Started() override;
  void Update() override;

 private:
  Engine::Ref<UI::PetUIDisplay> display;
  Engine::Ref<Engine::Image> fallbackImage;  // for a challenge without a pet
  Metagame::AnimationParameter petAnimation = Metagame::AnimationParameter::none;
  bool threatened = false;  // plays the theme's animation instead of petAnimation

  Engine::Ref<PetGraphicsTemplate> petGraphicsTemplate;  // the model whose animation has been started
};

}  // namespace QIV::DailyChallenge
