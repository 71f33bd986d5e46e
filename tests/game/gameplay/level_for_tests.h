// A level without screens: rack and bubbles as in play, driven by the test.
#pragma once
#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "game/core/listeners/delayed_event_caller.h"
#include "game/gameplay/bubbles/bubble_manager.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/contracts/i_gameplay_ui.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/level/level_events.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

// Stands in for the services around a rack: it passes itself to the pool and the rack as gameplay
// service, objective tracker and hopper, and answers most calls with fixed values. Rack, bubbles
// and their manager are real components in a TestWorld. A test calls Start, then shoots or raises
// events, and compares DrawRack. End empties the level again.
class LevelForTests : public LevelEvents,
                      public IGameplayServiceForBubbles,
                      public IGameObjectiveTracker,
                      public IHopperInfoForRack {
 public:
  explicit LevelForTests(std::vector<BubbleColor> colors = {BubbleColor::Red, BubbleColor::Blue,
                                                            BubbleColor::Green, BubbleColor::Yellow})
      : world({{"gameplay/bubbles/RandomColor.tree", coloured},
               {"gameplay/bubbles/OilBubbleRandom.tree", coloured},
               {"gameplay/bubbles/BlockerBubble.tree", "Bubble off +Bubble"},
               {"gameplay/effects/ChargerLink.tree", "Link off +ParticleSystem +ParticlePoolItem"}}),
        converter(colors) {
    Vexo::TimeManager::Instance();
    // The Rack finds its fields' pool by the name Fields, and the pool its template by the name
    // Field, so these names must change together.
    auto& scene = world.Place(R"(Level +DelayedEventCaller +BubbleManager
  Factory +BubbleTemplatesPool
  Rack +Rack hexFieldTemplatePool=Fields
    Fields +HexFieldTemplatePool template=Field initialCapacity=300
      Field off +RackHexField width=1.22672
)");
    manager = scene.Get<QIV::Gameplay::BubbleManager>();
    pool = scene.FindInSubtree<BubbleTemplatesPool>();
    rack = scene.FindInSubtree<Rack>();
    // Both receive this object while it is still under construction. The data members are ready,
    // but overrides in derived classes aren't in effect yet: a call of Launcher() from here would
    // return null even in ScoredLevel.
    pool->Inject(*this, *rack);
    rack->Inject(*this, combo, *this, *this);
    // Index and type are the same number, from 0 to 6. The vector must not grow later, since that
    // would move the elements to which bubbles point.
    for (int type = 0; type < 7; ++type) shots.emplace_back(static_cast<BubbleType>(type));
  }

  /// Starts a level with these rows from the top: a digit is a colour of the level, "?" a random one, "o" a
  /// random one in oil, "#" a blocker, "." nothing. Blanks are ignored.
  void Start(const std::vector<std::string>& rows) {
    std::vector<BubbleData> content;
    for (auto& row : rows)
      for (char c : row) {
        // Blanks only indent the drawing. Fields are stored without gaps, so a row must have its
        // exact length, 11 or 10 in turn, or all later rows shift.
        if (c == ' ') continue;
        content.emplace_back(c == '.'   ? BubbleType::None
                             : c == '?' ? BubbleType::RandomColor
                             : c == 'o' ? BubbleType::OilBubbleRandom
                             : c == '#' ? BubbleType::BlockerBubble
                                        : static_cast<BubbleType>(c - '0'));
      }
    // Fills up at the very end, not row by row: three rows have 11 + 10 + 11 = 32 fields and get
    // one more to make 33.
    content.resize(rows.size() * 11);
    data.SetContent(std::move(content));
    pool->Initialize(converter);
    rack->Initialize(data, converter);
    // Plays a fixed time and, unlike PlayUntilReady, doesn't check that the rack is ready
    // afterwards.
    world.Play(3);
  }
  void End() {
    // The rack lets go of its bubbles before the pool takes all of them back.
    rack->Clear();
    pool->DespawnAllBubbles();
    turn.Set(0);
  }

  /// Puts a shot next to the field that it has just touched, and plays the turn to its end.
  void ShootAtField(BubbleType type, RackHexField& hit, Engine::Vec3 from) {
    // Only types 0 to 6 have an entry in shots. The bubble gets a pointer to that entry rather
    // than to a local value, because it may stay on the rack after this call.
    auto& bubble =
        *static_cast<Bubble*>(pool->GetBubble(&shots[static_cast<std::size_t>(type)], from).bubble);
    // The rack hears of the shot before the bubble starts and hits. No step runs between launch
    // and collision, so the bubble doesn't fly and the test alone decides which field it touches.
    rack->Launched(1, &bubble, nullptr, nullptr);
    bubble.Launch({0, 1}, 3);
    // Points from the shot to the centre of the field, which tells the rack from which side the
    // bubble came.
    const Engine::Vec3 way = hit.GetTransform().Position() - from;
    bubble.CollidedWithRack(&hit, Engine::Vec2(way), {});
    PlayUntilReady();
  }
  void PlayUntilReady() {
    // Gives up after 1800 steps, so a turn that hangs fails with the list of what the rack waits
    // for. The assertion leaves only this function; the caller goes on.
    for (int i = 0; i < 1800 && !(rack->IsIdle() && rack->IsReadyForNextMove()); ++i) world.Step();
    ASSERT_TRUE(rack->IsReadyForNextMove()) << rack->DescribeWaits();
  }

  /// Returns the rows from the top, separated by "/": a digit is a colour of the level, "#" a blocker.
  std::string DrawRack() const {
    std::string text;
    for (RackHexField* f : rack->Fields()) {
      // Relies on the rack listing its fields row by row, each from column 0.
      if (f->Column() == 0 && f->Row() > 0) text += '/';
      const int type = static_cast<int>(f->CurrentBubbleType());
      // Shows just the last digit of a type, so 2 and 12 would look the same. Empty fields have a
      // negative type.
      text += type < 0 ? '.' : type == 67 ? '#' : static_cast<char>('0' + type % 10);
    }
    while (text.ends_with('.') || text.ends_with('/')) text.pop_back();
    // Empty fields at the end are cut off, even whole rows, but those before the last bubble stay.
    // An empty rack gives "".
    return text;
  }

  // IGameplayService and IGameplayServiceForBubbles
  States State() const override { return States::Playing; }
  bool RackIsMoving() const override { return rack->RackIsMoving(); }
  int DailyChallengeLevelIndex() const override { return 0; }
  void RestartLevel() override {}
  void ResetVisualsAndClear(bool) override {}
  void BoostAditionalBubbles(int) override {}
  std::vector<ItemType>& PreGameBoostersUses() override { return boosts; }
  int SpecialPowerIndex() const override { return 0; }
  void SwitchSpecialPower(int) override {}
  void CheatDesperateBuy() override {}
  void InstantWin() override {}
  void InstantLose() override {}
  void Abandon() override {}
  BubbleTemplatesPool& BubblePool() override { return *pool; }
  Vexo::Fresh<int>& CurrentTurn() override { return turn; }
  IScore* Score() const override { return nullptr; }
  IGameplayUI* UI() const override { return nullptr; }
  QIV::Gameplay::GameplayMode GameplayMode() const override { return QIV::Gameplay::GameplayMode::Standard; }
  IGameObjectiveTrackerReadOnly& ObjectiveTracker() override { return *this; }
  ILauncher* Launcher() override { return nullptr; }
  IRackEvents* RackEvents() override { return rack; }
  void CheckLevelEndConditions(bool) override {}
  Engine::Camera* GameplayCamera() const override { return nullptr; }
  ITutorialsInLevel* Tutorials() const override { return nullptr; }
  BubbleColorTypeConverter& ColorTypeConverter() override { return converter; }
  QIV::Gameplay::BubbleManager& BubbleManager() override { return *manager; }
  float MinHeightForDroppingBubbles() const override { return -13; }
  void DrainCharger(float) override {}
  // IGameObjectiveTracker
  std::string_view Progress() override { return {}; }
  std::string_view Progress(int) override { return {}; }
  Vexo::ReadOnlyFresh<QIV::Gameplay::GameMode>& GameMode() const override { return mode; }
  // Target and current value are both the turn counter, so they are always equal.
  // ObjectiveComplete ignores them and stays false.
  Vexo::ReadOnlyFresh<int>& TargetValue() const override { return turn; }
  Vexo::ReadOnlyFresh<int>& CurrentValue() const override { return turn; }
  bool ObjectiveComplete() const override { return false; }
  void TopRowClearedValueChanged(int) override {}
  // IHopperInfoForRack
  int RemainingBubbles() const override { return 10; }
  // Zero unless a test fills hopper, whatever RemainingBubbles says. The functions below don't
  // check their index, so it must be less than this.
  int AmountOfInitialChangableBubbles() const override { return static_cast<int>(hopper.size()); }
  BubbleType GetInitalBubbleType(int i) const override { return hopper[static_cast<std::size_t>(i)]; }
  void SetInitalBubbleType(int i, BubbleType type) override { hopper[static_cast<std::size_t>(i)] = type; }
  // Looks at the present entry, so it turns false once SetInitalBubbleType has replaced the random
  // type with a colour.
  bool WasInitalBubbleRandom(int i) const override {
    return GetInitalBubbleType(i) == BubbleType::RandomColor;
  }
  void Clear() override {}

  // All colours share the one empty object A, so bubbles can switch colour without any real
  // graphics.
  static constexpr const char* coloured = R"(Bubble off +ColoredBubble graphics=Graphics
  Graphics
    +BubbleGraphics
      graphicsPerColor Random=A Red=A Blue=A Green=A Yellow=A Purple=A Orange=A
    A
)";
  // Declared before the other data, and ready before derived classes initialise members that place
  // objects in it.
  Engine::TestWorld world;
  BubbleColorTypeConverter converter;
  RackData data;
  // The rack receives combo directly but gets at turn through CurrentTurn.
  Vexo::Fresh<int> turn{0}, combo{0};
  Vexo::Fresh<QIV::Gameplay::GameMode> mode{QIV::Gameplay::GameMode::ClearTopRow};
  std::vector<BubbleType> hopper;
  std::vector<ItemType> boosts;
  std::vector<BubbleData> shots;  // by type; bubbles on the rack point to them
  // The scene in world owns these three; they are null until the constructor has placed it.
  QIV::Gameplay::BubbleManager* manager = nullptr;
  BubbleTemplatesPool* pool = nullptr;
  Rack* rack = nullptr;
};

}  // namespace QIV::Gameplay
