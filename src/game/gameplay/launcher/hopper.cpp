#include "game/gameplay/launcher/hopper.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/ids/item_type.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

void AdditionalBubbleGraphicsPool::Describe(Engine::Description<AdditionalBubbleGraphicsPool>& d) {
  d.Base<ScenePool>();
}

ENGINE_REGISTER(AdditionalBubbleGraphics, AdditionalBubbleGraphicsPool, Hopper);

void Hopper::Describe(Engine::Description<Hopper>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Hopper::additionalBubblesPool, &Hopper::additionalBubblesSwarm,
              &Hopper::additionalBubblesSpawnTimeFrame, &Hopper::hopperCountDownTimeFrameAtEndOfLevel,
              &Hopper::remainingBubblesText, &Hopper::addedBubblesText, &Hopper::boosterIcon,
              &Hopper::animator, &Hopper::basketBubbles, &Hopper::basketPictures>();
}

Hopper::Hopper() { stackedBubbles.reserve(8); }

void Hopper::Inject(Rack& levelRack, IDesperateBuyCallback& desperateBuy,
                    ITriggerPreGameBoostAction& boosts) {
  rack = &levelRack;
  preGameBoosts = &boosts;
  desperateBuy.OnSuccessfulDesperateBuy().RegisterListener(
      Engine::Listen<&Hopper::DesperateBuyHandler>(this));
  boosts.OnPurchasedPreGameBoost().RegisterListener(
      Engine::Listen<&Hopper::ProcessPreGameBoostPurchase>(this));
}

void Hopper::Initialize(const LevelStart& level) {
  hopperData = &level.hopperData;
  probabilities = &level.probabilities;
  launcher = &level.launcher;
  gameplayService = &level.gameplayService;
  converter = &level.converter;
  const bool tuned = level.tunedHopperSize != 0 && gameplayService->GameplayMode() == GameplayMode::Standard;
  hopperTuning = tuned ? level.tunedHopperSize - hopperData->HopperSize() : 0;
  hopperAdditionExperiment = level.hopperAdditionExperiment;
  pendingAdditionalHopperBubbles = 0;
  currentState = State::Idle;
  if (addedBubblesText) addedBubblesText->Object().SetActive(false);
  if (!initialized) {
    initialized = true;
    if (additionalBubblesSwarm)
      additionalBubblesSwarm->OnTransformReachedTarget.RegisterListener(
          Engine::Listen<&Hopper::AdditionalBubbleArrived>(this));
    gameplayService->OnObjectiveUIClosed().RegisterListener(Engine::Listen<&Hopper::AddAnnounced>(this));
  }
}

void Hopper::Clear() {
  if (hopperData)
    for (BubbleData& entry : hopperData->Bubbles()) entry.Clear();
  hopperData = nullptr;
  currentIndex = additionalHopperBubbles = hopperTuning = hopperAdditionExperiment = 0;
  toBeAdded = spawned = arrived = 0;
  stackedBubbles.clear();
  announced.clear();
  boostsAnnounced.clear();
  ownBubbleDataInUse = 0;
  onLerpingIsDone.Clear();
  if (additionalBubblesSwarm) additionalBubblesSwarm->Deactivate(false);
  if (additionalBubblesPool) additionalBubblesPool->Clear();
  ShowAdding(false);
  StopRoutines();
  currentState = State::Idle;
}

int Hopper::RealHopperSize() const {
  return hopperData
             ? hopperData->HopperSize() + hopperTuning + hopperAdditionExperiment + additionalHopperBubbles
             : 0;
}

int Hopper::FinalRemainingBubbles() const {
  return RealHopperSize() + (launcher ? launcher->FilledSlots() : 0) - currentIndex;
}

int Hopper::RemainingBubbles() const {
  if (currentState != State::CountingDownHopperCountForLevelEnd) return FinalRemainingBubbles();
  return std::max(0, static_cast<int>(float(countDownValueForLevelEnd) *
                                      hopperCountDownTimeFrameAtEndOfLevel.PercentageRemaining()));
}

void Hopper::UpdateHopperCount() {
  if (remainingBubblesText) remainingBubblesText->Set(text.Overwrite(RemainingBubbles()).ToString());
  DrawBasket();
}

/// Shows the bubbles that aren't on the launcher yet, in the colours of the level.
void Hopper::DrawBasket() {
  if (!converter || !launcher) return;
  const int inBasket = RemainingBubbles() - launcher->FilledSlots();
  const auto& colors = converter->AvailableBubbleColorsInThisLevel();
  std::size_t drawn = 0;
  for (std::size_t i = 0; i < basketBubbles.size() * colors.size() && drawn < basketBubbles.size(); ++i)
    if (Engine::Asset<Engine::Sprite> picture; basketPictures.TryGetValue(colors[i % colors.size()], picture))
      basketBubbles[drawn++]->SetSprite(picture);
  for (std::size_t i = 0; i < basketBubbles.size(); ++i)
    basketBubbles[i]->Object().SetActive(static_cast<int>(i) < inBasket);
}

// ---- bubble after bubble

BubbleData& Hopper::MakeBubbleData(BubbleType type) {
  if (ownBubbleDataInUse == ownBubbleData.size()) ownBubbleData.emplace_back();
  return ownBubbleData[ownBubbleDataInUse++] = BubbleData(type);
}

BubbleData* Hopper::GetNextBubbleData() {
  if (IsEmpty()) return nullptr;
  BubbleData* data = nullptr;
  if (!stackedBubbles.empty()) {
    data = stackedBubbles.back();
    stackedBubbles.pop_back();
  } else if (currentIndex < static_cast<int>(hopperData->Bubbles().size())) {
    data = &EntryAt(currentIndex);
    if (data->BubbleType() == BubbleType::None) data->SetBubbleType(BubbleType::RandomColor);
  } else {
    data = &MakeBubbleData(BubbleType::RandomColor);
  }
  ++currentIndex;
  const BubbleType type = data->BubbleType();
  if (!BubbleTypeExtension::IsRandom(type) && rack->BubbleColorStillAvailable(type)) return data;

  const BubbleType fixed = converter->Convert(std::exchange(fixedNextBubbleColor, BubbleColor::None));
  data->SetBubbleType(fixed != BubbleType::None ? fixed : AssignRandomBubbleColorToBubbleType(type));
  return data;
}

void Hopper::ReaddBubbleData(BubbleData* data) {
  if (currentIndex <= 0 || !data) return;
  --currentIndex;
  stackedBubbles.push_back(data);
}

BubbleType Hopper::AssignRandomBubbleColorToBubbleType(BubbleType type) {
  BubbleColor fallback = converter->Convert(type);
  if (!BubbleColorExtension::IsColor(fallback)) {
    const auto& colors = converter->AvailableBubbleColorsInThisLevel();
    const auto first = std::find_if(colors.begin(), colors.end(), BubbleColorExtension::IsColor);
    if (first != colors.end()) fallback = *first;
  }
  return probabilities->AssignRandomBubbleColorToBubbleType(type, rack->GetAvailableBubbleColors(), fallback);
}

/// In a boss level, the next bubble that needs a colour gets the one that the boss shows now.
void Hopper::DetermineNextBubbleColorAfterDesperateBuy() {
  if (gameplayService->ObjectiveTracker().GameMode() != GameMode::BeatTheBoss) return;
  if (const IBubble* boss = rack->GetLowestBossBubble())
    if (const auto* shown = boss->GetBubbleComponent<IShowsAnotherColor>())
      fixedNextBubbleColor = shown->CurrentColor();
}

// ---- extra bubbles

void Hopper::DesperateBuyHandler(const BoughtBubbles& bought) {
  if (bought.amount == 0) return;
  pendingAdditionalHopperBubbles += bought.amount;
  if (!bought.immediate) {
    announced.push_back({bought.amount, bought.onArrived});
    return;
  }
  DetermineNextBubbleColorAfterDesperateBuy();
  StartLerpingAdditionalBubbles(bought.amount, bought.onArrived);
}

void Hopper::ProcessPreGameBoostPurchase(ItemType type, int) {
  if (type != ItemType::AdditionalHopperBubbles) return;
  if (const int amount = preGameBoosts->GrantedInGamePlus(type); amount != 0)
    boostsAnnounced.push_back(amount);
}

/// Called when the objective banner has closed.
void Hopper::AddAnnounced() {
  for (const auto& [amount, action] : std::exchange(announced, {})) {
    DetermineNextBubbleColorAfterDesperateBuy();
    StartLerpingAdditionalBubbles(amount, action);
  }
  for (int amount : std::exchange(boostsAnnounced, {})) {
    pendingAdditionalHopperBubbles += amount;
    StartRoutine(AddBoostWhenTutorialsAllow(amount));
  }
}

Engine::Routine Hopper::AddBoostWhenTutorialsAllow(int amount) {
  co_await Engine::Seconds(0.15f);
  co_await Engine::Until([this] {
    const ITutorialsInLevel* tutorials = gameplayService->Tutorials();
    return !tutorials || !tutorials->ContextualStepsAreQueued();
  });
  StartLerpingAdditionalBubbles(amount, {});
}

void Hopper::ShowAdding(bool show) {
  if (boosterIcon) boosterIcon->SetActive(show);
}

void Hopper::StartLerpingAdditionalBubbles(int amount, Engine::Listener<> onLerpingDone) {
  toBeAdded += amount;
  if (!onLerpingDone.Dead()) onLerpingIsDone.RegisterListener(onLerpingDone);
  if (currentState == State::LerpingAdditionalBubbles) {
    if (!additionalBubblesSpawnTimeFrame.Running()) additionalBubblesSpawnTimeFrame.Restart();
    return;
  }
  ShowAdding(true);
  currentState = State::LerpingAdditionalBubbles;
  additionalBubblesSpawnTimeFrame.Start();
  if (additionalBubblesSwarm) additionalBubblesSwarm->Activate();
}

void Hopper::SpawnAdditionalBubbles() {
  const bool justEnded = additionalBubblesSpawnTimeFrame.JustEnded();
  if (!justEnded && !additionalBubblesSpawnTimeFrame.Running()) return;
  const float part = justEnded ? 1 : additionalBubblesSpawnTimeFrame.PercentagePassed();
  for (int due = static_cast<int>(float(toBeAdded) * part) - spawned; due > 0; --due) {
    ++spawned;
    if (!additionalBubblesPool || !additionalBubblesSwarm) {
      AdditionalBubbleArrived(nullptr, nullptr, nullptr);
      continue;
    }
    const Engine::Transform& from = additionalBubblesSwarm->GetTransform();
    auto& graphics = additionalBubblesPool->Spawn(from.Position());
    additionalBubblesSwarm->AddToSwarmAndLerp(&graphics.Object(), &graphics, nullptr, nullptr,
                                              Engine::Vec2(from.Up()));
  }
}

void Hopper::AdditionalBubbleArrived(Engine::SceneObject*, Engine::Tracked* graphics, Engine::Tracked*) {
  ++arrived;
  IncreaseHopperSize(1);
  Audio::PlaySound(Audio::AudioActionNames::PlayDooberingBoostersSound);
  if (arrived >= toBeAdded) {
    ShowAdding(false);
    toBeAdded = spawned = arrived = pendingAdditionalHopperBubbles = 0;
    currentState = State::Idle;
  }
  if (graphics) static_cast<AdditionalBubbleGraphics*>(graphics)->Despawn();
}

void Hopper::IncreaseHopperSize(int amount) {
  additionalHopperBubbles += amount;
  if (addedBubblesText && arrived > 0) {
    addedBubblesText->Object().SetActive(true);
    addedBubblesText->Set(text.OverwriteWithFormat("+{0}", arrived).ToString());
  }
  if (animator)
    animator->Fire("Highlight");
  else
    Engine::Log::Error("No Animator on the hopper");
  timeToShowAdditionalBubbleAmount.Start();
}

void Hopper::CountDownHopperCountForLevelEnd() {
  countDownValueForLevelEnd = RemainingBubbles();
  currentState = State::CountingDownHopperCountForLevelEnd;
  hopperCountDownTimeFrameAtEndOfLevel.Start();
}

void Hopper::Update() {
  if (currentState == State::LerpingAdditionalBubbles) SpawnAdditionalBubbles();

  const float shown = timeToShowAdditionalBubbleAmount.PercentagePassed();
  if (timeToShowAdditionalBubbleAmount.JustEnded() && addedBubblesText)
    addedBubblesText->Object().SetActive(false);
  if (currentState == State::LerpingAdditionalBubbles) return;
  if (shown < 0.2f || shown >= 1 || onLerpingIsDone.ListenerCount() == 0) return;
  onLerpingIsDone.CallListeners();
  onLerpingIsDone.Clear();
}

/// Runs late, because the count includes the launcher's bubbles, which other updates change.
void Hopper::LateUpdate() { UpdateHopperCount(); }

// ---- first bubbles of a level

BubbleData& Hopper::EntryAt(int index) const {
  return hopperData->Bubbles()[static_cast<std::size_t>(index)];
}

BubbleData& Hopper::GetBubbleDataAtIndex(int index) const {
  if (!hopperData || index < 0 || index > RealHopperSize())
    throw std::out_of_range("The index can't be smaller than 0 and higher than the RealHopperSize");
  return hopperData->Bubbles().at(static_cast<std::size_t>(index));
}

int Hopper::AmountOfInitialChangableBubbles() const {
  return std::min({3, RealHopperSize(), static_cast<int>(hopperData->Bubbles().size())});
}

BubbleType Hopper::GetInitalBubbleType(int index) const {
  Engine::Require(index >= 0 && index < AmountOfInitialChangableBubbles(),
                  "the index is beyond the hopper's first bubbles");
  return EntryAt(index).BubbleType();
}

void Hopper::SetInitalBubbleType(int index, BubbleType type) {
  Engine::Require(index >= 0 && index < AmountOfInitialChangableBubbles(),
                  "the index is beyond the hopper's first bubbles");
  if (BubbleTypeExtension::IsColoredOrRandom(type)) probabilities->ReduceProbability(type);
  EntryAt(index).SetBubbleType(type);
}

bool Hopper::WasInitalBubbleRandom(int index) const {
  Engine::Require(index >= 0 && index < AmountOfInitialChangableBubbles(),
                  "the index is beyond the hopper's first bubbles");
  return EntryAt(index).OriginalBubbleType() == BubbleType::RandomColor;
}

}  // namespace QIV::Gameplay
