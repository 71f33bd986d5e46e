#include "game/gameplay/launcher/launcher.h"

#include "engine/app/app.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3, Engine::Listen;
using LauncherAction = AimingTouch::LauncherAction;
ENGINE_REGISTER(Launcher);

void Launcher::Describe(Engine::Description<Launcher>& d) {
  using L = Launcher;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&L::pathRenderer, &L::pathRendererRight, &L::pathRendererLeft, &L::bubbleHolder, &L::visualizer,
              &L::aimingDeadZone, &L::lineMaterial, &L::onLineOpacityChanged, &L::onLineColorChanged,
              &L::timespanToBufferInSeconds, &L::timespanOfBufferToIgnoreOnLaunchInSeconds,
              &L::upperAngleForDeadZoneFromTop, &L::angleDifferenceForShotsOfThree, &L::launchStrength,
              &L::fadeoutSpeed, &L::useSolidLine>();
}

void Launcher::Inject(Vexo::Input::IEventInput& input, IHopperForLauncher& levelHopper,
                      IRackForLauncher& levelRack, IGameplayService& service,
                      ITriggerPreGameBoostAction& boosts, IGameplayUIForLauncher* ui) {
  inputHandler = &input;
  hopper = &levelHopper;
  rack = &levelRack;
  gameplayService = &service;
  pregameBoost = &boosts;
  gameplayUI = ui;
  if (ui) ui->OnSwappingButtonClicked().RegisterListener(Listen<&Launcher::LoadTouchedBubble>(this));
  up = GetTransform().Up();
  bubbleHolder->Inject(levelHopper, service, levelRack);
}

/// Called at the start of the first level. These listeners stay from level to level.
void Launcher::RegisterPermanentListeners() {
  gameplayService->OnLevelEndAnimationStart().RegisterListener(
      Listen<&Launcher::OnLevelEndedAndStartingCelebration>(this));
  gameplayService->OnObjectiveUIClosed().RegisterListener(
      Listen<&Launcher::IgnoreTapsRightAfterBanner>(this));
  Engine::App::OnFocus().Add(Listen<&Launcher::CancelTouchOnFocusChange>(this));
  onBubbleExchanged.RegisterListener(Listen<&Launcher::ClearLine>(this));
}

/// Called at the start of the first level.
void Launcher::PrepareAimLine() {
  if (lineMaterial) lineMaterial->Set(Engine::Material::Id("_SolidLine"), useSolidLine ? 1.f : 0.f);
  for (auto* line : {pathRenderer.Get(), pathRendererLeft.Get(), pathRendererRight.Get()})
    if (line) line->Initialize(*this);
  if (!pathRenderer) return;
  pathRenderer->onRadialLineReachesImpactPoint.RegisterListener(
      Listen<&Launcher::RenderRadialAimHighlights>(this));
  pathRenderer->onLinearLineReachesImpactPoint.RegisterListener(
      Listen<&Launcher::RenderLinearAimHighlights>(this));
  // One of the boosts makes the line longer.
  pregameBoost->OnPurchasedPreGameBoost().RegisterListener(
      Listen<&LauncherPreviewPathRenderer::GrantAimLineExtension>(pathRenderer.Get()));
}

/// Called at the start of each level.
void Launcher::Initialize() {
  bubbleHolder->Initialize();
  if (isFirstLevel) {
    RegisterPermanentListeners();
    PrepareAimLine();
  }
  isFirstLevel = false;
  inputHandler->OnInputBegan().RegisterListener(Listen<&Launcher::UserInputBegan>(this));
  inputHandler->OnInputUpdated().RegisterListener(Listen<&Launcher::UserInputUpdated>(this));
  inputHandler->OnLastingInputReleased().RegisterListener(
      Listen<&Launcher::UserInputLastingTapReleased>(this));
  inputHandler->OnTapInputReleased().RegisterListener(Listen<&Launcher::ExecuteTapReaction>(this));
  // Despite its name, this list is mainly called for a second finger.
  inputHandler->DebugSwapInput().RegisterListener(Listen<&Launcher::SecondFingerDown>(this));
  pregameBoost->OnPurchasedPreGameBoost().RegisterListener(
      Listen<&LauncherComponents::LauncherBubbleHolder::AddBubbleSlotAsPreGameBoost>(bubbleHolder.Get()));
  bubbleHolder->OnBubbleExchanged.RegisterListener(Listen<&Launcher::ReportExchangedBubble>(this));
  bubbleHolder->OnBubblePlaced.RegisterListener(Listen<&Launcher::ReportSpawnedBubble>(this));
  launcherState = LauncherState::Idle;
}

/// Called when the launcher is hidden or cleared. Removes listeners that Initialize adds again for the next
/// level.
void Launcher::Disabled() {
  if (inputHandler) {
    inputHandler->OnInputBegan().DeregisterListener(Listen<&Launcher::UserInputBegan>(this));
    inputHandler->OnInputUpdated().DeregisterListener(Listen<&Launcher::UserInputUpdated>(this));
    inputHandler->OnLastingInputReleased().DeregisterListener(
        Listen<&Launcher::UserInputLastingTapReleased>(this));
    inputHandler->OnTapInputReleased().DeregisterListener(Listen<&Launcher::ExecuteTapReaction>(this));
    inputHandler->DebugSwapInput().DeregisterListener(Listen<&Launcher::SecondFingerDown>(this));
  }
  if (bubbleHolder)
    bubbleHolder->OnBubbleExchanged.DeregisterListener(Listen<&Launcher::ReportExchangedBubble>(this));
}

/// Called when the level is removed. Initialize prepares the launcher for the next one.
void Launcher::Clear() {
  ClearLine();
  bubbleHolder->Clear();
  Disabled();  // removes the listeners to the player's gestures
  launcherState = LauncherState::Uninitalized;
  touch.End();
  shotInFlight.clear();
  touchedBubble = requestedBubble = nullptr;
  timeoutForBubblesBeingTrapped.Reset(/*restartDirectly=*/false);
  for (auto* line : {pathRenderer.Get(), pathRendererLeft.Get(), pathRendererRight.Get()})
    if (line) line->OnGameEnd();  // ends the boost for a longer line
}

void Launcher::Show(bool show) {
  bubbleHolder->ShowAllSlots(show);
  if (show) bubbleHolder->RefillSlots();
  Object().SetActive(show);
}

Launcher::LauncherState Launcher::CurrentState() const {
  using State = AimingTouch::State;
  if (launcherState != LauncherState::Idle || touch.CurrentState() == State::Idle) return launcherState;
  return touch.CurrentState() == State::Aiming ? LauncherState::PreviewShot : LauncherState::ExchangeBubble;
}

void Launcher::DeactivateLauncherState() {
  launcherState = LauncherState::Disabled;
  touch.End();
}

bool Launcher::AllowInput() const {
  return launcherState != LauncherState::Disabled && rack && rack->IsIdle() && ActiveBubble() &&
         bubbleHolder->AllowInput();
}

// ---- where a touch points

/// Returns whether a touch aims from above the launcher (Top), from below it (Bottom), or not at all. `angle`
/// is the angle between straight up and the direction from the launcher to the touch, in degrees.
Launcher::InputPositionState Launcher::CheckCurrentPosition(float angle, Vec3 touchedPoint) const {
  for (const auto& zone : aimingDeadZone)
    if (zone && zone->Bounds().Contains(Vec2(touchedPoint))) return InputPositionState::Invalid;
  if (MayBeTapOnSwapButton(touchedPoint)) return InputPositionState::Invalid;
  if (angle <= MaxAimAngle()) return InputPositionState::Top;
  if (180 - angle <= MaxAimAngle()) return InputPositionState::Bottom;
  return InputPositionState::Invalid;
}

/// Whether a touch that began on the swap button is still there. Until it leaves the button, it can't aim.
bool Launcher::MayBeTapOnSwapButton(Vec3 point) const {
  // A finger that has already aimed from below the launcher goes on aiming when it comes back to the button.
  const bool hasAimedFromBelow = inputStartPositionState == InputPositionState::Bottom;
  return !hasAimedFromBelow && IsOnSwapButton(touch.BeganAt()) && IsOnSwapButton(point);
}

static float AngleBetween(Vec3 a, Vec3 b) {
  return glm::degrees(std::acos(std::clamp(glm::dot(glm::normalize(a), glm::normalize(b)), -1.f, 1.f)));
}

Vec3 Launcher::DirectionTo(Vec3 point) const {
  const Vec3 from = BubblePosition();
  const Vec3 toPoint = Vec3(point.x, point.y, from.z) - from;
  return glm::length(toPoint) > 1e-4f ? glm::normalize(toPoint) : up;
}

/// A finger can only aim on the side of the launcher where it began to aim. Below the launcher, it must have
/// moved: a mere tap there may be meant for something else.
bool Launcher::MayAimFrom(InputPositionState side) const {
  if (side != inputStartPositionState) return false;
  const bool pullsFromBelow = side == InputPositionState::Bottom && touch.HasMoved();
  return side == InputPositionState::Top || pullsFromBelow;
}

/// Aims with a touch at this point. Returns the direction, and whether the player may shoot there. Also fades
/// the aim line in or out, and tells the listeners that the aim has started, moved or been cancelled.
Launcher::Aim Launcher::UpdateAim(Vec3 touchedPoint) {
  const Vec3 toFinger = DirectionTo(touchedPoint);
  const InputPositionState side = CheckCurrentPosition(AngleBetween(up, toFinger), touchedPoint);
  KeepFirstSide(side);  // until the finger is lifted, MayAimFrom only accepts this side
  const bool valid = MayAimFrom(side);
  const Vec3 direction = valid ? MoveAim(toFinger, side) : CancelAim(toFinger);
  FadeAimLine(/*in=*/valid);
  return {direction, valid};
}

/// Remembers on which side of the launcher the finger begins to aim: above it or below it.
void Launcher::KeepFirstSide(InputPositionState side) {
  if (inputStartPositionState == InputPositionState::Invalid) inputStartPositionState = side;
}

/// Starts to aim, or follows the finger that aims already. Returns the direction of a shot.
Vec3 Launcher::MoveAim(Vec3 toFinger, InputPositionState side) {
  const bool justStarted = !IsAiming();
  if (justStarted) onAimStarted.CallListeners(Vec2(toFinger));  // the listeners ignore the direction
  const bool isBelowLauncher = side == InputPositionState::Bottom;
  const Vec3 direction = DirectionOfShot(toFinger, isBelowLauncher, justStarted);
  lastInputState = side;  // IsAiming() is true from now on
  onAim.CallListeners(Vec2(direction));
  return direction;
}

/// Called as long as the finger is where it can't aim.
Vec3 Launcher::CancelAim(Vec3 toFinger) {
  const bool isBelowLauncher = AngleBetween(up, toFinger) > 90;
  const Vec3 direction = DirectionOfShot(toFinger, isBelowLauncher, /*justStarted=*/false);
  lastInputState = InputPositionState::Invalid;  // IsAiming() is false from now on
  smoothing.Clear();                             // the next aim begins without old directions
  onAimCancelled.CallListeners(Vec2(direction));
  return direction;
}

/// Smooths the aim, unless it has just started.
Vec3 Launcher::DirectionOfShot(Vec3 toFinger, bool isBelowLauncher, bool justStarted) {
  // A finger below the launcher aims the opposite way, as with a slingshot.
  const Vec3 newDirection = isBelowLauncher ? -toFinger : toFinger;
  smoothing.Add(newDirection, timespanToBufferInSeconds);
  return justStarted ? newDirection : smoothing.Mean(newDirection);
}

void Launcher::FadeAimLine(bool in) {
  const float change = Engine::Frame::Delta() * fadeoutSpeed;
  currentOpacity = std::clamp(currentOpacity + (in ? change : -change), 0.f, 1.f);
  onLineOpacityChanged(currentOpacity);
}

void Launcher::AnnounceCancelledAim() { onAimCancelled.CallListeners(/*direction=*/{0, 1}); }

static Vec3 TurnClockwise(Vec3 direction, float degrees) {
  return glm::angleAxis(glm::radians(-degrees), Vec3(0, 0, 1)) * direction;
}

/// Returns the directions of the outer two bubbles, to the left and to the right of the middle one.
Launcher::SideDirections Launcher::GetDirectionsForShotsOfThree(Vec3 direction) const {
  // All angles are in degrees, clockwise from straight up. So they are negative on the left.
  const float angle = AngleBetween(up, direction) * glm::sign(direction.x);
  // The outer bubbles fly no flatter than the player may aim, or than the middle one if that is even flatter.
  const float maxAngle = std::max(std::abs(angle), MaxAimAngle());
  const float leftAngle = std::clamp(angle - angleDifferenceForShotsOfThree, -maxAngle, maxAngle);
  const float rightAngle = std::clamp(angle + angleDifferenceForShotsOfThree, -maxAngle, maxAngle);
  return {.left = TurnClockwise(direction, leftAngle - angle),
          .right = TurnClockwise(direction, rightAngle - angle)};
}

// ---- gestures

/// Looks only at the two normal slots. Skips special bubbles, which have no colour.
BubbleColor Launcher::ColorOfNextShot() const {
  using Holder = LauncherComponents::LauncherBubbleHolder;
  for (const auto& slot : bubbleHolder->Slots().first(Holder::basicBubbleSlotAmount))
    if (const auto* coloured = dynamic_cast<const IColoredBubble*>(slot.Bubble())) return coloured->Color();
  return BubbleColor::None;
}

bool Launcher::TutorialBlocksTouches() const {
  const ITutorialsInLevel* tutorials = gameplayService->Tutorials();
  return tutorials && tutorials->BlocksTouches();
}

/// `isOnSwapButton` is also true on a waiting bubble, which isn't a part of the HUD.
static AimingTouch::Control ControlAt(bool isOnHud, bool isOnSwapButton) {
  using enum AimingTouch::Control;
  if (isOnHud) return isOnSwapButton ? SwapButton : Other;
  return isOnSwapButton ? WaitingBubble : None;
}

/// Collects what AimingTouch has to know about a touch.
AimingTouch::Finger Launcher::ToFinger(const InputInfo& info) const {
  const Vec3 position = info.SingleInputWorldPosition();
  const Vec2 pixel(info.SingleInputLastScreenPosition());
  const bool isOnSwapButton = bubbleHolder->WaitingBubbleAt(position) ||
                              (gameplayUI && gameplayUI->InputPositionMatchesSwappingButton(pixel));
  return {
      .number = info.Finger(), .position = position, .control = ControlAt(info.IsUIInput(), isOnSwapButton)};
}

bool Launcher::IsOnSwapButton(Vec3 point) const {
  return bubbleHolder->WaitingBubbleAt(point) ||
         (gameplayUI && gameplayUI->InputInWorldSpacePositionMatchesSwappingButton(point));
}

void Launcher::UserInputBegan(const InputInfo& info) {
  const bool isSecondFinger = inputHandler->TouchCount() > 1 && !info.IsUIInput();
  if (isSecondFinger) return SecondFingerDown();
  ResetAim();
  const bool launcherIsReady = AllowInput() && !TutorialBlocksTouches();
  const LauncherAction action = touch.FingerDown(ToFinger(info), launcherIsReady);
  if (action == LauncherAction::CancelTouch) UserInputCancel();
  if (action == LauncherAction::UpdateAim) StartAim(info.SingleInputWorldPosition());
}

void Launcher::StartAim(Vec3 touchedPoint) {
  currentOpacity = 0;  // lets the aim line fade in
  if (visualizer) visualizer->ClearTarget();
  const Aim aim = UpdateAim(touchedPoint);
  if (!aim.valid) return;
  // UpdateAim has already called these listeners. The second call is redundant, but kept for listeners that
  // expect both calls at the start of a touch.
  onAimStarted.CallListeners(Vec2(aim.direction));
  onAim.CallListeners(Vec2(aim.direction));
}

/// While one finger aims, a tap with another one swaps the bubbles. The aim line disappears, and returns in
/// the colour of the new first bubble.
void Launcher::SecondFingerDown() {
  if (!AllowInput() || TutorialBlocksTouches()) return;
  ClearLine();
  AnnounceCancelledAim();
  SwapButtonPressed();
}

void Launcher::UserInputUpdated(const InputInfo& info) {
  if (!AllowInput() || TutorialBlocksTouches()) return;
  const LauncherAction action = touch.FingerMoved(ToFinger(info));
  if (action == LauncherAction::CancelTouch) UserInputCancel();
  if (action != LauncherAction::UpdateAim) return;
  const Aim aim = UpdateAim(info.SingleInputWorldPosition());
  if (aim.valid)
    DrawAimLine(aim.direction);
  else
    HideHighlights();
}

void Launcher::UserInputLastingTapReleased(const InputInfo& info) { InputReleased(info, /*isTap=*/false); }

/// Ignores the player's taps while a tutorial shows with its own finger how to shoot.
void Launcher::ExecuteTapReaction(const InputInfo& info) {
  const ITutorialsInLevel* tutorials = gameplayService->Tutorials();
  const bool tutorialIsShooting = tutorials && tutorials->IsAnimatedStepInProgress();
  if (!tutorialIsShooting) InputReleased(info, /*isTap=*/true);
}

/// Called when a finger is lifted. It shoots, loads another bubble, or does nothing.
void Launcher::InputReleased(const InputInfo& info, bool isTap) {
  if (!AllowInput() || inputHandler->TouchCount() > 1) return;
  const LauncherAction action = touch.FingerLifted(ToFinger(info), isTap);
  if (action == LauncherAction::CancelTouch) UserInputCancel();
  if (action == LauncherAction::LoadBubble) LoadTouchedBubble();
  if (action == LauncherAction::Shoot) {
    Launch(info);
    ResetAim();
  }
}

/// Loads the waiting bubble that was tapped, or the next bubble if the swap button was tapped.
/// LoadRequestedBubble does the former as soon as the launcher is ready.
void Launcher::LoadTouchedBubble() {
  if (touchedBubble)
    requestedBubble = touchedBubble;
  else
    SwapButtonPressed();
}

void Launcher::SwapButtonPressed() {
  if (!AllowInput()) return;
  bubbleHolder->ExchangeBubble();
  AnnounceCancelledAim();
}

/// The bubble may have moved to another slot since it was tapped. In the first slot it is already loaded.
void Launcher::LoadRequestedBubble() {
  if (!requestedBubble || !AllowInput()) return;
  const std::size_t slot = bubbleHolder->SlotIndexOf(requestedBubble);
  requestedBubble = nullptr;
  if (slot == 0) return;
  bubbleHolder->ExchangeBubble(slot);
  AnnounceCancelledAim();  // hides the aim line, which has the colour of the previous bubble
}

std::optional<Vec3> Launcher::TouchedPoint() const {
  const auto touches = Engine::Input::Touches();
  if (touches.empty()) return {};
  return gameplayService->GameplayCamera()->ScreenToWorld(Vec3(touches[0].position, 0));
}

void Launcher::UserInputCancel() {
  touch.Cancel();
  ClearLine();
  ResetAim();
  AnnounceCancelledAim();
}

/// While another app has the focus, the end of a touch may go unnoticed.
void Launcher::CancelTouchOnFocusChange(bool) {
  if (Initialized()) UserInputCancel();
}

// ---- the aim line

void Launcher::DrawAimLine(Vec3 direction) {
  const ILaunchableBubble& bubble = *ActiveBubble();
  const Engine::Colour color = ColourOf(bubble);
  AnnounceLineColor(color);
  if (pathRenderer) pathRenderer->PreviewShot(direction, color, bubble.Type());
  if (!HasSideBubbles()) return;
  const SideDirections sideDirections = GetDirectionsForShotsOfThree(direction);
  if (pathRendererLeft) pathRendererLeft->PreviewShot(sideDirections.left, color, bubble.Type());
  if (pathRendererRight) pathRendererRight->PreviewShot(sideDirections.right, color, bubble.Type());
}

void Launcher::AnnounceLineColor(Engine::Colour color) {
  if (color == currentLineColor) return;
  onLineColorUpdated.CallListeners(color);  // listeners in the code
  onLineColorChanged(color);                // listeners that content has connected
  currentLineColor = color;
}

void Launcher::HideHighlights() {
  if (visualizer) visualizer->ClearAllHighlights();
}

void Launcher::ClearLine() {
  HideHighlights();
  for (auto* line : {pathRenderer.Get(), pathRendererLeft.Get(), pathRendererRight.Get()})
    if (line) line->Clear();
}

/// Highlights the fields around the point that a bubble with an area effect would hit.
void Launcher::RenderRadialAimHighlights(const LauncherPreviewPathRenderer::RadialImpactPoint& impact) {
  if (!visualizer) return;
  if (impact.validTarget && IsAiming())
    visualizer->RenderRadialImpact(impact.targetPosition, impact.bubble->GetImpactExtent(), impact.direction,
                                   impact.hitPoint, impact.hitTop);
  else
    visualizer->ClearAllHighlights();
}

/// Highlights the fields that a bubble would clear along its line.
void Launcher::RenderLinearAimHighlights(const LauncherPreviewPathRenderer::LinearImpactPoint& impact) {
  const Engine::Camera* camera = gameplayService->GameplayCamera();
  if (!visualizer || !camera) return;
  if (impact.validTarget && IsAiming()) {
    const Vec2 start(camera->WorldToScreen(impact.start));
    visualizer->RenderLineImpact(start, ComputeLinearAimLineEnd(start, impact.direction));
  } else {
    visualizer->ClearTarget();
  }
}

/// Returns the pixel where the aim leaves the visible rack, at the top or a side.
Vec2 Launcher::ComputeLinearAimLineEnd(Vec2 start, Vec2 direction) const {
  const Vec2 topLeft = rack->TopLeftHexfieldPixelCenterPoint();
  const Vec2 bottomRight = rack->BottomRightHexfieldPixelCenterPoint();
  const float visibleTop = std::min(topLeft.y, float(gameplayService->GameplayCamera()->Height()));
  // Reaches up to visibleTop, and is shortened if it leaves the rack at a side.
  Vec2 toEnd = direction * ((visibleTop - start.y) / std::max(direction.y, 1e-4f));
  const float toLeftSide = topLeft.x - start.x, toRightSide = bottomRight.x - start.x;
  if (toEnd.x > toRightSide)
    toEnd *= toRightSide / toEnd.x;
  else if (toEnd.x < toLeftSide)
    toEnd *= toLeftSide / toEnd.x;
  return start + toEnd;
}

// ---- shots

/// Shoots where the lifted finger has aimed. Does nothing if the aim isn't valid, or if the shot would be
/// wasted.
void Launcher::Launch(const InputInfo& info) {
  if (!AllowInput()) return;
  const Aim aim = UpdateAim(info.SingleInputWorldPosition());
  const Vec3 direction =
      smoothing.TakeMeanForLaunch(aim.direction, timespanOfBufferToIgnoreOnLaunchInSeconds);
  // A shot that acts along a line is wasted if no bubble is highlighted.
  const bool hitsNothing = ActiveBubble()->GetImpactType() == ImpactType::LinearImpact &&
                           visualizer->CurrentHighlightedHexfieldCount() == 0;
  ClearLine();
  if (!aim.valid) return;
  if (hitsNothing)
    AnnounceCancelledAim();
  else
    ShootFirstBubble(direction);
}

static bool IsFlying(ILaunchableBubble* bubble) {
  return bubble->AsBubble().CurrentState() == BubbleState::ShotAtRack;
}

void Launcher::ShootFirstBubble(Vec3 direction) {
  onAim.CallListeners(Vec2(direction));  // turns the launcher's effects in this direction

  ILaunchableBubble& bubble = *ActiveBubble();
  shotInFlight.assign(1, &bubble);  // RemoveTrappedShot watches these bubbles
  // In both cases, the rack hears of the shot before it flies. So it notices if a bubble disappears.
  if (HasSideBubbles()) {
    const SideBubbles sideBubbles = MakeSideBubbles(bubble);
    rack->Launched(/*bubblesLaunched=*/3, sideBubbles.left, sideBubbles.right, &bubble);
    LaunchSideBubbles(sideBubbles, direction);
  } else {
    rack->Launched(/*bubblesLaunched=*/1, &bubble);
  }
  LaunchFromFirstSlot(direction);
}

void Launcher::LaunchFromFirstSlot(Vec3 direction) {
  // Before Launch, whose listeners expect an empty first slot.
  ILaunchableBubble& bubble = *bubbleHolder->Dequeue();
  // Some bubbles don't fly: they act in Launch, and return to their pool, where they lose their type.
  const BubbleType type = bubble.Type();
  bubble.Launch(Vec2(direction), launchStrength);
  onLaunched.CallListeners();
  if (IsFlying(&bubble))
    timeoutForBubblesBeingTrapped.Start();
  else
    shotInFlight.clear();
  onLaunchedWithInfo.CallListeners({.Position = bubble.BubbleObject().GetTransform().Position(),
                                    .Color = ColourOf(bubble),
                                    .BubbleTransform = &bubble.BubbleObject(),
                                    .LaunchDirection = Vec2(direction),
                                    .Type = type});
}

/// Makes two copies of the first bubble for a shot with three bubbles.
Launcher::SideBubbles Launcher::MakeSideBubbles(ILaunchableBubble& middle) {
  BubbleTemplatesPool& pool = gameplayService->BubblePool();
  auto makeSideBubble = [&] {
    ILaunchableBubble* bubble = pool.GetBubble(middle.GetData(), BubblePosition()).bubble;
    bubble->PlacedOnLauncher();
    shotInFlight.push_back(bubble);
    return bubble;
  };
  ILaunchableBubble* left = makeSideBubble();
  ILaunchableBubble* right = makeSideBubble();
  return {.left = left, .right = right};
}

void Launcher::LaunchSideBubbles(const SideBubbles& bubbles, Vec3 direction) {
  const SideDirections directions = GetDirectionsForShotsOfThree(direction);
  bubbles.left->Launch(Vec2(directions.left), launchStrength);
  bubbles.right->Launch(Vec2(directions.right), launchStrength);
  onLaunchedThreeBubbles.CallListeners();
}

void Launcher::Update() {
  RemoveTrappedShot();
  // While a UI screen covers the level, remembers where the player touches it. If a second tap comes there
  // just after the screen has closed, it mustn't shoot.
  if (IsCoveredByScreen()) touch.RememberTouchOnScreen(TouchedPoint());
  LoadRequestedBubble();
  FollowEarlyFinger();  // a finger that came down during the turn may aim now
  // Cancels a touch whose end was missed. Otherwise, the next finger could continue this touch, and shoot.
  if (touch.WasLiftedUnseen(inputHandler->TouchCount(), inputHandler->IsPaused())) UserInputCancel();
}

/// Called even during a turn, when gestures are paused.
void Launcher::RememberWhatFingerTouches(Vec3 position) {
  touchedBubble = bubbleHolder->WaitingBubbleAt(position);
  if (AllowInput()) return;
  const bool isOnHud = inputHandler->IsPointerOverUIObjectCheckedWithRayTrace();
  touch.RememberEarlyFinger({.position = position, .control = ControlAt(isOnHud, IsOnSwapButton(position))});
}

/// Lets a finger that comes down during a turn aim as soon as the turn is over.
void Launcher::FollowEarlyFinger() {
  const auto touches = Engine::Input::Touches();
  if (!Initialized() || touches.empty()) return;
  const Vec3 position = *TouchedPoint();
  if (touches[0].phase == Engine::Touch::Phase::Began) RememberWhatFingerTouches(position);
  const bool isOnlyFinger = touches.size() == 1;
  if (!isOnlyFinger || StaysBlockedAfterTurn()) return touch.ForgetEarlyFinger();
  const bool isLifted = touches[0].phase >= Engine::Touch::Phase::Ended;
  const bool isTurnOver = IsReadyForNextShot();
  if (isLifted)
    RequestTappedBubble(position);  // too early to shoot, but a tap on a waiting bubble still counts
  else if (isTurnOver && touch.EarlyFingerWantsToAim(position))
    BeginEarlyAim();
}

/// Whether the turn is over. Until then, the rack pauses the input, or the next bubble isn't loaded yet.
bool Launcher::IsReadyForNextShot() const { return !inputHandler->IsPaused() && AllowInput(); }

/// Called when a finger is lifted that came down during the turn. If it has tapped a waiting bubble,
/// LoadRequestedBubble loads this bubble as soon as the turn is over.
void Launcher::RequestTappedBubble(Vec3 position) {
  if (touchedBubble && touch.EarlyFingerTapsBubble(position)) requestedBubble = touchedBubble;
  touch.ForgetEarlyFinger();
}

void Launcher::BeginEarlyAim() {
  inputHandler->BeginHeldPress();  // calls UserInputBegan, which the pause has prevented until now
  touch.AimFromStartOfEarlyFinger();
}

/// Whether something other than the running turn keeps the player from shooting.
bool Launcher::StaysBlockedAfterTurn() const {
  return launcherState == LauncherState::Disabled || IsCoveredByScreen() || TutorialBlocksTouches();
}

/// Whether a UI screen covers the level and has paused its input. Returns false while the rack is busy,
/// because the rack itself may have paused the input.
bool Launcher::IsCoveredByScreen() const {
  return Initialized() && inputHandler->IsPaused() && !gameplayService->RackIsMoving() &&
         gameplayService->RackEvents()->IsReadyForNextMove();
}

/// Removes a shot that bounces between walls for ever, since its turn would never end. The player gets the
/// bubble back.
void Launcher::RemoveTrappedShot() {
  if (shotInFlight.empty()) return;
  if (!timeoutForBubblesBeingTrapped.JustEnded()) {  // there is still time for the shot to land
    if (std::ranges::none_of(shotInFlight, IsFlying)) shotInFlight.clear();
    return;
  }
  const std::vector<ILaunchableBubble*> trapped = std::exchange(shotInFlight, {});
  // The first one came from the hopper. The side bubbles of a shot with three were extra.
  if (IsFlying(trapped.front())) hopper->ReaddBubbleData(trapped.front()->GetData());
  for (ILaunchableBubble* bubble : trapped)
    if (IsFlying(bubble)) bubble->Despawn();
}

/// Takes the first bubble away to charge the bar. Returns false if this isn't possible now.
bool Launcher::AskForSacrifice() {
  if (!AllowInput() || !BubbleTypeExtension::IsBasicColoredType(ActiveBubble()->Type())) return false;
  ILaunchableBubble& bubble = *bubbleHolder->Dequeue();
  hopper->ReduceBubbleColorProbabilityToNothingDueToSacrifice(bubble.Type());
  bubble.Despawn();
  onSacrifice.CallListeners();
  return true;
}

// ---- special bubbles

/// Puts a special bubble in front of the others. If `bubble` is null, a special power acts without one, so
/// the launcher is only disabled.
void Launcher::SpecialBubbleOverride(ILaunchableBubble* bubble, SpecialBubbleOptions options) {
  if (bubble) {
    IgnoreTouchesForPreviousBubble(options.buttonWasTapped);
    LoadSpecialBubble(*bubble, options);
    ResumeNormallyWhenShotOrSwapped();
  } else {
    DeactivateLauncherState();
  }
  bubbleHolder->AllowSwapping = options.allowSwapping;
  if (options.showOnlyFirstSlot) bubbleHolder->ShowOnlyFirstSlot();
}

/// Called when a special bubble takes the place of the bubble that the player has aimed with.
/// `buttonWasTapped` tells whether the player has just tapped the button that loads the special bubble.
void Launcher::IgnoreTouchesForPreviousBubble(bool buttonWasTapped) {
  UserInputCancel();
  touch.ForgetEarlyFinger();
  requestedBubble = nullptr;
  // A player who hasn't asked for the special bubble may still tap to shoot the previous one.
  if (!buttonWasTapped) touch.IgnoreTapsRightAfterSpecialBubble();
}

void Launcher::LoadSpecialBubble(ILaunchableBubble& bubble, const SpecialBubbleOptions& options) {
  if (options.addSlot) {
    bubble.OnLaunchedBubble().RegisterOnce(
        Listen<&Launcher::RemoveLauncherSlotAfterSpecialBubbleLeftLauncher>(this));
    bubbleHolder->AddBubbleSlot({.showVisuals = true});
  }
  bubbleHolder->EnqueueInFront(bubble, options.shootThree, options.addSlot);
}

/// Ends SpecialBubbleOverride as soon as the special bubble is shot or swapped.
void Launcher::ResumeNormallyWhenShotOrSwapped() {
  const auto resumeNormally = Listen<&Launcher::ResumeNormalBehaviourAfterSpecialOverride>(this);
  onLaunched.RegisterListener(resumeNormally);
  bubbleHolder->OnBubbleExchanged.RegisterListener(resumeNormally);
}

/// Undoes SpecialBubbleOverride when the special bubble is shot, swapped or taken back. After a special power
/// without a bubble, enables the launcher again.
void Launcher::ResumeNormalBehaviourAfterSpecialOverride() {
  if (launcherState == LauncherState::Disabled) {  // the special power had no bubble
    launcherState = LauncherState::Idle;
  } else {
    const auto thisListener = Listen<&Launcher::ResumeNormalBehaviourAfterSpecialOverride>(this);
    onLaunched.DeregisterListener(thisListener);
    bubbleHolder->OnBubbleExchanged.DeregisterListener(thisListener);
  }
  bubbleHolder->AllowSwapping = true;
  bubbleHolder->ShowAllSlots(true);
  HideHighlights();
}

/// Takes the special bubble away again, without a shot.
void Launcher::SpecialBubbleAbort() {
  ResumeNormalBehaviourAfterSpecialOverride();
  if (ILaunchableBubble* bubble = bubbleHolder->Dequeue()) bubble->Despawn();
}

void Launcher::RemoveLauncherSlotAfterSpecialBubbleLeftLauncher(ILaunchableBubble*) {
  bubbleHolder->RemoveSpecialBubbleSlot();
}

/// The bubbles that are left after a win leave the launcher and the hopper, to fly up in the celebration.
void Launcher::OnLevelEndedAndStartingCelebration(bool won) {
  if (!won) return;
  bubbleHolder->DequeueAllBubblesForLevelEnd();
  hopper->CountDownHopperCountForLevelEnd();
}

}  // namespace QIV::Gameplay
