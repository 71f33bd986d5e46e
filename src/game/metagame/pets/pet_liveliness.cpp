#include "game/metagame/pets/pet_liveliness.h"

#include <cmath>

#include "engine/base/random.h"
#include "engine/scene/frame.h"

namespace QIV {

using Engine::Vec3;

ENGINE_REGISTER(PetLiveliness);

namespace {
/// The names of the bones in the models, in the order of PetLiveliness::Bone.
constexpr std::string_view livelyBones[] = {"Root", "Body", "Head", "Arm",  "ArmR",  "Ear",   "EarR",
                                            "Tail", "Tip",  "Eyes", "Shut", "Happy", "Mouth", "Smile",
                                            "Gasp", "Hat",  "Held", "Paw",  "Aura"};
constexpr float stiffness = 170, damping = 11, longestSpringStep = 1 / 30.f;
constexpr float blinkSeconds = 0.16f, minSecondsBetweenBlinks = 1.8f, maxSecondsBetweenBlinks = 4.5f;
constexpr float chinUpDegrees = 10;
constexpr float earDegreesPerUnit = 110;  // for each unit that the pet rises or falls
constexpr float auraDegreesPerSecond = 28, hoverBob = 0.05f, hoverPace = 1.9f;
}  // namespace

void PetLiveliness::Describe(Engine::Description<PetLiveliness>& d) {
  using L = PetLiveliness;
  d.Base<Behaviour>()
      .FieldsFromSameObject<&L::animator, &L::renderer>()
      .Fields<&L::bones, &L::shadow, &L::light, &L::lightAt, &L::hover>();
}

float PetLiveliness::Spring::Lag(float target, float seconds, float maxLag) {
  seconds = std::min(seconds, longestSpringStep);
  speed += ((target - value) * stiffness - speed * damping) * seconds;
  value = std::clamp(value + speed * seconds, target - maxLag, target + maxLag);
  return value - target;
}

void PetLiveliness::Created() {
  for (std::size_t i = 0; i < bonePoses.size(); ++i) {
    Engine::SceneObject* bone = bones->Child(livelyBones[i]);
    Engine::Require(bone, "a pet's model lacks one of the livelyBones");
    bonePoses[i].transform = &bone->GetTransform();
  }
}

void PetLiveliness::Enabled() {
  areBonesChanged = false;
  heightSpring = rollSpring = yawSpring = tailSpring = {};
  time = 0;
  secondsUntilEndOfBlink = Engine::Random::Visuals().Float(blinkSeconds, maxSecondsBetweenBlinks);
}

void PetLiveliness::Update() {
  if (!animator->IsEnabled() || !areBonesChanged) return;
  areBonesChanged = false;
  for (const PosedBone& bone : bonePoses) {
    bone.transform->SetLocalPosition(bone.position);
    bone.transform->SetLocalAngles(bone.angles);
    bone.transform->SetLocalScale(bone.scale);
  }
}

/// Adds blinking, swinging and hovering to the pose that the animator has set in this frame.
void PetLiveliness::LateUpdate() {
  if (!animator->IsEnabled()) return;
  RememberPose();
  areBonesChanged = true;
  const float seconds = Engine::Frame::Delta();
  time += seconds;
  const bool standsStill = animator->State().tag == "still";  // as darkened pets do in the pet shop
  if (standsStill) {
    heightSpring.RestAt(bonePoses[Root].position.y);  // the ears won't swing when the pet moves again
    KeepHeldThingsUpright(/*swingDegrees=*/0);
  } else {
    SwingLooseParts(seconds);
    AnimateFace(seconds);
    if (chinUp) LiftHead();
    Turn(Aura, {0, std::fmod(time * auraDegreesPerSecond, 360.f), 0});
  }
  if (hover > 0) Raise(Root, hover + hoverBob * std::sin(time * hoverPace));
  PlaceShadowAndLight();
}

void PetLiveliness::RememberPose() {
  for (PosedBone& bone : bonePoses)
    bone = {bone.transform, bone.transform->LocalPosition(), bone.transform->LocalAngles(),
            bone.transform->LocalScale()};
}

/// Lifts the head less when the whole pet is tilted.
void PetLiveliness::LiftHead() {
  const float uprightFraction = std::max(std::cos(glm::radians(bonePoses[Root].angles.x)), 0.f);
  Turn(Head, {chinUpDegrees * uprightFraction, 0, 0});
}

/// The shadow shrinks when the pet rises. The light moves with the lamp that the pet holds:
/// `lightAt` is its position in the rest pose.
void PetLiveliness::PlaceShadowAndLight() {
  const Vec3 root = bonePoses[Root].transform->LocalPosition();
  if (shadow)
    shadow->GetTransform().SetLocalScale(bonePoses[Root].scale.x / (1 + std::max(root.y, 0.f) * 0.7f));
  if (light)
    light->GetTransform().SetLocalPosition(
        renderer->MovedByBone(bonePoses[HeldLight].transform->Object(), lightAt));
}

/// Ears, tail, hat and the things that the pet holds follow the body's movement with a delay, as if on
/// springs.
void PetLiveliness::SwingLooseParts(float seconds) {
  const Vec3 headAngles = bonePoses[Body].angles + bonePoses[Head].angles;  // the head turns with the body
  const float headRoll = bonePoses[Root].angles.z + headAngles.z;
  // Each lag is how far the sprung value is behind the pose: in degrees, or in units for the height.
  const float heightLag = heightSpring.Lag(bonePoses[Root].position.y, seconds, /*maxLag=*/0.2f);
  const float rollLag = rollSpring.Lag(headRoll, seconds, /*maxLag=*/16);
  const float yawLag = yawSpring.Lag(headAngles.y, seconds, /*maxLag=*/20);
  const float tailLag = tailSpring.Lag(bonePoses[Tail].angles.z, seconds, /*maxLag=*/25);
  // The factors say how far each part swings. When the pet rises or falls, its ears turn in opposite
  // directions.
  Turn(Ear, {0, yawLag * 0.6f, rollLag + heightLag * earDegreesPerUnit});
  Turn(EarR, {0, yawLag * 0.6f, rollLag - heightLag * earDegreesPerUnit});
  Turn(Tail, {0, 0, heightLag * earDegreesPerUnit});
  Turn(TailTip, {0, 0, tailLag * 1.4f + rollLag});
  Turn(Hat, {0, 0, rollLag * 0.6f});
  Raise(Hat, std::max(heightLag, 0.f) * 0.6f);
  KeepHeldThingsUpright(/*swingDegrees=*/rollLag * 0.7f);
}

void PetLiveliness::KeepHeldThingsUpright(float swingDegrees) {
  KeepUpright(HeldLight, ArmR, -swingDegrees);
  KeepUpright(HeldTrinket, Arm, swingDegrees);
}

void PetLiveliness::KeepUpright(Bone held, Bone arm, float swingDegrees) {
  Engine::Transform& thing = *bonePoses[held].transform;
  thing.SetLocalRotation(glm::inverse(bonePoses[arm].transform->LocalRotation()) *
                         Engine::FromEuler({0, 0, swingDegrees}));
  thing.SetLocalScale(1 / bonePoses[arm].scale.y);
}

/// Shows the mouth and the eyes of the pet's mood, and lets open eyes blink. The model has three mouths and
/// three pairs of eyes. The animation sets their size, and makes those of the mood the largest.
void PetLiveliness::AnimateFace(float seconds) {
  ShowLargestOfThree(Mouth);
  const Bone shownEyes = ShowLargestOfThree(OpenEyes);
  if (shownEyes == OpenEyes) Blink(seconds);
}

PetLiveliness::Bone PetLiveliness::ShowLargestOfThree(Bone first) {
  const auto three = std::span(bonePoses).subspan(first, 3);
  const auto largest =
      std::ranges::max_element(three, {}, [](const PosedBone& bone) { return bone.scale.y; });
  for (const PosedBone& bone : three) bone.transform->SetLocalScale(&bone == &*largest ? 1.f : 0.f);
  return static_cast<Bone>(first + (largest - three.begin()));
}

/// Counts down to the next blink. In the last `blinkSeconds`, the eyes close and open again.
void PetLiveliness::Blink(float seconds) {
  secondsUntilEndOfBlink -= seconds;
  if (secondsUntilEndOfBlink <= 0)
    secondsUntilEndOfBlink =
        Engine::Random::Visuals().Float(minSecondsBetweenBlinks, maxSecondsBetweenBlinks);
  if (secondsUntilEndOfBlink > blinkSeconds) return;
  // Falls from 1 to 0 in the first half of the blink, and rises again in the second half.
  const float openFraction = std::abs(secondsUntilEndOfBlink / blinkSeconds * 2 - 1);
  const bool isShut = openFraction < 0.55f;
  bonePoses[OpenEyes].transform->SetLocalScale(isShut ? Vec3(0) : Vec3(1, openFraction, 1));
  bonePoses[ShutEyes].transform->SetLocalScale(isShut ? 1.f : 0.f);
}

}  // namespace QIV
