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

/// Hands out bubble after bubble, first those that were given back. What needs a colour gets it only then, so
/// that it fits the rack. One for the whole process.
class Hopper : public Vexo::SceneBehaviour, public IHopperInfoForRack, public IHopperForLauncher {
 public:
  enum class State { Idle, LerpingAdditionalBubbles, CountingDownHopperCountForLevelEnd };
  static void Describe(Engine::Description<Hopper>& d);
  Hopper();

  void Inject(Rack& rack, IDesperateBuyCallback& desperateBuyCallback,
              ITriggerPreGameBoostAction& triggerPreGameBoostCallback);

  struct LevelStart {
    HopperData& hopperData;
    HopperBubbleProbabilities& probabilities;
    ILauncher& launcher;
    int tunedHopperSize = 0;           // 0: as the level says
    int hopperAdditionExperiment = 0;  // on top of it
    IGameplayService& gameplayService;
    const BubbleColorTypeConverter& converter;
  };
  void Initialize(const LevelStart& level);
  void Clear() override;
  void Update() override;
  void LateUpdate() override;

  /// All shots of this level, those that were added too.
  int RealHopperSize() const;
  /// What the player sees; runs down to 0 after a won level.
  int RemainingBubbles() const override;
  int FinalRemainingBubbles() const;
  /// Announced and not yet arrived.
  int PendingAdditionalHopperBubbles() const { return pendingAdditionalHopperBubbles; }
  void BoostAditionalBubbles(int amount) { StartLerpingAdditionalBubbles(amount, {}); }
  void DesperateBuyHandler(const BoughtBubbles& bought);
  /// The action runs once, soon after the last of them has arrived.
  void StartLerpingAdditionalBubbles(int amount, Engine::Listener<> onLerpingDone);
  /// Called soon after the last added bubble has arrived, and emptied then.
  EventList<>& OnLerpingIsDone() { return onLerpingIsDone; }
  void IncreaseHopperSize(int amount);
  /// Of the level's list. Throws std::out_of_range.
  BubbleData& GetBubbleDataAtIndex(int index) const;
  void SetCountVisibility(bool visible) { remainingBubblesText->Object().SetActive(visible); }
  State CurrentState() const { return currentState; }

  // ---- IHopperForLauncher
  bool IsEmpty() const override { return currentIndex >= RealHopperSize(); }
  BubbleData* GetNextBubbleData() override;
  BubbleData& MakeBubbleData(BubbleType type) override;
  void ReaddBubbleData(BubbleData* data) override;
  void UpdateHopperCount() override;
  BubbleType AssignRandomBubbleColorToBubbleType(BubbleType type) override;
  void ReduceBubbleColorProbabilityToNothingDueToSacrifice(BubbleType type) override {
    probabilities->ReduceProbability(type, 300);
  }
  void CountDownHopperCountForLevelEnd() override;

  // ---- IHopperInfoForRack
  int AmountOfInitialChangableBubbles() const override;
  BubbleType GetInitalBubbleType(int index) const override;
  void SetInitalBubbleType(int index, BubbleType type) override;
  bool WasInitalBubbleRandom(int index) const override;

 private:
  void ProcessPreGameBoostPurchase(ItemType type, int amount);
  void AddAnnounced();
  Engine::Routine AddBoostWhenTutorialsAllow(int amount);
  void DetermineNextBubbleColorAfterDesperateBuy();
  void DrawBasket();
  void SpawnAdditionalBubbles();
  void AdditionalBubbleArrived(Engine::SceneObject*, Engine::Tracked* graphics, Engine::Tracked*);
  void ShowAdding(bool show);
  BubbleData& EntryAt(int index) const;

  // ---- set up by content
  Engine::Ref<AdditionalBubbleGraphicsPool> additionalBubblesPool;
  Engine::Ref<Vexo::SwarmLerperAnimation> additionalBubblesSwarm;
  std::vector<Engine::Ref<Engine::SpriteRenderer>> basketBubbles;  // the first one goes last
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

  int currentIndex = 0;  // bubbles handed out
  int countDownValueForLevelEnd = 0;
  std::vector<BubbleData*> stackedBubbles;  // given back
  std::deque<BubbleData> ownBubbleData;     // of bubbles that the level's list lacks
  std::size_t ownBubbleDataInUse = 0;
  int additionalHopperBubbles = 0, hopperTuning = 0, hopperAdditionExperiment = 0;
  int toBeAdded = 0, spawned = 0, arrived = 0;  // of the adding that runs
  int pendingAdditionalHopperBubbles = 0;
  State currentState = State::Idle;
  Vexo::DurationUI timeToShowAdditionalBubbleAmount{3};
  EventList<> onLerpingIsDone{3};
  struct Announced {
    int amount;
    Engine::Listener<> action;
  };
  std::vector<Announced> announced;  // these wait for the banner with the goal to close
  std::vector<int> boostsAnnounced;
  BubbleColor fixedNextBubbleColor = BubbleColor::None;
  bool initialized = false;
};

}  // namespace QIV::Gameplay
