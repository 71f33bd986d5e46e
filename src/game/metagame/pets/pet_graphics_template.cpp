#include "game/metagame/pets/pet_graphics_template.h"

#include "engine/scene/content_check.h"
#include "game/core/listeners/delayed_event_caller.h"
#include "game/metagame/pets/pet_animation.h"
#include "game/metagame/pets/pet_liveliness.h"

namespace QIV {

ENGINE_REGISTER(PetGraphicsTemplate);

namespace {
constexpr float shadowingStrength = 0.67f;
constexpr std::string_view shadowPoseTrigger = "tpose", kindParameter = "kind";

struct PetShaderIds {
  int upperEnd = Engine::Material::Id("_UpperEnd"), lowerEnd = Engine::Material::Id("_LowerEnd");
  int shadowing = Engine::Material::Id("_shadowing"), lit = Engine::Material::Id("_Lit");
  int innerShadowColor = Engine::Material::Id("_innerShadowColor");
  int outerShadowColor = Engine::Material::Id("_outerShadowColor");
};
const PetShaderIds& ShaderIds() {
  static const PetShaderIds ids;
  return ids;
}

/// Returns "file:line: " of a state machine, for reports of mistakes.
std::string LocationOf(const Engine::Machine& machine) {
  const int firstLine = machine.Nodes()[0].line;  // node 0 is the whole machine
  return machine.Clips().Location(firstLine);     // the clips are in the same file, and know its name
}

/// Checks that a model's state machine has the parameters and clips that the code uses.
void CheckPetMachine(Engine::SceneObject& root, const Engine::ContentCheck::Report& report) {
  using Kind = Engine::Machine::Kind;
  const auto* model = root.Get<PetGraphicsTemplate>();
  const Engine::Animator* animator = model ? model->AnimationStateMachine() : nullptr;
  if (!animator || !animator->GetMachine()) return;
  const Engine::Machine& machine = *animator->GetMachine();
  const auto reportMissing = [&](const std::string& what) {
    report(LocationOf(machine) + "missing " + what + ", which all pets need");
  };
  const auto requireParameter = [&](std::string_view name, Kind kind, const std::string& kindName) {
    const int found = machine.FindParameter(name);
    if (found < 0 || machine.Parameters()[static_cast<std::size_t>(found)].kind != kind)
      reportMissing("parameter \"" + kindName + ' ' + std::string(name) + '"');
  };
  using PetParameters = Engine::NamesOf<Metagame::AnimationParameter>;
  for (const auto parameter : PetParameters::Values()) {
    if (parameter == Metagame::AnimationParameter::none) continue;
    if (Metagame::AnimationParameterExtension::IsBool(parameter))
      requireParameter(PetParameters::Name(parameter), Kind::Bool, "bool");
    else
      requireParameter(PetParameters::Name(parameter), Kind::Trigger, "trigger");
  }
  requireParameter(shadowPoseTrigger, Kind::Trigger, "trigger");
  requireParameter(kindParameter, Kind::Int, "int");
  for (const std::string clip : {"cat_roll_enter", "cat_roll_exit", "cat_walk_fwd"})
    if (!machine.Clips().Find(clip)) reportMissing("clip \"" + clip + '"');
}
const Engine::ContentCheck petMachineCheck(&CheckPetMachine);
}  // namespace

void PetGraphicsTemplate::Describe(Engine::Description<PetGraphicsTemplate>& d) {
  using T = PetGraphicsTemplate;
  d.Base<ScenePoolItem>()
      .Fields<&T::renderers, &T::feedingBowlBone, &T::groundShadow, &T::feedingBowlTemplate,
              &T::uiScalingFactor, &T::particles, &T::animalType>()
      .FieldsFromSameObject<&T::animationTimeRandomizer, &T::animator>();
}

float PetGraphicsTemplate::ScaleIn(const PetConfiguration::PetScaling& scaling) const {
  switch (currentDisplayEnvironment) {
    case DisplayEnvironment::Island: return scaling.IslandScale();
    case DisplayEnvironment::GenericUI: return scaling.UIScale();
    case DisplayEnvironment::PetList: return scaling.PetListScale();
    case DisplayEnvironment::InGame: return scaling.IngameScale();
    case DisplayEnvironment::Uninitialized: break;
  }
  return 1;
}

void PetGraphicsTemplate::SetupForEnvironment(DisplayEnvironment environment) {
  if (environment == currentDisplayEnvironment) return;
  if (environment != DisplayEnvironment::Island && environment != DisplayEnvironment::InGame)
    Engine::Log::Error(
        "calling SetupForUI with environment != DisplayEnvironment.Island but no sorting orders setup");
  SetupForEnvironment(environment, /*sortingLayerId=*/0, /*sortingOrder=*/0, /*cutoffs=*/{},
                      PetShadowing::None);
}

void PetGraphicsTemplate::SetupForEnvironment(DisplayEnvironment environment, int sortingLayerId,
                                              int sortingOrder) {
  if (environment == currentDisplayEnvironment) return;
  if (environment == DisplayEnvironment::PetList)
    Engine::Log::Error("calling SetupForUI with environment = DisplayEnvironment.PetList but no cutoff");
  SetupForEnvironment(environment, sortingLayerId, sortingOrder, {}, PetShadowing::None);
}

void PetGraphicsTemplate::SetupForEnvironment(DisplayEnvironment environment, int sortingLayerId,
                                              int sortingOrder, Cutoffs cutoffs, PetShadowing shadowing) {
  if (environment == currentDisplayEnvironment) return;
  const bool inPetList = environment == DisplayEnvironment::PetList;
  InitializeParticleSystemVariablesIfNecessary();
  ToggleShadowing(inPetList ? shadowing : PetShadowing::None);
  particles.SetSorting(environment, sortingLayerId, sortingOrder);
  SetCutoffs(inPetList ? cutoffs : Cutoffs{});
  const bool onIsland = environment == DisplayEnvironment::Island;
  if (auto* liveliness = Get<PetLiveliness>()) liveliness->SetChinUp(onIsland);
  if (groundShadow) groundShadow->SetActive(onIsland);
  // Lamps and dusk light the model only on islands. Overrides() leaves the pet's other models unchanged.
  for (const auto& renderer : renderers)
    if (renderer->MaterialValueId("_Lit") >= 0)
      renderer->Overrides().Set(ShaderIds().lit, onIsland ? 1.f : 0.f);
  currentDisplayEnvironment = environment;
}

void PetGraphicsTemplate::ToggleShadowing(PetShadowing shadowing) {
  const bool wasShadowed = shadowed;
  shadowed = shadowing != PetShadowing::None;
  SetOnMaterials(ShaderIds().shadowing, shadowed ? shadowingStrength : 0.f);
  if (!shadowed) {
    if (wasShadowed) animator->ResetTrigger(shadowPoseTrigger);  // the trigger may not have been consumed yet
    animator->SetEnabled(true);
    return;
  }
  SetShadowColors(shadowing);
  if (wasShadowed) return;  // the pet already stands still, or soon will
  animator->SetTrigger(shadowPoseTrigger);
  StopAnimatorWhenPosed();
}

void PetGraphicsTemplate::SetShadowColors(PetShadowing shadowing) {
  const bool unlocked = shadowing == PetShadowing::UnlockedShadowing;
  SetOnMaterials(ShaderIds().innerShadowColor,
                 unlocked ? colors.unlockedSectionInnerShadowColor : colors.lockedSectionInnerShadowColor);
  SetOnMaterials(ShaderIds().outerShadowColor,
                 unlocked ? colors.unlockedSectionOuterShadowColor : colors.lockedSectionOuterShadowColor);
}

// Calls itself in each frame until the model has taken the pose of darkened pets. Then stops the animator.
void PetGraphicsTemplate::StopAnimatorWhenPosed() {
  if (!shadowed) return;  // the model has become bright again, and must move
  const bool hasTakenPose = !animator->Get<bool>(shadowPoseTrigger);  // taking the pose resets the trigger
  if (hasTakenPose)
    animator->SetEnabled(false);
  else
    Vexo::DelayedEventCaller::CallMeDelayed(Engine::Listen<&PetGraphicsTemplate::StopAnimatorWhenPosed>(this),
                                            /*frameDelay=*/1);
}

/// Replaces all materials of the model. `materials` has one for each slot of each renderer, in this order.
void PetGraphicsTemplate::SetMaterialInstances(const MaterialList& materials) {
  materialsToSet = materials;
  std::size_t nextMaterial = 0;
  for (const auto& renderer : renderers)
    for (int slot = 0; slot < renderer->SlotCount(); ++slot)
      renderer->SetMaterial(materials.at(nextMaterial++), slot);
  // Applies the cutoffs to the new materials. Only the pet list cuts models off.
  SetCutoffs(currentDisplayEnvironment == DisplayEnvironment::PetList ? currentCutoffs : Cutoffs{});
}

void PetGraphicsTemplate::SetCutoffs(Cutoffs cutoffs) {
  currentCutoffs = cutoffs;
  SetOnMaterials(ShaderIds().upperEnd, cutoffs.upper);
  SetOnMaterials(ShaderIds().lowerEnd, cutoffs.lower);
}

template <class T>
void PetGraphicsTemplate::SetOnMaterials(int id, T value) {
  for (const auto& material : materialsToSet) material->Set(id, value);
}

void PetGraphicsTemplate::PlayInitialAnimationWithRandomizedStartTime() {
  if (animationTimeRandomizer) animationTimeRandomizer->RandomizeInitialAnimation();
}

// Lists the materials of the model. The pool then copies them, and passes its copies to SetMaterialInstances.
void PetGraphicsTemplate::InitializeOnAddedToPool() {
  ScenePoolItem::InitializeOnAddedToPool();
  materialsToSet.clear();
  for (const auto& renderer : renderers)
    for (int slot = 0; slot < renderer->SlotCount(); ++slot)
      materialsToSet.push_back(renderer->GetMaterial(slot));
  if (feedingBowlTemplate && feedingBowlBone)
    feedingBowlTemplate.Instantiate({.parent = feedingBowlBone.Get()});
}

void PetGraphicsTemplate::Spawned() {
  PlayInitialAnimationWithRandomizedStartTime();
  SetupForEnvironment(DisplayEnvironment::Island);
}

void PetGraphicsTemplate::Despawned() {
  SetupForEnvironment(DisplayEnvironment::Island);
  if (shadowed) ToggleShadowing(PetShadowing::None);
}

// The state machine loses its parameters whenever the object is deactivated.
void PetGraphicsTemplate::Enabled() { animator->Set(kindParameter, static_cast<int>(animalType)); }

}  // namespace QIV
