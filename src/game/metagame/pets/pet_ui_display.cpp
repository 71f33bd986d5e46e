#include "game/metagame/pets/pet_ui_display.h"

#include "engine/render/camera.h"
#include "game/core/service_locator.h"

namespace QIV::UI {

ENGINE_REGISTER(PetUIDisplay);

namespace {
constexpr float modelHeight = 2;    // units; includes a small hat
constexpr float modelDepth = 0.9f;  // how far a pet reaches behind its middle when it leans backwards
constexpr std::string_view sleepingParameter = "sleeping";
}  // namespace

void PetUIDisplay::Describe(Engine::Description<PetUIDisplay>& d) {
  using D = PetUIDisplay;
  d.Base<Behaviour>()
      .Fields<&D::petHolder, &D::petBasePosition, &D::zDistanceToCanvas, &D::sizeFactor, &D::height,
              &D::rotationFixDegrees, &D::delayFor3DPets, &D::upscaleDurationFor3DPets, &D::upscaleAnimation,
              &D::downscaleDurationFor3DPets, &D::downscaleAnimation, &D::animationsToPlay,
              &D::initialAnimation>();
}

void PetUIDisplay::Initialize(PetId pet, Vexo::UIContainer& parent, const Options& options) {
  DespawnModel();
  ForgetParentContainer();
  petID = pet;
  fallbackImage = options.fallbackImage;
  topViewPortPosition = options.topViewPortPosition;
  bottomViewPortPosition = options.bottomViewPortPosition;
  colors = options.colors;
  SetSleeping(options.sleepingPet);
  parentContainer = &parent;
  parent.OnClose.RegisterListener(Engine::Listen<&PetUIDisplay::ParentContainerClosing>(this));
  parent.OnClosed.RegisterListener(Engine::Listen<&PetUIDisplay::ParentContainerClosed>(this));
  if (options.forceNonePetImage || !HasModel())
    ShowDefaultImage();
  else
    ShowModelAfterDelay();
}

bool PetUIDisplay::HasModel() const {
  const Metagame::PetGraphicsPools* pools = ServiceLocator::GetPetGraphicsPools();
  return pools && pools->HasPetTemplate(petID);
}

/// Shows a picture that is the same for all pets.
void PetUIDisplay::ShowDefaultImage() {
  currentState = State::IdlyDisplaying;
  if (!fallbackImage) return;
  if (const auto* pools = ServiceLocator::GetPetGraphicsPools())
    fallbackImage->SetOverride(pools->GetDefaultPetImage());
  fallbackImage->SetEnabled(true);
}

/// LateUpdate spawns the model when the delay has ended.
void PetUIDisplay::ShowModelAfterDelay() {
  if (fallbackImage) fallbackImage->SetEnabled(false);
  delayFor3DPets.Start();
  currentState = State::ScalingPetUpDelayed;
}

void PetUIDisplay::Clear() {
  if (currentState == State::UnInitialized) return;
  DespawnModel();
  ForgetParentContainer();
  if (fallbackImage) fallbackImage->SetOverride(nullptr);
  fallbackImage = nullptr;
  currentShadowing = PetShadowing::None;
  currentState = State::Initialized;
  petID = PetId::None;
}

void PetUIDisplay::ToggleShadowing(PetShadowing shadowing) {
  currentShadowing = shadowing;
  if (petTemplateInstance) petTemplateInstance->ToggleShadowing(shadowing);
}

/// Shows, grows, shrinks or animates the model, depending on `currentState`.
void PetUIDisplay::LateUpdate() {
  if (currentState == State::ScalingPetUpDelayed && delayFor3DPets.Ended()) SpawnModel();
  if (!petTemplateInstance) {  // there is nothing to scale
    if (currentState == State::ScalingPetUp || currentState == State::ScalingPetDown)
      currentState = State::IdlyDisplaying;
    return;
  }
  petTemplateInstance->AnimationStateMachine()->Set(sleepingParameter, isExhausted);
  if (currentState == State::ScalingPetUp)
    UpdateGrowth(upscaleDurationFor3DPets, upscaleAnimation, /*end=*/1);
  else if (currentState == State::ScalingPetDown)
    UpdateGrowth(downscaleDurationFor3DPets, downscaleAnimation, /*end=*/0);
  else
    ChangeIdleAnimation();
  AdjustPetPositionAndRotation();
}

// Removes the model, as it isn't a child of the screen and would stay visible. It appears again when the
// screen is active again.
void PetUIDisplay::Disabled() {
  if (!petTemplateInstance) return;
  const bool isLeaving = currentState == State::ScalingPetDown;
  const bool hasLeft = currentState == State::IdlyDisplaying && growth == 0;
  DespawnModel();
  currentState = isLeaving || hasLeft ? State::IdlyDisplaying : State::ScalingPetUpDelayed;
}

/// Takes the pet's model from its pool, and begins its first animation while the model grows to its full
/// size.
void PetUIDisplay::SpawnModel() {
  currentState = State::ScalingPetUp;
  Metagame::PetGraphicsPools& pools = *ServiceLocator::GetPetGraphicsPools();
  petTemplateHolder = &pools.EmptySceneObjectPool().Spawn("Pet in a screen", &pools.Object());
  petTemplateInstance =
      pools.Spawn(petID, /*position=*/{0, 0, 0}, /*rotation=*/{1, 0, 0, 0}, &petTemplateHolder->Object());
  petTemplateInstance->GetTransform().SetLocalPosition({0, 0, 0});  // Spawn's position is in world space
  petTemplateInstance->Inject(colors);
  petTemplateInstance->Object().SetLayerInSubtree(Object().Layer());
  upscaleDurationFor3DPets.Start();
  PlayFirstAnimation();
}

void PetUIDisplay::PlayFirstAnimation() {
  using Metagame::GenericAnimationParameter;
  Engine::Animator& animator = *petTemplateInstance->AnimationStateMachine();
  const auto firstAnimation = isExhausted ? GenericAnimationParameter::Sleeping : initialAnimation;
  const bool beginsWithMotion = firstAnimation != GenericAnimationParameter::Idle;
  petIsOnItsBack = false;  // a new model stands; TriggerAnimation may lay it on its back
  if (beginsWithMotion)
    Metagame::AnimationParameterExtension::TriggerAnimation(firstAnimation, animator, petIsOnItsBack);
  else
    StartIdling();
  // The timer tells when a motion has ended, so that the next one can start.
  idleTimer.Restart(animator.State(), /*isMotionTriggered=*/beginsWithMotion);
}

/// Starts the idle animation at a random time, and chooses a random delay before the first idle motion. So
/// the pets of a list don't move in step.
void PetUIDisplay::StartIdling() {
  petTemplateInstance->PlayInitialAnimationWithRandomizedStartTime();
  const float startTime = petTemplateInstance->AnimationStateMachine()->State().normalisedTime;  // 0 to 1
  const float maxDelaySeconds = startTime;  // any random limit of up to a second will do
  delayToFirstAnimationChange.SetDurationLength(Engine::Random::Visuals().Float(0, maxDelaySeconds));
  delayToFirstAnimationChange.Start();
}

/// Returns the model to its pool, in the state in which other users of the pool expect it.
void PetUIDisplay::DespawnModel() {
  if (petTemplateInstance) {
    petTemplateInstance->Object().SetLayerInSubtree(0);
    petTemplateInstance->GetTransform().SetLocalScale(1);
    petTemplateInstance->Despawn();
  }
  if (petTemplateHolder) petTemplateHolder->Despawn();
  petTemplateInstance = nullptr;
  petTemplateHolder = nullptr;
  growth = 0;
}

void PetUIDisplay::UpdateGrowth(Vexo::DurationUI& duration, const Engine::Curve& curve, float end) {
  growth = duration.Ended() ? end : curve.At(duration.PercentagePassed());
  if (duration.Ended()) currentState = State::IdlyDisplaying;
}

/// Begins a random idle motion when the last one has ended.
void PetUIDisplay::ChangeIdleAnimation() {
  if (!animationsToPlay.ElementsAvailable()) return;
  Engine::Animator& animator = *petTemplateInstance->AnimationStateMachine();
  if (delayToFirstAnimationChange.Running())
    idleTimer.Watch(animator.State());  // too early for a new motion: only keeps the timer up to date
  else if (idleTimer.Due(animator.State()) && !isExhausted)
    Metagame::AnimationParameterExtension::TriggerRandomAnimation(animationsToPlay, animator, petIsOnItsBack);
}

/// The model isn't a child of the screen. So this places it where `petBasePosition` is on the screen, at the
/// right size, and a little closer to the camera.
void PetUIDisplay::AdjustPetPositionAndRotation() {
  const Engine::Camera* camera = ServiceLocator::GetMainCamera();
  if (!camera) return;
  SetupForEnvironmentForPetTemplate(*camera);  // first, as the model's size depends on this
  // The z of a position on the screen is its distance to the camera.
  const Engine::Vec3 placeOnScreen = camera->WorldToScreen(petBasePosition->GetTransform().Position());
  const float distanceToCamera = placeOnScreen.z - GapToCanvas();
  petTemplateHolder->GetTransform().SetPosition(
      camera->ScreenToWorld({placeOnScreen.x, placeOnScreen.y, distanceToCamera}));
  RotateModel(*camera);
  // With perspective, the pet would look larger than on the canvas, as it is closer to the camera.
  const float perspectiveScale = camera->FieldOfView() > 0 ? distanceToCamera / placeOnScreen.z : 1;
  SetModelScale(perspectiveScale);
}

/// The pet stands in front of the canvas. A large pet needs more distance, or the canvas would hide its back.
float PetUIDisplay::GapToCanvas() const {
  return std::max(zDistanceToCanvas, ModelSize() * CanvasScale() * modelDepth);
}

/// With a `height`, the pet keeps its size on the canvas, whatever the camera's perspective. Without one, its
/// size is a scale in the world.
void PetUIDisplay::SetModelScale(float perspectiveScale) {
  const bool hasHeightOnCanvas = height > 0;
  const float scaleOfSizeOne = hasHeightOnCanvas ? CanvasScale() * perspectiveScale : 1;
  const float currentSize = growth * ModelSize();  // `growth` rises from 0 to 1 while the pet appears
  petTemplateInstance->GetTransform().SetLocalScale(currentSize * scaleOfSizeOne);
}

/// Returns how large the pet is, where 1 is the usual size. If `height` is 0, this is its scale in the world.
float PetUIDisplay::ModelSize() const {
  const auto& scaling = ServiceLocator::GetPetGraphicsPools()->Configuration().Scaling();
  return sizeFactor * petTemplateInstance->UIScalingFactor() * petTemplateInstance->ScaleIn(scaling);
}

/// Returns the scale that makes a pet of size 1 `height` units of the canvas high.
float PetUIDisplay::CanvasScale() const {
  return height * petBasePosition->GetTransform().Scale().y / modelHeight;
}

/// The screen has two objects that say how the pet stands: the pet looks in the direction of
/// `petBasePosition`, and is tilted around the x axis of `petHolder`.
void PetUIDisplay::RotateModel(const Engine::Camera& camera) {
  const Engine::Quat direction = petBasePosition->GetTransform().Rotation();
  const Engine::Quat holderRotation = petHolder->GetTransform().Rotation();
  const Engine::Quat tilt = Engine::FromEuler({TiltDegrees(camera), 0, 0});
  Engine::Transform& model = petTemplateInstance->GetTransform();
  Engine::Transform& parentOfModel = petTemplateHolder->GetTransform();
  parentOfModel.SetRotation(holderRotation);
  model.SetRotation(direction);
  // The model keeps its direction relative to the parent, so this tilts both.
  parentOfModel.SetRotation(parentOfModel.Rotation() * tilt);
}

/// The higher a pet is on the screen, the more the camera sees it from below, so it is tilted more.
float PetUIDisplay::TiltDegrees(const Engine::Camera& camera) const {
  const Engine::Vec3 position = petBasePosition->GetTransform().Position();
  const float heightOnScreen = camera.WorldToViewport(position).y;  // 0 at the bottom, 1 at the top
  return heightOnScreen * rotationFixDegrees;
}

/// Prepares the model for the kind of screen that shows it. Called in each frame, as the pet shop's list may
/// move.
void PetUIDisplay::SetupForEnvironmentForPetTemplate(const Engine::Camera& camera) {
  if (!parentContainer) return;
  const bool isInPetList = topViewPortPosition || bottomViewPortPosition;
  if (isInPetList)
    SetUpForPetList(CutoffsAtListEnds(camera));
  else
    petTemplateInstance->SetupForEnvironment(PetGraphicsTemplate::DisplayEnvironment::GenericUI,
                                             parentContainer->SortingLayerID(),
                                             parentContainer->SortingOrder());
}

/// Cuts the model off at the ends of the pet shop's list.
void PetUIDisplay::SetUpForPetList(const PetGraphicsTemplate::Cutoffs& cutoffs) {
  // This call only has an effect in the first frame. After that, the next one updates the cutoffs.
  petTemplateInstance->SetupForEnvironment(PetGraphicsTemplate::DisplayEnvironment::PetList,
                                           parentContainer->SortingLayerID(), parentContainer->SortingOrder(),
                                           cutoffs, currentShadowing);
  petTemplateInstance->SetMaterialsForPetList(cutoffs);
}

/// Where the pet sticks out of the pet shop's scrolling list, it is cut off. Returns the heights of the
/// list's ends on the screen, from 0 at the bottom to 1 at the top.
PetGraphicsTemplate::Cutoffs PetUIDisplay::CutoffsAtListEnds(const Engine::Camera& camera) const {
  PetGraphicsTemplate::Cutoffs cutoffs;
  if (topViewPortPosition)
    cutoffs.upper = camera.WorldToViewport(topViewPortPosition->GetTransform().Position()).y;
  if (bottomViewPortPosition)
    cutoffs.lower = camera.WorldToViewport(bottomViewPortPosition->GetTransform().Position()).y;
  return cutoffs;
}

void PetUIDisplay::ParentContainerClosing(Vexo::UIContainer*) {
  if (currentState == State::ScalingPetUpDelayed)
    currentState = State::IdlyDisplaying;  // the pet hasn't appeared yet, and needn't appear now
  if (!petTemplateInstance) return;
  currentState = State::ScalingPetDown;
  downscaleDurationFor3DPets.Start();
}

void PetUIDisplay::ForgetParentContainer() {
  if (!parentContainer) return;
  parentContainer->OnClose.DeregisterListener(Engine::Listen<&PetUIDisplay::ParentContainerClosing>(this));
  parentContainer->OnClosed.DeregisterListener(Engine::Listen<&PetUIDisplay::ParentContainerClosed>(this));
  parentContainer = nullptr;
}

}  // namespace QIV::UI
