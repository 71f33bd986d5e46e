#include "game/gameplay/level/end_level_celebration.h"

#include "game/gameplay/contracts/bubble_type_extension.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(EndLevelCelebration);

void EndLevelCelebration::Describe(Engine::Description<EndLevelCelebration>& d) {
  using E = EndLevelCelebration;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&E::maxDuration, &E::minDuration, &E::hideLauncherTimer, &E::keepLoopingPFXInBackground,
              &E::loopingPFX, &E::oneShotPFX, &E::celebrationBubblesPfxPerColor>();
}

static bool IsPlaying(const Engine::Ref<Engine::ParticleSystem>& effect) { return effect->Alive(); }

template <class F>
void EndLevelCelebration::ForEachEffect(F&& call) const {
  for (const auto* effects : {&loopingPFX, &oneShotPFX})
    for (const auto& effect : *effects) call(*effect);
  for (const auto& [color, effect] : celebrationBubblesPfxPerColor) call(*effect);
}

/// Prepares the celebration. Call StartCelebration when the last bubble of the rack has fallen.
void EndLevelCelebration::Celebrate(int remainingBubbles, const std::vector<BubbleColor>& colorsOfLevel) {
  remainingHopperSize = remainingBubbles;
  colorsInThisLevel.clear();
  std::ranges::copy_if(colorsOfLevel, std::back_inserter(colorsInThisLevel), BubbleColorExtension::IsColor);
  currentState = State::WaitingForAllBubblesToDrop;
}

void EndLevelCelebration::StartCelebration() {
  if (currentState != State::WaitingForAllBubblesToDrop) {
    Engine::Log::Error("Starting to Celebrate while in wrong state");
    return OnCelebrationFinished.CallListeners();  // so that the player can go on
  }
  currentState = State::Celebrating;
  for (const auto* effects : {&loopingPFX, &oneShotPFX})
    for (const auto& effect : *effects) effect->Play();
  LaunchBubbles();
  for (auto* timer : {&maxDuration, &minDuration, &hideLauncherTimer})
    if (timer->DurationLength() > 0) timer->Start();
  OnCelebrationStarted.CallListeners();
}

/// Returns the share of one part. The last part also gets the remainder: 10 in 3 parts is 3, 3 and 4.
static int ShareOf(std::size_t part, int whole, std::size_t parts) {
  const int share = whole / static_cast<int>(parts);
  const bool isLastPart = part + 1 == parts;
  return isLastPart ? whole - share * static_cast<int>(parts - 1) : share;
}

/// Lets the remaining bubbles fly up, in equal shares for each colour of the level. The bubbles are
/// particles.
void EndLevelCelebration::LaunchBubbles() {
  for (std::size_t i = 0; i < colorsInThisLevel.size(); ++i) {
    const int amount = ShareOf(i, remainingHopperSize, colorsInThisLevel.size());
    if (amount <= 0) continue;
    Engine::ParticleSystem& effect = *celebrationBubblesPfxPerColor[colorsInThisLevel[i]];
    std::vector<Engine::Burst> bursts = effect.Bursts();
    for (std::size_t b = 0; b < bursts.size(); ++b)
      bursts[b].least = bursts[b].most = ShareOf(b, amount, bursts.size());
    effect.SetBursts(std::move(bursts));
    effect.Play();
  }
}

/// Ends the celebration when its effects have ended, but not before minDuration, and at the latest after
/// maxDuration.
void EndLevelCelebration::Update() {
  if (currentState != State::Celebrating) return;
  const bool hasMaxDuration = maxDuration.DurationLength() > 0;
  if (hasMaxDuration && maxDuration.Ended()) return EndEffects(/*callListeners=*/true);
  if (WaitsForLoopingEffects()) return;
  // By now, the remaining bubbles have flown out of the launcher, so the listeners hide it.
  if (hideLauncherTimer.JustEnded()) OnCelebrationBubblesLaunched.CallListeners();
  if (minDuration.Ended() && !OneShotEffectsArePlaying()) EndEffects(/*callListeners=*/true);
}

/// Looping effects don't end by themselves. If they may not go on in the background, everything stays as it
/// is until maxDuration.
bool EndLevelCelebration::WaitsForLoopingEffects() const {
  return !keepLoopingPFXInBackground && std::ranges::any_of(loopingPFX, IsPlaying);
}

bool EndLevelCelebration::OneShotEffectsArePlaying() const {
  for (const auto& [color, effect] : celebrationBubblesPfxPerColor)
    if (IsPlaying(effect)) return true;
  return std::ranges::any_of(oneShotPFX, IsPlaying);
}

void EndLevelCelebration::EndEffects(bool callListeners) {
  ForEachEffect([](Engine::ParticleSystem& effect) { effect.Stop(); });
  currentState = State::Idle;
  if (callListeners) OnCelebrationFinished.CallListeners();
}

/// Removes all effects immediately, without calling the listeners.
void EndLevelCelebration::Clear() {
  EndEffects(/*callListeners=*/false);
  ForEachEffect([](Engine::ParticleSystem& effect) { effect.Clear(); });
}

}  // namespace QIV::Gameplay
