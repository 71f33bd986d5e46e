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

constexpr PetId sprout{20}, biscuit{1}, crumble{172}, unlisted{5};

/// Pools of a few pets, a camera in perspective, and a screen.
class Pets : public testing::Test {
 protected:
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

  static float OutlineValue(const PetGraphicsTemplate& pet, const char* name) {
    return pet.Get<Engine::SkinnedRenderer>()->GetMaterial(1)->Number(
        Engine::Material::Id(name));  // of the outline
  }
  static std::string_view StateOf(const PetGraphicsTemplate& pet) {
    return pet.AnimationStateMachine()->State().name;
  }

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
  EXPECT_EQ(all->Config()[0].Key, sprout);
  EXPECT_EQ(all->Config()[0].Value.unlockLevel, 0);
  EXPECT_EQ(all->Config()[1].Key, PetId{51});
  EXPECT_LE(all->Config()[1].Value.unlockLevel, 3);
  EXPECT_FALSE(all->HasPet(PetId::None));
}

TEST_F(Pets, APetListedTwiceGetsOnePoolAndAnUnlistedOneNoModel) {
  Engine::Assets::AddText(
      {{"Twice.tree", "+PetConfiguration\n  table\n    Pet1 level=4\n    Pet1 level=9\n    Pet20\n"}});
  auto& other = *world.Place("Other from=pets/Pools").Get<Metagame::PetGraphicsPools>();
  EXPECT_FALSE(other.Spawn(biscuit)) << "Spawn must return nothing before Initialize";
  other.Initialize(Engine::Load<PetConfiguration>("Twice"));
  other.Initialize(Engine::Load<PetConfiguration>("Few"));  // has all three pets, but comes too late
  EXPECT_EQ(other.Configuration().GetPetConfig(biscuit).unlockLevel, 4)
      << "the first of two entries must count, and a second Initialize must change nothing";
  EXPECT_TRUE(other.Spawn(sprout));
  EXPECT_FALSE(other.Spawn(crumble));
  EXPECT_EQ(other.Object().Children().size(), 3u)
      << "besides the holders, there must be only one model of each pet";
}

TEST_F(Pets, EachParameterLeadsToItsMotionAndBackToIdle) {
  using enum AnimationParameter;
  const struct {
    AnimationParameter start;
    const char* state;
    AnimationParameter end = none;
    PetId pet = sprout;
  } cases[] = {{breathe_lookAround, "LookAround"},
               {breathe_turnAround, "TurnAround"},
               {breathe_tapped_A, "Giggle"},
               {force_tapped_A, "Giggle"},
               {breathe_tapped_B, "Stretch"},
               {breathe_tapped_B, "ChaseTail", none, biscuit},
               {force_tapped_B, "Drum", none, crumble},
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
    world.Play(0.2, 0.1);
    EXPECT_EQ(StateOf(pet), c.state);
    world.Play(4, 0.1);
    EXPECT_EQ(StateOf(pet) == "Idle", Parameters::IsTrigger(c.start) && c.end == none);
    if (Parameters::IsBool(c.start)) machine.Set(Parameters::ToGCFreeString(c.start), false);
    Parameters::TriggerAnimation(c.end, machine);
    world.Play(3, 0.1);
    EXPECT_EQ(StateOf(pet), "Idle");
    EXPECT_FALSE(pet.Object().Child("Bowl")->Active());
    pet.Despawn();
  }
}

TEST_F(Pets, OneOnItsBackGetsUpInsteadOfTurningOrSwaying) {
  using enum GenericAnimationParameter;
  for (const auto getsUp : {OnBackEnterExit, TurnAround, Sway}) {
    bool onBack = false;  // GetAnimationParameter also changes this
    EXPECT_EQ(Parameters::GetAnimationParameter(OnBackEnterExit, onBack), AnimationParameter::onBack_enter);
    EXPECT_EQ(Parameters::GetAnimationParameter(TappedA, onBack), AnimationParameter::breathe_tapped_A);
    EXPECT_EQ(Parameters::GetAnimationParameter(getsUp, onBack), AnimationParameter::onBack_exit);
    EXPECT_FALSE(onBack);
  }
  bool onBack = false;
  EXPECT_THROW(Parameters::GetAnimationParameter(Walk, onBack), std::logic_error);
}

/// A pet whose only random animation is to roll onto its back and up again.
struct RollingPet : PetBase {
  static void Describe(Engine::Description<RollingPet>& d) { d.Base<PetBase>(); }
  void Take(Engine::Animator* machine) { animator = machine, randomAnimationProbabilities = &table; }
  Metagame::PetAnimationSettings::PetAnimationProbabilityRange table{
      {{GenericAnimationParameter::OnBackEnterExit}}};
};

TEST_F(Pets, AnIdlePetStartsTheAnimationsOfItsTable) {
  PetGraphicsTemplate& model = *pools->Spawn(sprout);
  // The table of a RollingPet has only one animation: the pet rolls onto its back, and gets up again.
  world.Place("Holder").Add<RollingPet>().Take(model.AnimationStateMachine());
  std::vector<std::string_view> seen;
  for (int frame = 0; frame < 1200 && seen.size() < 4; ++frame) {
    world.Step();
    if (seen.empty() || seen.back() != StateOf(model)) seen.push_back(StateOf(model));
  }
  EXPECT_EQ(seen, (std::vector<std::string_view>{"Idle", "RollEnter", "OnBack", "RollExit"}));
}

TEST_F(Pets, AHoveringPetKeepsItsHeightWhenMotionsAreMixed) {
  PetGraphicsTemplate& pet = *pools->Spawn(crumble);
  constexpr float hoverHeight = 0.2f, bobbing = 0.06f;
  for (int frame = 0; frame < 120; ++frame) {
    if (frame == 30)
      Parameters::TriggerAnimation(AnimationParameter::breathe_lookAround, *pet.AnimationStateMachine());
    world.Step();
    const float height = pet.Object().Find("Bones/Root")->GetTransform().LocalPosition().y;
    ASSERT_NEAR(height, hoverHeight, bobbing) << "in frame " << frame;
  }
}

TEST_F(Pets, ShadingAffectsAllModelsOfAPetUntilTheShadedOneIsReturned) {
  PetGraphicsTemplate &first = *pools->Spawn(sprout), &second = *pools->Spawn(sprout),
                      &dog = *pools->Spawn(biscuit);
  // The shop shows locked pets still and shaded. The models of one pet share a material.
  first.SetupForEnvironment(Environment::PetList, 0, 0, {0.8f, 0.1f}, PetShadowing::LockedShadowing);
  world.Play(0.1);
  EXPECT_EQ(StateOf(first), "Pose");
  EXPECT_FALSE(first.AnimationStateMachine()->IsEnabled());
  // 0.67 is the strength of all shading, and 0.8 the height at which this one ends.
  EXPECT_FLOAT_EQ(OutlineValue(second, "_shadowing"), 0.67f);
  EXPECT_FLOAT_EQ(OutlineValue(second, "_UpperEnd"), 0.8f);
  EXPECT_EQ(OutlineValue(dog, "_shadowing"), 0) << "another pet must not be shaded";
  EXPECT_EQ(Engine::Load<Engine::Material>("pets/Outline")->Number(Engine::Material::Id("_UpperEnd")), 1);

  first.Despawn();
  EXPECT_EQ(OutlineValue(second, "_shadowing"), 0);
  EXPECT_EQ(OutlineValue(second, "_UpperEnd"), 1);

  dog.SetupForEnvironment(Environment::PetList, 0, 0, {}, PetShadowing::UnlockedShadowing);
  dog.Despawn();
  ASSERT_EQ(pools->Spawn(biscuit), &dog) << "the pool must return the same model";
  world.Play(0.1);
  EXPECT_TRUE(dog.AnimationStateMachine()->IsEnabled());
  EXPECT_EQ(StateOf(dog), "Idle");
}

TEST_F(Pets, SparksAreDrawnInTheOrderOfTheScreenThatShowsThePet) {
  PetGraphicsTemplate& pet = *pools->Spawn(crumble);
  const auto& sparks = *pet.Object().Child("Sparks")->Get<Engine::Renderer>();
  const int ownOrder = sparks.Order();
  constexpr int layerOfScreen = 3, orderOfScreen = 100;
  pet.SetupForEnvironment(Environment::GenericUI, layerOfScreen, orderOfScreen);
  EXPECT_EQ(sparks.Order(), ownOrder + orderOfScreen);
  EXPECT_EQ(sparks.SortingLayer(), layerOfScreen);
  EXPECT_FALSE(pet.Object().Child("Shadow")->Active());
  pet.SetupForEnvironment(Environment::Island);
  EXPECT_EQ(sparks.Order(), ownOrder);
  EXPECT_TRUE(sparks.Object().Active() && pet.Object().Child("Shadow")->Active());
}

TEST_F(Pets, ADisplayShowsItsPetAndShrinksItWhenTheScreenCloses) {
  display->Initialize(sprout, *screen);
  world.Play(0.45);
  EXPECT_FALSE(display->Model()) << "the pet must wait until the screen has opened";
  world.Play(0.25);
  PetGraphicsTemplate* model = display->Model();
  ASSERT_TRUE(model);
  EXPECT_EQ(model->CurrentDisplayEnvironment(), Environment::GenericUI);
  constexpr float sizeFactor = 0.75f;  // of a display that sets none
  const float size = sizeFactor * model->UIScalingFactor();
  EXPECT_FLOAT_EQ(model->GetTransform().LocalScale().x, size);
  // The model stands one unit closer to the camera than its display.
  const Engine::Camera& eye = *Engine::Camera::Main();
  EXPECT_LT(glm::distance(eye.WorldToScreen(model->GetTransform().Position()) + Engine::Vec3(0, 0, 1),
                          eye.WorldToScreen(display->GetTransform().Position())),
            0.05f);

  screen->OnClose.CallListeners(screen);
  world.Play(0.25);  // half of the time that it takes to shrink
  EXPECT_NEAR(model->GetTransform().LocalScale().x, size / 2, 0.06f);
  world.Play(0.3);
  screen->OnClosed.CallListeners(screen);
  EXPECT_EQ(display->CurrentPetId(), PetId::None);
  ASSERT_EQ(pools->Spawn(sprout, {1, 2, 3}), model) << "a closing display must return the model to its pool";
  EXPECT_LT(glm::distance(model->GetTransform().PointToWorld({0, 1, 0}), Engine::Vec3(1, 3, 3)), 1e-3f);
}

TEST_F(Pets, APetWithAFixedHeightLooksEquallyTallWithEveryCamera) {
  auto& sized = *world
                     .Place(
                         "Feet size=1,1 +PetUIDisplay petHolder=. petBasePosition=. height=600 sizeFactor=1 "
                         "rotationFixDegrees=0")
                     .Get<PetUIDisplay>();
  sized.Object().SetParent(&screen->Object(), false);
  sized.Initialize(sprout, *screen);
  Engine::Camera& eye = *Engine::Camera::Main();
  for (const float fieldOfView : {40.f, 70.f, 0.f}) {  // 0: a camera without perspective
    eye.SetFieldOfView(fieldOfView);
    world.Play(0.7);
    const Engine::Transform& model = sized.Model()->GetTransform();
    // A model is 2 units tall.
    const float covered =
        eye.WorldToViewport(model.PointToWorld({0, 2, 0})).y - eye.WorldToViewport(model.Position()).y;
    EXPECT_NEAR(covered * 1920 /* the canvas's height */, 600 * sized.Model()->UIScalingFactor(), 1)
        << fieldOfView;
  }
}

TEST_F(Pets, TheNextPetOfADisplayIsNeitherAsleepNorShaded) {
  display->Initialize(sprout, *screen, {.sleepingPet = true});
  world.Play(1);
  EXPECT_EQ(StateOf(*display->Model()), "Sleep");
  display->Clear();

  Engine::SceneObject* top = screen->Object().Child("Top");
  display->Initialize(biscuit, *screen, {.topViewPortPosition = top});
  display->ToggleShadowing(PetShadowing::LockedShadowing);
  world.Play(1);
  EXPECT_EQ(StateOf(*display->Model()), "Pose");
  EXPECT_NEAR(OutlineValue(*display->Model(), "_UpperEnd"), 0.75f, 0.01f)
      << "the shading must end at `top`, which is at three quarters of the screen's height";
  display->Clear();

  display->Initialize(sprout, *screen, {.topViewPortPosition = top});
  world.Play(1);
  EXPECT_EQ(StateOf(*display->Model()), "Idle");
}

TEST_F(Pets, HidingOrDestroyingAScreenHidesItsPetToo) {
  display->Initialize(sprout, *screen);
  world.Play(1);
  const Engine::SceneObject& model = display->Model()->Object();
  screen->Object().SetActive(false);
  EXPECT_FALSE(model.Active());
  screen->Object().SetActive(true);
  world.Play(0.2);
  EXPECT_TRUE(model.Active());
  Engine::Destroy(&screen->Object());
  EXPECT_FALSE(model.Active());
}

TEST_F(Pets, WithoutAModelADisplayShowsTheDefaultPicture) {
  auto* picture = screen->Object().Child("Picture")->Get<Engine::Image>();
  display->Initialize(sprout, *screen, {.fallbackImage = picture});
  EXPECT_FALSE(picture->IsEnabled());
  display->Initialize(unlisted, *screen, {.fallbackImage = picture});
  world.Play(1);
  EXPECT_TRUE(picture->IsEnabled());
  EXPECT_FALSE(display->Model());
}

}  // namespace
}  // namespace QIV
