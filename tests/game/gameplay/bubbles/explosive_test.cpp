// Bubbles that blow up others: what is left on the rack after each shot.
#include "engine/audio/audio.h"
#include "game/debug/rack_judge.h"
#include "game/gameplay/bubbles/components/cluster_bomb.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

// In the levels, r=2 lets a blast reach the bubble's neighbours, r=1 only its own field. i=1 is the kind of
// impact. A cluster bomb also throws splinters at bubbles in the rings from minr to maxr around it.
TEST(Explosives, GoOffWhenAShotSettlesBesideThem) {
  struct {
    const char *name, *statements, *rack;
    PlayedLevel::Place shot;
    const char* after;
  } cases[] = {
      {"a fireball destroys its neighbours, and bubbles without a hold fall",
       "def F FireBall FireBall r=2 i=1",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         1 1 2 F 3 3 4 4 1 1
        . . . . 2 . . . . . .
         . . . . . . . . . .)",
       {3, 2},
       R"(
        1 1 2 . . 3 4 4 1 1 2
        1 1 . . . 3 4 4 1 1)"},
      {"a fireball sets off another one, which the shot has not touched",
       "def F FireBall FireBall r=2 i=1",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         1 1 2 F F 3 4 4 1 1
        . . . . . . . . . . 2)",
       {3, 2},
       R"(
        1 1 2 . . . 4 4 1 1 2
        1 1 . . . . 4 4 1 1
        . . . . . . . . . . 2)"},
      {"a line blast clears its row",
       "def L LineBlast LineBlast r=1 i=1",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         1 1 2 2 L 3 4 4 1 1
        . . 2 . . . . . 1 . .
         . . . . . . . . . .)",
       {4, 2},
       R"(
        1 1 2 2 3 3 4 4 1 1 2)"},
      {"a bomb with nothing in its rings has no splinters",
       "def B ClusterBombRackVariant1 FireBall r=2 i=1 ClusterBomb minr=19 maxr=99",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         1 1 2 B 3 3 4 4 1 1
        . . . . . . . . . . 2)",
       {3, 2},
       R"(
        1 1 2 . . 3 4 4 1 1 2
        1 1 . . . 3 4 4 1 1
        . . . . . . . . . . 2)"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.statements, c.rack);
    level.ShootColourTo(1, c.shot);
    EXPECT_EQ(level.DrawRack(), Rows(c.after));
  }
}

class Counter : public Engine::Tracked {
 public:
  explicit Counter(EventList<BubbleType>& list) {
    list.RegisterListener(Engine::Listen<&Counter::Count>(this));
  }
  int count = 0;

 private:
  void Count(BubbleType) { ++count; }
};

constexpr const char* fullRack = R"(
        1 1 2 2 3 3 4 4 1 1 2
         2 2 3 3 4 4 1 1 2 2
        1 1 2 2 3 3 4 4 1 1 2
         2 2 3 3 4 4 1 1 2 2
        1 1 2 2 3 3 4 4 1 1 2
         . . . . . . . . . .)";

// The special bubbles settle in the empty row below a full rack. After its blast, a cluster bomb also throws
// seven splinters, each at one bubble farther away.
TEST(Explosives, ShotFromTheLauncherGoOffWhereTheySettle) {
  const struct {
    BubbleType type;
    int bubblesInBlast, bubblesHitBySplinters;
  } cases[] = {{BubbleType::SpecialPowerFireBall, 7, 0},
               {BubbleType::PowerupFireBall, 7, 0},
               {BubbleType::ClusterBomb, 2, 7}};
  for (const auto& c : cases) {
    SCOPED_TRACE(Engine::NamesOf<BubbleType>::Name(c.type));
    PlayedLevel level("", fullRack);
    Counter destroyed(level.Service().Rack().OnBubbleDestroyed());
    level.ShootSpecialTo(c.type, {5, 5});
    constexpr int theShotItself = 1;
    EXPECT_EQ(destroyed.count, theShotItself + c.bubblesInBlast + c.bubblesHitBySplinters)
        << level.DrawRack();
  }
}

// The shot sets off the fireball (F). Its blast destroys all neighbours (r=2), and one of them is the cluster
// bomb (B). The bomb throws four splinters (a=4) at bubbles farther away (minr=3 maxr=4).
TEST(Explosives, AClusterBombThatIsBlownUpStillThrowsItsSplinters) {
  PlayedLevel level(
      "def F FireBall FireBall r=2 i=1\ndef B ClusterBombRackVariant3 FireBall r=1 i=1 ClusterBomb a=4 "
      "minr=3 maxr=4",
      R"(
        1 1 2 2 3 3 4 4 1 1 2
         2 2 3 3 4 4 1 1 2 2
        1 1 2 2 B 3 4 4 1 1 2
         2 2 3 3 F 4 1 1 2 2
        . . . . . . . . . . .)");
  Counter destroyed(level.Service().Rack().OnBubbleDestroyed());
  level.ShootColourTo(1, {4, 4});
  constexpr int fireball = 1, bombAndShot = 2, otherNeighbours = 3, hitBySplinters = 4;
  EXPECT_EQ(destroyed.count, fireball + bombAndShot + otherNeighbours + hitBySplinters) << level.DrawRack();
}

TEST(Explosives, SplintersOfALevelThatIsLeftHitNothingInTheNextOne) {
  PlayedLevel level("", fullRack);
  auto& flyingSplinters = *level.Service().BubblePool().SwarmLerperPool();
  bool hasLeftLevel = false;
  level.EachFrame = [&] {
    if (hasLeftLevel || flyingSplinters.ActiveItemCount() == 0) return;
    hasLeftLevel = true;
    level.Service().Clear();
    EXPECT_EQ(flyingSplinters.ActiveItemCount(), 0);
    level.world.Play(2);  // without a rack to land on
    level.Start("", fullRack);
  };
  level.ShootSpecialTo(BubbleType::ClusterBomb, {5, 5});
  EXPECT_TRUE(hasLeftLevel);
  level.world.Play(2);
  EXPECT_EQ(level.DrawRack(), Rows(fullRack));
}

TEST(Explosives, ShowTheirIdleEffectUntilTheyGoOff) {
  PlayedLevel level("def F FireBall", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 F 3 3 4 4 1 1
    . . . . . . . . . . 2)");
  const auto countIdleEffects = [&] { return level.CountEffects(SpecialPFX::SpecialPowerFireBallIdle); };
  EXPECT_EQ(countIdleEffects(), 1);
  level.Service().RestartLevel();
  level.PlayUntilReady();
  EXPECT_EQ(countIdleEffects(), 1);

  int blastsInRack = 0;
  level.EachFrame = [&] {
    blastsInRack =
        std::max(blastsInRack, level.CountEffects(SpecialPFX::SpecialPowerFireBallExplosionInRackRadius1));
  };
  level.ShootColourTo(1, {3, 2});  // settles below the fireball, and sets it off
  EXPECT_EQ(blastsInRack, 1);
  EXPECT_EQ(countIdleEffects(), 0);
}

// A bubble of any type can get a line blast, here a BlockerBubble. It must sound like a LineBlast, too.
TEST(Explosives, PlayTheSoundOfTheirKind) {
  struct {
    const char *type, *sound;
  } cases[] = {{"FireBall", "FireBallExplosion"},
               {"PowerupFireBall", "FireBallExplosion"},
               {"SpecialPowerFireBall", "SpecialPowerExplosion"},
               {"ClusterBomb", "ClusterBombExplosion"},
               {"ClusterBombRackVariant1", "ClusterBombExplosion"},
               {"ClusterBombRackVariant2", "ClusterBombExplosion"},
               {"ClusterBombRackVariant3", "ClusterBombExplosion"},
               {"LineBlast", "ClusterBombExplosion"},
               {"BlockerBubble", "ClusterBombExplosion"}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.type);
    PlayedLevel level(std::string("def B ") + c.type,
                      "1 1 2 2 3 3 4 4 1 1 2\n . . . . B . . . . 1\n. . . . . . . . . . 2",
                      {{"gameplay/bubbles/BlockerBubble.tree",
                        "Blocker from=gameplay/Bubble\n  +Bubble\n  +BubbleComponentLineBlast\n"}});
    Engine::World::Current().Find<Vexo::Audio::AudioService>()->EnableSFX(true);
    level.ShootColourTo(1, {3, 1});
    EXPECT_GT(std::ranges::count(Engine::Audio::Fired(), c.sound), 0);
  }
}

TEST(Explosives, ALargeBlastShowsItsEffectInEmptyFieldsOnlyIfAskedTo) {
  // The blast of radius 3 starts in the empty row below the rack. The centre always shows the effect.
  constexpr int fieldsInReach = 1 + 6 + 12, occupiedFieldsInReach = 7;
  for (const bool explodeEmptyFields : {true, false}) {
    PlayedLevel level("", fullRack);
    Engine::World::Current().Find<Vexo::Audio::AudioService>()->EnableSFX(true);
    BubbleComponentFireBallExplosion explosion;
    explosion.Initialize(*level.Field(0, 0).CurrentBubble(), 3, level.Service().BubblePool(),
                         {.blast = SpecialPFX::ClusterBombExplosionRadius1});
    explosion.Explode(level.Field(5, 5),
                      {.explodeEmptyFields = explodeEmptyFields, .soundOf = BubbleType::FireBall});
    EXPECT_EQ(level.CountEffects(SpecialPFX::ClusterBombExplosionRadius1),
              explodeEmptyFields ? fieldsInReach : 1 + occupiedFieldsInReach);
    EXPECT_EQ(std::ranges::count(Engine::Audio::Fired(), "FireBallExplosion"), 1);
  }
}

TEST(Explosives, ARainbowDestroysABandTwoFieldsWideAlongItsAim) {
  PlayedLevel level("", fullRack);
  level.LoadSpecial(BubbleType::RainbowBlastBubble);
  level.ShootAtAngle(0);
  EXPECT_EQ(level.DrawRack(), Rows(R"(
        1 1 2 2 3 . . 4 1 1 2
        2 2 3 3 . . 1 1 2 2
        1 1 2 2 3 . . 4 1 1 2
        2 2 3 3 . . 1 1 2 2
        1 1 2 2 3 . . 4 1 1 2)"));

  // The pool returns the same bubble again. It must lie in the launcher.
  level.LoadSpecial(BubbleType::RainbowBlastBubble);
  level.world.Play(1);
  const auto& slot = level.Service().LauncherOfLevel().BubbleHolder().FirstSlot();
  EXPECT_LT(glm::distance(slot.Bubble()->BubbleObject().GetTransform().Position(), slot.BubblePosition()),
            0.01f);
}

// BlastJudge is a check for robots that play the game. It hears of each blast of a fireball (F).
TEST(BlastJudge, CountsBlastsThatHaveSparedABubble) {
  PlayedLevel level("def F FireBall", R"(
    1 1 2 2 3 3 2 4 2 2 1
     . . . . 1 2 . . . .
    . . . . . F . . . . .)");
  Debug::BlastJudge judge;
  judge.Watch(level.Service().Rack(), nullptr);
  RackHexField& center = level.Field(5, 2);
  // Reports a blast that has destroyed nothing.
  center.CurrentBubble()->GetBubbleComponent<BubbleComponentFireBall>()->OnExploded().CallListeners(&center);
  EXPECT_EQ(judge.IncompleteBlasts(), 1);
  level.ShootColourTo(2, {5, 3});  // settles below the fireball, which really explodes
  EXPECT_EQ(judge.IncompleteBlasts(), 1) << "a complete blast must not be counted";
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
