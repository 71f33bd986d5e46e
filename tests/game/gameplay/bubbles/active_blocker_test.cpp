#include "game/gameplay/bubbles/components/active_blocker.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/bubbles/components/state_switcher.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

// The active blocker (S) has colour 1. Its shell opens or closes at the end of every other turn.
TEST(ActiveBlocker, MatchesOnlyWhileItsShellIsOpen) {
  enum class Shell { Open, Closed };
  using enum Shell;
  struct Shot {
    Shell shell;  // while the shot flies
    int colour;
    PlayedLevel::Place to;
    const char* after;  // the row with the active blocker
  };
  const struct {
    const char *name, *definition;
    std::vector<Shot> shots;
  } cases[] = {
      {"open at first",
       "def S ActiveBlockerColor1",
       {{Open, 1, {5, 1}, "4 . . . S 1 . . . ."}, {Open, 1, {6, 1}, "4 . . . . . . . . ."}}},
      {"closed at first, then open",
       "def S ActiveBlockerColor1 ActiveBlocker a=1",
       {{Closed, 1, {5, 1}, "4 . . . S 1 . . . ."},
        {Closed, 3, {8, 1}, "4 . . . S 1 . . 3 ."},
        {Open, 1, {6, 1}, "4 . . . . . . . 3 ."}}},
      {"closed at first, then open, and closed again",
       "def S ActiveBlockerColor1 ActiveBlocker a=1",
       {{Closed, 1, {5, 1}, "4 . . . S 1 . . . ."},
        {Closed, 1, {6, 1}, "4 . . . S 1 1 . . ."},
        {Open, 4, {9, 1}, "4 . . . S 1 1 . . 4"},
        {Open, 3, {8, 1}, "4 . . . S 1 1 . 3 4"},
        {Closed, 1, {7, 1}, "4 . . . S . . . 3 4"}}},
  };
  const std::string top = "2 2 4 4 3 3 4 4 2 2 1\n";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, top + " 4 . . . S . . . . .\n3 . . . . . . . . . .");
    for (const Shot& shot : c.shots) {
      const bool isClosed = level.Field(4, 1).CurrentBubbleStatus() == BubbleStatus::Blocker;
      EXPECT_EQ(isClosed, shot.shell == Closed);
      level.ShootColourTo(shot.colour, shot.to);
      EXPECT_EQ(level.DrawRack(), Rows(top + shot.after + "\n3 . . . . . . . . . ."));
      EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
    }
  }
}

// A blowfish (B) changes after each turn. While it is calm (Static), shots can settle beside it. While it is
// angry (Hazardous), it pops them.
TEST(StateSwitcher, MakesABlowfishPopShotsBesideItEveryOtherTurn) {
  const struct {
    const char *name, *definition;
    Nature first;
    std::vector<const char*> after;  // the row after each shot: one to its right, then two to its left
  } cases[] = {
      {"calm at first",
       "def B BlowfishBubble",
       Nature::Static,
       {"4 . . . B 1 . . . .", "4 . . . B 1 . . . .", "4 . . 2 B 1 . . . ."}},
      {"angry at first",
       "def B BlowfishBubble StateSwitcher StartState=Hazardous",
       Nature::Hazardous,
       {"4 . . . B . . . . .", "4 . . 2 B . . . . ."}},
  };
  const std::string top = "2 2 4 4 3 3 4 4 2 2 1\n";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, top + " 4 . . . B . . . . .\n3 . . . . . . . . . .");
    const IBubble& blowfish = *level.Field(4, 1).CurrentBubble();
    const Engine::SceneObject& graphics = *blowfish.BubbleObject().Child("Graphics");
    Nature expected = c.first;
    for (std::size_t i = 0; i < c.after.size(); ++i) {
      EXPECT_EQ(blowfish.GetBubbleComponent<BubbleComponentStateSwitcher>()->CurrentNature(), expected);
      EXPECT_EQ(graphics.Child("Calm")->ActiveSelf(), expected == Nature::Static);
      EXPECT_EQ(graphics.Child("Angry")->ActiveSelf(), expected == Nature::Hazardous);
      i == 0 ? level.ShootColourTo(1, {5, 1}) : level.ShootColourTo(2, {3, 1});
      EXPECT_EQ(level.DrawRack(), Rows(top + c.after[i] + "\n3 . . . . . . . . . ."));
      expected = expected == Nature::Static ? Nature::Hazardous : Nature::Static;
    }
  }
}
}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
