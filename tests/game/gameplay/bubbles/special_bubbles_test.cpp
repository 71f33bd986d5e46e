// What holds for all special bubbles.
#include "engine/base/memory.h"
#include "engine/base/random.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay {
namespace {

// Each mix is played over and over in one PlayedLevel, so that what the first levels had to create
// can be reused. Only then does the count show whether play itself still allocates.
TEST(SpecialBubbles, PlayWithoutAllocating) {
  const struct {
    const char *name, *kinds, *rack;
  } mixes[] = {{"large, holding, turning and biting bubbles",
                "def A AnimalBubbleR2\ndef C CoverBubbleR2Color1\ndef H ColoredAnchorColor3\n"
                "def W Wheel Wheel r=1\ndef T TriangleBubblePointyTop\ndef P SpikeBubble\n"
                "def D WoodBubbleLevel2\ndef E BadBubble\ndef O OilBubbleRandom\ndef F FreezerBubble",
                R"(
                1 1 2 2 3 3 4 4 1 1 2
                 3 3 4 O 1 1 O F 3 3
                4 . . 1 2 . . 3 D 4 1
                 . A . 2 . C . 4 4 3
                2 . . 3 1 . . 1 2 3 4
                 1 2 H 3 1 2 2 W 3 4
                . P T . . 2 . 1 . E .
                 . . . . . . . . . .)"},
               {"bubbles that change",
                "def B BlowfishBubble\ndef C ColorCopyRandom\ndef E EtherealColor1\ndef G GhostColor2\n"
                "def S ActiveBlockerColor3",
                R"(
                1 1 2 2 3 3 4 4 1 1 2
                 3 E 4 4 1 1 2 2 E 3
                4 C 2 S 2 4 S 3 4 C 1
                 1 G 3 2 B 3 2 4 G 3
                2 4 3 3 1 C 3 1 2 3 4
                 1 2 E 3 G 2 2 S 3 4)"}};
  for (const auto& mix : mixes) {
    SCOPED_TRACE(mix.name);
    PlayedLevel level(mix.kinds, mix.rack);
    const auto countAllocationsInLevel = [&] {
      // The level starts before the counter is first read, so what starting allocates isn't
      // counted, only what the shots do.
      level.Start(mix.kinds, mix.rack);
      Engine::Random::Visuals().Seed(3);  // decides how long bubbles fall
      const auto before = Engine::Memory::Allocations();
      // The loop index is the shot's number, so each level is asked for the same sequence, from 0
      // to 24 at most.
      for (int i = 0; i < 25 && !level.Over(); ++i) level.ShootSomewhere(/*number=*/i);
      return Engine::Memory::Allocations() - before;
    };
    for (int i = 0; i < 12; ++i) countAllocationsInLevel();  // until each pooled bubble has had a trail
    // Allocations by other threads can only raise a count. One that play needs in each level would
    // raise all three, and so the minimum as well.
    EXPECT_EQ(std::min({countAllocationsInLevel(), countAllocationsInLevel(), countAllocationsInLevel()}), 0u)
        << "at least one of three levels must allocate nothing; in the others, threads of other tests may";
  }
}
}  // namespace
}  // namespace QIV::Gameplay
