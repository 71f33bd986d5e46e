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

template <class F>
void EndLevelCelebration::ForEachEffect(F&& call) const {
  for (const auto* effects : {&loopingPFX, &oneShotPFX})
    for (const auto& effect : *effects) call(*effect);
  for (const auto& [color, effect] : celebrationBubblesPfxPerColor) call(*effect);
}

void EndLevelCelebration::Celebrate(int remainingBubbles, const std::vector<BubbleColor>& colorsOfLevel) {
  remainingHopperSize = remainingBubbles;
  colorsInThisLevel.clear();
  std::ranges::copy_if(colorsOfLevel, std::back_inserter(colorsInThisLevel), BubbleColorExtension::IsColor);
  currentState = State::WaitingForAllBubblesToDrop;
}

void EndLevelCelebration::StartCelebration() {
  if (currentState != State::WaitingForAllBubblesToDrop) {
    Engine::Log::Error("Starting to Celebrate while in wrong state");
    return OnCelebrationFinished.CallListeners();
  }
  currentState = State::Celebrating;
  for (const auto* effects : {&loopingPFX, &oneShotPFX})
    for (const auto& effect : *effects) effect->Play();
  LaunchBubbles();
  for (auto* duration : {&maxDuration, &minDuration, &hideLauncherTimer})
    if (duration->DurationLength() > 0) duration->Start();
  OnCelebrationStarted.CallListeners();
}

/// Returns the share of one part. The last part also gets the remainder: 10 in 3 parts is 3, 3 and 4.
static int Share(int whole, std::size_t parts, std::size_t part) {
  const int each = whole / static_cast<int>(parts);
  return part + 1 < parts ? each : whole - each * static_cast<int>(parts - 1);
}

void EndLevelCelebration::LaunchBubbles() {
  for (std::size_t i = 0; i < colorsInThisLevel.size(); ++i) {
    const int amount = Share(remainingHopperSize, colorsInThisLevel.size(), i);
    if (amount <= 0) continue;
    Engine::ParticleSystem& effect = *celebrationBubblesPfxPerColor[colorsInThisLevel[i]];
    std::vector<Engine::Burst> bursts = effect.Bursts();
    for (std::size_t b = 0; b < bursts.size(); ++b)
      bursts[b].least = bursts[b].most = Share(amount, bursts.size(), b);
    effect.SetBursts(std::move(bursts));
    effect.Play();
  }
}

void EndLevelCelebration::Update() {
  if (currentState != State::Celebrating) return;
  const auto over = [](Vexo::IDuration& timer) { return timer.DurationLength() > 0 && timer.Ended(); };
  const auto alive = [](const auto& effect) { return effect->Alive(); };
  if (over(maxDuration)) return EndEffects(true);
  if (!keepLoopingPFXInBackground && std::ranges::any_of(loopingPFX, alive)) return;
  if (over(hideLauncherTimer) && hideLauncherTimer.JustEnded()) OnCelebrationBubblesLaunched.CallListeners();
  if (std::ranges::any_of(oneShotPFX, alive)) return;
  for (const auto& [color, effect] : celebrationBubblesPfxPerColor)
    if (effect->Alive()) return;
  if (minDuration.DurationLength() <= 0 || minDuration.Ended()) EndEffects(true);
}

void EndLevelCelebration::EndEffects(bool callListeners) {
  ForEachEffect([](Engine::ParticleSystem& effect) { effect.Stop(); });
  currentState = State::Idle;
  if (callListeners) OnCelebrationFinished.CallListeners();
}

void EndLevelCelebration::Clear() {
  EndEffects(false);
  ForEachEffect([](Engine::ParticleSystem& effect) { effect.Clear(); });
}

}  // namespace QIV::Gameplay
