// The hopper: the supply of bubbles of a level.
#pragma once
#include <deque>

#include "engine/animate/animator.h"
#include "engine/render/sprite_renderer.h"
#include "engine/ui/text.h"
#include "game/gameplay/contracts/hopper_data.h"
#include "game/gameplay/contracts/i_desperate_buy_callback.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/contracts/i_trigger_pre_game_boost_action.h"
#include "game/gameplay/launcher/hopper_bubble_probabilities.h"
#include "game/ui/animation/swarm_lerper.h"
#include "game/util/string_builder.h"

namespace QIV::Gameplay {

class Rack;

/// The picture of an extra bubble on its way into the hopper.
class AdditionalBubbleGraphics : public Vexo::PoolSystem::ScenePoolItem {
 public:
  static void Describe(Engine::Description<AdditionalBubbleGraphics>& d) { d.Base<ScenePoolItem>(); }
};
class AdditionalBubbleGraphicsPool : public Vexo::PoolSystem::ScenePool<AdditionalBubbleGraphics> {
 public:
  static void Describe(Engine::Description<AdditionalBubbleGraphicsPool>& d);
};

/// Gives the launcher the level's bubbles, starting with those that were put back. A random colour is only
/// chosen when the launcher takes the bubble, so that the colour fits the rack. All levels share one Hopper.
class Hopper : public Vexo::SceneBehaviour, public IHopperInfoForRack, public IHopperForLauncher {
 public:
  enum class State { Idle, LerpingAdditionalBubbles, CountingDownHopperCountForLevelEnd };
  static void Describe(Engine::Description<Hopper>& d);
  Hopper();

  void Inject(Rack& rack, IDesperateBuyCallback& desperateBuyCallback,
              ITriggerPreGameBoostAction& triggerPreGameBoostCallback);

  struct Setup {
    HopperData& hopperData;
    HopperBubbleProbabilities& probabilities;
    ILauncher& launcher;
    int tunedHopperSize = 0;           // 0: as the level says
    int hopperAdditionExperiment = 0;  // added to the size
    IGameplayService& gameplayService;
    const BubbleColorTypeConverter& converter;
  };
  void Initialize(const Setup& setup);
  void Clear() override;
  void Update() override;
  void LateUpdate() override;

  /// The number of shots in this level, including added ones.
  int RealHopperSize() const;
  int RemainingBubbles() const override;
  int FinalRemainingBubbles() const;
  /// The bubbles that an offer, an ad or a boost is adding; 0 once the last of them has arrived.
  int PendingAdditionalHopperBubbles() const { return pendingAdditionalHopperBubbles; }
  void BoostAditionalBubbles(int amount) { StartLerpingAdditionalBubbles(amount, /*onLerpingDone=*/{}); }
  void DesperateBuyHandler(const BoughtBubbles& bought);
  /// Calls `onLerpingDone` once, soon after the last bubble has arrived.
  void StartLerpingAdditionalBubbles(int amount, Engine::Listener<> onLerpingDone);
  /// Called soon after the last added bubble has arrived; then its listeners are removed.
  EventList<>& OnLerpingIsDone() { return onLerpingIsDone; }
  void IncreaseHopperSize(int amount);
  /// Returns an entry of the level's list, or throws std::out_of_range.
  BubbleData& GetBubbleDataAtIndex(int index) const;
  void SetCountVisibility(bool visible) { remainingBubblesText->Object().SetActive(visible); }
  State CurrentState() const { return currentState; }

  // ---- IHopperForLauncher
  bool IsEmpty() const override { return takenBubbles >= RealHopperSize(); }
  BubbleData* GetNextBubbleData() override;
  BubbleData& MakeBubbleData(BubbleType type) override;
  void ReaddBubbleData(BubbleData* data) override;
  void UpdateHopperCount() override;
  BubbleType AssignRandomBubbleColorToBubbleType(BubbleType type) override;
  void ReduceBubbleColorProbabilityToNothingDueToSacrifice(BubbleType type) override {
    constexpr int moreThanAnyWeight = 300;
    probabilities->ReduceProbability(type, moreThanAnyWeight);
  }
  void CountDownHopperCountForLevelEnd() override;

  // ---- IHopperInfoForRack
  int AmountOfInitialChangableBubbles() const override;
  BubbleType GetInitalBubbleType(int index) const override;
  void SetInitalBubbleType(int index, BubbleType type) override;
  bool WasInitalBubbleRandom(int index) const override;

 private:
  struct PurchasedBubbles {
    int amount;
    Engine::Listener<> onArrived;
  };
  void AdjustSize(const Setup& setup);
  void RegisterListeners();
  void AddPurchase(const PurchasedBubbles& purchase);
  void ProcessPreGameBoostPurchase(ItemType type, int amount);
  void AddBubblesThatAwaitedBanner();
  Engine::Routine AddBoostWhenTutorialsAllow(int amount);
  void DetermineNextBubbleColorAfterDesperateBuy();
  void UpdateBasket();
  BubbleData& TakeNextBubble();
  BubbleData& BubbleOfLevel(int index);
  BubbleType ChooseColorFor(BubbleType type);
  void StartAddingBubbles();
  void SpawnAdditionalBubbles();
  void LetBubbleFlyIntoHopper();
  void AddArrivedBubble();
  void ShowArrivedAmount();
  void ReportAddedBubbles();
  bool HasPlayerSeenAddedAmount();
  void AdditionalBubbleArrived(Engine::SceneObject*, Engine::Tracked* graphics, Engine::Tracked*);
  void ShowBoosterIcon(bool show);
  BubbleData& LevelBubbleAt(int index) const;

  // ---- set up by content
  Engine::Ref<AdditionalBubbleGraphicsPool> additionalBubblesPool;
  Engine::Ref<Vexo::SwarmLerperAnimation> additionalBubblesSwarm;
  std::vector<Engine::Ref<Engine::SpriteRenderer>> basketBubbles;  // the last one disappears first
  Vexo::GCFree::Dictionary<BubbleColor, Engine::Asset<Engine::Sprite>> basketPictures;
  Vexo::DurationAnimation additionalBubblesSpawnTimeFrame{0.5f}, hopperCountDownTimeFrameAtEndOfLevel{1.5f};
  Engine::Ref<Engine::Text> remainingBubblesText, addedBubblesText;
  Engine::Ref<Engine::SceneObject> boosterIcon;  // shown while bubbles are being added
  Engine::Ref<Engine::Animator> animator;

  Vexo::GCFree::Strings::StringBuilder text{8};
  HopperData* hopperData = nullptr;
  HopperBubbleProbabilities* probabilities = nullptr;
  Rack* rack = nullptr;
  ILauncher* launcher = nullptr;
  IGameplayService* gameplayService = nullptr;
  const BubbleColorTypeConverter* converter = nullptr;
  ITriggerPreGameBoostAction* preGameBoosts = nullptr;

  int takenBubbles = 0;  // by the launcher, without those that it has put back
  int countDownValueForLevelEnd = 0;
  std::vector<BubbleData*> stackedBubbles;  // returned by the launcher
  std::deque<BubbleData> extraBubbleData;   // for bubbles that aren't in the level's list
  std::size_t extraBubbleDataInUse = 0;
  // RealHopperSize adds these to the level's own number of shots.
  int additionalHopperBubbles = 0, hopperTuning = 0, hopperAdditionExperiment = 0;
  struct BubblesToAdd {
    int total = 0, spawned = 0, arrived = 0;
  };
  BubblesToAdd bubblesToAdd;  // the extra bubbles that are flying into the hopper; 0 when all have arrived
  int pendingAdditionalHopperBubbles = 0;
  State currentState = State::Idle;
  Vexo::DurationUI timeToShowAdditionalBubbleAmount{3};
  EventList<> onLerpingIsDone{3};
  // Extra bubbles that wait for the objective banner to close.
  std::vector<PurchasedBubbles> purchasesAwaitingBanner;
  std::vector<int> boostsAwaitingBanner;
  BubbleColor fixedNextBubbleColor = BubbleColor::None;
  bool initialized = false;
};

}  // namespace QIV::Gameplay
