/*
 * Drives a UIService through showing, closing, caching and queueing screens, and checks container
 * states, sorting orders, camera distances, backdrops and the letterbox. The tests build on
 * ScreensTest, which supplies the world, the service and the pool of backdrops, and PopupQueue
 * adds helpers for popups that wait. A typical test calls the service or a container, checks what
 * changed within that call, and then lets animations run with world.Step or world.Play. The waits
 * are matched to the animations: 0.4 seconds is enough to open a popup and 0.2 to close it, while
 * its backdrop fades out a little longer.
 */
#include "engine/base/random.h"
#include "engine/render/graphics.h"
#include "engine/render/screen.h"
#include "game/ui/ui_mask.h"
#include "loading_screen_for_tests.h"
#include "screens.h"

namespace Vexo {
namespace {

// The trees in ScreensTest name these types as components. A new test screen belongs in this list,
// in the trees and in uiContainerTemplates.
ENGINE_REGISTER(Island, StartScreen, Notice, Shop, Offer, KeptOffer);
using State = UIContainer::State;

/// Writes down the events that a container sends.
struct ContainerEvents : Engine::Tracked {
  // Each event adds its name and a space, so a test compares both which events came and their
  // order, as in "open opening ". Take() empties the text, so that the next comparison starts
  // afresh.
  std::string names;
  void Open(UIContainer*) { names += "open "; }
  void Opening(UIContainer*) { names += "opening "; }
  void Opened(UIContainer*) { names += "opened "; }
  void Close(UIContainer*) { names += "close "; }
  void Closed(UIContainer*) { names += "closed "; }
  void ListenTo(UIContainer& c) {
    c.OnOpen.RegisterListener(Engine::Listen<&ContainerEvents::Open>(this));
    c.RegisterListenerToOnOpening(Engine::Listen<&ContainerEvents::Opening>(this));
    c.OnOpened.RegisterListener(Engine::Listen<&ContainerEvents::Opened>(this));
    c.OnClose.RegisterListener(Engine::Listen<&ContainerEvents::Close>(this));
    c.OnClosed.RegisterListener(Engine::Listen<&ContainerEvents::Closed>(this));
  }
  /// Returns the names of the events since the last time.
  std::string Take() { return std::exchange(names, {}); }
};

TEST_F(ScreensTest, APopupReportsEachStepAndCanBeTappedOnlyWhileItIsOpen) {
  OpenIsland();
  auto& popup = service.GetUIContainer<Notice>();
  ContainerEvents events;
  events.ListenTo(popup);
  popup.Show();
  // Both events are sent within Show(), before a frame has passed. The event "opened" has to wait
  // for the animation.
  EXPECT_EQ(events.Take(), "open opening ");
  EXPECT_EQ(popup.CurrentState(), State::Initialized) << "this must be its state until it has opened";
  EXPECT_TRUE(popup.Open()) << "a popup that is still opening must count as open";
  // Stops halfway: the popup is still opening after 0.2 seconds and open after 0.4.
  world.Play(0.2);
  EXPECT_FALSE(CanBeTapped(popup)) << "a popup that is still opening must not take hits";
  world.Play(0.2);
  EXPECT_EQ(events.Take(), "opened ");
  EXPECT_TRUE(CanBeTapped(popup));

  popup.Close();
  EXPECT_EQ(events.Take(), "close ");
  EXPECT_FALSE(CanBeTapped(popup));
  // The service stops counting a popup when it begins to close, not when its animation ends.
  EXPECT_EQ(service.PopupCount(), 0);
  EXPECT_EQ(BackdropCount(), 1) << "the backdrop must still be fading out";
  // Becomes null when the popup is destroyed. The plain reference must not be used after the next
  // Play().
  const Engine::Ref<Notice> closingPopup = &popup;
  world.Play(0.3);
  EXPECT_EQ(events.Take(), "closed ");
  EXPECT_EQ(BackdropCount(), 0);
  EXPECT_FALSE(closingPopup) << "a standard popup must be destroyed after it has closed";
}

TEST_F(ScreensTest, APopupThatIsClosedInTheFrameInWhichItWasShownCanBeShownAgain) {
  OpenIsland();
  auto& shop = service.GetUIContainer<Shop>();
  shop.Show();
  // No step runs between Show() and Close(), so the opening animation has not had a frame yet. The
  // popup must still reach its cached state and give its backdrop back.
  shop.Close();
  world.Play(0.1);
  EXPECT_EQ(shop.CurrentState(), State::Cached);
  EXPECT_EQ(BackdropCount(), 0);
  shop.Show();
  world.Play(0.4);
  EXPECT_EQ(shop.CurrentState(), State::Open);
}

/// Returns how dark the overlays make the screen below: 0 without a popup, 1 when one is open.
float Darkness(const Engine::SceneObject& screens) {
  // The light that gets through all the overlays is the product of what each lets through. Two
  // overlays with an alpha of 0.5 leave 0.5 * 0.5 = 0.25, which is a darkness of 0.75.
  float light = 1;
  screens.Visit(/*inactiveToo=*/false, [&](const Engine::SceneObject& object) {
    const auto* group = object.Get<Engine::CanvasGroup>();
    // A popup's Panel has a CanvasGroup as well, but its parent is no UIOverlay, so it doesn't
    // count. The parent is asked for only after a group was found.
    if (group && object.Parent()->Get<UIOverlay>()) light *= 1 - group->Alpha();
    return true;
  });
  return 1 - light;
}

TEST_F(ScreensTest, TheScreenBelowStaysDarkWhenOnePopupFollowsAnother) {
  OpenIsland();
  auto& first = service.GetUIContainer<Notice>();
  // Shows the second popup from within the event of the first, while the first backdrop is still
  // fading out. The two backdrops overlap in time, and together they must keep the screen dark.
  first.OnClosed.RegisterListener([&](UIContainer*) { service.GetUIContainer<Shop>().Show(); });
  first.Show();
  world.Play(0.5);
  first.Close();
  float leastDarkness = Darkness(service.Object());  // 1 with an open popup, 0 without one
  EXPECT_EQ(leastDarkness, 1);
  // Looks at every frame, because a flash could last for a single one and be missed by a check at
  // the end.
  for (int frame = 0; frame < 30; ++frame) {
    world.Step();
    leastDarkness = std::min(leastDarkness, Darkness(service.Object()));
  }
  EXPECT_GT(leastDarkness, 0.5) << "the screen must not flash between the popups";
  EXPECT_EQ(Darkness(service.Object()), 1);
}

TEST_F(ScreensTest, TheBackdropBlocksTapsUntilItsPopupHasClosed) {
  OpenIsland();
  const auto backdropBlocksTaps = [] {
    std::vector<Engine::UIHit> hits;
    Engine::UIEvents::HitsAt({Engine::Screen::Width() / 2.f, Engine::Screen::Height() / 2.f}, hits);
    // A hit counts if the object or one of its ancestors is an overlay, so hits on a child of the
    // backdrop are found, too.
    return std::ranges::any_of(hits, [](const Engine::UIHit& hit) {
      return hit.object->FindInSelfOrAncestors<UIOverlay>() != nullptr;
    });
  };
  for (int opening = 0; opening < 2; ++opening) {  // the second one gets the same backdrop from a pool
    auto& popup = service.GetUIContainer<Notice>();
    popup.Show();
    world.Play(0.1);
    EXPECT_TRUE(backdropBlocksTaps());
    world.Play(0.4);
    popup.Close();
    bool closed = false;
    // Registering after Close() is early enough, since a popup that was open reports "closed" only
    // after its closing animation.
    popup.OnClosed.RegisterListener([&](UIContainer*) { closed = true; });
    while (!closed) {
      EXPECT_TRUE(backdropBlocksTaps());
      world.Step();
    }
    // The backdrop stops taking hits within one step after the popup has closed, although it is
    // still visible and active.
    world.Step();
    EXPECT_FALSE(backdropBlocksTaps());
    EXPECT_EQ(BackdropCount(), 1) << "the backdrop must still be fading out";
    // Lets the fading end, so that the backdrop is back in the pool before the second opening asks
    // for one.
    world.Play(0.3);
  }
}

TEST_F(ScreensTest, APopupCanBeShownAgainWhileItIsClosing) {
  OpenIsland();
  for (const bool cached : {true, false}) {  // a Shop is kept after it has closed, a Notice is destroyed
    // The cast gives both branches the common type UIContainer&. Without it, Shop and Notice are
    // unrelated types and the conditional doesn't compile.
    UIContainer& popup =
        cached ? static_cast<UIContainer&>(service.GetUIContainer<Shop>()) : service.GetUIContainer<Notice>();
    popup.Show();
    world.Play(0.4);
    popup.Close();
    // Short enough that the closing animation is still running when the popup is shown again.
    // After a longer wait the Notice would be destroyed and the reference invalid.
    world.Play(0.05);
    popup.Show();
    world.Play(0.4);
    EXPECT_EQ(popup.CurrentState(), State::Open);
    EXPECT_EQ(service.GetTopUIContainer(), &popup);
    popup.InstantClose();
    world.Step();
    EXPECT_EQ(BackdropCount(), 0);
  }
}

TEST_F(ScreensTest, ANewPopupIsAboveAllOthersAndItsBackdropJustBelowIt) {
  OpenIsland();
  auto& first = service.GetUIContainer<Notice>();
  auto& second = service.GetUIContainer<Notice>();
  // A Notice isn't cached, so two requests must give two objects. The same test with a Shop would
  // get one object twice.
  EXPECT_NE(&first, &second);
  first.Show();
  second.Show();
  EXPECT_EQ(service.GetUIContainer<Island>().SortingOrder(), 0);
  // Popups are 10 orders apart. Each backdrop is one order below its popup.
  EXPECT_EQ(first.SortingOrder(), firstPopupOrder);
  EXPECT_EQ(second.SortingOrder(), firstPopupOrder + 10);
  EXPECT_EQ(overlays.GetActiveItemByIndex(0).Get<Engine::Canvas>()->Order(), firstPopupOrder - 1);
  EXPECT_EQ(overlays.GetActiveItemByIndex(1).Get<Engine::Canvas>()->Order(), firstPopupOrder + 9);
  EXPECT_EQ(first.Get<Engine::Canvas>()->Distance(), firstPopupDistance);
  EXPECT_EQ(second.Get<Engine::Canvas>()->Distance(), firstPopupDistance - 2)
      << "the second popup must be nearer to the camera by the thickness of the first, which is 2";

  Engine::Log::Quiet(true);
  first.Close();  // below the second one
  EXPECT_EQ(service.GetTopUIContainer(), &second);
  auto& third = service.GetUIContainer<Notice>();
  third.Show();
  // The second popup is still open at order 30, so the third gets 40. Going by the number of open
  // popups would give it 30 as well.
  EXPECT_EQ(third.SortingOrder(), firstPopupOrder + 20) << "a new popup must be above one that is still open";
  // Now the popup shown last is no longer the one in front. Adding 10 to its order would give 10,
  // which is behind the second popup at 30, so the service has to look for the highest order.
  third.Get<Engine::Canvas>()->SetOrder(0);  // behind the second one
  auto& fourth = service.GetUIContainer<Notice>();
  fourth.Show();
  EXPECT_GT(fourth.SortingOrder(), second.SortingOrder());
  fourth.Close();
  second.Close();
  third.Close();
  EXPECT_EQ(service.PopupCount(), 0);
  auto& last = service.GetUIContainer<Notice>();
  last.Show();
  EXPECT_EQ(last.SortingOrder(), firstPopupOrder) << "with all popups closed, the orders must start again";
  EXPECT_EQ(last.Get<Engine::Canvas>()->Distance(), firstPopupDistance);
}

TEST_F(ScreensTest, AMainScreenClosesTheOneBeforeAndAllPopups) {
  auto& start = service.GetUIContainer<StartScreen>();
  start.Show();
  auto& shop = service.GetUIContainer<Shop>();
  shop.Show();

  // Everything below is checked without a step in between: showing a main screen closes the others
  // at once, not after an animation.
  service.GetUIContainer<Island>().Show();  // the next main screen
  EXPECT_EQ(start.CurrentState(), State::Closed);
  EXPECT_EQ(shop.CurrentState(), State::Cached) << "the shop must close, too, but is kept for later";
  EXPECT_EQ(service.PopupCount(), 0);
}

TEST_F(ScreensTest, ClosingAnOldMainScreenAgainDoesNotCloseNewerPopups) {
  auto& start = service.GetUIContainer<StartScreen>();
  start.Show();
  service.GetUIContainer<Island>().Show();  // closes the start screen
  service.GetUIContainer<Notice>().Show();
  // The start screen is closed already. Closing it once more must not repeat what a main screen
  // does to popups, as the Notice belongs to the island.
  start.Close();
  EXPECT_EQ(service.PopupCount(), 1);
}

TEST_F(ScreensTest, AMainScreenAlsoClosesOneThatTheLetterboxHides) {
  OpenIsland();
  auto& island = service.GetCachedUIContainer<Island>();
  service.ShowLetterBox();
  // The letterbox makes the island's object inactive but doesn't close the island, so a search
  // among active screens would miss it.
  EXPECT_FALSE(island.Object().Active());

  service.GetUIContainer<StartScreen>().Show();
  EXPECT_EQ(island.CurrentState(), State::Cached) << "the island must be closed, and kept for later";

  service.HideLetterBox();
  island.Show();
  EXPECT_EQ(island.CurrentState(), State::Open);
}

TEST_F(ScreensTest, AScreenThatIsDestroyedWhenItClosesHasNoCachedContainer) {
  // The tree of Notice doesn't ask for instantiation=Cached, so there is no kept object to return
  // and the request is an error.
  EXPECT_THROW(service.GetCachedUIContainer<Notice>(), std::logic_error);
}

TEST_F(ScreensTest, TheLetterboxIsVisibleAfterShowAndHiddenAfterHide) {
  // Lets half a second pass before it looks, so that the bars have stopped moving. The letterbox
  // counts as visible when its upper bar is at y = 0.
  const auto isVisible = [this] {
    world.Play(0.5);
    return Engine::Rect::Of(*service.Object().Find("LetterBox/Above"))->AnchoredPosition().y == 0;
  };
  OpenIsland();
  service.HideLetterBox();
  EXPECT_FALSE(isVisible());
  service.ShowLetterBox();
  EXPECT_TRUE(isVisible()) << "hiding the letterbox before its first showing must not suppress it";
  service.ShowLetterBox();
  EXPECT_TRUE(isVisible());
  // The second round hides a letterbox that is hidden already. This must neither show it nor
  // suppress the next showing.
  for (int i = 0; i < 2; ++i) {
    service.HideLetterBox();
    EXPECT_FALSE(isVisible());
  }
  service.ShowLetterBox();
  EXPECT_TRUE(isVisible());
}

// Adds helpers for popups that wait. An Offer opens at once over the home screen if nothing is in
// its way, and otherwise waits until its turn comes.
class PopupQueue : public ScreensTest {
 protected:
  /// Shows a new popup that can wait in the queue.
  UIContainer& ShowQueued(int priority) {
    // An Offer isn't cached, so each call gives a new object, and tests can tell the popups apart
    // by address. The priority replaces the 5 from the tree and must be set before Show(), which
    // may queue the popup.
    auto& offer = service.GetUIContainer<Offer>();
    offer.PopupPriority = priority;
    offer.Show();
    return offer;
  }
  // Needs an open popup, as the top container is used without a check. The wait lets the popup
  // finish closing, so that even one that waits to be shown again can open.
  void CloseTop() {
    service.GetTopUIContainer()->Close();
    world.Play(0.2);
  }
};

TEST_F(PopupQueue, OpensTheSmallestPriorityFirstAndEqualOnesInTheirOrder) {
  service.GetUIContainer<StartScreen>().Show();
  UIContainer& firstOfPriority5 = ShowQueued(/*priority=*/5);
  UIContainer& onlyOfPriority1 = ShowQueued(/*priority=*/1);
  UIContainer& secondOfPriority5 = ShowQueued(/*priority=*/5);
  EXPECT_EQ(service.PopupCount(), 0) << "no queued popup may open over the start screen";
  // Closing a popup is a moment at which the queue could go on. It must not do so here, because
  // the start screen is no home screen.
  service.GetUIContainer<Notice>().Show();
  CloseTop();
  EXPECT_EQ(service.PopupCount(), 0);
  OpenIsland();
  // The priorities were queued as 5, 1, 5, and open as 1, 5, 5. The two equal ones keep the order
  // in which they were shown.
  for (UIContainer* next : {&onlyOfPriority1, &firstOfPriority5, &secondOfPriority5}) {
    EXPECT_EQ(service.GetTopUIContainer(), next);
    CloseTop();
  }
  EXPECT_EQ(service.PopupCount(), 0);
}

TEST_F(PopupQueue, APopupThatIsShownAgainWhileItIsOpenOpensASecondTime) {
  OpenIsland();
  auto& offer = service.GetUIContainer<KeptOffer>();
  offer.Show();
  service.GetUIContainer<KeptOffer>().Show();       // the same object, as this type is cached
  UIContainer& other = ShowQueued(/*priority=*/7);  // after the KeptOffer, which has priority 5
  // The second Show() has put the same object into the queue. Its turn comes first, as 5 is before
  // 7, but it must finish closing before it can open again.
  offer.Close();
  EXPECT_EQ(service.PopupCount(), 0) << "the popup must not open again while it fades out";
  world.Play(0.2);
  EXPECT_EQ(service.GetTopUIContainer(), &offer);
  CloseTop();
  EXPECT_EQ(service.GetTopUIContainer(), &other);
}

TEST_F(PopupQueue, WaitsWhileTheLoadingScreenCoversTheGame) {
  PlaceLoadingScreen(world);
  OpenIsland();
  auto& shown = service.GetUIContainer<Notice>();
  shown.Show();
  UIContainer& queuedBeforeLoading = ShowQueued(/*priority=*/5);

  LoadingScreen::Show();
  world.Play(0.3);
  // Without the loading screen, this would open the queued popup. While the game is covered, the
  // queue has to hold back both that one and the one added next.
  shown.Close();
  UIContainer& queuedDuringLoading = ShowQueued(/*priority=*/6);  // opens after the one with priority 5
  world.Play(0.3);
  EXPECT_EQ(service.PopupCount(), 0);

  LoadingScreen::Hide();
  world.Play(0.3);
  EXPECT_EQ(service.GetTopUIContainer(), &queuedBeforeLoading);
  CloseTop();
  EXPECT_EQ(service.GetTopUIContainer(), &queuedDuringLoading);
}

TEST_F(PopupQueue, APopupThatCannotOpenFromTheQueueLetsTheNextOneOpen) {
  OpenIsland();
  auto& shown = service.GetUIContainer<Notice>();
  shown.Show();
  auto& broken = service.GetUIContainer<Shop>();  // doesn't implement ShowPopupFromQueue
  // The priority puts the Shop into the queue ahead of the Offer with 2, so the queue meets the
  // popup that can't open first.
  broken.PopupPriority = 1;
  broken.Show();
  UIContainer& next = ShowQueued(/*priority=*/2);
  Engine::Log::Quiet(true);
  // The next popup is checked without a step, so the queue must skip the broken one and go on
  // within this call.
  shown.Close();
  EXPECT_EQ(service.GetTopUIContainer(), &next);
}

struct CallCounter : Engine::Tracked {
  int count = 0;
  void Call() { ++count; }
};

TEST_F(ScreensTest, TheBackKeyClosesTheTopPopupUnlessItIsRedirected) {
  OpenIsland();
  auto& popup = service.GetUIContainer<Shop>();
  popup.Show();
  service.BackButtonPressed();
  EXPECT_EQ(service.PopupCount(), 1) << "the back key must not close a popup that is still opening";
  world.Play(0.4);
  CallCounter redirected;
  service.OnBackButtonRedirect.RegisterListener(Engine::Listen<&CallCounter::Call>(&redirected));
  service.BackButtonPressed();
  EXPECT_EQ(redirected.count, 1);
  EXPECT_EQ(service.PopupCount(), 1) << "a redirected back key must not close the popup";
  // Without a listener the back key reaches the popup again.
  service.OnBackButtonRedirect.Clear();
  service.BackButtonPressed();
  EXPECT_EQ(popup.CurrentState(), State::Closing);
}

TEST_F(ScreensTest, CloseAllPopupsClosesThemOneAfterTheOther) {
  OpenIsland();
  auto& lower = service.GetUIContainer<Shop>();
  lower.Show();
  service.GetUIContainer<Notice>().Show();
  world.Play(0.4);
  // A postponed tutorial goes on as soon as a popup begins to close, and only once.
  CallCounter tutorial;
  service.OnPostponedFTUE.RegisterListener(Engine::Listen<&CallCounter::Call>(&tutorial));
  service.PostponeFTUE();
  // Only the Notice on top begins to close now. The Shop stays open until the Notice is done,
  // which the states after each 0.2 seconds show.
  service.CloseAllPopups(/*instantly=*/false);
  EXPECT_EQ(tutorial.count, 1) << "the postponed tutorial must go on when the first popup closes";
  EXPECT_EQ(lower.CurrentState(), State::Open);
  world.Play(0.2);
  EXPECT_EQ(lower.CurrentState(), State::Closing);
  world.Play(0.2);
  EXPECT_EQ(lower.CurrentState(), State::Cached);
  EXPECT_EQ(tutorial.count, 1);
}

TEST_F(ScreensTest, ABackdropHasAHoleForEachElementThatIsMaskedOrConnected) {
  OpenIsland();
  auto& below = world.Place(
      "Below at=fill +Canvas camera=\n"
      "  Gems pos=100,200 size=100,40 +Image +UIMask connectedMasks=[../Coins ../Lives]\n"
      "  Coins size=50,50 +Image +UIMask connectedMasks=../Level\n"
      "  Lives size=50,50 +Image +UIMask\n"
      "  Level size=50,50 +Image +UIMask connectedMasks=../Gems\n");
  below.Get<Engine::Canvas>()->SetCamera(UIService::Camera());
  auto& popup = service.GetUIContainer<Shop>();
  // The popup isn't shown yet and has no backdrop, so it has to remember the mask until it gets
  // one.
  popup.AddUIMaskToOverlay(below.Child("Gems")->Get<UIMask>());
  popup.Show();
  world.Step();
  std::vector<UIMask*> holes;
  overlays.GetActiveItemByIndex(0).Object().FindAllInSubtree(holes);
  // An ASSERT, because the code below reads holes by index and must not go on with fewer.
  ASSERT_EQ(holes.size(), 4u);
  // Each mask is followed by those that it is connected to. Gems, which Level leads back to, comes only once.
  const char* order[] = {"Gems", "Coins", "Level", "Lives"};
  // The connections are followed in depth: Level, which is connected to Coins, comes before Lives.
  // Going level by level would give Gems, Coins, Lives, Level.
  for (std::size_t i = 0; i < 4; ++i) EXPECT_EQ(holes[i]->ElementMask()->Object().Name(), order[i]);
  auto& hole = *Engine::Rect::Of(holes[0]->Object());
  EXPECT_EQ(hole.Size(), Engine::Vec2(100 - 2, 40 - 2))
      << "by default, UIMask has the inset 2,2 and the offset 0,2";
  EXPECT_NEAR(hole.AnchoredPosition().x, 100, 0.01);
  EXPECT_NEAR(hole.AnchoredPosition().y, 200 + 2, 0.01);
  // The holes go back to their pool within Close(), even though the backdrop has yet to fade out.
  popup.Close();
  EXPECT_EQ(service.Object().Child("Masks")->Get<UIMaskPool>()->ActiveItemCount(), 0);
}

TEST_F(ScreensTest, TheWorldIsNotDrawnWhileABackdropWithoutHolesCoversIt) {
  OpenIsland();
  auto& mask = *world.Place("Gems size=100,40 +Canvas +Image +UIMask\n").Get<UIMask>();
  const auto worldIsHidden = [] {
    return std::ranges::any_of(Engine::Canvas::All(), &Engine::Canvas::HidesWorld);
  };
  auto& shop = service.GetUIContainer<Shop>();
  // The round with the hole comes first. The Shop is cached, so the second round uses the same
  // object and also shows that closing has removed the mask: a leftover hole would keep the world
  // visible.
  for (const bool withHole : {true, false}) {
    shop.Show();
    world.Play(0.1);
    EXPECT_FALSE(worldIsHidden()) << "the world must be drawn while the backdrop fades in";
    world.Play(0.2);
    EXPECT_TRUE(worldIsHidden());
    if (withHole) {
      shop.AddUIMaskToOverlay(&mask);
      EXPECT_FALSE(worldIsHidden()) << "the world must be drawn if the backdrop has a hole";
      // Checks again after a frame, as the backdrop's own update must not hide the world once
      // more.
      world.Step();
      EXPECT_FALSE(worldIsHidden());
    }
    shop.Close();
    world.Play(0.1);
    EXPECT_EQ(BackdropCount(), 1);
    EXPECT_FALSE(worldIsHidden()) << "the world must be drawn while the backdrop fades out";
    world.Play(0.3);
  }
}

TEST_F(ScreensTest, ABackdropShowsTheWorldAndPetsBehindItsPopupButNotThePopupsOwnPet) {
  const Engine::OffscreenGraphics graphics(108, 192);
  OpenIsland();
  // Three white squares: on the left in the world, in the middle behind the popup, on the right in the popup.
  // The popup is 10 units away from the camera, and the squares 9 or 11.
  const std::string square =
      "\n    +ParticleSystem speed=0 size=1.4 life=100\n      bursts\n        - least=1\n";
  auto& firefly = world.Place("Firefly pos=-1.8,0,9\n  Light" + square);
  auto& petBehindPopup = world.Place("Holder pos=0,0,11 tag=OnScreen\n  Pet" + square);
  auto& petOfPopup = world.Place("Holder pos=1.8,0,9 tag=OnScreen\n  Pet" + square);
  service.GetUIContainer<Shop>().Show();
  world.Play(0.4);
  Engine::Screen::SetSize(108, 180);  // draws the backdrop anew, while the popup's pet is there
  world.Step();
  // Removes the squares themselves, so that any brightness left at their places comes from the
  // picture that the backdrop has taken.
  for (auto* object : {&firefly, &petBehindPopup, &petOfPopup}) object->SetActive(false);
  world.Step();
  // What is still visible is in the backdrop's picture. The right square must be missing there, so its place
  // must be darker than the other two.
  const Engine::Bitmap screen = Engine::Graphics::ReadScreen();
  // The samples lie in the middle row of the 180 pixels, at the middle column 54 and 32 pixels to
  // either side of it.
  const int left = screen.At(22, 90).r, middle = screen.At(54, 90).r, right = screen.At(86, 90).r;
  EXPECT_GT(left, right + 50) << "the backdrop must show a world object that is nearer than the popup";
  EXPECT_GT(middle, right + 50) << "the backdrop must show a pet that is farther away than the popup";
}

TEST_F(ScreensTest, AfterRandomOpeningAndClosingAllPopupsCanBeClosedAndOpenedAgain) {
  OpenIsland();
  Engine::Log::Quiet(true);  // closing a popup that isn't on top is logged
  // The seeds are fixed, so a failure can be repeated. All ten rounds use the same service, so a
  // later round also starts with the pools and cached popups that the earlier ones left.
  for (int seed = 1; seed <= 10; ++seed) {
    SCOPED_TRACE(seed);
    Engine::Random random;
    random.Seed(seed);
    std::vector<Engine::Ref<UIContainer>> known;
    for (int i = 0; i < 2000; ++i) {
      // Notices and Offers are destroyed after closing, which makes their references null. They
      // must go before one is picked. A cached popup can be in the list several times.
      std::erase_if(known, [](auto& c) { return !c; });
      // The upper limit of Int is excluded, so the index stays within the list, and the switch
      // below gets 0 to 11.
      UIContainer* any = known.empty() ? nullptr : known[std::size_t(random.Int(0, int(known.size())))].Get();
      switch (random.Int(0, 12)) {
        case 0:
        case 1: known.push_back(&service.GetUIContainer<Notice>()), known.back()->Show(); break;
        case 2: known.push_back(&service.GetUIContainer<Shop>()), known.back()->Show(); break;
        case 3: known.push_back(&service.GetUIContainer<KeptOffer>()), known.back()->Show(); break;
        case 4: known.push_back(&service.GetUIContainer<Offer>()), known.back()->Show(); break;
        case 5:
          if (any) any->Show();
          break;
        case 6:
        case 7:
          if (any) any->Close();
          break;
        case 8:
          if (any) any->InstantClose();
          break;
        case 9: service.CloseAllPopups(/*instantly=*/random.Int(0, 2) == 0); break;
        case 10: service.BackButtonPressed(); break;
        // Time passes in just one of twelve cases, so many calls meet popups that are still
        // opening or closing.
        case 11: world.Step(0.05); break;
      }
    }
    // One call isn't enough, because closing popups lets queued ones open. The loop goes on until
    // the queue has nothing left to show.
    while (service.PopupCount() > 0) {
      service.CloseAllPopups();
      world.Play(0.4, 0.05);
    }
    EXPECT_EQ(BackdropCount(), 0);
    EXPECT_FALSE(service.HasActivePopups());
    auto& popup = service.GetUIContainer<Shop>();
    popup.Show();
    // If the service still counted a closed popup, the new one would open in front of it.
    EXPECT_EQ(popup.SortingOrder(), firstPopupOrder);
    EXPECT_EQ(popup.Get<Engine::Canvas>()->Distance(), firstPopupDistance);
    world.Play(0.4);
    service.BackButtonPressed();
    EXPECT_EQ(popup.CurrentState(), State::Closing);
  }
}

}  // namespace
}  // namespace Vexo
