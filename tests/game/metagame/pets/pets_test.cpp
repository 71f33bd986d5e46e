// The pets' classes with the packed models and their state machine.
#include <gtest/gtest.h>

#include <set>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/render/skinned_renderer.h"
#include "game/core/service_locator.h"
#include "game/metagame/pets/pet_base.h"
#include "game/metagame/pets/pet_ui_display.h"

namespace QIV {
namespace {

using Backend::Data::PetData::PetId;
using Metagame::AnimationParameter;
using Metagame::GenericAnimationParameter;
using UI::PetUIDisplay;
using Environment = PetGraphicsTemplate::DisplayEnvironment;
namespace Parameters = Metagame::AnimationParameterExtension;

constexpr PetId cat{20}, dog{1}, bear{172}, petWithoutModel{5};  // the first three are in the table below

/// Pools of a few pets, a camera in perspective, and a screen.
class Pets : public testing::Test {
 protected:
  // The order matters: the content is opened before the small table is added to it, and the pools
  // have their table before they are registered. The tests never hand the pools to a display; they
  // give it just a pet and a screen.
  Pets() {
    Engine::OpenContent();
    Engine::Assets::AddText(
        {{"Few.tree",
          "+PetConfiguration defaultPetSprite=pets/cat\n"
          "  table unlockedAt=3 island=8\n"
          "    Pet20 kind=Cat level=0\n    Pet1 kind=Dog\n    Pet172 kind=Bear rarity=Mythic\n"}});
    world.Place(
        "Eye tag=MainCamera pos=3,20,-30 turn=35,20,0 +Camera fieldOfView=40 +TimeManager "
        "+DelayedEventCaller");
    pools = world.Place("Pets from=pets/Pools").Get<Metagame::PetGraphicsPools>();
    pools->Initialize(Engine::Load<PetConfiguration>("Few"));
    ServiceLocator::SetPetGraphicsPools(pools);
    screen = world
                 .Place(
                     "Screen at=fill +Canvas distance=10 +HitTest +UIContainer\n"
                     "  Top pos=0,480\n  Picture +Image\n"
                     "  Pet pos=200,-300 +PetUIDisplay petHolder=. petBasePosition=.\n")
                 .Get<Vexo::UIContainer>();
    screen->SetCamera(Engine::Camera::Main());
    display = screen->Object().Child("Pet")->Get<PetUIDisplay>();
  }

  // Material 1 of a model is its outline, so each model used here needs at least two materials.
  // The name must match a number that the material has.
  static float OutlineValue(const PetGraphicsTemplate& pet, const char* name) {
    return pet.Get<Engine::SkinnedRenderer>()->GetMaterial(1)->Number(
        Engine::Material::Id(name));  // of the outline
  }
  // The result only refers to the name of the state and does not own it, so it must not be kept
  // longer than the machine's states live.
  static std::string_view StateOf(const PetGraphicsTemplate& pet) {
    return pet.AnimationStateMachine()->State().name;
  }

  // The objects belong to the world, and the pointers below only refer to them. A test that
  // destroys the screen must not use `screen` or `display` afterwards.
  Engine::TestWorld world;
  Metagame::PetGraphicsPools* pools;
  Vexo::UIContainer* screen;
  PetUIDisplay* display;
};

TEST_F(Pets, TheTableHasEveryPetOnceWithAModelAndBeginsAsTheTutorialNeeds) {
  const auto all = Engine::Load<PetConfiguration>(PetConfiguration::path);
  std::set<PetId> ids;
  for (const auto& [id, pet] : all->Config()) {
    ids.insert(id);
    EXPECT_TRUE(pet.graphicsTemplate) << pet.name;
    EXPECT_EQ(pet.name, Backend::Data::PetData::PetIdExtension::ToTranslation(id));
  }
  EXPECT_EQ(std::ssize(ids), Backend::Data::PetData::PetIdNames::count);
  // The first two pets are those that the tutorial's player buys.
  EXPECT_EQ(all->Config()[0].Key, cat);
  // The first pet must be there from the start, at level 0. The second, pet 51, may need level 3
  // at most; a higher level in the table would break what the tutorial expects.
  EXPECT_EQ(all->Config()[0].Value.unlockLevel, 0);
  EXPECT_EQ(all->Config()[1].Key, PetId{51});
  EXPECT_LE(all->Config()[1].Value.unlockLevel, 3);
  // `None` stands for "no pet", which is also what a display reports after its screen has closed.
  // An entry for it in the table would make the two cases impossible to tell apart.
  EXPECT_FALSE(all->HasPet(PetId::None));
}

TEST_F(Pets, EachListedPetHasOneModelEvenIfItIsListedTwice) {
  constexpr PetId listedTwice{1}, listedOnce{20}, notListed{172};
  Engine::Assets::AddText(
      {{"Twice.tree", "+PetConfiguration\n  table\n    Pet1 level=4\n    Pet1 level=9\n    Pet20\n"}});
  auto& otherPools = *world.Place("Other from=pets/Pools").Get<Metagame::PetGraphicsPools>();
  otherPools.Initialize(Engine::Load<PetConfiguration>("Twice"));

  std::vector<PetGraphicsTemplate*> models;
  // Nothing has been spawned yet, so the models still wait in their pools. Inactive ones are
  // counted too, or waiting models could be missed. Three entries for two different pets must give
  // 2 models, not 3.
  otherPools.Object().FindAllInSubtree(models, /*inactiveToo=*/true);
  EXPECT_EQ(models.size(), 2u);
  EXPECT_EQ(otherPools.Configuration().GetPetConfig(listedTwice).unlockLevel, 4)
      << "the first of two entries must count";
  EXPECT_TRUE(otherPools.Spawn(listedOnce));
  // Pet 172 is in the table of the fixture but not in this one, so these pools must answer with
  // null and not look elsewhere.
  EXPECT_FALSE(otherPools.Spawn(notListed));
}

TEST_F(Pets, PoolsKeepTheTableThatTheyGetFirst) {
  Engine::Assets::AddText({{"OnlyPet20.tree", "+PetConfiguration\n  table\n    Pet20\n"},
                           {"OnlyPet1.tree", "+PetConfiguration\n  table\n    Pet1\n"}});
  auto& otherPools = *world.Place("Other from=pets/Pools").Get<Metagame::PetGraphicsPools>();
  // Asking too early is allowed: the answer is null, and the pools can still be initialized
  // afterwards.
  EXPECT_FALSE(otherPools.Spawn(PetId{20})) << "without a table, there are no models";

  otherPools.Initialize(Engine::Load<PetConfiguration>("OnlyPet20"));
  // The second call must change nothing. Pet 20 from the first table stays available, and pet 1
  // from the second never becomes so.
  otherPools.Initialize(Engine::Load<PetConfiguration>("OnlyPet1"));
  EXPECT_TRUE(otherPools.Spawn(PetId{20}));
  EXPECT_FALSE(otherPools.Spawn(PetId{1}));
}

// A parameter is a trigger, which starts a motion that ends by itself, or a switch (bool), whose motion lasts
// until it is off. A few motions last until another parameter ends them.
TEST_F(Pets, EachParameterLeadsToItsMotionAndBackToIdle) {
  using enum AnimationParameter;
  // Each row names the parameter that starts a motion and the state it must lead to. `end` is
  // filled in only for motions that need a second parameter. `pet` matters where pets differ:
  // breathe_tapped_B makes the cat stretch but the dog chase its tail.
  const struct {
    AnimationParameter start;
    const char* state;
    AnimationParameter end = none;  // if the motion needs one
    PetId pet = cat;
  } cases[] = {{breathe_lookAround, "LookAround"},
               {breathe_turnAround, "TurnAround"},
               {breathe_tapped_A, "Giggle"},
               {force_tapped_A, "Giggle"},
               {breathe_tapped_B, "Stretch"},
               {breathe_tapped_B, "ChaseTail", none, dog},
               {force_tapped_B, "Drum", none, bear},
               {onBack_enter, "RollEnter", onBack_exit},
               {walk_fwd, "Walk"},
               {breathe_Sway, "Sway"},
               {jig_loop, "Jig"},
               {welcomeBack_wave, "WaveEnter"},
               {welcomeBack_wave_instant, "WaveOnce"},
               {welcomeBack_instant, "Celebrate"},
               {feeding_enter, "FeedEnter", feeding_exit},
               {shooter_goodHit, "Cheer"},
               {shooter_nose_boop, "Boop"},
               {shooter_look_up, "LookUp"},
               {shooter_jumpIn, "JumpIn"},
               {sleeping, "Sleep"},
               {scared_sky, "Duck"},
               {scared_med, "Tremble"},
               {ufo_abduct, "Paddle"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.state);
    PetGraphicsTemplate& pet = *pools->Spawn(c.pet);
    Engine::Animator& machine = *pet.AnimationStateMachine();
    Parameters::TriggerAnimation(c.start, machine);
    // The first 0.2 seconds are enough to enter the state but not to finish it. The 4 seconds
    // after the check are longer than any motion here that ends by itself.
    world.Play(0.2, 0.1);
    EXPECT_EQ(StateOf(pet), c.state);
    world.Play(4, 0.1);
    // For example, onBack_enter has onBack_exit as its end, so after 4 seconds the pet must still
    // be out of "Idle". shooter_goodHit has no end, so if it is a trigger, the pet must be back in
    // "Idle" by then.
    const bool endsByItself = Parameters::IsTrigger(c.start) && c.end == none;
    EXPECT_EQ(StateOf(pet) == "Idle", endsByItself);

    // Ends the other motions.
    if (Parameters::IsBool(c.start)) machine.Set(Parameters::ToGCFreeString(c.start), false);
    // Rows without an end pass `none` here, which must not start anything. A switch has already
    // been turned off above, and a motion that ended by itself is simply idle for 3 more seconds.
    Parameters::TriggerAnimation(c.end, machine);
    world.Play(3, 0.1);
    EXPECT_EQ(StateOf(pet), "Idle");
    EXPECT_FALSE(pet.Object().Child("Bowl")->Active()) << "only a pet that is fed has a bowl";
    // The pool hands the same model out again, so a later row with this pet may get it. That is
    // why it is returned only after it is idle.
    pet.Despawn();
  }
}

// The function keeps track of the pose through its second argument. Entering sets `onBack` to
// true, a tap leaves it alone, and the next turn, sway or roll gives onBack_exit and sets it to
// false. Callers must therefore pass the same variable each time, one for each pet.
TEST_F(Pets, APetOnItsBackGetsUpInsteadOfTurningOrSwaying) {
  using enum GenericAnimationParameter;
  for (const auto motion : {OnBackEnterExit, TurnAround, Sway}) {
    bool onBack = false;  // GetAnimationParameter also changes this
    EXPECT_EQ(Parameters::GetAnimationParameter(OnBackEnterExit, onBack), AnimationParameter::onBack_enter);
    EXPECT_EQ(Parameters::GetAnimationParameter(TappedA, onBack), AnimationParameter::breathe_tapped_A)
        << "a tapped pet must react as usual, and stay on its back";
    EXPECT_EQ(Parameters::GetAnimationParameter(motion, onBack), AnimationParameter::onBack_exit);
    EXPECT_FALSE(onBack);
  }
}

// Tables with random motions must not contain these two, which only other code starts.
TEST_F(Pets, WalkAndJigAreNoRandomMotions) {
  bool onBack = false;
  // Both motions are refused with an exception instead of a harmless default, so a table that
  // lists one of them fails as soon as it is drawn.
  for (const auto motion : {GenericAnimationParameter::Walk, GenericAnimationParameter::Jig})
    EXPECT_THROW(Parameters::GetAnimationParameter(motion, onBack), std::logic_error);
}

/// A pet whose only random animation is to roll onto its back and up again.
struct RollingPet : PetBase {
  static void Describe(Engine::Description<RollingPet>& d) { d.Base<PetBase>(); }
  // Replaces the animator and the table that the base class works with. The base gets a pointer to
  // this component's own `table`, so the table lives exactly as long as the pet that reads it.
  void Take(Engine::Animator* machine) { animator = machine, randomAnimationProbabilities = &table; }
  Metagame::PetAnimationSettings::PetAnimationProbabilityRange table{
      {{GenericAnimationParameter::OnBackEnterExit}}};
};

TEST_F(Pets, AnIdlePetStartsTheAnimationsOfItsTable) {
  PetGraphicsTemplate& model = *pools->Spawn(cat);
  // The table of a RollingPet has only one animation: the pet rolls onto its back, and gets up again.
  world.Place("Holder").Add<RollingPet>().Take(model.AnimationStateMachine());
  std::vector<std::string_view> seen;
  // Only changes of state are noted, so a state that lasts for many frames appears once. The loop
  // stops at the fourth state or after 1200 frames; in the latter case the list is too short and
  // the comparison fails. The return to "Idle" is therefore not part of the list.
  for (int frame = 0; frame < 1200 && seen.size() < 4; ++frame) {
    world.Step();
    if (seen.empty() || seen.back() != StateOf(model)) seen.push_back(StateOf(model));
  }
  EXPECT_EQ(seen, (std::vector<std::string_view>{"Idle", "RollEnter", "OnBack", "RollExit"}));
}

TEST_F(Pets, AHoveringPetKeepsItsHeightWhenMotionsAreMixed) {
  PetGraphicsTemplate& pet = *pools->Spawn(bear);
  constexpr float hoverHeight = 0.2f, bobbing = 0.06f;
  // The first 30 frames show the hovering alone, and from frame 30 on another motion is blended
  // in. In every frame the height must stay between 0.14 and 0.26. A blend that lost part of the
  // hovering would let the pet sink below that. The assertion stops at the first bad frame, since
  // the following ones would only repeat it.
  for (int frame = 0; frame < 120; ++frame) {
    if (frame == 30)
      Parameters::TriggerAnimation(AnimationParameter::breathe_lookAround, *pet.AnimationStateMachine());
    world.Step();
    const float height = pet.Object().Find("Bones/Root")->GetTransform().LocalPosition().y;
    ASSERT_NEAR(height, hoverHeight, bobbing) << "in frame " << frame;
  }
}

// All models of one pet share one copy of the loaded material. So what changes the copy is seen on all of
// them.
TEST_F(Pets, TheShopsShadingAffectsAllModelsOfAPetUntilTheShadedOneIsReturned) {
  // The three models are taken before anything is shaded. The second cat shows whether a change
  // reaches its whole kind, and the dog whether it stays within that kind.
  PetGraphicsTemplate &shaded = *pools->Spawn(cat), &sameKind = *pools->Spawn(cat),
                      &otherKind = *pools->Spawn(dog);
  constexpr float fullStrength = 0.67f;
  constexpr float upperEnd = 0.8f;  // the shop's list ends here, and nothing of a pet is drawn above

  // The shop shows locked pets shaded and without motion.
  shaded.SetupForEnvironment(Environment::PetList, /*sortingLayerId=*/0, /*sortingOrder=*/0,
                             {.upper = upperEnd, .lower = 0.1f}, PetShadowing::LockedShadowing);
  world.Play(0.1);
  EXPECT_EQ(StateOf(shaded), "Pose");
  EXPECT_FALSE(shaded.AnimationStateMachine()->IsEnabled());
  // This reads the model that was not set up itself, which proves that both cats draw with the
  // same copy.
  EXPECT_FLOAT_EQ(OutlineValue(sameKind, "_shadowing"), fullStrength);
  EXPECT_FLOAT_EQ(OutlineValue(sameKind, "_UpperEnd"), upperEnd);
  EXPECT_EQ(OutlineValue(otherKind, "_shadowing"), 0);
  const auto loadedMaterial = Engine::Load<Engine::Material>("pets/Outline");
  EXPECT_EQ(loadedMaterial->Number(Engine::Material::Id("_UpperEnd")), 1) << "only the copy may change";

  shaded.Despawn();
  // Returning the shaded model resets the shared copy: no shading, and an upper end of 1, which
  // cuts nothing off. Without this, the cat that is still in use would stay dark and cut.
  EXPECT_EQ(OutlineValue(sameKind, "_shadowing"), 0);
  EXPECT_EQ(OutlineValue(sameKind, "_UpperEnd"), 1);

  // This model was never set up for the shop's list, so its upper end of 0.8 must not survive when
  // its materials are replaced. New instances start from 1 again.
  sameKind.SetMaterialsForPetList({.upper = upperEnd});
  sameKind.SetMaterialInstances(sameKind.Materials());
  EXPECT_EQ(OutlineValue(sameKind, "_UpperEnd"), 1) << "outside the shop, new materials must not be cut off";
}

TEST_F(Pets, AModelThatWasShadedMovesAgainWhenItIsReused) {
  PetGraphicsTemplate& model = *pools->Spawn(dog);
  model.SetupForEnvironment(Environment::PetList, /*sortingLayerId=*/0, /*sortingOrder=*/0, {},
                            PetShadowing::UnlockedShadowing);
  model.Despawn();
  // Without this check the test could pass with a fresh model, which has never been shaded and so
  // proves nothing about the reuse.
  ASSERT_EQ(pools->Spawn(dog), &model) << "the pool must return the same model";
  world.Play(0.1);
  EXPECT_TRUE(model.AnimationStateMachine()->IsEnabled());
  EXPECT_EQ(StateOf(model), "Idle");
}

TEST_F(Pets, SparksAreDrawnInTheOrderOfTheScreenThatShowsThePet) {
  PetGraphicsTemplate& pet = *pools->Spawn(bear);
  const auto& sparks = *pet.Object().Child("Sparks")->Get<Engine::Renderer>();
  // The order set in the model is noted before any setup, because a screen's order is added to it:
  // with 100 for the screen, the sparks must end at `ownOrder` + 100, and so stay in place
  // relative to the other parts of the pet.
  const int ownOrder = sparks.Order();
  constexpr int layerOfScreen = 3, orderOfScreen = 100;
  pet.SetupForEnvironment(Environment::GenericUI, layerOfScreen, orderOfScreen);
  EXPECT_EQ(sparks.Order(), ownOrder + orderOfScreen);
  EXPECT_EQ(sparks.SortingLayer(), layerOfScreen);
  EXPECT_FALSE(pet.Object().Child("Shadow")->Active());
  // Going back to the island must restore the model's own order instead of adding to the last one,
  // and must show the shadow again, which a screen hides.
  pet.SetupForEnvironment(Environment::Island);
  EXPECT_EQ(sparks.Order(), ownOrder);
  EXPECT_TRUE(sparks.Object().Active() && pet.Object().Child("Shadow")->Active());
}

TEST_F(Pets, ADisplayShowsItsPetOnceTheScreenHasOpened) {
  display->Initialize(cat, *screen);
  world.Play(0.45);
  EXPECT_FALSE(display->Model()) << "the screen takes half a second to open";
  // Together with the 0.45 seconds above this makes 0.7, safely after the half second that the
  // screen needs to open.
  world.Play(0.25);
  PetGraphicsTemplate* model = display->Model();
  ASSERT_TRUE(model);
  EXPECT_EQ(model->CurrentDisplayEnvironment(), Environment::GenericUI);
  constexpr float sizeFactor = 0.75f;  // of a display that sets none
  // The size on the screen is a product: the display's factor of 0.75 times the factor that the
  // model brings along.
  EXPECT_FLOAT_EQ(model->GetTransform().LocalScale().x, sizeFactor * model->UIScalingFactor());

  // On the screen, the model is where its display is, but one unit closer to the camera.
  const Engine::Camera& camera = *Engine::Camera::Main();
  const Engine::Vec3 modelOnScreen = camera.WorldToScreen(model->GetTransform().Position()),
                     displayOnScreen = camera.WorldToScreen(display->GetTransform().Position());
  // The third component is the depth as the camera sees it, so one unit less means closer. The
  // small distance allowed covers all three components at once.
  EXPECT_LT(glm::distance(modelOnScreen, displayOnScreen - Engine::Vec3(0, 0, 1)), 0.05f);
}

TEST_F(Pets, AClosingScreenShrinksItsPetAndReturnsTheModelToItsPool) {
  display->Initialize(cat, *screen);
  world.Play(0.7);
  PetGraphicsTemplate* model = display->Model();
  ASSERT_TRUE(model);
  const float size = model->GetTransform().LocalScale().x;

  // The test calls the listeners in the order of a real closing: OnClose starts the shrinking, and
  // OnClosed follows once it is over. Half a second is needed, so after 0.25 seconds the size is
  // about a half, give or take a frame. At 0.55 seconds it is done, and the display lets go of its
  // pet.
  screen->OnClose.CallListeners(screen);
  world.Play(0.25);  // half of the time that it takes to shrink
  EXPECT_NEAR(model->GetTransform().LocalScale().x, size / 2, 0.06f);
  world.Play(0.3);
  screen->OnClosed.CallListeners(screen);
  EXPECT_EQ(display->CurrentPetId(), PetId::None);

  // One point tests position, rotation and size together. With the feet at (1, 2, 3), a point one
  // unit up in the model lands on (1, 3, 3) only if nothing of the screen's tilt or of the
  // shrinking is left.
  const Engine::Vec3 feet(1, 2, 3), oneUnitAboveFeet(1, 3, 3);
  ASSERT_EQ(pools->Spawn(cat, feet), model) << "the pool must have the model back";
  EXPECT_LT(glm::distance(model->GetTransform().PointToWorld({0, 1, 0}), oneUnitAboveFeet), 1e-3f)
      << "the model must stand upright and have its full size again";
}

TEST_F(Pets, APetWithAFixedHeightLooksEquallyTallWithEveryCamera) {
  constexpr float height = 600, heightOfCanvas = 1920, heightOfModel = 2;  // the last in units of the world
  auto& sized = *world
                     .Place("Feet size=1,1 +PetUIDisplay petHolder=. petBasePosition=. height=" +
                            std::to_string(height) + " sizeFactor=1 rotationFixDegrees=0")
                     .Get<PetUIDisplay>();
  sized.Object().SetParent(&screen->Object(), false);
  sized.Initialize(cat, *screen);
  Engine::Camera& camera = *Engine::Camera::Main();
  // The camera changes while the pet is on show, so the display must adapt the size of a model
  // that it already has. The first 0.7 seconds also cover the opening of the screen.
  for (const float fieldOfView : {40.f, 70.f, 0.f}) {  // 0: a camera without perspective
    camera.SetFieldOfView(fieldOfView);
    world.Play(0.7);
    const Engine::Transform& model = sized.Model()->GetTransform();
    const float top = camera.WorldToViewport(model.PointToWorld({0, heightOfModel, 0})).y,
                bottom = camera.WorldToViewport(model.Position()).y;  // from 0 to 1
    const float sizeOfThisPet = sized.Model()->UIScalingFactor();     // content can make a pet taller
    // Viewport heights run from 0 to 1, so times 1920 they are units of the canvas. A pet with a
    // factor of 1 must cover 600 of them, or 0.3125 of the screen, with an error of at most 1.
    EXPECT_NEAR((top - bottom) * heightOfCanvas, height * sizeOfThisPet, 1) << fieldOfView;
  }
}

// One display shows three pets in turn. What was asked for one of them, sleep or shading, must end
// with Clear and not pass to the next.
TEST_F(Pets, TheNextPetOfADisplayIsNeitherAsleepNorShaded) {
  display->Initialize(cat, *screen, {.sleepingPet = true});
  world.Play(1);
  EXPECT_EQ(StateOf(*display->Model()), "Sleep");
  display->Clear();

  Engine::SceneObject* top = screen->Object().Child("Top");  // at three quarters of the screen's height
  display->Initialize(dog, *screen, {.topViewPortPosition = top});
  // The shading is requested before the screen has opened, so there is no model yet. The display
  // must remember the request and apply it when the model arrives.
  display->ToggleShadowing(PetShadowing::LockedShadowing);
  world.Play(1);
  EXPECT_EQ(StateOf(*display->Model()), "Pose") << "a shaded pet must not move";
  // `Top` lies 480 above the middle of a canvas that is 1920 high: 0.5 + 480 / 1920 = 0.75.
  EXPECT_NEAR(OutlineValue(*display->Model(), "_UpperEnd"), 0.75f, 0.01f)
      << "nothing may be drawn above `top`";
  display->Clear();

  display->Initialize(cat, *screen, {.topViewPortPosition = top});
  world.Play(1);
  EXPECT_EQ(StateOf(*display->Model()), "Idle") << "the next pet must move again";
}

TEST_F(Pets, HidingOrDestroyingAScreenHidesItsPetToo) {
  display->Initialize(cat, *screen);
  world.Play(1);
  // The model is noted here because the display can't be asked for it once the screen is
  // destroyed. The reference stays usable, since destroying the screen only hides the model and
  // does not destroy it.
  const Engine::SceneObject& model = display->Model()->Object();
  screen->Object().SetActive(false);
  // No frame is played before this check, so hiding must take effect at once. Showing the pet
  // again may take a moment.
  EXPECT_FALSE(model.Active());
  screen->Object().SetActive(true);
  world.Play(0.2);
  EXPECT_TRUE(model.Active());
  Engine::Destroy(&screen->Object());
  EXPECT_FALSE(model.Active());
}

TEST_F(Pets, WithoutAModelADisplayShowsTheDefaultPicture) {
  auto* picture = screen->Object().Child("Picture")->Get<Engine::Image>();
  display->Initialize(cat, *screen, {.fallbackImage = picture});
  EXPECT_FALSE(picture->IsEnabled());
  // The second pet replaces the first without Clear in between. Pet 5 is not in the table, so the
  // display must drop the cat and turn the picture on, which stays off for a pet with a model.
  display->Initialize(petWithoutModel, *screen, {.fallbackImage = picture});
  world.Play(1);
  EXPECT_TRUE(picture->IsEnabled());
  EXPECT_FALSE(display->Model());
}

}  // namespace
}  // namespace QIV
