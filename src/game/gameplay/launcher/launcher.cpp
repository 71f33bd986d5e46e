#include "game/gameplay/launcher/launcher.h"

#include "engine/app/app.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3, Engine::Listen;
using Answer = AimingTouch::Answer;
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

/// Adds the listeners that stay from level to level.
void Launcher::RegisterPermanentListeners() {
  if (hasPermanentListeners) return;
  hasPermanentListeners = true;
  gameplayService->OnLevelEndAnimationStart().RegisterListener(
      Listen<&Launcher::OnLevelEndedAndStartingCelebration>(this));
  gameplayService->OnObjectiveUIClosed().RegisterListener(Listen<&Launcher::NoteClosedBanner>(this));
  Engine::App::OnFocus().Add(Listen<&Launcher::CancelTouchOnFocusChange>(this));
  if (lineMaterial) lineMaterial->Set(Engine::Material::Id("_SolidLine"), useSolidLine ? 1.f : 0.f);
  for (auto* line : {pathRenderer.Get(), pathRendererLeft.Get(), pathRendererRight.Get()})
    if (line) line->Initialize(*this);
  if (pathRenderer) {
    pathRenderer->onRadialLineReachesImpactPoint.RegisterListener(
        Listen<&Launcher::RenderRadialAimHighlights>(this));
    pathRenderer->onLinearLineReachesImpactPoint.RegisterListener(
        Listen<&Launcher::RenderLinearAimHighlights>(this));
    pregameBoost->OnPurchasedPreGameBoost().RegisterListener(
        Listen<&LauncherPreviewPathRenderer::GrantAimLineExtension>(pathRenderer.Get()));
  }
  onBubbleExchanged.RegisterListener(Listen<&Launcher::ClearLine>(this));
}

/// Called at the start of each level.
void Launcher::Initialize() {
  bubbleHolder->Initialize();
  RegisterPermanentListeners();
  inputHandler->OnInputBegan().RegisterListener(Listen<&Launcher::UserInputBegan>(this));
  inputHandler->OnInputUpdated().RegisterListener(Listen<&Launcher::UserInputUpdated>(this));
  inputHandler->OnLastingInputReleased().RegisterListener(
      Listen<&Launcher::UserInputLastingTapReleased>(this));
  inputHandler->OnTapInputReleased().RegisterListener(Listen<&Launcher::ExecuteTapReaction>(this));
  // Despite its name, this list is mainly called for a second finger.
  inputHandler->DebugSwapInput().RegisterListener(Listen<&Launcher::SecondFingerDown>(this));
  pregameBoost->OnPurchasedPreGameBoost().RegisterListener(
      Listen<&LauncherComponents::LauncherBubbleHolder::AddBubbleSlotAsPreGameBoost>(bubbleHolder.Get()));
  // When the holder calls these lists, the launcher calls its own lists, too.
  bubbleHolder->OnBubbleExchanged.RegisterListener(onBubbleExchanged.CachedAction_CallListeners());
  bubbleHolder->OnBubblePlaced.RegisterListener(onSpawnedBubble.CachedAction_CallListeners());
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
  if (bubbleHolder)  // no longer passes this event on to the launcher's own list
    bubbleHolder->OnBubbleExchanged.DeregisterListener(onBubbleExchanged.CachedAction_CallListeners());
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
Launcher::InputPositionState Launcher::CheckCurrentPosition(float angle, Vec3 input) const {
  for (const auto& zone : aimingDeadZone)
    if (zone && zone->Bounds().Contains(Vec2(input))) return InputPositionState::Invalid;
  // A touch that began on the swap button can't aim there. But once it aims from below the launcher, it may
  // cross the button.
  const bool mayCrossSwapButton =
      inputStartPositionState == InputPositionState::Bottom || !IsOnSwapButton(touch.BeganAt());
  if (!mayCrossSwapButton && IsOnSwapButton(input)) return InputPositionState::Invalid;
  if (angle <= MaxAimAngle()) return InputPositionState::Top;
  if (180 - angle <= MaxAimAngle()) return InputPositionState::Bottom;
  return InputPositionState::Invalid;
}

static float AngleBetween(Vec3 a, Vec3 b) {
  return glm::degrees(std::acos(std::clamp(glm::dot(glm::normalize(a), glm::normalize(b)), -1.f, 1.f)));
}

Vec3 Launcher::DirectionTo(Vec3 point) const {
  const Vec3 from = BubblePosition();
  const Vec3 toPoint = Vec3(point.x, point.y, from.z) - from;
  return glm::length(toPoint) > 1e-4f ? glm::normalize(toPoint) : up;
}

/// Aims with a touch at this point. Returns the direction, and whether the player may shoot there. Also fades
/// the aim line in or out, and tells the listeners that the aim has started, moved or been cancelled.
Launcher::Aim Launcher::UpdateAim(Vec3 touchedPoint) {
  Vec3 direction = DirectionTo(touchedPoint);
  const float angle = AngleBetween(up, direction);
  const InputPositionState position = CheckCurrentPosition(angle, touchedPoint);
  // Until it is lifted, a finger can only aim on the side of the launcher where it began to aim.
  if (inputStartPositionState == InputPositionState::Invalid) inputStartPositionState = position;

  const bool hasChangedSides = position != inputStartPositionState;
  const bool pullsFromBelow = position == InputPositionState::Bottom && touch.HasMoved();
  const bool valid = !hasChangedSides && (position == InputPositionState::Top || pullsFromBelow);
  const bool justStarted = valid && lastInputState == InputPositionState::Invalid;
  if (justStarted) onAimStarted.CallListeners(Vec2(direction));

  // A finger below the launcher aims the opposite way, as with a slingshot. An invalid aim never points
  // down, wherever the finger is.
  const bool aimsAwayFromFinger = valid ? pullsFromBelow : angle > 90;
  if (aimsAwayFromFinger) direction = -direction;
  smoothing.Add(direction, timespanToBufferInSeconds);
  if (!justStarted) direction = smoothing.Mean(direction);
  if (!valid) smoothing.Clear();  // the next aim begins without old directions

  lastInputState = valid ? position : InputPositionState::Invalid;
  (valid ? onAim : onAimCancelled).CallListeners(Vec2(direction));
  FadeAimLine(/*in=*/valid);
  return {direction, valid};
}

void Launcher::FadeAimLine(bool in) {
  const float change = Engine::Frame::Delta() * fadeoutSpeed;
  currentOpacity = std::clamp(currentOpacity + (in ? change : -change), 0.f, 1.f);
  onLineOpacityChanged(currentOpacity);
}

void Launcher::AnnounceCancelledAim() { onAimCancelled.CallListeners(/*direction=*/{0, 1}); }

/// Returns the directions of the outer two bubbles, to the left and to the right of the middle one.
Launcher::SideDirections Launcher::GetDirectionsForShotsOfThree(Vec3 direction) const {
  const float clockwiseSign = direction.x > 0 ? 1.f : direction.x < 0 ? -1.f : 0.f;
  const float angle = AngleBetween(up, direction) * clockwiseSign;  // clockwise from straight up
  // The outer bubbles fly no flatter than the player may aim.
  const float maxAngle = std::max(std::abs(angle), MaxAimAngle());
  // Turns `direction` until its angle is `wantedAngle`.
  auto directionAt = [&](float wantedAngle) {
    const float rotation = angle - std::clamp(wantedAngle, -maxAngle, maxAngle);  // counterclockwise
    return glm::angleAxis(glm::radians(rotation), Vec3(0, 0, 1)) * direction;
  };
  return {directionAt(angle - angleDifferenceForShotsOfThree),
          directionAt(angle + angleDifferenceForShotsOfThree)};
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

/// Collects what AimingTouch has to know about a touch.
AimingTouch::Finger Launcher::ToFinger(const InputInfo& info) const {
  const Vec3 at = info.SingleInputWorldPosition();
  const Vec2 pixel(info.SingleInputLastScreenPosition());
  return {.number = info.Finger(),
          .at = at,
          .onHud = info.IsUIInput(),
          .onSwapButton = bubbleHolder->WaitingBubbleAt(at) ||
                          (gameplayUI && gameplayUI->InputPositionMatchesSwappingButton(pixel))};
}

bool Launcher::IsOnSwapButton(Vec3 point) const {
  return bubbleHolder->WaitingBubbleAt(point) ||
         (gameplayUI && gameplayUI->InputInWorldSpacePositionMatchesSwappingButton(point));
}

void Launcher::UserInputBegan(const InputInfo& info) {
  const bool isSecondFinger = inputHandler->TouchCount() > 1 && !info.IsUIInput();
  if (isSecondFinger) return SecondFingerDown();
  inputStartPositionState = lastInputState = InputPositionState::Invalid;
  const Answer answer = touch.FingerDown(ToFinger(info), AllowInput() && !TutorialBlocksTouches());
  if (answer == Answer::Cancel) UserInputCancel();
  if (answer != Answer::Aim) return;
  currentOpacity = 0;  // lets the aim line fade in
  if (visualizer) visualizer->ClearTarget();
  const Aim aim = UpdateAim(info.SingleInputWorldPosition());
  if (!aim.valid) return;
  // UpdateAim has just called both lists. They are called again in case a listener relies on that. For all
  // others it makes no difference, as they only show that the player is aiming.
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
  const Answer answer = touch.FingerMoved(ToFinger(info));
  if (answer == Answer::Cancel) UserInputCancel();
  if (answer != Answer::Aim) return;
  if (const Aim aim = UpdateAim(info.SingleInputWorldPosition()); aim.valid)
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
  const Answer answer = touch.FingerLifted(ToFinger(info), isTap);
  if (answer == Answer::Cancel) UserInputCancel();
  if (answer == Answer::LoadBubble) LoadTouchedBubble();
  if (answer != Answer::Shoot) return;
  Launch(info);
  inputStartPositionState = lastInputState = InputPositionState::Invalid;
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
  inputStartPositionState = lastInputState = InputPositionState::Invalid;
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
  if (color != currentLineColor) {
    onLineColorUpdated.CallListeners(color);  // listeners in the code
    onLineColorChanged(color);                // listeners that content has connected
    currentLineColor = color;
  }
  if (pathRenderer) pathRenderer->PreviewShot(direction, color, bubble.Type());
  if (!ShootThree()) return;
  const SideDirections sideDirections = GetDirectionsForShotsOfThree(direction);
  if (pathRendererLeft) pathRendererLeft->PreviewShot(sideDirections.left, color, bubble.Type());
  if (pathRendererRight) pathRendererRight->PreviewShot(sideDirections.right, color, bubble.Type());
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
  if (impact.validTarget && lastInputState != InputPositionState::Invalid)
    visualizer->RenderRadialImpact(impact.targetPosition, impact.bubble->GetImpactExtent(), impact.direction,
                                   impact.hitPoint, impact.hitTop);
  else
    visualizer->ClearAllHighlights();
}

/// Highlights the fields that a bubble would clear along its line.
void Launcher::RenderLinearAimHighlights(const LauncherPreviewPathRenderer::LinearImpactPoint& impact) {
  const Engine::Camera* camera = gameplayService->GameplayCamera();
  if (!visualizer || !camera) return;
  if (impact.validTarget && lastInputState != InputPositionState::Invalid) {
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

/// Shoots the first bubble where the lifted finger has aimed. Does nothing if the aim isn't valid, or if the
/// shot would be wasted.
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
  if (hitsNothing) return AnnounceCancelledAim();
  onAim.CallListeners(Vec2(direction));  // turns the launcher's effects in this direction

  shotInFlight.assign(1, ActiveBubble());  // RemoveTrappedShot watches these bubbles
  if (ShootThree())
    LaunchSideBubbles(*ActiveBubble(), direction);
  else
    rack->Launched(/*bubblesLaunched=*/1, ActiveBubble());

  ILaunchableBubble& bubble = *bubbleHolder->Dequeue();
  const BubbleType type = bubble.Type();
  bubble.Launch(Vec2(direction), launchStrength);
  onLaunched.CallListeners();
  const bool actsWithoutFlying = type == BubbleType::RainbowBlastBubble || type == BubbleType::None;
  if (actsWithoutFlying)
    shotInFlight.clear();
  else
    timeoutForBubblesBeingTrapped.Start();

  onLaunchedWithInfo.CallListeners({.Position = bubble.BubbleObject().GetTransform().Position(),
                                    .Color = ColourOf(bubble),
                                    .BubbleTransform = &bubble.BubbleObject(),
                                    .LaunchDirection = Vec2(direction),
                                    .Type = type});
}

/// Launches the outer two bubbles of a shot with three. The middle one is still on the launcher.
void Launcher::LaunchSideBubbles(ILaunchableBubble& middle, Vec3 direction) {
  const SideDirections sideDirections = GetDirectionsForShotsOfThree(direction);
  BubbleTemplatesPool& pool = gameplayService->BubblePool();
  auto makeSideBubble = [&] {
    ILaunchableBubble* bubble = pool.GetBubble(middle.GetData(), BubblePosition()).bubble;
    bubble->PlacedOnLauncher();
    shotInFlight.push_back(bubble);
    return bubble;
  };
  ILaunchableBubble* left = makeSideBubble();
  ILaunchableBubble* right = makeSideBubble();
  rack->Launched(/*bubblesLaunched=*/3, left, right, &middle);
  left->Launch(Vec2(sideDirections.left), launchStrength);
  right->Launch(Vec2(sideDirections.right), launchStrength);
  onLaunchedThreeBubbles.CallListeners();
}

void Launcher::Update() {
  RemoveTrappedShot();
  // A quick tap after the screen has closed was probably meant for the screen, so it mustn't shoot.
  if (IsCoveredByScreen()) touch.NoteOpenScreen(/*touchedAt=*/TouchedPoint());
  LoadRequestedBubble();
  FollowEarlyFinger();  // a finger that came down during the turn may aim now
  // Cancels a touch whose end was missed. Otherwise, the next finger could continue this touch, and shoot.
  if (touch.WasLiftedUnseen(inputHandler->TouchCount(), inputHandler->IsPaused())) UserInputCancel();
}

/// Remembers what a new finger touches, even during a turn, when gestures are paused.
void Launcher::NoteNewFinger(Vec3 at) {
  touchedBubble = bubbleHolder->WaitingBubbleAt(at);
  if (AllowInput()) return;
  touch.RememberEarlyFinger({.at = at,
                             .onHud = inputHandler->IsPointerOverUIObjectCheckedWithRayTrace(),
                             .onSwapButton = IsOnSwapButton(at)});
}

/// Follows a finger that came down during a turn, so that it can aim as soon as the turn is over.
void Launcher::FollowEarlyFinger() {
  const auto touches = Engine::Input::Touches();
  if (!Initialized() || touches.empty()) return;
  const Vec3 at = *TouchedPoint();
  if (touches[0].phase == Engine::Touch::Phase::Began) NoteNewFinger(at);
  const bool mayNotAim = touches.size() > 1 || launcherState == LauncherState::Disabled ||
                         IsCoveredByScreen() || TutorialBlocksTouches();
  if (mayNotAim) return touch.ForgetEarlyFinger();
  const bool isLifted = touches[0].phase >= Engine::Touch::Phase::Ended;
  const bool launcherIsReady = !inputHandler->IsPaused() && AllowInput();
  const Answer answer = touch.FollowEarlyFinger(at, isLifted, launcherIsReady);
  // NoteNewFinger has stored the tapped bubble. LoadRequestedBubble loads it as soon as the turn is over.
  if (answer == Answer::LoadBubble && touchedBubble) requestedBubble = touchedBubble;
  if (answer != Answer::Aim) return;
  inputHandler->TakeUpFinger();  // begins the finger's gesture, which the pause has held back
  touch.AimWithEarlyFinger();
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
  const auto isFlying = [](ILaunchableBubble* bubble) {
    return bubble->AsBubble().CurrentState() == BubbleState::ShotAtRack;
  };
  if (!timeoutForBubblesBeingTrapped.JustEnded()) {  // there is still time for the shot to land
    if (std::ranges::none_of(shotInFlight, isFlying)) shotInFlight.clear();
    return;
  }
  const std::vector<ILaunchableBubble*> trapped = std::exchange(shotInFlight, {});
  // The first one came from the hopper. The side bubbles of a shot with three were extra.
  if (isFlying(trapped.front())) hopper->ReaddBubbleData(trapped.front()->GetData());
  for (ILaunchableBubble* bubble : trapped)
    if (isFlying(bubble)) bubble->Despawn();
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
    UserInputCancel();  // ignores the current touch, which was meant for the previous bubble
    // Also ignores a quick tap after it, unless the player has just tapped the special bubble's own button.
    if (!options.isTapped) touch.NoteSpecialBubble();
    // Forgets a finger that came down, and a bubble that was tapped, while the launcher was busy.
    touch.ForgetEarlyFinger();
    requestedBubble = nullptr;
    if (options.addSlot) {
      bubble->OnLaunchedBubble().RegisterOnce(
          Listen<&Launcher::RemoveLauncherSlotAfterSpecialBubbleLeftLauncher>(this));
      bubbleHolder->AddBubbleSlot({.showVisuals = true});
    }
    bubbleHolder->EnqueueInFront(*bubble, options.shootThree, options.addSlot);
    const auto resumeNormally = Listen<&Launcher::ResumeNormalBehaviourAfterSpecialOverride>(this);
    onLaunched.RegisterListener(resumeNormally);
    bubbleHolder->OnBubbleExchanged.RegisterListener(resumeNormally);
  } else {
    DeactivateLauncherState();
  }
  bubbleHolder->AllowSwapping = options.allowSwapping;
  if (options.showOnlyFirstSlot) bubbleHolder->ShowOnlyFirstSlot();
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
