#include "game/gameplay/bubbles/components/bubble_component.h"

#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

class BubbleComponentWaiterData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentWaiterData>& d) {
    d.Base<BubbleComponentData>()
        .Fields<&BubbleComponentWaiterData::frames, &BubbleComponentWaiterData::eager>();
  }
  int frames = 3;
  bool eager = false;

 private:
  void AfterRead() override { Engine::Require(frames >= 0, "frames can't be negative"); }
};

/// Holds the turn for some frames.
class BubbleComponentWaiter : public BubbleComponent<BubbleComponentWaiterData> {
 public:
  static void Describe(Engine::Description<BubbleComponentWaiter>& d) { d.Base<BubbleComponent>(); }

  int initialized = 0, asked = 0, turns = 0;
  static inline std::vector<int> order;  // columns, as they finish

 private:
  void Initialize() override {
    ++initialized;
    bubble->OnResolveBubbleComponents().RegisterListener(
        Engine::Listen<&BubbleComponentWaiter::Resolve>(this));
  }
  void Resolve(RackHexField* field) {
    if (++asked <= Data().frames) return bubble->OnResolveBubbleComponents().HaltEventPropagation();
    asked = 0;
    ++turns;
    order.push_back(field->Column());
  }
};
ENGINE_REGISTER(BubbleComponentWaiterData, BubbleComponentWaiter);

/// Gives each bubble of the kind Wheel a BubbleComponentWaiter, whose template says frames=1.
const std::map<std::string, std::string> wheelsWithWaiter = {
    {"gameplay/bubbles/Wheel.tree",
     "Wheel from=gameplay/Bubble\n  +Bubble\n  +BubbleComponentWaiter\n    data\n"
     "      +BubbleComponentWaiterData frames=1\n"}};
const char* const rackWithTwoWheels = R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 W 2 3 3 4 V 1 1
    . . . . 3 . . . . . .)";
constexpr int columnOfV = 7, columnOfW = 2;

BubbleComponentWaiter& WaiterAt(const PlayedLevel& level, int column) {
  return *level.Field(column, 1).CurrentBubble()->GetBubbleComponent<BubbleComponentWaiter>();
}

// A component has the settings `frames` and `eager`. Its template says frames=1. The level defines two kinds
// of wheels with this component: V with settings of its own, even twice, and W without.
TEST(BubbleComponent, TakesItsSettingsFromTheLevelOrElseFromItsTemplate) {
  PlayedLevel level("def V Wheel Waiter frames=2 Waiter eager=1 frames=5\ndef W Wheel", rackWithTwoWheels,
                    wheelsWithWaiter);
  EXPECT_EQ(WaiterAt(level, columnOfV).Data().frames, 5) << "the last settings in the level must be used";
  EXPECT_TRUE(WaiterAt(level, columnOfV).Data().eager);
  EXPECT_EQ(WaiterAt(level, columnOfW).Data().frames, 1);
  EXPECT_EQ(WaiterAt(level, columnOfW).initialized, 1);

  level.Start("def V Wheel\ndef W Wheel", rackWithTwoWheels);
  EXPECT_EQ(WaiterAt(level, columnOfV).Data().frames, 1) << "settings of the previous level must be gone";
}

// Two wheels have a component that holds each turn for some frames, and then writes its column into `order`.
// They hang in the same row: W in column 2, and V in column 7.
TEST(BubbleComponent, ActsOnceATurnFromTheLastFieldToTheFirst) {
  PlayedLevel level("def V Wheel Waiter frames=5\ndef W Wheel", rackWithTwoWheels, wheelsWithWaiter);
  BubbleComponentWaiter::order.clear();
  level.ShootColourTo(1, {5, 2});
  level.ShootColourTo(1, {6, 2});
  EXPECT_EQ(WaiterAt(level, columnOfW).turns, 2);
  EXPECT_EQ(BubbleComponentWaiter::order, (std::vector{columnOfV, columnOfW, columnOfV, columnOfW}));
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    1 1 2 2 3 3 4 4 1 1 2
    1 1 V 2 3 3 4 V 1 1
    . . . . 3 1 1 . . . .)"))
      << "both shots must have settled; each wheel is drawn as V, the first letter for wheels";
}

// 137 is the number of the kind Wheel, and no kind has the number 136. Waiter is a component of this test,
// with the settings `frames` and `eager`.
TEST(BubbleComponent, RefusesRecordsThatCantBePlayed) {
  const struct {
    const char *definition, *mistake;
  } cases[] = {
      {"def W 137 Waiter frames=2 eager=1", ""},
      {"def W 137 Waiter frames=2 eager=no", ""},
      {"def W 136", "unknown kind of bubble \"136\""},
      {"def W Wheeel", "unknown kind of bubble \"Wheeel\""},
      {"def W 137 Wait", "unknown component \"Wait\""},
      {"def W 137 Waiter speed=2", "speed"},
      {"def W 137 Waiter frames=soon", "expected a whole number"},
      {"def W 137 Waiter frames=-1", "frames can't be negative"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.definition);
    std::string mistake;
    try {
      LevelData::Read(
          std::string("level 12  clear 11\ncolors Red Blue Green Yellow\n") + c.definition +
              "\nshots 9\nrack\n1 1 2 2 W 3 4 4 1 1 2\n 1 1 2 2 3 3 4 4 1 1\n1 . . . . . . . . . .\n",
          "12.level");
    } catch (const Engine::ContentError& error) {
      mistake = error.what();
    }
    EXPECT_NE(mistake.find(c.mistake), mistake.npos) << mistake;
    if (*c.mistake) {
      EXPECT_TRUE(mistake.starts_with("12.level:3: ")) << mistake;
    } else {
      EXPECT_EQ(mistake, "");
    }
  }
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
