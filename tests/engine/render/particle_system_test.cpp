/*
 * Plays particle systems in a small test world and checks what can be seen of them from outside:
 * their state, a random number, a listener's counters and the pixels of an offscreen picture.
 * Objects are placed from short texts, then time is advanced with Step for a frame or Play for a
 * number of seconds, and the checks follow. Most expected values follow from speed, life and
 * elapsed time, so a changed number in a text usually needs a changed wait or pixel as well.
 */
#include "engine/render/particle_system.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/base/memory.h"
#include "engine/base/random.h"
#include "engine/render/stage.h"

namespace Engine {
namespace {

constexpr const char* fountain =
    "Fountain\n"
    "  +ParticleSystem duration=0.5 life=0.2,0.9 speed=1,5 rate=40 gravity=1\n"
    "    bursts\n"
    "      - time=0 least=3 most=9\n"
    "      - time=0.3 least=5 most=5\n"
    "  Smoke +ParticleSystem duration=0.1 life=0.5,1.5 rate=20 space=World\n";

TEST(ParticleSystem, PlaysTheSameWithAndWithoutDrawing) {
  int frames[2] = {}, nextRandomNumber[2] = {};  // without and with drawing
  // Each pass builds its own world, and graphics is declared before it so that it is destroyed
  // after it.
  for (const int drawing : {0, 1}) {
    std::optional<OffscreenGraphics> graphics;
    TestWorld world;
    if (drawing) graphics.emplace(100, 100);
    // Both passes start from the same seed, set before the object is placed, so any difference
    // comes from drawing.
    Random::Visuals().Seed(7);
    auto& system = *world.Place(fountain).Get<ParticleSystem>();
    // The limit of 1000 frames ends the loop even if the system never dies.
    for (; system.Alive() && frames[drawing] < 1000; ++frames[drawing]) world.Step();
    EXPECT_FALSE(system.Playing());
    // One more number is drawn as a probe: it matches only if both passes used up equally many
    // before it, apart from a chance of about one in a million.
    nextRandomNumber[drawing] = Random::Visuals().Int(0, 1 << 20);
  }
  EXPECT_GT(frames[0], 60) << "the fountain plays for more than a second";
  EXPECT_EQ(frames[0], frames[1]);
  EXPECT_EQ(nextRandomNumber[0], nextRandomNumber[1]) << "drawing must not change the random numbers";
}

TEST(ParticleSystem, PlaysStopsPausesAndClears) {
  TestWorld world;
  auto& system = *world.Place("Rain +ParticleSystem looping=yes autoplay=no duration=0.2 life=0.5 rate=100")
                      .Get<ParticleSystem>();
  world.Play(0.5);
  EXPECT_FALSE(system.Alive()) << "with autoplay=no, it must wait for Play()";
  system.Emit(1);  // works even while stopped
  EXPECT_TRUE(system.Alive());
  EXPECT_FALSE(system.Playing());
  world.Play(0.6);
  EXPECT_FALSE(system.Alive()) << "the only particle lives for 0.5 s";
  system.Play();
  // 3 s is 15 times the duration of 0.2 s, so only looping keeps the system playing.
  world.Play(3);
  EXPECT_TRUE(system.Playing());
  system.Pause();
  // This is six times a particle's life, so particles that aged during the pause would be gone.
  world.Play(3);
  EXPECT_TRUE(system.Alive()) << "a paused system must keep its particles";
  system.Play();
  system.Stop();
  EXPECT_FALSE(system.Playing());
  // Less than the life of 0.5 s, so the particles emitted last before the pause are still there.
  world.Play(0.3);
  EXPECT_TRUE(system.Alive()) << "Stop must let the existing particles live on";
  system.Clear();
  EXPECT_FALSE(system.Alive());

  system.Play();
  system.SetPace(0);
  world.Play(3);
  EXPECT_TRUE(system.Playing()) << "with a pace of 0, the system stands still, but goes on playing";
  system.Object().SetActive(false);
  EXPECT_FALSE(system.Alive()) << "switching the object off must end its effect";
}

struct ParticleCounter : Behaviour {
  static void Describe(Description<ParticleCounter>& d) {
    d.Base<Behaviour>().Operations<&ParticleCounter::Add>();
  }
  // The sum and the number of calls are kept apart, as a sum of 7 could also come from seven
  // calls.
  int particles = 0, calls = 0;
  void Add(int newParticles) { particles += newParticles, ++calls; }
};
ENGINE_REGISTER(ParticleCounter);

TEST(ParticleSystem, ReportsHowManyParticlesEnterAnArea) {
  TestWorld world;
  const OffscreenGraphics graphics(100, 100);
  // Two bursts, of 5 and 2 particles, fly up at speed 4 into the area, which begins at a height of 1.5.
  SceneObject& fireworks = world.Place(
      "Fireworks +ParticleCounter\n"
      "  +ParticleSystem life=1 speed=4 angle=0 OnEntered=.:Add areas=Above\n"
      "    bursts\n"
      "      - least=5 most=5\n"
      "      - time=0.5 least=2 most=2\n"
      "  Above pos=0,2 +ParticleArea size=1,1,1\n");
  // After 0.3 s the first burst is at 4 * 0.3 = 1.2, still below 1.5. It enters after 0.375 s, and
  // the second one after about 0.875 s.
  world.Play(0.3);
  EXPECT_EQ(fireworks.Get<ParticleCounter>()->particles, 0);
  world.Play(2);
  EXPECT_EQ(fireworks.Get<ParticleCounter>()->particles, 5 + 2);
  EXPECT_EQ(fireworks.Get<ParticleCounter>()->calls, 2)
      << "particles that enter in the same frame must be reported together";
}

TEST(ParticleSystem, FliesAndIsDrawnWithoutAllocating) {
  TestWorld world;
  const OffscreenGraphics graphics(100, 100);
  world.Place("Eye pos=0,0,-10 +Camera halfHeight=5");
  // Each particle flies up at speed 4 for half a second, after its object has moved aside.
  const char* one = " +ParticleSystem autoplay=no life=10 speed=4 angle=0 size=1 ";
  SceneObject& stays = world.Place(std::string("Stays") + one + "space=World colours=[#ff0000]");
  SceneObject& follows = world.Place(std::string("Follows") + one + "colours=[#0000ff]");
  for (auto* object : {&stays, &follows}) {
    // Emitting must come before the move: both particles start at x = 0, and only the one that
    // follows its object shifts by 3 units, to pixel 80.
    object->Get<ParticleSystem>()->Emit(1);
    object->GetTransform().SetPosition({3, 0, 0});
  }
  world.Play(0.5);
  const Bitmap picture = Graphics::ReadScreen();
  // A unit is 10 pixels, so the particles are now 20 pixels above the middle of the picture, which is at
  // 50,50.
  EXPECT_EQ(picture.At(50, 70), (Rgba{255, 0, 0}))
      << "with space=World, a particle must not follow its object";
  EXPECT_EQ(picture.At(80, 70), (Rgba{0, 0, 255})) << "by default, a particle must follow its object";
  EXPECT_EQ(picture.At(80, 50), (Rgba{0, 0, 0})) << "the object itself shows nothing";

  world.Place(
      "Rain +ParticleSystem looping=yes life=0.5 rate=600 sizeOverLife=[0:1 1:0] fades=[#ffffff #ff0000]");
  // Four lifetimes let the number of particles level off at about 600 * 0.5 = 300, so the second
  // measured next replaces particles without needing more room.
  world.Play(2);
  const auto before = Memory::Allocations();
  world.Play(1);
  EXPECT_EQ(Memory::Allocations(), before);
}

}  // namespace
}  // namespace Engine
