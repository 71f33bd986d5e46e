#include "game/metagame/pets/pet_liveliness.h"

#include <cmath>

#include "engine/base/random.h"
#include "engine/scene/frame.h"

namespace QIV {

using Engine::Vec3;

ENGINE_REGISTER(PetLiveliness);

namespace {
constexpr std::string_view livelyBones[] = {"Root", "Body", "Head", "Arm",  "ArmR",  "Ear",   "EarR",
                                            "Tail", "Tip",  "Eyes", "Shut", "Happy", "Mouth", "Smile",
                                            "Gasp", "Hat",  "Held", "Paw",  "Aura"};
constexpr float stiffness = 170, damping = 11, longestSpringStep = 1 / 30.f;
constexpr float blinkSeconds = 0.16f, leastBetweenBlinks = 1.8f, mostBetweenBlinks = 4.5f;
constexpr float chinUpDegrees = 10;
constexpr float earDegreesPerUnit = 110;  // for each unit that the pet rises or falls
constexpr float auraDegreesPerSecond = 28, hoverBob = 0.05f, hoverPace = 1.9f;
}  // namespace

void PetLiveliness::Describe(Engine::Description<PetLiveliness>& d) {
  using L = PetLiveliness;
  d.Base<Behaviour>()
      .Own<&L::animator, &L::renderer>()
      .Fields<&L::bones, &L::shadow, &L::light, &L::lightAt, &L::hover>();
}

float PetLiveliness::Follower::Lag(float target, float seconds, float most) {
  seconds = std::min(seconds, longestSpringStep);
  speed += ((target - value) * stiffness - speed * damping) * seconds;
  value = std::clamp(value + speed * seconds, target - most, target + most);
  return value - target;
}

void PetLiveliness::Created() {
  for (std::size_t i = 0; i < posed.size(); ++i) {
    Engine::SceneObject* bone = bones->Child(livelyBones[i]);
    Engine::Require(bone, "a pet's model lacks one of the livelyBones");
    posed[i].transform = &bone->GetTransform();
  }
}

void PetLiveliness::Enabled() {
  changed = false;
  height = roll = yaw = wag = {};
  time = 0;
  untilBlink = Engine::Random::Visuals().Float(blinkSeconds, mostBetweenBlinks);
}

void PetLiveliness::Update() {
  if (!animator->IsEnabled() || !std::exchange(changed, false)) return;
  for (const Posed& bone : posed) {
    bone.transform->SetLocalPosition(bone.position);
    bone.transform->SetLocalAngles(bone.angles);
    bone.transform->SetLocalScale(bone.scale);
  }
}

void PetLiveliness::LateUpdate() {
  if (!animator->IsEnabled()) return;
  for (Posed& bone : posed)
    bone = {bone.transform, bone.transform->LocalPosition(), bone.transform->LocalAngles(),
            bone.transform->LocalScale()};
  changed = true;
  const float seconds = Engine::Frame::Delta();
  time += seconds;
  if (animator->State().tag == "still") {
    height = {posed[Root].position.y, 0};
    KeepUpright(Held, ArmR, 0);
    KeepUpright(Paw, Arm, 0);
  } else {
    FollowThrough(seconds);
    ChooseOne(Mouth);
    if (ChooseOne(Eyes) == Eyes) Blink(seconds);
    if (chinUp)
      Turn(Head, {chinUpDegrees * std::max(std::cos(glm::radians(posed[Root].angles.x)), 0.f), 0, 0});
    Turn(Aura, {0, std::fmod(time * auraDegreesPerSecond, 360.f), 0});
  }
  if (hover > 0) Raise(Root, hover + hoverBob * std::sin(time * hoverPace));
  const Vec3 root = posed[Root].transform->LocalPosition();
  if (shadow) shadow->GetTransform().SetLocalScale(posed[Root].scale.x / (1 + std::max(root.y, 0.f) * 0.7f));
  if (light)
    light->GetTransform().SetLocalPosition(renderer->MovedByBone(posed[Held].transform->Object(), lightAt));
}

void PetLiveliness::FollowThrough(float seconds) {
  const Vec3 turned = posed[Body].angles + posed[Head].angles;
  const float dropped = height.Lag(posed[Root].position.y, seconds, 0.2f);
  const float rolled = roll.Lag(posed[Root].angles.z + turned.z, seconds, 16);
  const float yawed = yaw.Lag(turned.y, seconds, 20);
  const float wagged = wag.Lag(posed[Tail].angles.z, seconds, 25);
  Turn(Ear, {0, yawed * 0.6f, rolled + dropped * earDegreesPerUnit});
  Turn(EarR, {0, yawed * 0.6f, rolled - dropped * earDegreesPerUnit});
  Turn(Tail, {0, 0, dropped * earDegreesPerUnit});
  Turn(Tip, {0, 0, wagged * 1.4f + rolled});
  Turn(Hat, {0, 0, rolled * 0.6f});
  Raise(Hat, std::max(dropped, 0.f) * 0.6f);
  KeepUpright(Held, ArmR, -rolled * 0.7f);
  KeepUpright(Paw, Arm, rolled * 0.7f);
}

void PetLiveliness::KeepUpright(Bone held, Bone arm, float swing) {
  Engine::Transform& thing = *posed[held].transform;
  thing.SetLocalRotation(glm::inverse(posed[arm].transform->LocalRotation()) *
                         Engine::FromEuler({0, 0, swing}));
  thing.SetLocalScale(1 / posed[arm].scale.y);
}

PetLiveliness::Bone PetLiveliness::ChooseOne(Bone first) {
  const auto three = std::span(posed).subspan(first, 3);
  const auto largest = std::ranges::max_element(three, {}, [](const Posed& bone) { return bone.scale.y; });
  for (const Posed& bone : three) bone.transform->SetLocalScale(&bone == &*largest ? 1.f : 0.f);
  return static_cast<Bone>(first + (largest - three.begin()));
}

void PetLiveliness::Blink(float seconds) {
  untilBlink -= seconds;
  if (untilBlink <= 0) untilBlink = Engine::Random::Visuals().Float(leastBetweenBlinks, mostBetweenBlinks);
  if (untilBlink > blinkSeconds) return;
  const float open = std::abs(untilBlink / blinkSeconds * 2 - 1);
  const bool shut = open < 0.55f;
  posed[Eyes].transform->SetLocalScale(shut ? Vec3(0) : Vec3(1, open, 1));
  if (shut) posed[Shut].transform->SetLocalScale(1);
}

}  // namespace QIV
