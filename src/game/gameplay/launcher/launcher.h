// The launcher: turns touches into shots.
#pragma once
#include "engine/describe/event.h"
#include "engine/physics/collider.h"
#include "engine/render/material.h"
#include "game/core/input/i_event_input.h"
#include "game/gameplay/contracts/i_gameplay_ui.h"
#include "game/gameplay/contracts/i_trigger_pre_game_boost_action.h"
#include "game/gameplay/launcher/aim/launcher_preview_path_renderer.h"
#include "game/gameplay/launcher/aim/shot_previsualizer.h"
#include "game/gameplay/launcher/aim_smoothing.h"
#include "game/gameplay/launcher/aiming_touch.h"
#include "game/gameplay/launcher/launcher_bubble_holder.h"

namespace QIV {
class CameraService;
}

namespace QIV::Gameplay {

/// A finger above the launcher aims at the point that it touches. A finger that pulls below the launcher aims
/// the opposite way, as with a slingshot. A tap below the launcher doesn't shoot, because it may be meant for
/// the basket or the pet. A finger that moves to the other side of the launcher stops aiming. All levels
/// share one Launcher.
class Launcher : public Vexo::SceneBehaviour,
                 public ILauncher,
                 public ILauncherForCharger,
                 public ILauncherForSpecialBubble,
                 public ILauncherForUI {
 public:
  enum class LauncherState {
    Uninitalized,
    PreviewShot,     // the player is aiming
    ExchangeBubble,  // a touch began on the swap button
    Idle,
    /// The level has ended, the player is asked to buy more bubbles, or a special power acts without a
    /// bubble.
    Disabled
  };
  enum class InputPositionState { Invalid, Top, Bottom };
  using InputInfo = Vexo::Input::IInputInformation;
  static void Describe(Engine::Description<Launcher>& d);

  void Inject(Vexo::Input::IEventInput& inputHandler, IHopperForLauncher& hopper, IRackForLauncher& rack,
              IGameplayService& gameplayService, ITriggerPreGameBoostAction& pregameBoost,
              IGameplayUIForLauncher* gameplayUI);
  void Initialize();
  void Clear() override;
  void Show(bool show);

  // ---- ILauncher
  bool IsEmpty() const override { return bubbleHolder->IsEmpty(); }
  int FilledSlots() const override { return bubbleHolder->FilledSlots(); }
  bool CanGetMoreBubbles() const override { return bubbleHolder->CanRequestMoreBubbles(); }
  EventList<>& OnLaunched() override { return onLaunched; }
  bool ContainsSpecialBubble() const override { return bubbleHolder->ContainsPowerUp(); }
  EventList<>& OnLaunchedThreeBubbles() override { return onLaunchedThreeBubbles; }
  EventList<BubbleInformation>& OnLaunchedWithInfo() override { return onLaunchedWithInfo; }
  EventList<>& OnSacrifice() override { return onSacrifice; }
  bool ReadyForUsage() const override {
    return CurrentState() == LauncherState::Idle && bubbleHolder->AllowInput();
  }
  BubbleColor ColorOfNextShot() const override;
  EventList<Engine::Vec2>& OnAimStarted() override { return onAimStarted; }
  EventList<Engine::Vec2>& OnAim() override { return onAim; }
  EventList<Engine::Vec2>& OnAimCancelled() override { return onAimCancelled; }
  EventList<Engine::Colour>& OnLineColorUpdated() override { return onLineColorUpdated; }
  void EnableLauncher(bool enabled) override { Object().SetActive(enabled); }
  const std::vector<IntVector2>& HexfieldsForLinearImpactWhichCouldBeHighlighted() const override {
    return visualizer->HexfieldsForLinearImpactWhichCouldBeHighlighted();
  }

  // ---- ILauncherForCharger
  bool AskForSacrifice() override;
  Engine::SceneObject* FirstBubblePosition() const override { return bubbleHolder->FirstSlot().Anchor(); }

  // ---- ILauncherForSpecialBubble
  EventList<>& OnBubbleExchanged() override { return onBubbleExchanged; }
  void SpecialBubbleAbort() override;
  void SpecialBubbleOverride(ILaunchableBubble* bubbleToBeShot, SpecialBubbleOptions options) override;
  void ResumeNormalBehaviourAfterSpecialOverride() override;
  void RemoveLauncherSlotAfterSpecialBubbleLeftLauncher(ILaunchableBubble* bubble) override;

  // ---- ILauncherForUI
  void ToggleLauncher() override {
    launcherState == LauncherState::Disabled ? ActivateLauncherState() : DeactivateLauncherState();
  }
  void Refresh() override { bubbleHolder->Refresh(); }

  void ActivateLauncherState() { launcherState = LauncherState::Idle; }
  void DeactivateLauncherState();
  LauncherState CurrentState() const;
  bool AllowInput() const override;
  bool Initialized() const { return launcherState != LauncherState::Uninitalized; }
  bool ShootThree() const { return bubbleHolder->FirstSlot().IsShotOfThree(); }
  ILaunchableBubble* ActiveBubble() const { return bubbleHolder->FirstSlot().Bubble(); }
  LauncherComponents::LauncherBubbleHolder& BubbleHolder() const { return *bubbleHolder; }
  InputPositionState CurrentInputStartPosition() const { return inputStartPositionState; }
  InputPositionState LastInputPosition() const { return lastInputState; }
  EventList<>& OnSpawnedBubble() { return onSpawnedBubble; }
  /// The largest angle, in degrees, between the aim and straight up. Flatter touches don't aim.
  float MaxAimAngle() const { return upperAngleForDeadZoneFromTop; }
  ShotPrevisualizer* Visualizer() const { return visualizer.Get(); }

  // ---- gestures of the player and of the tutorial's finger
  void UserInputBegan(const InputInfo& info);
  void UserInputUpdated(const InputInfo& info);
  void UserInputLastingTapReleased(const InputInfo& info);
  void ExecuteTapReaction(const InputInfo& info);
  void UserInputCancel() override;
  void SecondFingerDown();
  void SwapButtonPressed();

  /// The directions of the outer two bubbles in a shot with three bubbles.
  struct SideDirections {
    Engine::Vec3 left, right;
  };
  SideDirections GetDirectionsForShotsOfThree(Engine::Vec3 direction) const;

  void Update() override;
  void Disabled() override;

 private:
  struct Aim {
    Engine::Vec3 direction;
    bool valid;
  };
  /// The outer two bubbles in a shot with three bubbles.
  struct SideBubbles {
    ILaunchableBubble *left, *right;
  };
  InputPositionState CheckCurrentPosition(float angle, Engine::Vec3 touchedPoint) const;
  bool MayBeTapOnSwapButton(Engine::Vec3 point) const;
  bool MayAimFrom(InputPositionState side) const;
  bool IsAiming() const { return lastInputState != InputPositionState::Invalid; }
  bool HasSideBubbles() const { return ShootThree(); }  // which fly with the next shot
  Engine::Vec3 DirectionTo(Engine::Vec3 point) const;   // from the bubble that is shot next
  /// Lets the next touch aim from either side of the launcher: above it or below it.
  void ResetAim() { inputStartPositionState = lastInputState = InputPositionState::Invalid; }
  Aim UpdateAim(Engine::Vec3 touchedPoint);
  void KeepFirstSide(InputPositionState side);
  Engine::Vec3 MoveAim(Engine::Vec3 toFinger, InputPositionState side);
  Engine::Vec3 CancelAim(Engine::Vec3 toFinger);
  Engine::Vec3 DirectionOfShot(Engine::Vec3 toFinger, bool isBelowLauncher, bool justStarted);
  void StartAim(Engine::Vec3 touchedPoint);
  void FadeAimLine(bool in);
  void AnnounceCancelledAim();
  void Launch(const InputInfo& info);
  void ShootFirstBubble(Engine::Vec3 direction);
  void LaunchFromFirstSlot(Engine::Vec3 direction);
  SideBubbles MakeSideBubbles(ILaunchableBubble& middle);
  void LaunchSideBubbles(const SideBubbles& bubbles, Engine::Vec3 direction);
  void RemoveTrappedShot();
  void ClearLine();
  void HideHighlights();
  void DrawAimLine(Engine::Vec3 direction);
  void AnnounceLineColor(Engine::Colour color);
  void IgnoreTouchesForPreviousBubble(bool buttonWasTapped);
  void LoadSpecialBubble(ILaunchableBubble& bubble, const SpecialBubbleOptions& options);
  void ResumeNormallyWhenShotOrSwapped();
  void RegisterPermanentListeners();
  void PrepareAimLine();
  void ReportExchangedBubble() { onBubbleExchanged.CallListeners(); }
  void ReportSpawnedBubble() { onSpawnedBubble.CallListeners(); }
  void CancelTouchOnFocusChange(bool focused);
  void OnLevelEndedAndStartingCelebration(bool won);
  void IgnoreTapsRightAfterBanner() { touch.IgnoreTapsRightAfterBanner(); }
  void RenderRadialAimHighlights(const LauncherPreviewPathRenderer::RadialImpactPoint& impact);
  void RenderLinearAimHighlights(const LauncherPreviewPathRenderer::LinearImpactPoint& impact);
  Engine::Vec2 ComputeLinearAimLineEnd(Engine::Vec2 start, Engine::Vec2 direction) const;
  bool TutorialBlocksTouches() const;
  bool IsCoveredByScreen() const;
  bool StaysBlockedAfterTurn() const;
  bool IsReadyForNextShot() const;
  AimingTouch::Finger ToFinger(const InputInfo& info) const;
  /// Also returns true on a waiting bubble, since a tap there swaps, too.
  bool IsOnSwapButton(Engine::Vec3 point) const;
  void InputReleased(const InputInfo& info, bool isTap);
  void LoadTouchedBubble();
  void LoadRequestedBubble();
  void RememberWhatFingerTouches(Engine::Vec3 position);
  void FollowEarlyFinger();
  void RequestTappedBubble(Engine::Vec3 position);
  void BeginEarlyAim();
  /// Returns where the first finger is in the world, even while gestures are paused.
  std::optional<Engine::Vec3> TouchedPoint() const;
  Engine::Vec3 BubblePosition() const { return bubbleHolder->FirstSlot().BubblePosition(); }

  // ---- set up by content
  Engine::Ref<LauncherPreviewPathRenderer> pathRenderer, pathRendererRight, pathRendererLeft;
  Engine::Ref<LauncherComponents::LauncherBubbleHolder> bubbleHolder;
  Engine::Ref<ShotPrevisualizer> visualizer;
  std::vector<Engine::Ref<Engine::Collider>> aimingDeadZone;  // touches here never aim
  Engine::Asset<Engine::Material> lineMaterial;
  Engine::Event<float> onLineOpacityChanged;
  Engine::Event<Engine::Colour> onLineColorChanged;
  float timespanToBufferInSeconds = 0.04f, timespanOfBufferToIgnoreOnLaunchInSeconds = 0.02f;
  float upperAngleForDeadZoneFromTop = 45, angleDifferenceForShotsOfThree = 20;  // degrees
  bool useSolidLine = true;
  float launchStrength = 3;  // the impulse of a shot
  float fadeoutSpeed = 1;    // change of the aim line's opacity per second

  Engine::Ref<Vexo::Input::IEventInput> inputHandler;
  IHopperForLauncher* hopper = nullptr;
  IRackForLauncher* rack = nullptr;
  IGameplayService* gameplayService = nullptr;
  ITriggerPreGameBoostAction* pregameBoost = nullptr;
  IGameplayUIForLauncher* gameplayUI = nullptr;

  // Only Uninitalized, Idle or Disabled. During a touch, CurrentState() returns the other states.
  LauncherState launcherState = LauncherState::Uninitalized;
  // The finger's first valid position in a gesture: above the launcher (Top) or below it (Bottom).
  InputPositionState inputStartPositionState = InputPositionState::Invalid;
  InputPositionState lastInputState = InputPositionState::Invalid;
  AimingTouch touch;
  const ILaunchableBubble *touchedBubble = nullptr, *requestedBubble = nullptr;  // waiting bubbles, or null
  AimSmoothing smoothing;
  Engine::Vec3 up{0, 1, 0};
  float currentOpacity = 0;
  Engine::Colour currentLineColor;
  bool isFirstLevel = true;
  Vexo::Duration timeoutForBubblesBeingTrapped{5};
  std::vector<ILaunchableBubble*> shotInFlight;  // the shot's bubbles, the middle one first

  EventList<> onLaunched{2}, onBubbleExchanged{3}, onLaunchedThreeBubbles{1}, onSacrifice{1},
      onSpawnedBubble{1};
  EventList<BubbleInformation> onLaunchedWithInfo{2};
  EventList<Engine::Vec2> onAimStarted{2}, onAim{2}, onAimCancelled{2};
  EventList<Engine::Colour> onLineColorUpdated{2};
};

}  // namespace QIV::Gameplay
