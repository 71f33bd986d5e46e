/*
 * Plays short levels with wheels and checks how they move the bubbles in the six fields around
 * them. Shots drive both tests, since a wheel acts as part of the turn that a shot ends. The first
 * test compares the whole drawn rack after each turn, which also shows what falls and how several
 * wheels affect each other. The second counts the wheel's rotation events instead, for different
 * periods and for a wheel that is out of view.
 */
#include "game/gameplay/bubbles/components/wheel.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

// The wheels (W) turn clockwise with `r=1`. Each shot settles far from them, at the right end of row 1.
TEST(Wheel, TurnsItsNeighboursByOneFieldATurn) {
  struct Case {
    const char *name, *definition, *before;
    std::vector<const char*> after;  // the rack after each turn
  };
  // In the first case, the 4 at the wheel's left moves to its upper left, 1 to its upper right, 2
  // to its right and 3 to its lower right. The two empty fields move along in the same way.
  const Case cases[] = {
      {"turns clockwise, with the gaps",
       "def W Wheel Wheel r=1",
       R"(
        2 2 4 4 3 3 2 4 2 2 1
         . . . . 1 2 . . . .
        . . . . 4 W 3 . . . .)",
       {R"(
        2 2 4 4 3 3 2 4 2 2 1
        . . . . 4 1 . . . 3
        . . . . . W 2 . . . .
        . . . . . 3 . . . .)",
        R"(
        2 2 4 4 3 3 2 4 2 2 1
        . . . . . 4 . . 4 3
        . . . . . W 1 . . . .
        . . . . 3 2 . . . .)"}},
      {"turns anticlockwise",
       "def W Wheel",
       R"(
        2 2 4 4 3 3 2 4 2 2 1
         . . . . 1 2 . . . .
        . . . . 4 W 3 . . . .)",
       {R"(
        2 2 4 4 3 3 2 4 2 2 1
        . . . . 2 3 . . . 3
        . . . . 1 W . . . . .
        . . . . 4 . . . . .)"}},
      {"bubbles that are turned off the rack fall",
       "def W Wheel Wheel r=1",
       R"(
        2 2 4 4 3 3 2 4 2 2 1
         . . . . . 2 . . . .
        . . . . . W . . . . .
         . . . . . 4 . . . .)",
       {"2 2 4 4 3 3 2 4 2 2 1\n. . . . . . . . . 3"}},
      {"bubbles that one wheel cuts off and the next one connects again stay",
       "def W Wheel",
       R"(
        2 2 4 . 4 . . . 1 1 4
         . . . . . 4 4 . 4 .
        . . . 4 W 3 1 . 4 . .
         . . . . . 3 2 W . .
        . . . . . . . 2 . . .)",
       {R"(
        2 2 4 . 4 . . . 1 1 4
        . . . . 3 4 4 . 4 3
        . . . . W . 1 4 . . .
        . . . 4 . 3 . W . .
        . . . . . . . 2 2 . .)"}},
      {"a wheel that another one has moved beside a big bubble waits",
       "def W Wheel Wheel r=1\ndef B AnimalBubbleR2",
       R"(
        2 2 4 4 3 3 2 4 2 2 1
         . . 1 W . 2 . . . .
        . . . W . . . . . . .
         . . . . . B . . . .)",
       {R"(
        2 2 4 4 3 3 2 4 2 2 1
        . . . 1 . 2 . . . 3
        . . . W W + + . . . .
        . . . . + B + . . .
        . . . . . + + . . . .)",
        R"(
        2 2 4 4 3 3 2 4 2 2 1
        . . . . . 2 . . 4 3
        . . . W 1 + + . . . .
        . . . W + B + . . .
        . . . . . + + . . . .)"}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, c.before);
    int column = 9;
    for (const char* after : c.after) {
      // The first shot is a 3 in column 9, the second a 4 in column 8. They lie side by side, so
      // their colours must differ.
      level.ShootColourTo(column % 2 ? 3 : 4, {column, 1});
      --column;
      EXPECT_EQ(level.DrawRack(), Rows(after));
      EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
    }
  }
}

// Each shot is a turn of the game. With a period of 2, the wheel rotates in every other turn, and with 0
// never.
TEST(Wheel, RotatesOnceInEveryPeriodOfTurnsIfItIsInView) {
  const std::string small = R"(
    2 2 4 4 3 3 2 4 2 2 1
     . . . . 1 2 . . . .
    . . . . . W . . . . .)";
  std::string tall = small;  // 14 more rows hang below the wheel, so it is above the screen
  // Each pass adds two rows with one bubble each. Together they form a chain below the wheel, in
  // the colours 2, 4, 1, 3 and so on, so no two neighbours match.
  for (int i = 0; i < 7; ++i)
    tall += i % 2 ? "\n . . . . 1 . . . . .\n. . . . 3 . . . . . ."
                  : "\n . . . . 2 . . . . .\n. . . . 4 . . . . . .";
  struct Case {
    const char* period;  // wheelTurnAmount
    // Must stay a reference, as the trace below recognises `tall` by its address.
    const std::string& rack;
    std::vector<bool> rotatesAfterShot;
  };
  const Case cases[] = {{"1", small, {true, true, true}},
                        {"2", small, {false, true, false, true}},
                        {"0", small, {false, false}},
                        {"1", tall, {false, false}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string("period ") + c.period + (&c.rack == &tall ? ", out of view" : ""));
    // The period is a setting for all wheels, so it is replaced in the settings file and not in
    // the wheel's definition.
    PlayedLevel level("def W Wheel Wheel r=1", c.rack,
                      {{"gameplay/BubbleSettings.tree",
                        std::string("+GlobalBubbleComponentSettings wheelTurnAmount=") + c.period + "\n"}});
    struct Counter : Engine::Tracked {
      int rotations = 0;
      void Rotated() { ++rotations; }
    } counter;
    auto* wheel = level.Field(5, 2).CurrentBubble()->GetBubbleComponent<BubbleComponentWheel>();
    wheel->OnRotate().RegisterListener(Engine::Listen<&Counter::Rotated>(&counter));
    int shot = 0;
    for (bool rotates : c.rotatesAfterShot) {
      const int before = counter.rotations;
      // The colours run 1, 2, 3, 4 and then 1 again. `shot` is already raised when the message
      // below prints it, so that counts from 1.
      level.ShootColourAtAngle(1 + shot++ % 4, 35);  // changing colours, which don't match
      // `rotates` counts as 1 or 0 here, so a wheel that rotates twice in a turn fails too.
      EXPECT_EQ(counter.rotations - before, rotates) << "shot " << shot;
    }
  }
}
}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
