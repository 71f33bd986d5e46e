#include "game/gameplay/rack/rack_scroller.h"

#include "engine/render/camera.h"
#include "engine/render/screen.h"
#include "game/core/camera/screen_ratio.h"
#include "game/core/listeners/delayed_event_caller.h"
#include "game/core/service_locator.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_gameplay_ui.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using Engine::Listen, Engine::Vec3;

namespace {
constexpr float defaultHeightOfView = 12;  // units from the middle of the screen to its top
constexpr float checkAgain = 0.1f;         // seconds
}  // namespace

void RackScrollSettings::Describe(Engine::Description<RackScrollSettings>& d) {
  using Self = RackScrollSettings;
  d.Fields<&Self::scrollHeightPerSecond, &Self::ingameScrollHeightPerSecond,
           &Self::speededUpScrollHeightPerSecond, &Self::scrollEase, &Self::ingameScrollEase,
           &Self::rowOffsetFromTop, &Self::uiRowOffsetFromTop, &Self::startMovementDelay>();
}

float RackScroller::HeightOfView() const {
  const Engine::Camera* camera = rack.GameplayCamera();
  if (!camera) return defaultHeightOfView;
  // On a screen with a notch, the counters are further down. So the rack starts further down, too.
  const auto height = static_cast<float>(Engine::Screen::Height());
  const float covered = 1 - Engine::Screen::SafeArea().Top() / height;
  const auto* adjuster = camera->Object().Get<Game::Ratio::OrthoCameraRatioAdjuster>();
  return camera->HalfHeight() * (1 - 2 * covered) + (adjuster ? adjuster->Lift() : 0);
}

float RackScroller::TargetHeight() const {
  const auto& settings = rack.ScrollSettings();
  const float rowDistance = HexMath::GetRowDistance(rack.FieldHeight());
  const float shown =
      HeightOfView() + rowDistance * static_cast<float>(rack.TopRowToShow()) - settings.rowOffsetFromTop;
  return std::max(HeightOfView() - settings.uiRowOffsetFromTop, shown);
}

bool RackScroller::AtTarget() const {
  const float way = rack.GetTransform().Position().y - TargetHeight();
  return way * way < 0.01f;
}

void RackScroller::PlaceAtStart() {
  rack.GetTransform().SetPosition({0, HeightOfView() - rack.ScrollSettings().uiRowOffsetFromTop, 0});
}

void RackScroller::StartIntro() {
  gameJustStarted = true;
  if (auto* view = Game::Ratio::OrthoCameraRatioAdjuster::Instance())
    view->OnCameraUpdated.RegisterListener(Listen<&RackScroller::FollowView>(this));
  if (auto* input = Vexo::ServiceLocator::GetInputService()) input->Pause(&rack, {.gestures = true});
  // Waits for one frame, until the tap that has started the level is over.
  Vexo::DelayedEventCaller::CallMeDelayed(Listen<&RackScroller::ListenToTaps>(this), 1);
  rack.CallLater(Listen<&RackScroller::MoveIntro>(this), rack.ScrollSettings().startMovementDelay);
}

void RackScroller::ListenToTaps() {
  auto* input = Vexo::ServiceLocator::GetInputService();
  if (!gameJustStarted || listening || !input) return;
  input->OnUnpausableTapInputReleased().RegisterListener(Listen<&RackScroller::Tapped>(this));
  listening = true;
}
void RackScroller::StopListening() {
  if (auto* input = Vexo::ServiceLocator::GetInputService(); input && listening)
    input->OnUnpausableTapInputReleased().DeregisterListener(Listen<&RackScroller::Tapped>(this));
  listening = false;
}

void RackScroller::Tapped(const Vexo::Input::IInputInformation& input) {
  if (!gameJustStarted || input.IsUIInput() || input.IsInteractableUIInput()) return;
  StopListening();
  Move(rack.ScrollSettings().speededUpScrollHeightPerSecond);
}

void RackScroller::MoveIntro() { Move(rack.ScrollSettings().scrollHeightPerSecond); }
void RackScroller::MoveToTarget() {
  if (!gameJustStarted)
    Move(rack.ScrollSettings().ingameScrollHeightPerSecond);
  else if (moving)
    Move(speed);
}

// Called when the window has been resized. During a turn nothing happens, because the rack scrolls at the end
// of the turn anyway.
void RackScroller::FollowView(float) {
  if (moving)
    Move(speed);
  else if (gameJustStarted)
    PlaceAtStart();
  else if (rack.IsIdle())
    rack.GetTransform().SetPosition({0, TargetHeight(), 0});
}

void RackScroller::Move(float unitsPerSecond) {
  speed = unitsPerSecond;
  rack.CancelCalls(Listen<&RackScroller::MoveIntro>(this));
  const float height = TargetHeight();
  const float seconds = std::fabs(height - rack.GetTransform().Position().y) / unitsPerSecond;
  const bool wasMoving = glide.Running();
  glide.Stop();
  moving = true;
  if (!wasMoving) rack.OnRackMoves.CallListeners();
  const auto& settings = rack.ScrollSettings();
  glide = Engine::Tween::Move(rack.Object(), Vec3(0, height, 0), seconds);
  glide.Ease(gameJustStarted ? settings.scrollEase : settings.ingameScrollEase)
      .OnDone(Listen<&RackScroller::Done>(this));
}

void RackScroller::Done() {
  const bool intro = std::exchange(gameJustStarted, false);
  moving = false;
  if (intro) {
    StopListening();
    if (auto* input = Vexo::ServiceLocator::GetInputService()) input->UnPause(&rack);
    const IGameplayService* service = rack.GameplayService();
    if (ITutorialsInLevel* tutorials = service ? service->Tutorials() : nullptr) tutorials->RackScrolledIn();
  }
  rack.OnRackFinishedScrolling().CallListeners();
  ReleaseInputWhenSettled();
}

// Some flying effects can end the level or load the launcher when they arrive. Until then, the input stays
// paused.
void RackScroller::ReleaseInputWhenSettled() {
  const IGameplayService* service = rack.GameplayService();
  const IGameplayUI* ui = service ? service->UI() : nullptr;
  const bool charging = ui && ui->Charger() && !ui->Charger()->IsFinishedCharging();
  const bool counting = ui && ui->IsLerpingTheObjective() && rack.RemainingHopperBubbles() <= 1;
  const bool launcherWaits = !waitingToRelease && !rack.ObjectiveComplete() && rack.LauncherIsEmpty();
  const bool wait = (charging || counting) && !launcherWaits;
  waitingToRelease = wait;
  if (wait)
    rack.CallLater(Listen<&RackScroller::ReleaseInputWhenSettled>(this), checkAgain);
  else
    rack.ReleaseInput();
}

void RackScroller::Clear() {
  rack.CancelCalls(Listen<&RackScroller::MoveIntro>(this));
  rack.CancelCalls(Listen<&RackScroller::ReleaseInputWhenSettled>(this));
  glide.Stop();
  StopListening();
  moving = gameJustStarted = waitingToRelease = false;
  rack.ReleaseInput();
  PlaceAtStart();
}

}  // namespace QIV::Gameplay
