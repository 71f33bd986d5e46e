// What clips can animate, what skeletons add, and how mistakes in content are reported.
#include "engine/animate/check.h"
#include "engine/animate/skeleton.h"
#include "engine/animate/stage.h"
#include "engine/render/bitmap.h"
#include "engine/render/graphics.h"

namespace Engine {
namespace {

// Shared by all MovedFigures, since Buzz() counts here whichever object it is called on. It
// outlives a test, so a test that reads it must set it to 0 first.
int buzzes = 0;

/// Has fields of several types for clips to animate.
struct MovedFigure : Behaviour, IMaterialValues {
  // Clips and skins reach these members by the names registered here. `changes` and `fade` are
  // left out on purpose: the first only counts notifications, and the second is reached as the
  // material value _FadeLine.
  static void Describe(Description<MovedFigure>& d) {
    d.Base<Behaviour>()
        .Fields<&MovedFigure::colour, &MovedFigure::place, &MovedFigure::picture, &MovedFigure::lit,
                &MovedFigure::sheet>()
        .Operations<&MovedFigure::Buzz, &MovedFigure::Land>()
        .Changed<&MovedFigure::Changed>();
  }
  Colour colour;
  Vec2 place{0};
  std::string picture = "plain";
  bool lit = false;
  int sheet = 0;
  // Counts calls of Changed(), so that a test can tell one notification for a whole frame from one
  // for each field.
  int changes = 0;
  Vec4 fade{0};

  void Changed() { ++changes; }
  void Buzz() { ++buzzes; }
  void Land(int) {}
  // Only _FadeLine is known, and -1 means that there is no such value. The getter and setter can
  // ignore the id, as there is just one value that it could mean.
  int MaterialValueId(std::string_view name) const override { return name == "_FadeLine" ? 7 : -1; }
  Vec4 GetMaterialValue(int) const override { return fade; }
  void SetMaterialValue(int, Vec4 value) override { fade = value; }
};
// Tells the animation check which parameter it sets and which operation it expects a clip to call.
// Ended() does nothing, as only its being called from a clip matters.
struct OpensAndCloses : Behaviour, IWaitsForClips {
  static void Describe(Description<OpensAndCloses>& d) {
    d.Base<Behaviour>().Fields<&OpensAndCloses::parameter>().Operations<&OpensAndCloses::Ended>();
  }
  // A field rather than a constant, so that a test can place the object with a parameter name that
  // its machine lacks.
  std::string parameter = "Open";
  void Ended() {}
  std::string_view DrivenParameter() const override { return parameter; }
  std::string_view EndOperation() const override { return "Ended"; }
};
/// These two have a field with the name of an object's own.
struct Dial : Behaviour {
  // On an object with a Dial, the plain name `turn` in a clip could mean this field or the
  // object's rotation. The test below expects the rotation.
  static void Describe(Description<Dial>& d) { d.Base<Behaviour>().Fields<&Dial::turn>(); }
  float turn = 0;
};
// Adds a second component with the inherited field `turn` to the same object, which makes the name
// ambiguous among components too.
struct SecondDial : Dial {
  static void Describe(Description<SecondDial>& d) { d.Base<Dial>(); }
};
ENGINE_REGISTER(MovedFigure, OpensAndCloses, Dial, SecondDial);

using AnimationClips = AnimationStage;

// The clip takes a second. Most values are checked in its middle. MovedFigure keeps the value _FadeLine of
// its material in `fade`.
TEST_F(AnimationClips, AnimateEveryKindOfValue) {
  // Numbers, vectors and colours are blended between keys, while pictures, whole numbers and
  // switches keep the value of the last key reached. At 0.5 s, picture has passed its key at 0.4
  // but not that at 0.8, so it is "red", and sheet still waits for its key at 0.9.
  Assets::AddText({{"m.tree", R"(+Machine
  state All clip=All
  clip All length=1
    Body colour.a 0=0 1=1
    Body place 0=0,10 0.5=10,20 1=0,0 ease=[inQuad out]
    Body picture 0=plain 0.4=red 0.8=blue
    Body sheet 0=0 0.9=3
    Body lit 0=no 0.5=yes
    Body _FadeLine 0=0,1 1=1,1
    Body pos 0=1,2 1=3,4
    Body turn 0=350 1=370
    Body scale 0=1 1=3
    Lamp active 0=no 0.5=yes
    Lamp+MovedFigure enabled 0=yes 0.5=no
    Lamp+MovedFigure colour 0=#ff000000 1=#0000ffff
)"}});
  // The depth of 9 is there to be preserved: the clip's keys for pos give only x and y.
  SceneObject& o = world.Place(
      "Bee +Animator machine=m\n  Body pos=0,0,9 +MovedFigure +Dial +SecondDial\n  Lamp +MovedFigure\n");
  auto& body = *o.Child("Body")->Get<MovedFigure>();
  SceneObject& lamp = *o.Child("Lamp");
  // The first step shows the pose at time 0 without advancing the clip, so the next step of 0.5
  // lands exactly in the middle. The changes are counted from here, as this first pose may notify
  // too.
  world.Step();
  EXPECT_FALSE(lamp.ActiveSelf());
  const int changes = body.changes;
  world.Step(0.5);
  EXPECT_NEAR(body.colour.a, 0.5, 1e-6);
  // The clip names only colour.a, so the other channels must keep their values.
  EXPECT_EQ(body.colour.r, 1);
  // This is exactly the middle key, where the first ease has ended and the second begins. The
  // result therefore doesn't depend on the shape of either ease.
  EXPECT_EQ(body.place, Vec2(10, 20));
  EXPECT_EQ(body.picture, "red");
  EXPECT_EQ(body.sheet, 0);
  EXPECT_TRUE(body.lit);
  EXPECT_EQ(body.fade, Vec4(0.5f, 1, 0, 0)) << "_FadeLine must be between 0,1 and 1,1";
  // In this step colour, place, picture and lit all get new values, yet Changed() may run only
  // once.
  EXPECT_EQ(body.changes, changes + 1) << "changing all fields must cause only one notification";
  const Transform& place = o.Child("Body")->GetTransform();
  EXPECT_EQ(place.LocalPosition(), Vec3(2, 3, 9)) << "a 2D position must not change the depth";
  // Angles are blended as plain numbers: halfway from 350 to 370 is 360. Going the short way round
  // or wrapping to 0 would give another result.
  EXPECT_NEAR(place.LocalAngles().z, 360, 1e-3);
  EXPECT_EQ(place.LocalScale(), Vec3(2));
  EXPECT_TRUE(lamp.Active());
  EXPECT_FALSE(lamp.Get<MovedFigure>()->IsEnabled());
  EXPECT_NEAR(lamp.Get<MovedFigure>()->colour.b, 0.5, 1e-6);
  // The clip is now at 1.5 s, past its end at 1 s, so the last keys must hold.
  world.Step(1), world.Step();
  EXPECT_EQ(body.picture, "blue");
  EXPECT_EQ(body.sheet, 3);
  const int rest = body.changes;
  world.Step(), world.Step();
  EXPECT_EQ(body.changes, rest) << "values that don't change must not be written again";
}

TEST_F(AnimationClips, AnimateTheMaterialOfACanvasImage) {
  // Needed for drawing and reading pixels, and must live until the screen has been read. The pixel
  // at 4,4 lies inside the image, which fills the canvas.
  const OffscreenGraphics graphics(8, 8);
  // The path "." is the object with the Animator itself. _Power is no field of Image but a uniform
  // of the shader, which shows it directly as the red channel.
  Assets::AddText({{"glow.tree", "+Material shader=fx/glow\n"},
                   {"fx/glow.glsl", "uniform float _Power;\nvec4 Shade() { return vec4(_Power, 0, 0, 1); }"},
                   {"m.tree", "+Machine\n  state Lit clip=Light\n  clip Light\n    . _Power 0=0 1=1\n"}});
  world.Place("Sheet at=fill +Canvas\n  Lamp at=fill +Image materials=[glow] +Animator machine=m\n");
  world.Step(), world.Step(1);
  EXPECT_EQ(Graphics::ReadScreen().At(4, 4), (Rgba{255, 0, 0}))
      << "after a second, _Power is 1, which is red";
}

TEST_F(AnimationClips, SkeletonsPlayClipsByName) {
  Log::Quiet(true);
  // The clip fly states no length, so it ends with its last key or event, at 0.5 s. Its event has
  // no path and is therefore called on the Bee, which is why the Bee needs a MovedFigure of its
  // own.
  Assets::AddText({{"bee.tree", R"(+SkeletonClips
  clip fly
    Body place 0=0,0 0.5=10,0
    Body picture 0=plain 0.25=blink
    event 0.5 Buzz
  clip sit length=2
    Body place 0=0,-5
)"}});
  SceneObject& o = world.Place("Bee +MovedFigure +Skeleton clips=bee\n  Body +MovedFigure\n");
  auto& bee = *o.Get<Skeleton>();
  auto& body = *o.Child("Body")->Get<MovedFigure>();
  buzzes = 0;
  EXPECT_EQ(bee.Play("sing"), 0) << "there is no such clip";
  EXPECT_EQ(bee.Play("fly"), 0.5f) << "Play must return the clip's length";

  // Set after Play, so it must also affect a clip that is already playing.
  bee.SetTimeScale(2);
  // The first step only shows the start. Then 0.125 s at double speed are 0.25 s of the clip, half
  // of its 0.5 s: place.x is halfway from 0 to 10, and picture has just reached its key at 0.25.
  world.Step(), world.Step(0.125);  // at double speed, this is the middle of the clip
  EXPECT_NEAR(body.place.x, 5, 1e-5);
  EXPECT_EQ(body.picture, "blink");
  EXPECT_TRUE(bee.State("fly").enabled);
  EXPECT_EQ(bee.State("fly").normalisedTime, 0.5f);
  EXPECT_EQ(bee.State("fly").speed, 2);
  EXPECT_FALSE(bee.State("sit").enabled);

  // The first of these steps runs far past the end, and the second shows that a finished clip
  // doesn't send its event again.
  world.Step(1), world.Step(1);
  EXPECT_EQ(buzzes, 1) << "the clip sends one event, at its end";
  EXPECT_FALSE(bee.State("fly").enabled);
  EXPECT_EQ(body.place.x, 10) << "a finished clip must leave its last pose";

  bee.Play("fly", /*loop=*/true);
  // The time scale is still 2, so a round of 0.5 s takes 0.25 s, and one second holds four.
  world.Step(), world.Step(1);  // four more rounds of 0.25 s
  EXPECT_EQ(buzzes, 1 + 4) << "one long frame must send the event of each loop that it contains";
}

TEST_F(AnimationClips, SkeletonsReturnToTheirSetupPose) {
  Assets::AddText({{"bee.tree", R"(+SkeletonClips
  clip fly
    Body place 0=0,0 0.5=10,0
  clip sit length=2
    Body place 0=0,-5
)"}});
  // The place 1,1 occurs in neither clip, so finding it again proves that the setup pose was
  // restored.
  SceneObject& o = world.Place("Bee +Skeleton clips=bee\n  Body +MovedFigure place=1,1\n");
  auto& bee = *o.Get<Skeleton>();
  auto& body = *o.Child("Body")->Get<MovedFigure>();

  bee.Play("fly", /*loop=*/true), world.Step(), world.Step(0.25);
  EXPECT_EQ(body.place, Vec2(5, 0));
  bee.Clear(), bee.SetupPose();
  EXPECT_EQ(body.place, Vec2(1, 1));
  // If the loop were still running, it would be at 1.25 s, the middle of its third round, and
  // place would be 5,0 again.
  world.Step(1);
  EXPECT_EQ(body.place, Vec2(1, 1)) << "Clear must have stopped the clip";

  bee.SetClearWhenOff(true);
  bee.Play("sit"), world.Step();
  EXPECT_EQ(body.place, Vec2(0, -5));
  // The step matters: a clip that had survived the switch would write 0,-5 again in it.
  o.SetActive(false), o.SetActive(true), world.Step();
  EXPECT_EQ(body.place, Vec2(1, 1)) << "switching the object off must reset the pose";
}

TEST_F(AnimationClips, SkeletonsWearSkinsByName) {
  Assets::AddText({{"bee.tree", R"(+SkeletonClips
  clip blink
    Body picture 0=closed-eyes
  skin red
    Body picture=red sheet=1
  skin blue
    Body picture=blue
)"}});
  SceneObject& o = world.Place("Bee +Skeleton clips=bee\n  Body +MovedFigure picture=plain sheet=0\n");
  auto& bee = *o.Get<Skeleton>();
  auto& body = *o.Child("Body")->Get<MovedFigure>();
  // The skin "default" isn't listed in the file, but it counts and comes first. It stands for the
  // values with which the objects were placed.
  EXPECT_EQ(bee.SkinCount(), 3) << "default, red and blue";
  EXPECT_EQ(bee.SkinName(0), "default");
  EXPECT_EQ(bee.SkinName(1), "red");

  // Only red sets sheet, to 1. Blue doesn't mention it, so it must fall back to the 0 from the
  // setup rather than keep the 1.
  bee.SetSkin("red"), bee.SetSkin("blue");
  EXPECT_EQ(body.picture, "blue");
  EXPECT_EQ(body.sheet, 0) << "the new skin must reset what only the old one has set";

  bee.Play("blink"), world.Step();
  EXPECT_EQ(body.picture, "closed-eyes");
  // The clip had replaced the skin's picture. Resetting must lead back to the skin's "blue", not
  // to the "plain" with which the body was placed.
  bee.Clear(), bee.SetupPose();
  EXPECT_EQ(body.picture, "blue") << "the setup pose must include the skin";

  bee.SetSkin("default");
  EXPECT_EQ(body.picture, "plain");
}

TEST_F(AnimationClips, WrongMachinesAreRefusedWithTheirLine) {
  struct {
    const char *lines, *mistake;
  } cases[] = {
      {"state A clip=Non", "m:2: unknown clip \"Non\""},
      {"state A\n    to B exit=1", "m:3: unknown state \"B\""},
      {"state A\n    to A when=Opne", "m:3: unknown parameter \"Opne\""},
      {"state A\n    to A", "m:3: expected a condition or an exit time, as in when=Open or exit=1"},
      {"bool Open\n  state A\n    to A when=Open=1", "m:4: Open is on or off: write Open or !Open"},
      {"int Stage\n  state A\n    to A when=Stage", "m:4: Stage is a number: compare it, as in Stage=1"},
      {"state A\n  state A", "m:3: duplicate name \"A\""},
      {"state A\n    +MovedFigure", "m:3: unknown state behaviour \"MovedFigure\""},
      {"stat A", "m:1: a machine needs a state"},
      {"state A\n  stat B", "m:3: unknown keyword \"stat\""},
      {"state A speed=-1", "m:2: a speed can't be below 0"},
      {"machine B\n    enter A when=X\n    state C\n  state A", "m:3: unknown parameter \"X\""},
      {"state A\n  clip B\n    Body place 0=0,0", "m:3: no state plays the clip B"},
      {"state A clip=B\n  clip B\n    event 1 /:Close",
       "m:4: expected a path relative to the object that plays the clip, got \"/\""},
      {"state A clip=B\n  clip B length=1\n    Body place 2=0,0",
       "m:4: a time is after the end of the clip \"B\""},
      {"state A clip=B\n  clip B\n    Body place 1=0,0 0=0,0", "m:4: keys must be in order of time"},
      {"state A clip=B\n  clip B\n    Body place 0=0,0 1=0,0 ease=[in out]",
       "m:4: expected one ease, or one for each interval between keys"},
      {"state A\n    to B exit=1\n  state B clip=B\n  clip B\n    Body place 0=0,0",
       "m:6: the start state A needs a clip that sets Body place; to keep the old value instead, write "
       "+Machine keep"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.lines);
    // The prefix indents only the first line of a case. Further lines must bring their own
    // indentation, or they would end up outside the machine.
    const Tree tree("m", std::string("+Machine\n  ") + c.lines + '\n');
    // Stays "none" if the machine is accepted, so that a missing refusal also fails the comparison
    // below.
    std::string mistake = "none";
    try {
      Resource::FromLine(tree.Lines()[0], tree);
    } catch (const ContentError& e) {
      mistake = e.what();
    }
    EXPECT_EQ(mistake, c.mistake);
  }
}

// MovedFigure has the fields place and colour and the operations Buzz() and Land(int). OpensAndCloses sets
// the parameter Open, and waits for a clip to call its operation Ended(). "+Machine keep" allows states that
// leave some of the animated values as they are.
TEST_F(AnimationClips, CheckAnimationReportsAllMistakesBetweenAMachineAndItsObjects) {
  Assets::AddText({{"m.tree", R"(+Machine keep
  bool Open
  state Closed clip=Out
    to Opened when=Open
  state Opened clip=In
    to Closed when=!Open
  clip In
    Boddy place 0=0,0
    Body plaice 0=0,0
    Body colour 0=red
    Body colour.z 0=1
    event 0.1 Ended
    event 0.1 Body:Sing
    event 0.1 Body:Buzz(1)
    event 0.1 Body:Land
    event 0.1 Body:Land(x)
    event 0.1 ..:Anything
  clip Out
    Body+Lamp place 0=0,0
    Body place.a 0=1
    .. scale 0=1
)"}});
  std::vector<std::string> mistakes;
  // Collects every mistake instead of stopping at the first, and clears the list so that the two
  // calls don't mix.
  auto check = [&](const char* text) {
    mistakes.clear();
    const auto root = Template(text);
    CheckAnimation(*root, [&](const std::string& mistake) { mistakes.push_back(mistake); });
    return mistakes;
  };
  // Each mistake begins with its line in m.tree. Wrong values come first, then wrong events.
  EXPECT_THAT(
      check("Box\n  Bee +OpensAndCloses +Animator machine=m\n    Body +MovedFigure\n"),
      testing::ElementsAre(
          "m.tree:8: Bee has no child \"Boddy\"", "m.tree:9: Body has no field \"plaice\"",
          "m.tree:10: expected a colour such as #RRGGBB or #RRGGBBAA, got \"red\"",
          "m.tree:19: Body+Lamp has no field \"place\"", "m.tree:20: place has no .a",
          "m.tree:13: Body has no operation \"Sing\"", "m.tree:14: Buzz takes no value",
          "m.tree:15: Land needs a value, as in Land(…)", "m.tree:16: expected a whole number, got \"x\"",
          "m.tree:17: Box has no operation \"Anything\"",
          "m.tree:6: Box/Bee OpensAndCloses waits for Ended, but the state Closed never calls it"));
  // Uses Contains, as the same machine reports its other mistakes here too. Bee is now the root,
  // so paths that begin with ".." have no parent to lead to.
  EXPECT_THAT(
      check("Bee +OpensAndCloses parameter=Opne +Animator machine=m\n  Body +MovedFigure\n"),
      testing::Contains(
          "m.tree:1: Bee OpensAndCloses sets the parameter \"Opne\", which this machine does not have"));
}

}  // namespace
}  // namespace Engine
