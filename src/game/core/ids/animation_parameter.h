// The parameters of the pets' state machine (content/game/pets/Motions.tree).
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace QIV::Metagame {

/// The names are those in the state machine. Numbers end in 0 for triggers, and in 1 for bools.
enum class AnimationParameter : std::int32_t {
  none = 0,  // TriggerAnimation(none) switches breathe_Sway off
  breathe_lookAround = 10,
  breathe_turnAround = 20,
  breathe_tapped_A = 30,
  breathe_tapped_B = 40,
  onBack_enter = 50,
  onBack_exit = 60,
  walk_fwd = 91,
  breathe_Sway = 101,
  jig_loop = 111,
  welcomeBack_loop = 121,
  welcomeBack_wave = 130,
  feeding_enter = 140,
  feeding_exit = 150,
  shooter_goodHit = 160,
  shooter_nose_boop = 170,
  shooter_look_up = 180,
  shooter_jumpIn = 190,
  welcomeBack_wave_instant = 200,
  force_tapped_A = 210,
  force_tapped_B = 220,
  welcomeBack_instant = 230,
  sleeping = 241,
  scared_sky = 251,
  scared_med = 261,
  ufo_abduct = 271,
};
Engine::Enum<AnimationParameter::none, AnimationParameter::ufo_abduct> Names(AnimationParameter);

/// The motions that content can choose for a pet. If the pet lies on its back, some of them make it get up
/// instead.
enum class GenericAnimationParameter : std::int32_t {
  Idle = 0,
  LookAround = 10,
  TurnAround = 20,
  TappedA = 30,
  TappedB = 40,
  OnBackEnterExit = 50,
  Walk = 60,
  Sway = 70,
  Jig = 80,
  GoodHit = 90,
  NoseBoop = 100,
  LookUp = 110,
  JumpIn = 120,
  Wave = 130,
  ForceTappedA = 140,
  ForceTappedB = 150,
  Sleeping = 160,
};
Engine::Enum<GenericAnimationParameter::Idle, GenericAnimationParameter::Sleeping> Names(
    GenericAnimationParameter);

}  // namespace QIV::Metagame
