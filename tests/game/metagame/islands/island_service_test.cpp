// Life on the island, in the whole game: in the end the camera must always rest and input be free.
#include <set>

#include "engine/describe/json.h"
#include "game/metagame/islands/color_tint_applier_view.h"
#include "game/metagame/islands/island_game.h"
#include "game/metagame/screens/pet_stats_ui.h"
#include "game/metagame/shop/out_of_lives_ui.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/economy/lives_service.h"
#include "game/tutorial/toasters.h"
#include "game/ui/confirm_ui.h"

namespace {

using QIV::ColorTintApplierView;
using QIV::Metagame::Pet;

// Each test plays in its own started game, since the fixture is the test and the game at once.
// Most tests follow one pattern: they change the player's record or buy something, wait for a
// camera state, act by taps, and end by checking that the island takes taps again. Helpers that
// can fail return a result instead of asserting, so that the calling test stops with the reason.
class IslandLifeTest : public testing::Test, public IslandGame {
 protected:
  // A fatal failure here keeps the test body from running, so no test has to deal with an island
  // that didn't open.
  void SetUp() override { ASSERT_TRUE(Arrive()); }
  // The lists must be equal in content, order and number. An error that no test announced fails
  // the test, and so does an announced error that never came.
  void TearDown() override { EXPECT_EQ(Errors(), expectedErrors); }

  // Empty unless a test provokes errors on purpose. Such a test must fill it before it ends, with
  // one entry for each error.
  std::vector<std::string> expectedErrors;

  // A pixel 440 away from the middle of the screen, where a press meets no building. Tests use it
  // for taps that may land anywhere, so that they can't open the colour picker by accident.
  static constexpr Engine::Vec2 sky{540, 1400};
  static constexpr const char* cottage = "major2";  // can be recoloured
  // The upgrade's own object exists before it is bought. Its child "Add" is the part that becomes
  // active when it is built, so tests look at that. The upgrade must exist, as nothing here checks
  // for null.
  static Engine::SceneObject& BuiltObject(const char* major) {
    return *Island().FindUpgrade(major, /*isMajor=*/true)->Object().Child("Add");
  }
  // Compares the colour that the building shows now, not the one in the player's record. The index
  // starts at 0 but the picker's buttons at 1, so "Color3" is index 2.
  static bool HasColour(const char* major, std::size_t index) {
    return BuiltObject(major).Get<ColorTintApplierView>()->CurrentTintColor() ==
           Island().ColorsForItemCustomisation()[index];
  }
  // Depends on where the camera is at this moment, so it must be asked again after the camera has
  // moved.
  static Engine::Vec2 CottagePixel() { return PixelOf(BuiltObject(cottage).Get<Engine::Volume>()->Middle()); }
  static std::string_view ChestState() {
    return Engine::World::Current().FindByName("Chest")->Get<Engine::Animator>()->State().name;
  }
  // The count comes first because the top container is dereferenced. Without a popup the second
  // half is not evaluated.
  static bool IsToasterOnTop() {
    return Screens().PopupCount() > 0 && Screens().GetTopUIContainer()->Class().name == "ImageToaster";
  }
  /// Opens a dialog, and closes it by its button. Then the island must take taps again.
  testing::AssertionResult OpenAndCloseDialog() {
    // The final wait wants no popup at all. So this also fails if something under the dialog stays
    // open, such as a toaster.
    Screens().GetUIContainer<QIV::ConfirmUI>().Show("Notice", "Text");
    if (auto closed = Tap("Dialog/Confirm"); !closed) return closed;
    return IslandTakesTapsAgain();
  }
  /// The chest can be opened once all is built and every place has its pet.
  void MakeChestReady() {
    // BuyPet returns None when the shop has nothing more to sell, and the assertion then ends the
    // loop, which would otherwise run forever. It leaves only this function, so callers must wrap
    // the call in ASSERT_NO_FATAL_FAILURE.
    MarkAllBuilt();
    while (!Upgrades().IsTreasureChestAvailable()) ASSERT_NE(BuyPet(), PetId::None);
  }
  // Not every major upgrade has to bring a place, so this buys them in order until the number of
  // places grows. With 3 places it goes on buying while the count is 3, and skips the rest of the
  // list once it is 4.
  static void BuildNextPlaceForPet() {
    const auto& island = *Island().IslandData();
    const int places = island.CurrentlyAvailableSpawnPoints();
    for (const auto& upgrade : island.IslandUpgrade().Entries(/*isMajor=*/true))
      if (island.CurrentlyAvailableSpawnPoints() == places) BuyUpgrade(upgrade.Id, /*isMajor=*/true);
  }
  /// Taps the toaster away, if one has come.
  testing::AssertionResult CloseToasterAndAwaitIsland() {
    // The camera comes back without a tap, but the toaster stays until it gets one. So the camera
    // is awaited first. If no flight has begun yet, the camera is already idle and this wait ends
    // at once.
    if (auto back = AwaitCamera(State::Idle); !back) return back;
    if (Screens().PopupCount() > 0) Press(sky, 0.5);
    return IslandTakesTapsAgain();
  }
  testing::AssertionResult CloseRewardPopup() {
    // The popup must be seen first. Otherwise the wait below would succeed immediately, because no
    // popup is open before the reward comes.
    if (auto shown = Until([] { return Screens().PopupCount() > 0; }, 5); !shown) return shown;
    return Until(
        [this] {
          // Tried again each time the condition is checked, because the button may not take taps
          // from the first moment.
          if (CanTap("RewardUIContainer/Claim")) Tap("RewardUIContainer/Claim");
          return Screens().PopupCount() == 0;
        },
        10);
  }
};

// A flight passes through AnimatingIn, OnTarget, AnimatingOut and Idle. The building must appear
// between the second and the third, and the two waits catch it just before and just after that.
TEST_F(IslandLifeTest, AnUpgradeIsBuiltBeforeThePlayersEyes) {
  BuyUpgrade("major1", /*isMajor=*/true);
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  EXPECT_FALSE(BuiltObject("major1").Active()) << "it must not be there before the camera";
  ASSERT_TRUE(AwaitCamera(State::AnimatingOut));
  EXPECT_TRUE(BuiltObject("major1").Active()) << "it must be there before the camera flies back";
  EXPECT_TRUE(CloseToasterAndAwaitIsland());
}

TEST_F(IslandLifeTest, TheCameraShowsANewUpgradeAboveTheColourPickerAndThenTurnsAroundTheIslandAgain) {
  // Read before the purchase, so that it is the position from before the camera flight.
  const Engine::Vec3 middleOfIsland = Island().RotationCenter()->GetTransform().Position();
  BuyUpgrade("major1", /*isMajor=*/true);
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  const Engine::SceneObject& upgrade = Island().FindUpgrade("major1", /*isMajor=*/true)->Object();
  const Engine::Vec2 seenAt = PixelOf(upgrade.Child("Target")->GetTransform().Position());
  constexpr Engine::Vec2 middleOfScreen{540, 960};
  EXPECT_NEAR(seenAt.x, middleOfScreen.x, 50);
  // The picker covers the lower part of the screen, so the upgrade is shown 175 pixels higher than
  // the middle. With the tolerance, y may be from 1085 to 1185.
  EXPECT_NEAR(seenAt.y, middleOfScreen.y + 175, 50);

  ASSERT_TRUE(CloseToasterAndAwaitIsland());
  Play(3);
  // Compared without tolerance: even a small offset would add up over many upgrades.
  EXPECT_EQ(Island().RotationCenter()->GetTransform().Position(), middleOfIsland);
}

// Needs no island, so it builds a small world with only a camera and one object, and runs much
// faster than the tests of the whole game.
TEST(GivesWayToCamera, ShrinksAFlyingObjectThatComesCloseToTheCamera) {
  Engine::TestWorld world;
  world.Place("Eye tag=MainCamera +Camera fieldOfView=50");
  auto& way = world.Place("Way\n  Globe +Motion +GivesWayToCamera radius=0.4");
  // An object of this radius shrinks from a distance of 8 on, and has vanished at 4.
  const auto sizeAt = [&](float distance) {
    // Moves the parent and leaves the Globe's own transform to the component, whose scale is then
    // read. The step lets the component react to the new distance.
    way.GetTransform().SetPosition({0, 0, distance});
    world.Step();
    return way.Child("Globe")->GetTransform().LocalScale().x;
  };
  EXPECT_EQ(sizeAt(9), 1);
  // Distance 6 is halfway between 8 and 4, so the size is (6 - 4) / (8 - 4) = 0.5. Beyond both
  // ends it stays at exactly 1 or 0.
  EXPECT_NEAR(sizeAt(6), 0.5f, 0.01f);
  EXPECT_EQ(sizeAt(3), 0);
}

TEST_F(IslandLifeTest, TheColourPickedAfterBuildingOutlivesARestart) {
  // Marks the first major upgrade as built, so that the cottage, which is the second, is the next
  // to buy.
  MarkBuilt(/*majors=*/1, /*minors=*/0);
  BuyUpgrade(cottage, /*isMajor=*/true);
  ASSERT_TRUE(Tap("ColorPickerDialogView/Color3"));
  EXPECT_EQ(Cameras().AnimationState(), State::OnTarget)
      << "the camera must stay at the cottage while the player chooses a colour";
  ASSERT_TRUE(Tap("ColorPickerDialogView/Apply"));
  ASSERT_TRUE(CloseToasterAndAwaitIsland());
  // After this the colour can only come from what was saved, not from the island that was open.
  Kill();
  ASSERT_TRUE(Arrive());
  EXPECT_TRUE(BuiltObject(cottage).Active());
  EXPECT_TRUE(HasColour(cottage, /*index=*/2));  // "Color3"
  EXPECT_FALSE(BuiltObject("major3").Active()) << "an upgrade that wasn't bought must not be there";
}

// The picker is opened in both possible ways, after building and by a long press, and closed once
// by each button. The coin must go and come back in both cases.
TEST_F(IslandLifeTest, ThePetsCoinIsHiddenWhileABuildingIsBuiltOrPainted) {
  BuyPet();
  MarkBuilt(/*majors=*/1, /*minors=*/0);
  // MarkBuilt changes only the player's record. The open island shows the upgrades, and the pet
  // that was bought, after it has been loaded again.
  ASSERT_TRUE(ReloadAndAwaitIsland());
  ASSERT_TRUE(Island().Pets().at(0)->Dooberable()) << "the pet must have a coin to give";
  const auto showsCoin = [] { return Engine::World::Current().FindByName("Coin") != nullptr; };
  ASSERT_TRUE(showsCoin());
  BuyUpgrade(cottage, /*isMajor=*/true);
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  EXPECT_FALSE(showsCoin());
  ASSERT_TRUE(Tap("ColorPickerDialogView/Apply"));
  ASSERT_TRUE(CloseToasterAndAwaitIsland());
  EXPECT_TRUE(showsCoin());

  Press(CottagePixel(), 1);  // opens the colour picker
  Play(0.5);
  EXPECT_FALSE(showsCoin());
  ASSERT_TRUE(Tap("ColorPickerDialogView/Cancel"));
  Play(0.5);
  EXPECT_TRUE(showsCoin());
}

TEST_F(IslandLifeTest, OnlyASteadyLongPressOnABuildingOpensTheColourPicker) {
  MarkBuilt(/*majors=*/2, /*minors=*/0);  // the second one is the cottage
  ASSERT_TRUE(ReloadAndAwaitIsland());
  Play(2);
  // The comma first plays half a second and then looks, so that a picker that opens with a delay
  // is noticed too.
  const auto opened = [this] { return Play(0.5), CanTap("ColorPickerDialogView/Apply"); };
  // 0.4 seconds are too short and 0.7 seconds, at the end of this test, are enough. The time that
  // the game asks for lies between them.
  Press(CottagePixel(), 0.4);
  EXPECT_FALSE(opened()) << "a short press must not open the picker";
  Press(sky, 1);
  EXPECT_FALSE(opened()) << "a press beside the building must not open the picker";

  // For example, (600, 800) is 1000 pixels from the corner. The move adds (11.2, -8.4) and ends
  // about 1000.1 pixels from it, so that distance changes by only 0.1.
  const Engine::Vec2 start = CottagePixel();
  // The finger moves by 14 pixels, but its distance from the screen's corner hardly changes. So the game must
  // compare the two points themselves, not their distances from there.
  const Engine::Vec2 alongArc = start + 14.f * glm::normalize(Engine::Vec2(start.y, -start.x));
  Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, start});
  // Long enough for the press to have begun and too short for it to be complete. With the second
  // after the move the finger is down for 1.3 seconds, so only the movement can keep the picker
  // closed.
  Play(0.3);
  Engine::Input::Take({Engine::InputEvent::Kind::TouchMove, 0, alongArc});
  Play(1);
  Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, alongArc});
  EXPECT_FALSE(opened()) << "a press that moves must not open the picker";
  EXPECT_FALSE(BuiltObject(cottage).Get<Engine::Volume>()->IsEnabled())
      << "the building must take hits only during a press";

  // Shows that the pixel was right all along. Without this, the checks above would also pass if
  // the presses had missed the building.
  Press(CottagePixel(), 0.7);
  EXPECT_TRUE(opened());
}

TEST_F(IslandLifeTest, TheColourPickerDoesNotOpenIfADialogHasComeUpDuringThePress) {
  MarkBuilt(/*majors=*/2, /*minors=*/0);  // the second one is the cottage
  ASSERT_TRUE(ReloadAndAwaitIsland());
  Play(2);
  const Engine::Vec2 pixel = CottagePixel();
  Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, pixel});
  // The bar is a popup itself, so the count shows that the press has begun to fill it. The dialog
  // then opens before the press is complete.
  ASSERT_TRUE(Until([] { return Screens().PopupCount() > 0; }, 1))
      << "a long press must show the bar that fills";
  Screens().GetUIContainer<QIV::ConfirmUI>().Show("Notice", "Text");
  Play(1);
  Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, pixel});
  Play(0.5);
  EXPECT_FALSE(CanTap("ColorPickerDialogView/Apply"));
}

TEST_F(IslandLifeTest, IfTheSavedColourIsNoLongerOfferedCancellingThePickerChoosesTheLastOne) {
  MarkBuilt(/*majors=*/2, /*minors=*/0);  // the second one is the cottage
  // The island offers three colours, with indices 0 to 2, so this one must be replaced by the
  // last, 2.
  constexpr int colourOfOtherVersion = 7;
  Upgrades().Model().SetCustomColorForUpgrade(/*islandIndex=*/0, cottage, colourOfOtherVersion);
  ASSERT_TRUE(ReloadAndAwaitIsland());
  Play(2);
  Press(CottagePixel(), 0.7);
  // Shows another colour first, so that cancelling has something to undo. Otherwise the building
  // could have the right colour without the picker having done anything.
  ASSERT_TRUE(Tap("ColorPickerDialogView/Color1"));
  ASSERT_TRUE(Tap("ColorPickerDialogView/Cancel"));
  ASSERT_EQ(Island().ColorsForItemCustomisation().size(), 3u);
  EXPECT_TRUE(HasColour(cottage, /*index=*/2));
  EXPECT_TRUE(IslandTakesTapsAgain());
}

TEST_F(IslandLifeTest, TheIslandsButtonsComeBackEvenIfTheColourPickerIsClosedWithAllPopups) {
  MarkBuilt(/*majors=*/2, /*minors=*/0);  // the second one is the cottage
  ASSERT_TRUE(ReloadAndAwaitIsland());
  Play(2);
  Press(CottagePixel(), 0.7);
  ASSERT_TRUE(Until([] { return CanTap("ColorPickerDialogView/Apply"); }, 1));
  // Closes the picker without Apply or Cancel. So the buttons must come back because the picker
  // closes, not because one of its own buttons was tapped.
  Screens().CloseAllPopups();
  EXPECT_TRUE(Until([] { return CanTap("MetagameUI/Play"); }, 2));
}

TEST_F(IslandLifeTest, AnIslandWithoutColoursOpensNoPickerAndKeepsItsButtons) {
  // Empties the list in the open island. This must happen before the purchase, which would
  // otherwise open the picker.
  Engine::ReadJsonFields(&Island(), Island().Class(),
                         {{"colorsForItemCustomisation", Engine::Json::array()}});
  MarkBuilt(/*majors=*/1, /*minors=*/0);
  BuyUpgrade(cottage, /*isMajor=*/true);
  ASSERT_TRUE(CloseToasterAndAwaitIsland());
  Play(2);
  // Pressed by hand instead of with Press, because the bar has to be checked while the finger is
  // still down.
  Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, CottagePixel()});
  ASSERT_TRUE(Until([] { return Screens().PopupCount() > 0; }, 1))
      << "a long press must show the bar that fills";
  Play(1);
  Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, CottagePixel()});
  EXPECT_FALSE(CanTap("ColorPickerDialogView/Apply"));
  EXPECT_TRUE(IslandTakesTapsAgain()) << "the bar must have closed";
  EXPECT_TRUE(CanTap("MetagameUI/Play"));
}

TEST_F(IslandLifeTest, APetWithoutAModelTakesNoPlaceFromOthers) {
  BuyPet();
  auto& living = Island().IslandData()->AssociatedPetIDs();
  const int places = Island().IslandData()->CurrentlyAvailableSpawnPoints();
  // The unknown pets stand before the real one. With 3 places the list is 999, 999, 999 and then
  // the bought pet, which would find no place if the unknown ones took theirs.
  living.insert(living.begin(), places, PetId{999});  // an unknown pet for each place
  Island().Activate();
  EXPECT_EQ(Island().Pets().size(), 1u);
  // One error for each unknown pet, in the same number as they were inserted.
  expectedErrors.assign(places, "Pet999 has no model, so it is not placed");
}

// Major upgrades bring places for pets. Another device has built all of them, and the player's record says
// so, but the open island shows them only after OnProgressLoaded.
TEST_F(IslandLifeTest, PetsMoveAtOnceIntoPlacesThatAnotherDeviceHasBuilt) {
  MarkBuilt(/*majors=*/all, /*minors=*/0);
  const int placesInRecord = Island().IslandData()->CurrentlyAvailableSpawnPoints();
  const auto pets = static_cast<std::size_t>(placesInRecord - 1);  // so that one place stays free
  for (std::size_t i = 0; i < pets; ++i) BuyPet();
  // Tells the open island about the pets. It can place only as many as it has places for so far.
  User().OnPetsUpdated.CallListeners();
  ASSERT_LT(Island().Pets().size(), pets) << "the open island must not have all places yet";

  // The other device's progress is loaded twice, but must bring its places only once.
  for (int i = 0; i < 2; ++i) User().OnProgressLoaded.CallListeners();
  EXPECT_TRUE(Island().HasFreeSpaceForNewPets());
  User().OnPetsUpdated.CallListeners();
  EXPECT_EQ(Island().Pets().size(), pets);
  std::set<const Engine::SceneObject*> places;
  // A pet's parent is its place. A set keeps each place once, so two pets in the same place would
  // make it smaller than the number of pets.
  for (const auto& pet : Island().Pets()) places.insert(pet->Object().Parent());
  EXPECT_EQ(places.size(), pets) << "each pet must have a place of its own";
}

// An event's pet comes even if all places are taken.
TEST_F(IslandLifeTest, APetWithoutAPlaceGetsTheNextOneAndAPetThatIsBoughtLaterKeepsItsOwn) {
  // Looks among the pets that stand on the island. A pet that the player owns but that has no
  // place is not among them.
  const auto isShown = [](PetId id) {
    return std::ranges::any_of(Island().Pets(), [id](const auto& pet) { return pet->PetId() == id; });
  };
  while (Island().HasFreeSpaceForNewPets()) BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  const PetId petOfEvent = BuyPet();
  QIV::Metagame::UI::PetStatsUI::Present(petOfEvent);
  ASSERT_TRUE(Until([] { return CanTap("PetStatsUI/Continue"); }));
  const Engine::SceneObject& status =
      *Screens().GetUIContainer<QIV::Metagame::UI::PetStatsUI>().Object().Find("Panel/Card/Texts/Status");
  EXPECT_TRUE(status.Active());
  EXPECT_EQ(status.Get<Engine::Text>()->Value(),
            Loc::ScriptLocalization::PetStore::IslandFullCanStillUpgradeText());
  ASSERT_TRUE(Tap("PetStatsUI/Continue"));
  ASSERT_TRUE(IslandTakesTapsAgain());
  EXPECT_FALSE(isShown(petOfEvent));

  Play(0.5);  // until the pet's screen has closed
  // The new place must go at once to the pet that waits, without a reload, so that none is free
  // afterwards.
  BuildNextPlaceForPet();
  EXPECT_TRUE(isShown(petOfEvent));
  EXPECT_FALSE(Island().HasFreeSpaceForNewPets()) << "the shop must not sell the place of a pet";
  BuildNextPlaceForPet();
  const PetId petOfShop = BuyPet();
  // The pets are placed anew from the record. The pet that had to wait and the one bought later
  // must both still find a place.
  ASSERT_TRUE(ReloadAndAwaitIsland());
  EXPECT_TRUE(isShown(petOfEvent));
  EXPECT_TRUE(isShown(petOfShop));
}

TEST_F(IslandLifeTest, ASpeechBubbleThatIsActiveSaysSomethingNowAndThen) {
  BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  // The bubble and its text start inactive, so both searches must include inactive objects.
  auto& bubble = *Island().Pets().at(0)->Object().FindInSubtree<SpeechBubble>(/*inactiveToo=*/true);
  ASSERT_FALSE(bubble.Object().Active());
  bubble.Object().SetActive(true);
  const Engine::Text& words = *bubble.Object().FindInSubtree<Engine::Text>(/*inactiveToo=*/true);
  EXPECT_TRUE(Until([&] { return words.Object().Active(); }));
  EXPECT_NE(words.Value(), "");
  EXPECT_FALSE(words.Value().starts_with("Pets/")) << "it must show the text, not its key " << words.Value();
}

TEST_F(IslandLifeTest, ATappedPetGivesItsCoinsOnce) {
  BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  Pet& pet = *Island().Pets().at(0);
  ASSERT_TRUE(pet.Dooberable()) << "the pet must have coins to give";
  const int before = User().Coins.Value();
  ASSERT_TRUE(Tap("Pet/Container/Body"));
  const int afterFirstTap = User().Coins.Value();
  EXPECT_GT(afterFirstTap, before);
  Play(2);
  ASSERT_TRUE(Tap("Pet/Container/Body"));
  // One comparison checks two things: the coins of the first tap have reached the backend, and the
  // second tap has added none.
  EXPECT_EQ(CoinsOnBackend(), afterFirstTap);
}

TEST_F(IslandLifeTest, FeedingDoesNotBeginWithoutPetsOrWhileADialogIsOpen) {
  Island().FeedPets();
  EXPECT_EQ(Cameras().AnimationState(), State::Idle) << "there is no pet yet";
  BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  Screens().GetUIContainer<QIV::ConfirmUI>().Show("Notice", "Text");
  Island().FeedPets();
  EXPECT_EQ(Cameras().AnimationState(), State::Idle) << "a dialog is open";
}

TEST_F(IslandLifeTest, FeedingWaitsForATapAndThenReturnsTheCamera) {
  BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  // Online comes first. The offline round then also shows that the gift of the previous feeding is
  // no longer in the list.
  for (const bool online : {true, false}) {
    SCOPED_TRACE(online ? "online" : "offline");
    Island().FeedPets();
    // Longer than the flight to the pet, so the camera is still there only because it waits.
    Play(10);
    ASSERT_EQ(Cameras().AnimationState(), State::OnTarget) << "the camera must wait for a tap";
    SetOnline(online);
    Press(sky, /*seconds=*/0.4);  // feeds the pet, wherever the player taps
    const auto& gifts = QIV::Backend::DooberingService::Instance().LatestGrants();
    EXPECT_EQ(gifts.size(), online ? 1u : 0u) << "only the backend can grant the reward for feeding";
    // Offline no reward comes, so no popup opens, and waiting for one would fail.
    if (online) {
      ASSERT_TRUE(CloseRewardPopup());
    }
    ASSERT_TRUE(IslandTakesTapsAgain());
    EXPECT_FALSE(Island().PetFeedingSpawnPoint()) << "no pet may be fed any more";
  }
}

TEST_F(IslandLifeTest, ADialogThatOpensWhilePetsAreFedCanBeClosedAndThePetsCanBeFedAgain) {
  BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  const struct {
    const char* name;
    double secondsAfterStart;
  } cases[] = {{"while the camera flies to the pet", 0.1}, {"when the camera is at the pet", 5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Each round feeds again, so the second one also proves that the dialog of the first left
    // nothing behind that blocks feeding.
    Island().FeedPets();
    EXPECT_TRUE(Island().PetFeedingSpawnPoint()) << "a pet must be fed now";
    Play(c.secondsAfterStart);
    ASSERT_TRUE(OpenAndCloseDialog());
    EXPECT_FALSE(Island().PetFeedingSpawnPoint()) << "the dialog must have ended the feeding";
  }
  Island().FeedPets();
  EXPECT_TRUE(Island().PetFeedingSpawnPoint());
}

TEST_F(IslandLifeTest, ADialogThatOpensAboveTheToasterOfANewBuildingCanBeClosed) {
  BuyUpgrade("major1", /*isMajor=*/true);
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  ASSERT_TRUE(AwaitCamera(State::Idle));
  ASSERT_TRUE(IsToasterOnTop());
  EXPECT_TRUE(OpenAndCloseDialog());
}

// Opens each popup at different times: 0, 0.1, 0.2 … seconds after the upgrade was bought, until the camera
// is back before the popup opens.
TEST_F(IslandLifeTest, APopupThatOpensAtAnyTimeWhileAnUpgradeIsBuiltCanBeClosed) {
  // Shows the screen of a new pet directly, without a purchase. The last case hands the same
  // function to ShowWhenAtRest, so there the screen may open later than it was asked for.
  const auto presentPet = [] {
    Screens().GetUIContainer<QIV::Metagame::UI::PetStatsUI>().Show(PetId{20}, /*justUnlocked=*/true,
                                                                   /*section=*/0);
  };
  const struct {
    std::string name;
    std::function<void()> open;
    const char* closeButton;
  } cases[] = {{"a dialog", [] { Screens().GetUIContainer<QIV::ConfirmUI>().Show("Notice", "Text"); },
                "Dialog/Confirm"},
               {"a screen that pauses the gestures",
                [] {
                  QIV::LivesService::Instance().SetLives(0);
                  Screens().GetUIContainer<QIV::OutOfLivesUI>().Show({});
                },
                "OutOfLivesUI/Close"},
               {"a new pet", presentPet, "PetStatsUI/Continue"},
               {"a new pet that waits until the island is at rest",
                [=] { Metagame().ShowWhenAtRest(presentPet); }, "PetStatsUI/Continue"}};
  const auto* site =
      Island().FindUpgrade("major1", /*isMajor=*/true)->Object().FindInSubtree<QIV::Metagame::CameraTarget>();
  // Looks down by 30 degrees, from the side opposite to the one that the building's camera target
  // asks for. The longer flight gives the popups more moments to interrupt.
  const Engine::Quat fromBehind = Engine::FromEuler({30, site->YAngle() + 180, 0});
  Cameras().OrbitCamera()->SetRotation(fromBehind);  // so that the camera has a long way to turn
  Step();
  for (const auto& c : cases) {
    bool isCameraAway = true;
    // The round in which the camera is already back still runs to its end, and is the last for
    // this popup. If the flight took 7.25 seconds, the rounds would go from 0 to 7.3.
    for (double seconds = 0; isCameraAway; seconds += 0.1) {
      SCOPED_TRACE(c.name + " after " + std::to_string(seconds));
      // Takes the upgrade away again, so that each round can buy and build it anew.
      MarkBuilt(/*majors=*/0, /*minors=*/0);
      BuyUpgrade("major1", /*isMajor=*/true);
      Play(seconds);
      isCameraAway = Cameras().AnimationState() != State::Idle;
      c.open();
      ASSERT_TRUE(AwaitCamera(State::Idle));
      // The toaster can lie above the popup and would then keep the tap from its button.
      if (IsToasterOnTop()) Press(sky, 0.5);  // closes the toaster about the new building
      ASSERT_TRUE(Tap(c.closeButton));
      ASSERT_TRUE(IslandTakesTapsAgain());
    }
  }
}

// A toaster shows a text about each new upgrade. Lessons show their texts in the same toaster.
TEST_F(IslandLifeTest, OnlyTheTextAboutAnUpgradeClosesAtTheNextTap) {
  // Lessons and upgrades share this one container, so an open toaster alone doesn't tell whose
  // text it shows.
  auto& toaster = Screens().GetCachedUIContainer<Vexo::FTUE::ImageToaster>();
  toaster.Show(Vexo::FTUE::TalkingHeadCharacter::None, "Follow the arrow", {});
  Island().IslandUpgradeCompletedForceInput();  // lets the next tap close a text about an upgrade
  Press(sky, 0.5);
  EXPECT_TRUE(toaster.InitializedOrOpen()) << "only the lesson may close its own text";
}

TEST_F(IslandLifeTest, ABoughtPetArrivesOnceAndAtFullSize) {
  const PetId first = BuyPet();
  Island().ClearSpawnpoints();
  Island().Activate();  // the first pet is there at once
  ASSERT_EQ(Island().Pets().size(), 1u);
  const PetId second = BuyPet();
  Island().SetPurchasedPet(second);
  Island().SpawnLatestPurchasedPet();
  Island().SpawnLatestPurchasedPet();  // must not bring the pet twice
  Island().FeedPets();
  EXPECT_FALSE(Island().PetFeedingSpawnPoint()) << "feeding must not begin while the camera shows a new pet";
  // The new pet joins the list only in the course of the camera flight, so right after the call
  // there is still one.
  EXPECT_EQ(Island().Pets().size(), 1u);
  ASSERT_TRUE(IslandTakesTapsAgain());
  ASSERT_EQ(Island().Pets().size(), 2u);
  EXPECT_EQ(Island().Pets()[0]->PetId(), first);
  EXPECT_EQ(Island().Pets()[1]->PetId(), second);
  // The pet must have its full height when the island takes taps again, within one percent.
  EXPECT_NEAR(Island().Pets()[1]->GetTransform().Scale().y, 1, 0.01);
}

TEST_F(IslandLifeTest, TheChestStaysLockedUntilEveryPlaceHasItsPet) {
  MarkAllBuilt();
  const int places = Island().IslandData()->TotalSpawnPoints();
  // Fills all places but one, so that only a single pet keeps the chest locked.
  for (int pets = 0; pets < places - 1; ++pets) ASSERT_NE(BuyPet(), PetId::None);
  ASSERT_TRUE(Tap("Chest"));
  ASSERT_TRUE(Tap("Dialog/Confirm")) << "a dialog must say that a pet is missing";
  ASSERT_TRUE(IslandTakesTapsAgain());
  EXPECT_EQ(ChestState(), "Locked");

  BuyPet();
  // No reload here: the chest must notice the last pet by itself.
  Play(0.1);
  EXPECT_EQ(ChestState(), "Ready");
}

TEST_F(IslandLifeTest, TheChestOpensOnceAndOnlyOnline) {
  ASSERT_NO_FATAL_FAILURE(MakeChestReady());
  SetOnline(false);
  ASSERT_TRUE(Tap("Chest"));
  ASSERT_TRUE(Tap("Confirm")) << "a dialog must say that the game is offline";
  ASSERT_TRUE(IslandTakesTapsAgain());
  SetOnline(true);
  EXPECT_FALSE(Upgrades().WasTreasureChestGranted());

  ASSERT_TRUE(Tap("Chest"));
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  ASSERT_TRUE(CloseRewardPopup());
  ASSERT_TRUE(IslandTakesTapsAgain());
  EXPECT_TRUE(Upgrades().WasTreasureChestGranted());
  // The reward must be booked alike in the game and on the backend.
  EXPECT_EQ(CoinsOnBackend(), User().Coins.Value());

  ASSERT_TRUE(ReloadAndAwaitIsland());
  ASSERT_TRUE(Tap("Chest"));
  EXPECT_EQ(Cameras().AnimationState(), State::Idle) << "an opened chest must not open again";
  EXPECT_EQ(ChestState(), "Opened");
}

TEST_F(IslandLifeTest, AnOpenedChestStaysOpenWhileTheBackendHasNotAnswered) {
  ASSERT_NO_FATAL_FAILURE(MakeChestReady());
  {
    // Answers these requests with an error for as long as this variable lives, so the block sets
    // how long the backend is out of order.
    const Engine::HttpRoute failing = Answering("ExecuteCloudScript", 503);
    ASSERT_TRUE(Tap("Chest"));
    ASSERT_TRUE(AwaitCamera(State::OnTarget));
    ASSERT_TRUE(CloseRewardPopup());
    ASSERT_TRUE(IslandTakesTapsAgain());
    // The chest must stay open even on an island that is loaded anew, although the grant is not
    // confirmed.
    ASSERT_TRUE(ReloadAndAwaitIsland());
    EXPECT_FALSE(Upgrades().WasTreasureChestGranted());
    EXPECT_EQ(ChestState(), "Opened");
  }
  // The route is gone now, so the action that waited in the queue can get through.
  ASSERT_TRUE(EmptyQueue());
  EXPECT_TRUE(Upgrades().WasTreasureChestGranted());
}

TEST_F(IslandLifeTest, AReadyChestOpensWhenAnotherDeviceHasOpenedIt) {
  ASSERT_NO_FATAL_FAILURE(MakeChestReady());
  ASSERT_TRUE(ReloadAndAwaitIsland());
  EXPECT_EQ(ChestState(), "Ready");
  Upgrades().GrantTreasureChest();  // without a tap on the chest, as if another device had opened it
  ASSERT_TRUE(EmptyQueue());
  Play(0.1);
  EXPECT_EQ(ChestState(), "Opened");
  ASSERT_TRUE(Tap("Chest"));
  EXPECT_EQ(Screens().PopupCount(), 0);
}

TEST_F(IslandLifeTest, TheCameraLeavesTheChestWhenAnotherPopupIsInTheWay) {
  ASSERT_NO_FATAL_FAILURE(MakeChestReady());
  ASSERT_TRUE(Tap("Chest"));
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  // Opens while the camera is at the chest, before the reward has been claimed. The camera must
  // not wait there forever.
  Screens().GetUIContainer<QIV::ConfirmUI>().Show("Hello", "A message");
  ASSERT_TRUE(Tap("Dialog/Confirm"));
  EXPECT_TRUE(IslandTakesTapsAgain());
}

TEST_F(IslandLifeTest, TheCameraLeavesAChestWhoseBundleTheCatalogLacks) {
  ASSERT_NO_FATAL_FAILURE(MakeChestReady());
  ASSERT_TRUE(Tap("Chest"));
  ASSERT_TRUE(AwaitCamera(State::OnTarget));
  // Changed only when the camera is at the chest, so that the search for the bundle fails while
  // the camera is away from its usual place.
  Island().IslandData()->IslandUpgrade().TreasureChestBundleId = "Unknown";
  EXPECT_TRUE(IslandTakesTapsAgain());
  expectedErrors = {"TreasureChest bundle not found for ID: Unknown"};
}

TEST_F(IslandLifeTest, LeavingTheIslandDuringACameraFlightLeavesNothingPausedAndNoPetBehind) {
  BuyPet();
  ASSERT_TRUE(ReloadAndAwaitIsland());
  // Feeding needs a pet, which was bought above. The last flight buys another one, so the expected
  // number of pets grows by one.
  const std::pair<const char*, std::function<void()>> flights[] = {
      {"to a pet that is fed", [] { Island().FeedPets(); }},
      {"to a new building", [] { BuyUpgrade("major1", /*isMajor=*/true); }},
      {"to a new pet", [this] { Island().SetPurchasedPet(BuyPet()), Island().SpawnLatestPurchasedPet(); }}};
  for (const auto& [name, begin] : flights) {
    SCOPED_TRACE(name);
    begin();
    // Makes sure that the reload really interrupts a flight, which must have begun at once.
    ASSERT_EQ(Cameras().AnimationState(), State::AnimatingIn);
    ASSERT_TRUE(ReloadAndAwaitIsland());
    ASSERT_TRUE(IslandTakesTapsAgain());
    EXPECT_EQ(Island().Pets().size(), Island().IslandData()->AssociatedPetIDs().size())
        << "all pets of the island must be there, even the new one";
  }
}

TEST_F(IslandLifeTest, LeavingTheIslandClosesTheToasterAboutANewBuilding) {
  BuyUpgrade("major1", /*isMajor=*/true);
  ASSERT_TRUE(AwaitCamera(State::AnimatingOut));
  ASSERT_TRUE(IsToasterOnTop());
  // ReloadAndAwaitIsland would be no use here: it closes all popups at the end, and would so hide
  // a toaster that had stayed open.
  Metagame().ReloadIsland();  // leaves the island, and comes back
  EXPECT_TRUE(Until([] { return Metagame().IsAtRest(); }, 20))
      << "the toaster must not stay open, where it would wait for a tap";
}

}  // namespace
