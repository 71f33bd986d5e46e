// The charge bar in play: charge links, a full bar, sacrifices, and levels that end in the middle of it.
#include "game/gameplay/powers/charger.h"

#include "../level_for_tests.h"
#include "game/core/ids/item_type.h"
#include "game/gameplay/contracts/i_gameplay_ui.h"
#include "game/gameplay/launcher/launcher.h"

namespace QIV::Gameplay {
namespace {

constexpr const char* barTree = R"(ChargeBar at=fill +Canvas
  +Animator
    machine
      +Machine
        bool Shown no
        trigger Tap
        state Standing
  +Charger chargeBar=Bar center=Bar specialBubbleImage=Offer standardOverlay=Filling specialOverlay=Full
    fullyChargedPFX=Spark arrivalPFX=Spark bubblePFXTransform=Spark
    swarmLerperForChargeParticles=Swarm animator=. dontResetOnComboBreak=yes
    settings
      +ChargerSettings chargePerSecond=CHARGE_PER_SECOND fullChargeAmount=10 chargeAmountForSacrificeInPercent=30
  Bar +Slider
  Offer
  Filling
  Full
  Spark +ParticleSystem autoplay=no
  Swarm
    +SwarmLerperAnimation
      lerperSettings lerpingDuration=0.5 target=..
)";

class FullLauncher : public Launcher {
 public:
  static void Describe(Engine::Description<FullLauncher>& d) { d.Base<Launcher>(); }
  bool IsEmpty() const override { return false; }
};
ENGINE_REGISTER(FullLauncher);

/// A level with a charge bar, and one bubble in the launcher to sacrifice.
class ChargedLevel : public LevelForTests, public IGameplayUI, public ILauncherForCharger {
 public:
  explicit ChargedLevel(const std::string& chargePerSecond = "60") {
    std::string tree = barTree;
    tree.replace(tree.find("CHARGE_PER_SECOND"), 17, chargePerSecond);
    charger = world.Place(tree).Get<Gameplay::Charger>();
    charger->Inject(*this, *this, *rack);
    charger->OnGotAllChargeOfThisRound.RegisterListener(
        Engine::Listen<&ChargedLevel::AllChargeArrived>(this));
    OnSpecialBubbleIsRequired().RegisterListener(Engine::Listen<&ChargedLevel::SpecialBubbleRequested>(this));
    BeginLevel();
  }
  void BeginLevel() {
    charger->Initialize();
    Start({"11223344112", "1122334411", "...33......"});
  }
  /// Destroys this many bubbles, whose charge links fly to the bar.
  void PopBubbles(int bubbles) {
    for (RackHexField* field : rack->Fields())
      if (field->CurrentBubble() && bubbles-- > 0) field->DestroyBubble(/*triggerMatchedParticles=*/false);
  }

  bool InputPositionMatchesSwappingButton(Engine::Vec2) const override { return false; }
  bool InputInWorldSpacePositionMatchesSwappingButton(Engine::Vec3) const override { return false; }
  EventList<>& OnSwappingButtonClicked() override { return swapped; }
  ICharger* Charger() const override { return charger; }
  bool IsLerpingTheObjective() const override { return false; }
  IGameplayUI* UI() const override { return const_cast<ChargedLevel*>(this); }
  ILauncher* Launcher() override { return &launcher; }
  bool AllowInput() const override { return hasBubbleToSacrifice; }
  bool AskForSacrifice() override { return std::exchange(hasBubbleToSacrifice, false); }
  Engine::SceneObject* FirstBubblePosition() const override { return &launcher.Object(); }
  void CheckLevelEndConditions(bool afterSacrifice) override { endChecksAfterSacrifice += afterSacrifice; }

  Gameplay::Charger* charger = nullptr;
  Gameplay::Launcher& launcher =
      *world.Place("Launcher +FullLauncher bubbleHolder=. +LauncherBubbleHolder").Get<Gameplay::Launcher>();
  bool hasBubbleToSacrifice = true;
  int endChecksAfterSacrifice = 0, timesAllChargeArrived = 0, specialBubbleRequests = 0;

 private:
  void AllChargeArrived() { ++timesAllChargeArrived; }
  void SpecialBubbleRequested(Gameplay::Charger*) { ++specialBubbleRequests; }
  EventList<> swapped;
};

// The charge bar is full with 10 bubbles. The size of the spark shows the charge.
TEST(Charger, TheBarShowsItsChargeAfterThreeSecondsAtAnyFrameRate) {
  for (const char* chargePerSecond : {"3", "60"})
    for (const double frame : {1 / 30., 1 / 60., 1 / 144.}) {
      SCOPED_TRACE(chargePerSecond + (" bubbles of charge a second, in frames of " + std::to_string(frame)));
      ChargedLevel level(chargePerSecond);
      level.PopBubbles(4);
      EXPECT_TRUE(level.charger->WillBeChargedThisTurn());
      EXPECT_FALSE(level.rack->IsReadyForNextMove());
      level.world.Play(3, frame);
      EXPECT_EQ(level.charger->ChargeAmount(), 4);
      EXPECT_TRUE(level.charger->IsFinishedCharging());
      EXPECT_EQ(level.timesAllChargeArrived, 1);
      EXPECT_EQ(level.charger->Object().Child("Spark")->GetTransform().LocalScale(), Engine::Vec3(1, 1, 0.4f))
          << "the spark's size must show the charge, 4 of 10";
    }
}

// The charge bar is full with 10 bubbles.
TEST(Charger, RequestsOneSpecialBubbleForEachFullBar) {
  ChargedLevel level;
  for (int round = 1; round <= 2; ++round) {
    level.PopBubbles(12);
    level.world.Play(0.6);
    EXPECT_EQ(level.specialBubbleRequests, round - 1) << "the full bar must show for a moment first";
    level.world.Play(2);
    EXPECT_EQ(level.specialBubbleRequests, round);
    EXPECT_EQ(level.charger->State(), Charger::States::FullAndSpecialBubbleTriggered);
    level.PopBubbles(2);  // a full bar takes nothing
    EXPECT_FALSE(level.charger->WillBeChargedThisTurn());
    level.OnSpecialBubbleGotUsed().CallListeners();
    EXPECT_EQ(level.charger->ChargeAmount(), 0);
    EXPECT_EQ(level.charger->State(), Charger::States::FillingUp);
    level.End();
    level.charger->Clear();
    level.BeginLevel();
  }
}

// The bar requests the special bubble a moment after it is full. If the launcher is empty, the level doesn't
// wait for that, and requests the bubble itself.
TEST(Charger, RequestsNoSpecialBubbleIfTheLevelHasAlreadyRequestedIt) {
  ChargedLevel level;
  level.PopBubbles(12);
  level.world.Play(0.6);
  ASSERT_EQ(level.specialBubbleRequests, 0);
  level.OnSpecialBubbleIsRequired().CallListeners(level.charger);  // the level's request
  level.world.Play(2);
  EXPECT_EQ(level.specialBubbleRequests, 1) << "the bar must not add a request to the level's";
}

// The charge bar is full with 10 bubbles. A sacrificed bubble adds 3. `hasBubbleToSacrifice`
// is false once the charger has taken the bubble.
TEST(Charger, ATapSacrificesABubbleUnlessTheBarIsFullOrStillBeingCharged) {
  ChargedLevel level;
  level.PopBubbles(1);
  level.charger->ChargeBarTapped();  // charge links still fly
  EXPECT_TRUE(level.hasBubbleToSacrifice);
  level.world.Play(2);
  level.charger->ChargeBarTapped();
  EXPECT_FALSE(level.hasBubbleToSacrifice);
  EXPECT_TRUE(level.charger->SacrificeWasMade());
  EXPECT_EQ(level.endChecksAfterSacrifice, 1)
      << "the level must check whether it is over, as this may have been the last bubble";
  level.world.Play(2);
  EXPECT_EQ(level.turn, 1) << "a sacrifice must take a turn, like a shot";
  EXPECT_EQ(level.charger->ChargeAmount(), 1 + 3);
  EXPECT_FALSE(level.charger->SacrificeWasMade()) << "it must only be true until the charge has arrived";

  level.PopBubbles(8);  // fills the bar
  level.world.Play(2);
  level.hasBubbleToSacrifice = true;
  level.charger->ChargeBarTapped();
  EXPECT_TRUE(level.hasBubbleToSacrifice);
  EXPECT_TRUE(level.charger->IsFinishedCharging());
}

// Charge links are lights that fly from popped bubbles to the charge bar. Each brings a charge of 1.
TEST(Charger, FlyingChargeLinksAreCreditedAtOnceWhenAPowerUpIsLoaded) {
  ChargedLevel level;
  level.PopBubbles(3);
  level.world.Play(0.1);
  ASSERT_EQ(level.charger->ChargeAmount(), 0);
  level.OnPowerUpIsRequired().CallListeners({.type = ItemType::PowerUpFireball, .canBePutBack = true});
  EXPECT_EQ(level.charger->ChargeAmount(), 3);
  EXPECT_EQ(level.timesAllChargeArrived, 1);
}

// Charge links are lights that fly from popped bubbles to the charge bar.
TEST(Charger, TheCelebrationEmptiesTheBarAndRemovesFlyingChargeLinks) {
  ChargedLevel level;
  level.PopBubbles(3);
  level.world.Play(2);
  ASSERT_EQ(level.charger->ChargeAmount(), 3);
  level.PopBubbles(3);
  level.world.Play(0.1);
  ASSERT_FALSE(level.charger->IsFinishedCharging()) << "charge links must fly now";

  level.OnLevelEndAnimationStart().CallListeners(/*won=*/true);  // starts the celebration
  EXPECT_EQ(level.charger->State(), Charger::States::Restarting);
  EXPECT_EQ(level.charger->ChargeAmount(), 0);
  EXPECT_TRUE(level.charger->IsFinishedCharging()) << "no charge link may fly any more";
}

// Charge links are lights that fly from popped bubbles to the charge bar.
TEST(Charger, FlyingChargeLinksDoNotReachTheNextLevel) {
  ChargedLevel level;
  level.PopBubbles(3);
  level.world.Play(0.1);
  level.End();
  level.charger->Clear();
  level.BeginLevel();
  level.world.Play(1);
  EXPECT_EQ(level.charger->ChargeAmount(), 0);
  EXPECT_EQ(level.charger->State(), Charger::States::FillingUp);
  EXPECT_EQ(level.timesAllChargeArrived, 0);
}

}  // namespace
}  // namespace QIV::Gameplay
