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

void Hopper::Initialize(const Setup& setup) {
  hopperData = &setup.hopperData;
  probabilities = &setup.probabilities;
  launcher = &setup.launcher;
  gameplayService = &setup.gameplayService;
  converter = &setup.converter;
  AdjustSize(setup);
  pendingAdditionalHopperBubbles = 0;
  currentState = State::Idle;
  if (addedBubblesText) addedBubblesText->Object().SetActive(false);
  if (!initialized) RegisterListeners();
  initialized = true;
}

/// The level's own number of shots can be replaced by a tuned one. An experiment can add more to either.
void Hopper::AdjustSize(const Setup& setup) {
  const bool isTuned =
      setup.tunedHopperSize != 0 && gameplayService->GameplayMode() == GameplayMode::Standard;
  hopperTuning = isTuned ? setup.tunedHopperSize - hopperData->HopperSize() : 0;
  hopperAdditionExperiment = setup.hopperAdditionExperiment;
}

void Hopper::RegisterListeners() {
  if (additionalBubblesSwarm)
    additionalBubblesSwarm->OnTransformReachedTarget.RegisterListener(
        Engine::Listen<&Hopper::AdditionalBubbleArrived>(this));
  gameplayService->OnObjectiveUIClosed().RegisterListener(
      Engine::Listen<&Hopper::AddBubblesThatAwaitedBanner>(this));
}

void Hopper::Clear() {
  if (hopperData)  // gives the level's bubbles their original types back
    for (BubbleData& entry : hopperData->Bubbles()) entry.Clear();
  hopperData = nullptr;
  takenBubbles = 0;
  additionalHopperBubbles = hopperTuning = hopperAdditionExperiment = 0;  // what changed the number of shots
  bubblesToAdd = {};
  stackedBubbles.clear();
  purchasesAwaitingBanner.clear();
  boostsAwaitingBanner.clear();
  extraBubbleDataInUse = 0;
  onLerpingIsDone.Clear();
  if (additionalBubblesSwarm)
    additionalBubblesSwarm->Deactivate(/*fireReachedTargetEventForStillActiveSwarmElements=*/false);
  if (additionalBubblesPool) additionalBubblesPool->Clear();
  ShowBoosterIcon(false);
  StopRoutines();
  currentState = State::Idle;
}

int Hopper::RealHopperSize() const {
  return hopperData
             ? hopperData->HopperSize() + hopperTuning + hopperAdditionExperiment + additionalHopperBubbles
             : 0;
}

/// The bubbles on the launcher count, too: they have left the hopper, but aren't shot yet.
int Hopper::FinalRemainingBubbles() const {
  return RealHopperSize() + (launcher ? launcher->FilledSlots() : 0) - takenBubbles;
}

/// The number that the player sees. After a won level, it runs down to 0.
int Hopper::RemainingBubbles() const {
  if (currentState != State::CountingDownHopperCountForLevelEnd) return FinalRemainingBubbles();
  return std::max(0, static_cast<int>(float(countDownValueForLevelEnd) *
                                      hopperCountDownTimeFrameAtEndOfLevel.PercentageRemaining()));
}

void Hopper::UpdateHopperCount() {
  if (remainingBubblesText) remainingBubblesText->Set(text.Overwrite(RemainingBubbles()).ToString());
  UpdateBasket();
}

/// Shows the bubbles that aren't on the launcher yet, in the colours of the level.
void Hopper::UpdateBasket() {
  if (!converter || !launcher) return;
  // The colours alternate. Those without a picture are skipped, so a bubble may need several attempts.
  const auto& colors = converter->AvailableBubbleColorsInThisLevel();
  const std::size_t maxAttempts = basketBubbles.size() * colors.size();
  std::size_t bubblesWithPicture = 0;
  for (std::size_t attempt = 0; attempt < maxAttempts && bubblesWithPicture < basketBubbles.size();
       ++attempt) {
    Engine::Asset<Engine::Sprite> picture;
    if (!basketPictures.TryGetValue(colors[attempt % colors.size()], picture)) continue;
    basketBubbles[bubblesWithPicture]->SetSprite(picture);
    ++bubblesWithPicture;
  }
  const int bubblesInBasket = RemainingBubbles() - launcher->FilledSlots();
  for (std::size_t i = 0; i < basketBubbles.size(); ++i)
    basketBubbles[i]->Object().SetActive(static_cast<int>(i) < bubblesInBasket);
}

// ---- bubble after bubble

/// Returns data for a bubble that isn't in the level's list. It stays valid until Clear.
BubbleData& Hopper::MakeBubbleData(BubbleType type) {
  if (extraBubbleDataInUse == extraBubbleData.size()) extraBubbleData.emplace_back();
  BubbleData& data = extraBubbleData[extraBubbleDataInUse];
  ++extraBubbleDataInUse;
  data = BubbleData(type);
  return data;
}

/// Takes the next bubble out of the hopper. Gives it another colour if its own isn't on the rack.
BubbleData* Hopper::GetNextBubbleData() {
  if (IsEmpty()) return nullptr;
  BubbleData& data = TakeNextBubble();
  const BubbleType type = data.BubbleType();
  const bool needsColor = BubbleTypeExtension::IsRandom(type) || !rack->BubbleColorStillAvailable(type);
  if (needsColor) data.SetBubbleType(ChooseColorFor(type));
  return &data;
}

/// Usually returns the type in a random colour. But if the player has bought bubbles to fight a boss, the
/// first of them gets the colour of the boss.
BubbleType Hopper::ChooseColorFor(BubbleType type) {
  const BubbleType typeAgainstBoss = converter->Convert(fixedNextBubbleColor);
  fixedNextBubbleColor = BubbleColor::None;
  return typeAgainstBoss != BubbleType::None ? typeAgainstBoss : AssignRandomBubbleColorToBubbleType(type);
}

/// Takes the bubble that was put back last, or else the next one of the level.
BubbleData& Hopper::TakeNextBubble() {
  ++takenBubbles;
  if (stackedBubbles.empty()) return BubbleOfLevel(/*index=*/takenBubbles - 1);
  BubbleData* putBack = stackedBubbles.back();
  stackedBubbles.pop_back();
  return *putBack;
}

/// After the end of the level's list, all bubbles have a random colour.
BubbleData& Hopper::BubbleOfLevel(int index) {
  if (index >= static_cast<int>(hopperData->Bubbles().size())) return MakeBubbleData(BubbleType::RandomColor);
  BubbleData& data = LevelBubbleAt(index);
  if (data.BubbleType() == BubbleType::None) data.SetBubbleType(BubbleType::RandomColor);
  return data;
}

/// Puts a bubble back that the launcher didn't shoot. It will be the next one to come out.
void Hopper::ReaddBubbleData(BubbleData* data) {
  if (takenBubbles <= 0 || !data) return;
  --takenBubbles;
  stackedBubbles.push_back(data);
}

/// Returns the same kind of bubble in a random colour of the rack. If the rack shows no colours, the bubble
/// keeps its own, or gets the first one of the level.
BubbleType Hopper::AssignRandomBubbleColorToBubbleType(BubbleType type) {
  BubbleColor fallback = converter->Convert(type);
  if (!BubbleColorExtension::IsColor(fallback)) {
    const auto& colors = converter->AvailableBubbleColorsInThisLevel();
    const auto firstColor = std::find_if(colors.begin(), colors.end(), BubbleColorExtension::IsColor);
    if (firstColor != colors.end()) fallback = *firstColor;
  }
  return probabilities->AssignRandomBubbleColorToBubbleType(type, rack->GetAvailableBubbleColors(), fallback);
}

/// In a boss level, the next bubble that needs a colour gets the one that the boss shows now.
void Hopper::DetermineNextBubbleColorAfterDesperateBuy() {
  if (gameplayService->ObjectiveTracker().GameMode() != GameMode::BeatTheBoss) return;
  if (const IBubble* boss = rack->GetLowestBossBubble())
    if (const auto* colorOfBoss = boss->GetBubbleComponent<IShowsAnotherColor>())
      fixedNextBubbleColor = colorOfBoss->CurrentColor();
}

// ---- extra bubbles

/// Called when the player has bought bubbles. They are added immediately, or when the objective banner
/// closes.
void Hopper::DesperateBuyHandler(const BoughtBubbles& bought) {
  if (bought.amount == 0) return;
  pendingAdditionalHopperBubbles += bought.amount;
  const PurchasedBubbles purchase{bought.amount, bought.onArrived};
  if (bought.immediate)
    AddPurchase(purchase);
  else
    purchasesAwaitingBanner.push_back(purchase);
}

void Hopper::AddPurchase(const PurchasedBubbles& purchase) {
  DetermineNextBubbleColorAfterDesperateBuy();  // only has an effect in a boss level
  StartLerpingAdditionalBubbles(purchase.amount, purchase.onArrived);
}

/// Called when the player starts a level with a boost.
void Hopper::ProcessPreGameBoostPurchase(ItemType type, int) {
  if (type != ItemType::AdditionalHopperBubbles) return;
  const int bubbles = preGameBoosts->GrantedInGamePlus(type);
  if (bubbles != 0) boostsAwaitingBanner.push_back(bubbles);
}

/// Called when the objective banner has closed.
void Hopper::AddBubblesThatAwaitedBanner() {
  const std::vector<PurchasedBubbles> purchases = std::exchange(purchasesAwaitingBanner, {});
  for (const PurchasedBubbles& purchase : purchases) AddPurchase(purchase);
  const std::vector<int> boosts = std::exchange(boostsAwaitingBanner, {});
  for (int amount : boosts) StartRoutine(AddBoostWhenTutorialsAllow(amount));
}

/// Adds the bubbles of a boost at the start of a level. If a tutorial also starts now, the bubbles wait until
/// it is over.
Engine::Routine Hopper::AddBoostWhenTutorialsAllow(int amount) {
  pendingAdditionalHopperBubbles += amount;  // 0 again when the last bubble has arrived
  co_await Engine::Seconds(0.15f);           // the tutorial needs a moment to queue its steps
  co_await Engine::Until([this] {
    const ITutorialsInLevel* tutorials = gameplayService->Tutorials();
    return !tutorials || !tutorials->ContextualStepsAreQueued();
  });
  BoostAditionalBubbles(amount);
}

void Hopper::ShowBoosterIcon(bool show) {
  if (boosterIcon) boosterIcon->SetActive(show);
}

/// Lets extra bubbles fly into the hopper, one after another. If earlier ones are still on their way, the new
/// ones follow them.
void Hopper::StartLerpingAdditionalBubbles(int amount, Engine::Listener<> onLerpingDone) {
  bubblesToAdd.total += amount;
  if (!onLerpingDone.Dead()) onLerpingIsDone.RegisterListener(onLerpingDone);
  if (currentState != State::LerpingAdditionalBubbles) return StartAddingBubbles();
  // Bubbles only take off while this timer runs. If it has ended, it must run again for the new ones.
  if (!additionalBubblesSpawnTimeFrame.Running()) additionalBubblesSpawnTimeFrame.Restart();
}

/// From now on, Update calls SpawnAdditionalBubbles, until all extra bubbles have arrived.
void Hopper::StartAddingBubbles() {
  ShowBoosterIcon(true);
  currentState = State::LerpingAdditionalBubbles;
  additionalBubblesSpawnTimeFrame.Start();
  if (additionalBubblesSwarm) additionalBubblesSwarm->Activate();
}

/// Called in each frame while extra bubbles are being added. Spreads their start over the length of
/// additionalBubblesSpawnTimeFrame.
void Hopper::SpawnAdditionalBubbles() {
  const bool justEnded = additionalBubblesSpawnTimeFrame.JustEnded();
  if (!justEnded && !additionalBubblesSpawnTimeFrame.Running()) return;
  const float fractionDue = justEnded ? 1 : additionalBubblesSpawnTimeFrame.PercentagePassed();
  const int bubblesDue = static_cast<int>(float(bubblesToAdd.total) * fractionDue) - bubblesToAdd.spawned;
  for (int i = 0; i < bubblesDue; ++i) {
    ++bubblesToAdd.spawned;
    if (additionalBubblesPool && additionalBubblesSwarm)
      LetBubbleFlyIntoHopper();
    else
      AddArrivedBubble();  // immediately, as nothing can show its flight
  }
}

/// The swarm calls AdditionalBubbleArrived at the end of the flight, and passes on the graphics.
void Hopper::LetBubbleFlyIntoHopper() {
  const Engine::Transform& from = additionalBubblesSwarm->GetTransform();
  AdditionalBubbleGraphics& graphics = additionalBubblesPool->Spawn(from.Position());
  additionalBubblesSwarm->AddToSwarmAndLerp(&graphics.Object(), /*reference1=*/&graphics,
                                            /*reference2=*/nullptr, /*target=*/nullptr,
                                            /*burstDirection=*/Engine::Vec2(from.Up()));
}

void Hopper::AdditionalBubbleArrived(Engine::SceneObject*, Engine::Tracked* graphics, Engine::Tracked*) {
  AddArrivedBubble();
  if (graphics) static_cast<AdditionalBubbleGraphics*>(graphics)->Despawn();
}

/// Called for each extra bubble that has reached the hopper.
void Hopper::AddArrivedBubble() {
  ++bubblesToAdd.arrived;
  IncreaseHopperSize(1);
  ShowArrivedAmount();
  Audio::PlaySound(Audio::AudioActionNames::PlayDooberingBoostersSound);
  const bool isLast = bubblesToAdd.arrived >= bubblesToAdd.total;
  if (isLast) {
    ShowBoosterIcon(false);
    bubblesToAdd = {};
    pendingAdditionalHopperBubbles = 0;
    currentState = State::Idle;
  }
}

/// Shows how many extra bubbles have arrived, until Update hides it.
void Hopper::ShowArrivedAmount() {
  if (!addedBubblesText) return;
  addedBubblesText->Object().SetActive(true);
  addedBubblesText->Set(text.OverwriteWithFormat("+{0}", bubblesToAdd.arrived).ToString());
}

/// Adds bubbles to the hopper, and highlights it.
void Hopper::IncreaseHopperSize(int amount) {
  additionalHopperBubbles += amount;
  if (animator)
    animator->SetTrigger("Highlight");
  else
    Engine::Log::Error("No Animator on the hopper");
  timeToShowAdditionalBubbleAmount.Start();
}

/// Lets the number that the player sees run down to 0, as the remaining bubbles fly up to celebrate.
void Hopper::CountDownHopperCountForLevelEnd() {
  countDownValueForLevelEnd = RemainingBubbles();
  currentState = State::CountingDownHopperCountForLevelEnd;
  hopperCountDownTimeFrameAtEndOfLevel.Start();
}

void Hopper::Update() {
  if (currentState == State::LerpingAdditionalBubbles) SpawnAdditionalBubbles();
  if (timeToShowAdditionalBubbleAmount.JustEnded() && addedBubblesText)
    addedBubblesText->Object().SetActive(false);
  if (currentState != State::LerpingAdditionalBubbles) ReportAddedBubbles();
}

/// Called in each frame while no extra bubbles are flying. After the last one has arrived, the level goes on
/// as soon as the player has seen how many were added.
void Hopper::ReportAddedBubbles() {
  if (onLerpingIsDone.ListenerCount() == 0 || !HasPlayerSeenAddedAmount()) return;
  onLerpingIsDone.CallListeners();
  onLerpingIsDone.Clear();
}

/// The hopper shows the amount for a few seconds. The first fifth of this time is enough to see it.
bool Hopper::HasPlayerSeenAddedAmount() {
  constexpr float fractionNeeded = 0.2f;
  return timeToShowAdditionalBubbleAmount.Running() &&
         timeToShowAdditionalBubbleAmount.PercentagePassed() >= fractionNeeded;
}

/// Runs late, because the count includes the launcher's bubbles, which other updates change.
void Hopper::LateUpdate() { UpdateHopperCount(); }

// ---- first bubbles of a level

BubbleData& Hopper::LevelBubbleAt(int index) const {
  return hopperData->Bubbles()[static_cast<std::size_t>(index)];
}

BubbleData& Hopper::GetBubbleDataAtIndex(int index) const {
  if (!hopperData || index < 0 || index > RealHopperSize())
    throw std::out_of_range("The index can't be smaller than 0 and higher than the RealHopperSize");
  return hopperData->Bubbles().at(static_cast<std::size_t>(index));
}

/// The rack may change the colours of the first three bubbles, so that they fit its lowest rows.
int Hopper::AmountOfInitialChangableBubbles() const {
  return std::min({3, RealHopperSize(), static_cast<int>(hopperData->Bubbles().size())});
}

BubbleType Hopper::GetInitalBubbleType(int index) const {
  Engine::Require(index >= 0 && index < AmountOfInitialChangableBubbles(),
                  "the index is beyond the hopper's first bubbles");
  return LevelBubbleAt(index).BubbleType();
}

void Hopper::SetInitalBubbleType(int index, BubbleType type) {
  Engine::Require(index >= 0 && index < AmountOfInitialChangableBubbles(),
                  "the index is beyond the hopper's first bubbles");
  if (BubbleTypeExtension::IsColoredOrRandom(type)) probabilities->ReduceProbability(type);
  LevelBubbleAt(index).SetBubbleType(type);
}

bool Hopper::WasInitalBubbleRandom(int index) const {
  Engine::Require(index >= 0 && index < AmountOfInitialChangableBubbles(),
                  "the index is beyond the hopper's first bubbles");
  return LevelBubbleAt(index).OriginalBubbleType() == BubbleType::RandomColor;
}

}  // namespace QIV::Gameplay
