#include "game/gameplay/bubbles/components/active_blocker.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/bubbles/components/state_switcher.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

// By the game's settings it changes at the end of every other turn.
TEST(ActiveBlocker, MatchesOnlyWhileItsShellIsOpen) {
  struct Shot {
    int colour;
    PlayedLevel::Place to;
    const char* after;
  };
  const struct {
    const char *name, *definition;
    std::vector<Shot> shots;
  } cases[] = {
      {"open at first",
       "def S 101",
       {{1, {5, 1}, "4 . . . t101 1 . . . ."}, {1, {6, 1}, "4 . . . . . . . . ."}}},
      {"closed by the level, it opens and shuts again",
       "def S 101 ActiveBlocker a=1",
       {{1, {5, 1}, "4 . . . t101 1 . . . ."},
        {1, {6, 1}, "4 . . . t101 1 1 . . ."},
        {4, {9, 1}, "4 . . . t101 1 1 . . 4"},
        {3, {8, 1}, "4 . . . t101 1 1 . 3 4"},
        {1, {7, 1}, "4 . . . t101 . . . 3 4"}}},
      {"what it joins on opening pops with the next shot",
       "def S 101 ActiveBlocker a=1",
       {{1, {5, 1}, "4 . . . t101 1 . . . ."},
        {3, {8, 1}, "4 . . . t101 1 . . 3 ."},
        {1, {6, 1}, "4 . . . . . . . 3 ."}}},
  };
  const std::string top = "2 2 4 4 3 3 4 4 2 2 1\n";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, top + " 4 . . . S . . . . .\n3 . . . . . . . . . .");
    for (const Shot& shot : c.shots) {
      level.Shoot(shot.colour, shot.to);
      EXPECT_EQ(level.Rack(), Rows(top + shot.after + "\n3 . . . . . . . . . ."));
      EXPECT_TRUE(Debug::HangsAsItShould(level.Service().Rack()));
    }
  }
}

TEST(StateSwitcher, ChangesItsNatureAfterEachTurn) {
  for (Nature start : {Nature::Static, Nature::Hazardous}) {
    PlayedLevel level(
        "def B 277 StateSwitcher StartState=" + std::string(Engine::NamesOf<Nature>::Name(start)),
        "2 2 4 4 3 3 4 4 2 2 1\n 4 . . . B . . . . .\n3 . . . . . . . . . .");
    Nature expected = start;
    for (int column : {9, 8, 7, 6}) {
      const IBubble& fish = *level.Field(4, 1).CurrentBubble();
      const auto* switcher = fish.GetBubbleComponent<BubbleComponentStateSwitcher>();
      EXPECT_EQ(switcher->CurrentNature(), expected);
      const Engine::SceneObject& graphics = *fish.BubbleObject().Child("Graphics");
      EXPECT_EQ(graphics.Child("Calm")->ActiveSelf(), expected == Nature::Static);
      EXPECT_EQ(graphics.Child("Angry")->ActiveSelf(), expected == Nature::Hazardous);
      level.Shoot(column % 2 ? 3 : 4, {column, 1});
      expected = expected == Nature::Static ? Nature::Hazardous : Nature::Static;
    }
  }
}
}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
