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
constexpr float defaultTopOfView = 12;
constexpr float secondsBetweenInputChecks = 0.1f;
}  // namespace

void RackScrollSettings::Describe(Engine::Description<RackScrollSettings>& d) {
  using Self = RackScrollSettings;
  d.Fields<&Self::scrollHeightPerSecond, &Self::ingameScrollHeightPerSecond,
           &Self::speededUpScrollHeightPerSecond, &Self::scrollEase, &Self::ingameScrollEase,
           &Self::rowOffsetFromTop, &Self::uiRowOffsetFromTop, &Self::startMovementDelay>();
}

/// Returns the y coordinate of the upper edge of the visible area.
float RackScroller::TopOfView() const {
  const Engine::Camera* camera = rack.GameplayCamera();
  if (!camera) return defaultTopOfView;
  // On a screen with a notch, the counters are further down. So the rack starts further down, too.
  const auto screenHeight = static_cast<float>(Engine::Screen::Height());
  const float notchFraction = 1 - Engine::Screen::SafeArea().Top() / screenHeight;
  const auto* adjuster = camera->Object().Get<Game::Ratio::OrthoCameraRatioAdjuster>();
  // The notch takes this fraction of the whole height, which is twice the half height. Lift() is how far the
  // camera has moved up.
  return camera->HalfHeight() * (1 - 2 * notchFraction) + (adjuster ? adjuster->Lift() : 0);
}

/// Returns the y coordinate where the rack shows its lowest rows. A short rack hangs from the top of the
/// view.
float RackScroller::TargetY() const {
  const auto& settings = rack.ScrollSettings();
  const float rowDistance = HexMath::GetRowDistance(rack.FieldHeight());
  const float lowestRowsY =
      TopOfView() + rowDistance * static_cast<float>(rack.TopRowToShow()) - settings.rowOffsetFromTop;
  return std::max(TopOfView() - settings.uiRowOffsetFromTop, lowestRowsY);
}

bool RackScroller::AtTarget() const {
  const float distance = rack.GetTransform().Position().y - TargetY();
  return distance * distance < 0.01f;
}

void RackScroller::PlaceAtStart() {
  rack.GetTransform().SetPosition({0, TopOfView() - rack.ScrollSettings().uiRowOffsetFromTop, 0});
}

void RackScroller::StartIntro() {
  gameJustStarted = true;
  if (auto* adjuster = Game::Ratio::OrthoCameraRatioAdjuster::Instance())
    adjuster->OnCameraUpdated.RegisterListener(Listen<&RackScroller::AdjustToWindow>(this));
  if (auto* input = Vexo::ServiceLocator::GetInputService()) input->Pause(&rack, {.gestures = true});
  // Waits for one frame, until the tap that has started the level is over.
  Vexo::DelayedEventCaller::CallMeDelayed(Listen<&RackScroller::ListenToTaps>(this), /*frameDelay=*/1);
  rack.CallLater(Listen<&RackScroller::ScrollIntro>(this), rack.ScrollSettings().startMovementDelay);
}

void RackScroller::ListenToTaps() {
  auto* input = Vexo::ServiceLocator::GetInputService();
  if (!gameJustStarted || listeningToTaps || !input) return;
  input->OnUnpausableTapInputReleased().RegisterListener(Listen<&RackScroller::SpeedUpIntro>(this));
  listeningToTaps = true;
}
void RackScroller::StopListeningToTaps() {
  if (auto* input = Vexo::ServiceLocator::GetInputService(); input && listeningToTaps)
    input->OnUnpausableTapInputReleased().DeregisterListener(Listen<&RackScroller::SpeedUpIntro>(this));
  listeningToTaps = false;
}

void RackScroller::SpeedUpIntro(const Vexo::Input::IInputInformation& tap) {
  if (!gameJustStarted || tap.IsUIInput() || tap.IsInteractableUIInput()) return;
  StopListeningToTaps();
  ScrollAtSpeed(rack.ScrollSettings().speededUpScrollHeightPerSecond);
}

void RackScroller::ScrollIntro() { ScrollAtSpeed(rack.ScrollSettings().scrollHeightPerSecond); }
void RackScroller::ScrollToLowestRows() {
  if (!gameJustStarted)
    ScrollAtSpeed(rack.ScrollSettings().ingameScrollHeightPerSecond);
  else if (RackIsMoving())
    ScrollAtSpeed(speed);  // to the new target
}

/// Called when the window has been resized, which changes where the rack belongs.
void RackScroller::AdjustToWindow(float) {
  if (RackIsMoving())
    ScrollAtSpeed(speed);  // to the new target
  else if (gameJustStarted)
    PlaceAtStart();
  else if (rack.IsIdle())
    rack.GetTransform().SetPosition({0, TargetY(), 0});
  // Otherwise a turn is running, and the rack scrolls to its place at the end of the turn.
}

void RackScroller::ScrollAtSpeed(float unitsPerSecond) {
  speed = unitsPerSecond;
  // At the start of a level, a tap can call this function before the delayed ScrollIntro does.
  rack.CancelDelayedCalls(Listen<&RackScroller::ScrollIntro>(this));
  const float targetY = TargetY();
  const float seconds = std::fabs(targetY - rack.GetTransform().Position().y) / unitsPerSecond;
  const bool wasMoving = RackIsMoving();
  movement.Stop();  // the rack may still scroll to an earlier target
  const auto& settings = rack.ScrollSettings();
  movement = Engine::Tween::Move(rack.Object(), Vec3(0, targetY, 0), seconds);
  movement.Ease(gameJustStarted ? settings.scrollEase : settings.ingameScrollEase)
      .OnDone(Listen<&RackScroller::FinishScrolling>(this));
  if (!wasMoving) rack.OnRackMoves.CallListeners();
}

void RackScroller::FinishScrolling() {
  if (gameJustStarted) EndIntro();
  rack.OnRackFinishedScrolling().CallListeners();
  // The input is paused so that the player doesn't shoot before running effects end. After the last shot of a
  // lost level, there is no need to wait: the player can use the buttons immediately.
  const bool isLevelLost = !rack.ObjectiveComplete() && rack.LauncherIsEmpty();
  if (isLevelLost)
    rack.ReleaseInput();
  else
    ReleaseInputWhenSettled();
}

void RackScroller::EndIntro() {
  gameJustStarted = false;
  StopListeningToTaps();
  // StartIntro has paused the gestures.
  if (auto* input = Vexo::ServiceLocator::GetInputService()) input->UnPause(&rack);
  const IGameplayService* service = rack.GameplayService();
  if (ITutorialsInLevel* tutorials = service ? service->Tutorials() : nullptr) tutorials->RackScrolledIn();
}

/// Lets the player shoot again as soon as the charge bar and the objective's counter are up to date.
void RackScroller::ReleaseInputWhenSettled() {
  if (ChargeBarIsFilling() || LastShotWaitsForObjective())
    rack.CallLater(Listen<&RackScroller::ReleaseInputWhenSettled>(this), secondsBetweenInputChecks);
  else
    rack.ReleaseInput();
}

/// When the charge bar is full, it loads a special bubble into the launcher.
bool RackScroller::ChargeBarIsFilling() const {
  const IGameplayUI* ui = LevelUI();
  return ui && ui->Charger() && !ui->Charger()->IsFinishedCharging();
}

/// Before the last shot, the objective's counter must be up to date. So this shot waits for the effects that
/// fly to the counter.
bool RackScroller::LastShotWaitsForObjective() const {
  const IGameplayUI* ui = LevelUI();
  const bool isLastShot = rack.RemainingHopperBubbles() <= 1;
  return isLastShot && ui && ui->IsLerpingTheObjective();
}

const IGameplayUI* RackScroller::LevelUI() const {
  const IGameplayService* service = rack.GameplayService();
  return service ? service->UI() : nullptr;
}

void RackScroller::Clear() {
  rack.CancelDelayedCalls(Listen<&RackScroller::ScrollIntro>(this));
  rack.CancelDelayedCalls(Listen<&RackScroller::ReleaseInputWhenSettled>(this));
  movement.Stop();
  StopListeningToTaps();
  gameJustStarted = false;
  rack.ReleaseInput();
  PlaceAtStart();
}

}  // namespace QIV::Gameplay
