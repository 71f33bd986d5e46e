/*
 * Runs a bubble's effects as a small state machine. Created waits for the bubble's initialization,
 * which stores the service and adds the other listeners. Each of those listeners first calls
 * SwitchState, which clears the list of effects and restarts the timer, so new effects have to
 * start after it. Only the launcher state depends on time: there, Update starts effects and shows
 * the bubble when they are due.
 */
#include "game/gameplay/bubbles/visuals/bubble_vfx_controller.h"

#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"

namespace QIV::Gameplay {

using Engine::Listen;
using enum BubbleVFXController::BubbleVFXState;
ENGINE_REGISTER(BubbleVFXController);

void BubbleVFXController::Describe(Engine::Description<BubbleVFXController>& d) {
  using B = BubbleVFXController;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&B::bubbleVisuals, &B::introductionParticles, &B::idleParticle, &B::trailParticle,
              &B::explosionParticle, &B::timeTillBubbleAppears, &B::vfxParent>();
}

void BubbleVFXController::Created() {
  bubble = Object().FindInSelfOrAncestors<IBubble>();
  Engine::Require(bubble, "BubbleVFXController must be inside a bubble");
  bubble->OnInitialized().RegisterListener(Listen<&BubbleVFXController::Initialize>(this));
}

// Can run more than once for the same bubble. A later call still replaces the service, but leaves
// the state and the listeners as they are.
void BubbleVFXController::Initialize(const BubbleComponentDataList&, IGameplayServiceForBubbles* service,
                                     IRackForBubbles*) {
  if (std::exchange(gameplayService, service)) return;  // an earlier call has added the listeners
  currentState = Initialized;
  bubble->OnPlacedOnLauncher().RegisterListener(Listen<&BubbleVFXController::OnPlacedOnLauncher>(this));
  bubble->OnLaunched().RegisterListener(Listen<&BubbleVFXController::OnLaunched>(this));
  bubble->OnBubbleWasPlacedInRackAfterCollision().RegisterListener(
      Listen<&BubbleVFXController::OnImpact>(this));
  bubble->OnClear().RegisterListener(Listen<&BubbleVFXController::Clear>(this));
}

/// Changes the state, and despawns the effects of the previous state. Effects come from a pool: if one has
/// another parent by now, it stays, because another bubble may be using it.
void BubbleVFXController::SwitchState(BubbleVFXState state) {
  for (const RunningEffect& effect : currentActiveItems)
    if (effect.item && effect.item->Object().Parent() == &EffectParent()) effect.item->Despawn();
  currentActiveItems.clear();
  currentTimer.Restart();
  currentState = state;
}

// StartEffect attaches effects to this object and SwitchState compares against it, so both must
// use the same choice of parent.
Engine::SceneObject& BubbleVFXController::EffectParent() const {
  return vfxParent ? *vfxParent : bubble->BubbleObject();
}

void BubbleVFXController::OnPlacedOnLauncher() {
  SwitchState(PlacedOnLauncher);
  ShowVisuals(false);
}

void BubbleVFXController::OnLaunched(Engine::Vec2, float) {
  SwitchState(Launched);
  // The launch can come before timeTillBubbleAppears has passed. Update does nothing in the new
  // state, so without this call the bubble would fly unseen.
  ShowVisuals(true);
  StartEffect(trailParticle, /*movesWithBubble=*/true);
}

void BubbleVFXController::OnImpact() {
  SwitchState(Impact);
  // The explosion isn't attached to the bubble, so it stays where the bubble landed and the next
  // SwitchState lets it play on, unless the pool itself placed it under EffectParent().
  StartEffect(explosionParticle, /*movesWithBubble=*/false);
}

void BubbleVFXController::Update() {
  if (currentState != PlacedOnLauncher) return;
  for (const ParticleCycle& cycle : introductionParticles) StartWhenDue(cycle);
  StartWhenDue(idleParticle);
  if (currentTimer.TimeElapsed() >= timeTillBubbleAppears) ShowVisuals(true);
}

void BubbleVFXController::StartWhenDue(const ParticleCycle& cycle) {
  if (currentTimer.TimeElapsed() >= cycle.timeOffset && !ParticeOfKindIsRunning(cycle.particle))
    StartEffect(cycle, /*movesWithBubble=*/true);
}

/// Shows the effect where the bubble is.
void BubbleVFXController::StartEffect(const ParticleCycle& cycle, bool movesWithBubble) {
  if (cycle.particle == SpecialPFX::None) return;
  auto* effect = gameplayService->BubblePool().GetSpecialPFX(
      cycle.particle, bubble->BubbleObject().GetTransform().Position());
  if (effect && movesWithBubble) effect->Object().SetParent(&EffectParent());
  // Adds the entry even if `effect` is null. Otherwise, StartWhenDue would try again in each frame.
  currentActiveItems.push_back({effect, cycle.particle});
}

bool BubbleVFXController::ParticeOfKindIsRunning(SpecialPFX kind) const {
  return std::any_of(currentActiveItems.begin(), currentActiveItems.end(),
                     [kind](const RunningEffect& effect) { return effect.kind == kind; });
}

void BubbleVFXController::ShowVisuals(bool show) {
  if (bubbleVisuals) bubbleVisuals->SetActive(show);
}

void BubbleVFXController::Clear() {
  SwitchState(Initialized);
  // Has to follow SwitchState, which restarts the timer.
  currentTimer.Reset(/*restartDirectly=*/false);
  ShowVisuals(true);
}

}  // namespace QIV::Gameplay
