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

void Launcher::RegisterForGood() {
  if (std::exchange(registered, true)) return;
  gameplayService->OnLevelEndAnimationStart().RegisterListener(
      Listen<&Launcher::OnLevelEndedAndStartingCelebration>(this));
  gameplayService->OnObjectiveUIClosed().RegisterListener(Listen<&Launcher::BannerHasGone>(this));
  Engine::App::OnFocus().Add(Listen<&Launcher::ApplicationFocus>(this));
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

void Launcher::Initialize() {
  bubbleHolder->Initialize();
  RegisterForGood();
  inputHandler->OnInputBegan().RegisterListener(Listen<&Launcher::UserInputBegan>(this));
  inputHandler->OnInputUpdated().RegisterListener(Listen<&Launcher::UserInputUpdated>(this));
  inputHandler->OnLastingInputReleased().RegisterListener(
      Listen<&Launcher::UserInputLastingTapReleased>(this));
  inputHandler->OnTapInputReleased().RegisterListener(Listen<&Launcher::ExecuteTapReaction>(this));
  inputHandler->DebugSwapInput().RegisterListener(Listen<&Launcher::SecondFingerDown>(this));
  pregameBoost->OnPurchasedPreGameBoost().RegisterListener(
      Listen<&LauncherComponents::LauncherBubbleHolder::AddBubbleSlotAsPreGameBoost>(bubbleHolder.Get()));
  bubbleHolder->OnBubbleExchanged.RegisterListener(onBubbleExchanged.CachedAction_CallListeners());
  bubbleHolder->OnBubblePlaced.RegisterListener(onSpawnedBubble.CachedAction_CallListeners());
  launcherState = LauncherState::Idle;
}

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
    bubbleHolder->OnBubbleExchanged.DeregisterListener(onBubbleExchanged.CachedAction_CallListeners());
}

void Launcher::Clear() {
  ClearLine();
  bubbleHolder->Clear();
  Disabled();
  launcherState = LauncherState::Uninitalized;
  touch.End();
  flying.clear();
  touchedBubble = wantedBubble = nullptr;
  timeoutForBubblesBeingTrapped.Reset(false);
  for (auto* line : {pathRenderer.Get(), pathRendererLeft.Get(), pathRendererRight.Get()})
    if (line) line->OnGameEnd();
}

void Launcher::Show(bool show) {
  bubbleHolder->ShowAllSlots(show);
  if (show) bubbleHolder->RefillSlots(0);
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

Launcher::InputPositionState Launcher::CheckCurrentPosition(float angle, Vec3 input) const {
  for (const auto& zone : aimingDeadZone)
    if (zone && zone->Bounds().Contains(Vec2(input))) return InputPositionState::Invalid;
  // A touch that began on the swap button can't aim there. But once it aims from below the launcher, it may
  // cross the button.
  const bool pulling =
      inputStartPositionState == InputPositionState::Bottom || !IsOnSwapButton(touch.BeganAt());
  if (!pulling && IsOnSwapButton(input)) return InputPositionState::Invalid;
  if (angle <= upperAngleForDeadZoneFromTop) return InputPositionState::Top;
  if (180 - angle <= upperAngleForDeadZoneFromTop) return InputPositionState::Bottom;
  return InputPositionState::Invalid;
}

static float AngleBetween(Vec3 a, Vec3 b) {
  return glm::degrees(std::acos(std::clamp(glm::dot(glm::normalize(a), glm::normalize(b)), -1.f, 1.f)));
}

Launcher::Aim Launcher::ValidateDirection(Vec3 inputPosition) {
  const Vec3 from = BubblePosition();
  const Vec3 way = Vec3(inputPosition.x, inputPosition.y, from.z) - from;
  Vec3 direction = glm::length(way) > 1e-4f ? glm::normalize(way) : up;
  const float angle = AngleBetween(up, direction);
  const InputPositionState position = CheckCurrentPosition(angle, inputPosition);
  const bool otherSide =
      inputStartPositionState != InputPositionState::Invalid && position != inputStartPositionState;
  if (inputStartPositionState == InputPositionState::Invalid) inputStartPositionState = position;

  const bool valid = !otherSide && (position == InputPositionState::Top ||
                                    (position == InputPositionState::Bottom && touch.HasMoved()));
  const bool justStarted = valid && lastInputState == InputPositionState::Invalid;
  if (justStarted) onAimStarted.CallListeners(Vec2(direction));
  const bool turnAround = valid ? position == InputPositionState::Bottom : angle > 90;
  if (turnAround) direction = -direction;
  smoothing.Add(direction, timespanToBufferInSeconds);
  if (!justStarted) direction = smoothing.Mean(direction);
  if (!valid) smoothing.Clear();

  const float change = Engine::Frame::Delta() * fadeoutSpeed;
  currentOpacity = std::clamp(currentOpacity + (valid ? change : -change), 0.f, 1.f);
  lastInputState = valid ? position : InputPositionState::Invalid;
  (valid ? onAim : onAimCancelled).CallListeners(Vec2(direction));
  onLineOpacityChanged(currentOpacity);
  return {direction, valid};
}

Launcher::Sides Launcher::GetDirectionsForShotsOfThree(Vec3 direction) const {
  const float angle = AngleBetween(up, direction) * (direction.x > 0 ? 1.f : direction.x < 0 ? -1.f : 0.f);
  const float most = std::max(std::abs(angle), upperAngleForDeadZoneFromTop);
  auto turned = [&](float to) {
    return glm::angleAxis(glm::radians(angle - std::clamp(to, -most, most)), Vec3(0, 0, 1)) * direction;
  };
  return {turned(angle - angleDifferenceForShotsOfThree), turned(angle + angleDifferenceForShotsOfThree)};
}

// ---- gestures

BubbleColor Launcher::ColorOfNextShot() const {
  for (const auto& slot :
       bubbleHolder->Slots().first(LauncherComponents::LauncherBubbleHolder::basicBubbleSlotAmount))
    if (const auto* coloured = dynamic_cast<const IColoredBubble*>(slot.Bubble())) return coloured->Color();
  return BubbleColor::None;
}

bool Launcher::TutorialShows() const {
  const ITutorialsInLevel* tutorials = gameplayService->Tutorials();
  return tutorials && tutorials->BlocksTouches();
}

AimingTouch::Finger Launcher::FingerOf(const InputInfo& info) const {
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
  if (inputHandler->TouchCount() > 1 && !info.IsUIInput()) return SecondFingerDown();
  inputStartPositionState = lastInputState = InputPositionState::Invalid;
  const Answer answer = touch.Began(FingerOf(info), AllowInput() && !TutorialShows());
  if (answer == Answer::Cancel) UserInputCancel();
  if (answer != Answer::Aim) return;
  currentOpacity = 0;
  if (visualizer) visualizer->ClearTarget();
  const Aim aim = ValidateDirection(info.SingleInputWorldPosition());
  if (!aim.valid) return;
  onAimStarted.CallListeners(Vec2(aim.direction));
  lastInputState = inputStartPositionState;
  onAim.CallListeners(Vec2(aim.direction));
}

void Launcher::SecondFingerDown() {
  if (!AllowInput() || TutorialShows()) return;
  ClearLine();
  onAimCancelled.CallListeners({0, 1});
  SwapButtonPressed();
}

void Launcher::UserInputUpdated(const InputInfo& info) {
  if (!AllowInput() || TutorialShows()) return;
  const Answer answer = touch.Moved(FingerOf(info));
  if (answer == Answer::Cancel) UserInputCancel();
  if (answer != Answer::Aim) return;
  if (const Aim aim = ValidateDirection(info.SingleInputWorldPosition()); aim.valid)
    DrawAimLine(aim.direction);
  else
    ClearHighlights();
}

void Launcher::UserInputLastingTapReleased(const InputInfo& info) { InputReleased(info, /*isTap=*/false); }

void Launcher::ExecuteTapReaction(const InputInfo& info) {
  const ITutorialsInLevel* tutorials = gameplayService->Tutorials();
  if (!tutorials || !tutorials->IsAnimatedStepInProgress()) InputReleased(info, /*isTap=*/true);
}

void Launcher::InputReleased(const InputInfo& info, bool isTap) {
  if (!AllowInput() || inputHandler->TouchCount() > 1) return;
  const Answer answer = touch.Lifted(FingerOf(info), isTap);
  if (answer == Answer::Cancel) UserInputCancel();
  if (answer == Answer::LoadBubble) LoadTouchedBubble();
  if (answer != Answer::Shoot) return;
  Launch(info);
  inputStartPositionState = lastInputState = InputPositionState::Invalid;
}

void Launcher::LoadTouchedBubble() {
  if (touchedBubble)
    wantedBubble = touchedBubble;
  else
    SwapButtonPressed();
}

void Launcher::SwapButtonPressed() {
  if (!AllowInput()) return;
  bubbleHolder->ExchangeBubble();
  onAimCancelled.CallListeners({0, 1});
}

/// The bubble may have moved to another slot since it was tapped. In the first slot it is already loaded.
void Launcher::LoadWantedBubble() {
  if (!wantedBubble || !AllowInput()) return;
  const std::size_t slot = bubbleHolder->SlotOf(std::exchange(wantedBubble, nullptr));
  if (slot == 0) return;
  bubbleHolder->ExchangeBubble(slot);
  onAimCancelled.CallListeners({0, 1});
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
  onAimCancelled.CallListeners({0, 1});
}

void Launcher::ApplicationFocus(bool) {
  if (Initialized()) UserInputCancel();
}

// ---- the aim line

void Launcher::DrawAimLine(Vec3 direction) {
  const ILaunchableBubble& bubble = *ActiveBubble();
  const Engine::Colour color = ColourOf(bubble);
  if (color != currentLineColor) {
    onLineColorUpdated.CallListeners(color);
    onLineColorChanged(color);
    currentLineColor = color;
  }
  if (pathRenderer) pathRenderer->PreviewShot(direction, color, bubble.Type());
  if (!ShootThree()) return;
  const Sides sides = GetDirectionsForShotsOfThree(direction);
  if (pathRendererLeft) pathRendererLeft->PreviewShot(sides.left, color, bubble.Type());
  if (pathRendererRight) pathRendererRight->PreviewShot(sides.right, color, bubble.Type());
}

void Launcher::ClearHighlights() {
  if (visualizer) visualizer->ClearAllHighlights();
}

void Launcher::ClearLine() {
  ClearHighlights();
  for (auto* line : {pathRenderer.Get(), pathRendererLeft.Get(), pathRendererRight.Get()})
    if (line) line->Clear();
}

void Launcher::RenderRadialAimHighlights(const LauncherPreviewPathRenderer::RadialImpactPoint& impact) {
  if (!visualizer) return;
  if (impact.validTarget && lastInputState != InputPositionState::Invalid)
    visualizer->RenderRadialImpact(impact.targetPosition, impact.bubble->GetImpactExtent(), impact.direction,
                                   impact.hitPoint, impact.hitTop);
  else
    visualizer->ClearAllHighlights();
}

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
  const Vec2 top = rack->TopLeftHexfieldPixelCenterPoint(),
             right = rack->BottomRightHexfieldPixelCenterPoint();
  const float height = std::min(top.y, float(gameplayService->GameplayCamera()->Height()));
  Vec2 way = direction * ((height - start.y) / std::max(direction.y, 1e-4f));
  if (way.x > right.x - start.x)
    way *= (right.x - start.x) / way.x;
  else if (way.x < top.x - start.x)
    way *= (top.x - start.x) / way.x;
  return start + way;
}

// ---- shots

void Launcher::Launch(const InputInfo& info) {
  if (!AllowInput()) return;
  const Aim aim = ValidateDirection(info.SingleInputWorldPosition());
  const Vec3 direction = smoothing.MeanForLaunch(aim.direction, timespanOfBufferToIgnoreOnLaunchInSeconds);
  const bool hitsNothing = ActiveBubble()->GetImpactType() == ImpactType::LinearImpact &&
                           visualizer->CurrentHighlightedHexfieldCount() == 0;
  ClearLine();
  if (!aim.valid) return;
  if (hitsNothing) return onAimCancelled.CallListeners({0, 1});
  onAim.CallListeners(Vec2(direction));

  flying.assign(1, ActiveBubble());
  if (ShootThree())
    LaunchSides(*ActiveBubble(), direction);
  else
    rack->Launched(1, ActiveBubble(), nullptr, nullptr);

  ILaunchableBubble& bubble = *bubbleHolder->Dequeue();
  const BubbleType type = bubble.Type();
  bubble.Launch(Vec2(direction), launchStrength);
  onLaunched.CallListeners();
  if (type == BubbleType::RainbowBlastBubble || type == BubbleType::None)
    flying.clear();  // it acts where it is, without flying
  else
    timeoutForBubblesBeingTrapped.Start();

  onLaunchedWithInfo.CallListeners({.Position = bubble.BubbleObject().GetTransform().Position(),
                                    .Color = ColourOf(bubble),
                                    .BubbleTransform = &bubble.BubbleObject(),
                                    .LaunchDirection = Vec2(direction),
                                    .Type = type});
}

void Launcher::LaunchSides(ILaunchableBubble& middle, Vec3 direction) {
  const Sides sides = GetDirectionsForShotsOfThree(direction);
  BubbleTemplatesPool& pool = gameplayService->BubblePool();
  auto make = [&] {
    ILaunchableBubble* bubble = pool.GetBubble(middle.GetData(), BubblePosition()).bubble;
    bubble->PlacedOnLauncher();
    flying.push_back(bubble);
    return bubble;
  };
  ILaunchableBubble *left = make(), *right = make();
  rack->Launched(3, left, right, &middle);
  left->Launch(Vec2(sides.left), launchStrength);
  right->Launch(Vec2(sides.right), launchStrength);
  onLaunchedThreeBubbles.CallListeners();
}

void Launcher::Update() {
  WatchForTrappedBubbles();
  if (IsBelowScreen()) touch.ScreenIsOpen(TouchedPoint());
  LoadWantedBubble();
  FollowFinger();
  // Cancels a touch whose end was missed. Otherwise, the next finger could continue this touch, and shoot.
  if (touch.WasLiftedUnseen(inputHandler->TouchCount(), inputHandler->IsPaused())) UserInputCancel();
}

/// Follows a finger even while gestures are paused, so that it can aim as soon as the turn is over.
void Launcher::FollowFinger() {
  const auto touches = Engine::Input::Touches();
  if (!Initialized() || touches.empty()) return;
  const Vec3 at = *TouchedPoint();
  if (touches[0].phase == Engine::Touch::Phase::Began) {
    touchedBubble = bubbleHolder->WaitingBubbleAt(at);
    if (!AllowInput())
      touch.CameEarly({.at = at,
                       .onHud = inputHandler->IsPointerOverUIObjectCheckedWithRayTrace(),
                       .onSwapButton = IsOnSwapButton(at)});
  }
  if (touches.size() > 1 || launcherState == LauncherState::Disabled || IsBelowScreen() || TutorialShows())
    return touch.ForgetEarly();
  const bool isLifted = touches[0].phase >= Engine::Touch::Phase::Ended;
  const Answer answer = touch.FollowEarly(at, isLifted, !inputHandler->IsPaused() && AllowInput());
  if (answer == Answer::LoadBubble && touchedBubble) wantedBubble = touchedBubble;
  if (answer != Answer::Aim) return;
  inputHandler->TakeUpFinger();
  touch.EarlyHasBegun();
}

/// Whether a UI screen covers the level and has paused its input. Returns false while the rack is busy,
/// because the rack itself may have paused the input.
bool Launcher::IsBelowScreen() const {
  return Initialized() && inputHandler->IsPaused() && !gameplayService->RackIsMoving() &&
         gameplayService->RackEvents()->IsReadyForNextMove();
}

/// Removes a shot that bounces between walls for ever, since its turn would never end.
void Launcher::WatchForTrappedBubbles() {
  if (flying.empty()) return;
  const auto flies = [](ILaunchableBubble* b) {
    return b->AsBubble().CurrentState() == BubbleState::ShotAtRack;
  };
  if (!timeoutForBubblesBeingTrapped.JustEnded()) {
    if (std::none_of(flying.begin(), flying.end(), flies)) flying.clear();
    return;
  }
  if (flies(flying.front())) hopper->ReaddBubbleData(flying.front()->GetData());
  for (ILaunchableBubble* bubble : std::exchange(flying, {}))
    if (flies(bubble)) bubble->Despawn();
}

bool Launcher::AskForSacrifice() {
  if (!AllowInput() || !BubbleTypeExtension::IsBasicColoredType(ActiveBubble()->Type())) return false;
  ILaunchableBubble& bubble = *bubbleHolder->Dequeue();
  hopper->ReduceBubbleColorProbabilityToNothingDueToSacrifice(bubble.Type());
  bubble.Despawn();
  onSacrifice.CallListeners();
  return true;
}

// ---- special bubbles

void Launcher::SpecialBubbleOverride(ILaunchableBubble* bubble, SpecialBubbleOptions options) {
  if (bubble) {
    // Ignores the current touch, which was meant for the previous bubble. Also ignores a quick tap after it,
    // unless the player has just tapped the special bubble's button.
    UserInputCancel();
    if (!options.isTapped) touch.SpecialBubbleHasCome();
    touch.ForgetEarly();
    wantedBubble = nullptr;
    if (options.addSlot) {
      bubble->OnLaunchedBubble().RegisterOnce(
          Listen<&Launcher::RemoveLauncherSlotAfterSpecialBubbleLeftLauncher>(this));
      bubbleHolder->AddBubbleSlot({.showVisuals = true});
    }
    bubbleHolder->EnqueueInFront(*bubble, options.shootThree, options.addSlot);
    const auto resume = Listen<&Launcher::ResumeNormalBehaviourAfterSpecialOverride>(this);
    onLaunched.RegisterListener(resume);
    bubbleHolder->OnBubbleExchanged.RegisterListener(resume);
  } else {
    DeactivateLauncherState();
  }
  bubbleHolder->AllowSwapping = options.allowSwapping;
  if (options.showOnlyFirstSlot) bubbleHolder->ShowOnlyFirstSlot();
}

void Launcher::ResumeNormalBehaviourAfterSpecialOverride() {
  if (launcherState == LauncherState::Disabled) {
    launcherState = LauncherState::Idle;
  } else {
    const auto resume = Listen<&Launcher::ResumeNormalBehaviourAfterSpecialOverride>(this);
    onLaunched.DeregisterListener(resume);
    bubbleHolder->OnBubbleExchanged.DeregisterListener(resume);
  }
  bubbleHolder->AllowSwapping = true;
  bubbleHolder->ShowAllSlots(true);
  ClearHighlights();
}

void Launcher::SpecialBubbleAbort() {
  ResumeNormalBehaviourAfterSpecialOverride();
  if (ILaunchableBubble* bubble = bubbleHolder->Dequeue()) bubble->Despawn();
}

void Launcher::RemoveLauncherSlotAfterSpecialBubbleLeftLauncher(ILaunchableBubble*) {
  bubbleHolder->RemoveSpecialBubbleSlot();
}

void Launcher::OnLevelEndedAndStartingCelebration(bool won) {
  if (!won) return;
  bubbleHolder->DequeueAllBubblesForLevelEnd();
  hopper->CountDownHopperCountForLevelEnd();
}

}  // namespace QIV::Gameplay
