#include "engine/assets/bundle.h"
#include "engine/base/random.h"
#include "engine/render/graphics.h"
#include "engine/render/screen.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_mask.h"
#include "screens.h"

namespace Vexo {
namespace {

ENGINE_REGISTER(Island, StartScreen, Notice, Shop, Offer, KeptOffer);
using State = UIContainer::State;

/// Writes down the events that a container sends.
struct Steps : Engine::Tracked {
  std::string said;
  void Open(UIContainer*) { said += "open "; }
  void Opening(UIContainer*) { said += "opening "; }
  void Opened(UIContainer*) { said += "opened "; }
  void Close(UIContainer*) { said += "close "; }
  void Closed(UIContainer*) { said += "closed "; }
  void Listen(UIContainer& c) {
    c.OnOpen.RegisterListener(Engine::Listen<&Steps::Open>(this));
    c.RegisterListenerToOnOpening(Engine::Listen<&Steps::Opening>(this));
    c.OnOpened.RegisterListener(Engine::Listen<&Steps::Opened>(this));
    c.OnClose.RegisterListener(Engine::Listen<&Steps::Close>(this));
    c.OnClosed.RegisterListener(Engine::Listen<&Steps::Closed>(this));
  }
  std::string Said() { return std::exchange(said, {}); }
};

TEST_F(ScreensTest, APopupTellsOfEachStepAndTakesHitsOnlyWhileItIsOpen) {
  OpenIsland();
  auto& popup = service.GetUIContainer<Notice>();
  Steps steps;
  steps.Listen(popup);
  popup.Show();
  EXPECT_EQ(steps.Said(), "open opening ");
  EXPECT_EQ(popup.CurrentState(), State::Initialized);
  EXPECT_TRUE(popup.Open());
  world.Play(0.2);
  EXPECT_FALSE(TakesHits(popup)) << "a popup that is still opening must not take hits";
  world.Play(0.2);
  EXPECT_EQ(steps.Said(), "opened ");
  EXPECT_TRUE(TakesHits(popup));

  popup.Close();
  EXPECT_EQ(steps.Said(), "close ");
  EXPECT_FALSE(TakesHits(popup));
  EXPECT_EQ(service.PopupCount(), 0);
  EXPECT_EQ(OverlaysOut(), 1) << "the backdrop must still be fading out";
  const Engine::Ref<Notice> gone = &popup;
  world.Play(0.3);
  EXPECT_EQ(steps.Said(), "closed ");
  EXPECT_EQ(OverlaysOut(), 0);
  EXPECT_FALSE(gone) << "a standard popup must be destroyed after it has closed";
}

TEST_F(ScreensTest, ClosesEvenBeforeAnybodySawIt) {
  OpenIsland();
  auto& shop = service.GetUIContainer<Shop>();
  shop.Show();
  shop.Close();
  world.Play(0.1);
  EXPECT_EQ(shop.CurrentState(), State::Cached);
  EXPECT_EQ(OverlaysOut(), 0);
  shop.Show();
  world.Play(0.4);
  EXPECT_EQ(shop.CurrentState(), State::Open);
}

/// Returns how dark the overlays make the screen below: 0 without a popup, 1 when one is open.
float Darkness(const Engine::SceneObject& screens) {
  float light = 1;
  screens.Visit(/*inactiveToo=*/false, [&](const Engine::SceneObject& object) {
    const auto* group = object.Get<Engine::CanvasGroup>();
    if (group && object.Parent()->Get<UIOverlay>()) light *= 1 - group->Alpha();
    return true;
  });
  return 1 - light;
}

TEST_F(ScreensTest, TheScreenBelowStaysDarkWhenOnePopupFollowsAnother) {
  OpenIsland();
  auto& first = service.GetUIContainer<Notice>();
  first.OnClosed.RegisterListener([&](UIContainer*) { service.GetUIContainer<Shop>().Show(); });
  first.Show();
  world.Play(0.5);
  first.Close();
  float least = Darkness(service.Object());
  EXPECT_EQ(least, 1);
  for (int frame = 0; frame < 30; ++frame) {
    world.Step();
    least = std::min(least, Darkness(service.Object()));
  }
  EXPECT_GT(least, 0.5);
  EXPECT_EQ(Darkness(service.Object()), 1);
}

TEST_F(ScreensTest, TheScreenBelowTakesHitsAsSoonAsThePopupHasGone) {
  OpenIsland();
  const auto overlayIsHit = [] {
    std::vector<Engine::UIHit> hits;
    Engine::UIEvents::HitsAt({Engine::Screen::Width() / 2.f, Engine::Screen::Height() / 2.f}, hits);
    return std::ranges::any_of(hits, [](const Engine::UIHit& hit) {
      return hit.object->FindInSelfOrAncestors<UIOverlay>() != nullptr;
    });
  };
  for (int opening = 0; opening < 2; ++opening) {  // the overlay comes back from its pool
    auto& popup = service.GetUIContainer<Notice>();
    popup.Show();
    world.Play(0.1);
    EXPECT_TRUE(overlayIsHit());
    world.Play(0.4);
    popup.Close();
    bool closed = false;
    popup.OnClosed.RegisterListener([&](UIContainer*) { closed = true; });
    while (!closed) {
      EXPECT_TRUE(overlayIsHit());
      world.Step();
    }
    world.Step();
    EXPECT_FALSE(overlayIsHit());
    EXPECT_EQ(OverlaysOut(), 1) << "the backdrop must still be fading out";
    world.Play(0.3);
  }
}

TEST_F(ScreensTest, OpensAfreshWhileItCloses) {
  OpenIsland();
  for (const bool kept : {true, false}) {
    UIContainer& popup =
        kept ? static_cast<UIContainer&>(service.GetUIContainer<Shop>()) : service.GetUIContainer<Notice>();
    popup.Show();
    world.Play(0.4);
    popup.Close();
    world.Play(0.05);
    popup.Show();
    world.Play(0.4);
    EXPECT_EQ(popup.CurrentState(), State::Open);
    EXPECT_EQ(service.GetTopUIContainer(), &popup);
    popup.InstantClose();
    world.Step();
    EXPECT_EQ(OverlaysOut(), 0);
  }
}

TEST_F(ScreensTest, SortsPopupsAndTheirBackdrops) {
  OpenIsland();
  auto& first = service.GetUIContainer<Notice>();
  auto& second = service.GetUIContainer<Notice>();
  EXPECT_NE(&first, &second);
  first.Show();
  second.Show();
  EXPECT_EQ(service.GetUIContainer<Island>().SortingOrder(), 0);
  EXPECT_EQ(first.SortingOrder(), 20);
  EXPECT_EQ(second.SortingOrder(), 30);
  EXPECT_EQ(overlays.GetActiveItemByIndex(0).Get<Engine::Canvas>()->Order(), 19);
  EXPECT_EQ(overlays.GetActiveItemByIndex(1).Get<Engine::Canvas>()->Order(), 29);
  EXPECT_EQ(first.Get<Engine::Canvas>()->Distance(), 10);
  EXPECT_EQ(second.Get<Engine::Canvas>()->Distance(), 8);

  Engine::Log::Quiet(true);
  first.Close();  // below the second one
  EXPECT_EQ(service.GetTopUIContainer(), &second);
  auto& third = service.GetUIContainer<Notice>();
  third.Show();
  EXPECT_EQ(third.SortingOrder(), 40) << "a new popup must be above one that is still open";
  second.Close();
  third.Close();
  EXPECT_EQ(service.PopupCount(), 0);
  auto& last = service.GetUIContainer<Notice>();
  last.Show();
  EXPECT_EQ(last.SortingOrder(), 20);
  EXPECT_EQ(last.Get<Engine::Canvas>()->Distance(), 10);
}

TEST_F(ScreensTest, ANewMainScreenClosesAllThatWasOpen) {
  auto& start = service.GetUIContainer<StartScreen>();
  start.Show();
  auto& popup = service.GetUIContainer<Shop>();
  popup.Show();
  service.GetUIContainer<Island>().Show();
  EXPECT_EQ(start.CurrentState(), State::Closed);
  EXPECT_EQ(popup.CurrentState(), State::Cached);
  EXPECT_EQ(service.PopupCount(), 0);
  auto& above = service.GetUIContainer<Notice>();
  above.Show();
  start.Close();
  EXPECT_EQ(service.PopupCount(), 1) << "closing the old main screen must not close newer popups";

  auto& island = service.GetCachedUIContainer<Island>();
  service.ShowLetterBox();
  EXPECT_FALSE(island.Object().Active());
  service.GetUIContainer<StartScreen>().Show();
  EXPECT_EQ(island.CurrentState(), State::Cached) << "a main screen must close even if it is invisible";
  service.HideLetterBox();
  island.Show();
  EXPECT_EQ(island.CurrentState(), State::Open);
  EXPECT_THROW(service.GetCachedUIContainer<Notice>(), std::logic_error);
}

TEST_F(ScreensTest, TheLetterboxFollowsItsLastCall) {
  const auto covers = [this] {
    world.Play(0.5);
    return Engine::Rect::Of(*service.Object().Find("LetterBox/Above"))->AnchoredPosition().y == 0;
  };
  OpenIsland();
  service.HideLetterBox();
  EXPECT_FALSE(covers());
  service.ShowLetterBox();
  EXPECT_TRUE(covers()) << "hiding the letterbox before its first showing must not suppress it";
  service.ShowLetterBox();
  EXPECT_TRUE(covers());
  for (int i = 0; i < 2; ++i) {
    service.HideLetterBox();
    EXPECT_FALSE(covers());
  }
  service.ShowLetterBox();
  EXPECT_TRUE(covers());
}

class Queue : public ScreensTest {
 protected:
  UIContainer& Ask(int priority) {
    auto& offer = service.GetUIContainer<Offer>();
    offer.PopupPriority = priority;
    offer.Show();
    return offer;
  }
  void CloseTop() {
    service.GetTopUIContainer()->Close();
    world.Play(0.2);
  }
};

TEST_F(Queue, ShowsTheSmallestPriorityFirstAndEqualOnesAsTheyCame) {
  service.GetUIContainer<StartScreen>().Show();
  UIContainer &a = Ask(5), &b = Ask(1), &c = Ask(5);
  EXPECT_EQ(service.PopupCount(), 0) << "no queued popup may open over the start screen";
  service.GetUIContainer<Notice>().Show();
  CloseTop();
  EXPECT_EQ(service.PopupCount(), 0);
  OpenIsland();
  for (UIContainer* next : {&b, &a, &c}) {
    EXPECT_EQ(service.GetTopUIContainer(), next);
    CloseTop();
  }
  EXPECT_EQ(service.PopupCount(), 0);
}

TEST_F(Queue, AskedForAgainWhileItIsOpenItComesUpOnceMore) {
  OpenIsland();
  auto& offer = service.GetUIContainer<KeptOffer>();
  offer.Show();
  service.GetUIContainer<KeptOffer>().Show();
  UIContainer& other = Ask(7);
  offer.Close();
  EXPECT_EQ(service.PopupCount(), 0) << "the popup must not open again while it fades out";
  world.Play(0.2);
  EXPECT_EQ(service.GetTopUIContainer(), &offer);
  CloseTop();
  EXPECT_EQ(service.GetTopUIContainer(), &other);
}

TEST_F(Queue, WaitsWhileTheLoadingScreenIsClosed) {
  Engine::Assets::AddText({{"Curtain.tree",
                            "+Machine\n"
                            "  trigger Show\n"
                            "  trigger Hide\n"
                            "  state Open\n"
                            "    to Closing when=Show\n"
                            "  state Closing clip=Close\n"
                            "    to Opening when=Hide\n"
                            "  state Opening clip=Open\n"
                            "  clip Close\n"
                            "    event 0.1 OnShowDone\n"
                            "  clip Open\n"
                            "    event 0.1 OnHideDone\n"}});
  world.Place("Curtain +LoadingScreen spinner=Spinner +Animator machine=Curtain\n  Spinner off\n");
  OpenIsland();
  auto& shown = service.GetUIContainer<Notice>();
  shown.Show();
  UIContainer& asked = Ask(5);
  LoadingScreen::Show();
  world.Play(0.3);
  shown.Close();
  UIContainer& askedBehindIt = Ask(6);
  world.Play(0.3);
  EXPECT_EQ(service.PopupCount(), 0);
  LoadingScreen::Hide();
  world.Play(0.3);
  EXPECT_EQ(service.GetTopUIContainer(), &asked);
  CloseTop();
  EXPECT_EQ(service.GetTopUIContainer(), &askedBehindIt);
}

TEST_F(Queue, WhoFailsToShowLetsTheNextOneCome) {
  OpenIsland();
  auto& shown = service.GetUIContainer<Notice>();
  shown.Show();
  auto& broken = service.GetUIContainer<Shop>();  // knows nothing of queues
  broken.PopupPriority = 1;
  broken.Show();
  UIContainer& next = Ask(2);
  Engine::Log::Quiet(true);
  shown.Close();
  EXPECT_EQ(service.GetTopUIContainer(), &next);
}

struct BackKey : Engine::Tracked {
  int count = 0;
  void Press() { ++count; }
};

TEST_F(ScreensTest, TheBackKeyReachesWhatIsOpenOnTop) {
  OpenIsland();
  auto& popup = service.GetUIContainer<Shop>();
  popup.Show();
  service.BackButtonPressed();
  EXPECT_EQ(service.PopupCount(), 1) << "the back key must not close a popup that is still opening";
  world.Play(0.4);
  BackKey other;
  service.OnBackButtonRedirect.RegisterListener(Engine::Listen<&BackKey::Press>(&other));
  service.BackButtonPressed();
  EXPECT_EQ(other.count, 1);
  EXPECT_EQ(service.PopupCount(), 1);
  service.OnBackButtonRedirect.Clear();
  service.BackButtonPressed();
  EXPECT_EQ(popup.CurrentState(), State::Closing);
}

TEST_F(ScreensTest, AllPopupsCloseOneAfterTheOther) {
  OpenIsland();
  auto& lower = service.GetUIContainer<Shop>();
  lower.Show();
  service.GetUIContainer<Notice>().Show();
  world.Play(0.4);
  BackKey tutorial;
  service.OnPostponedFTUE.RegisterListener(Engine::Listen<&BackKey::Press>(&tutorial));
  service.PostponeFTUE();
  service.CloseAllPopups(false);
  EXPECT_EQ(tutorial.count, 1) << "the postponed tutorial must go on when the first popup closes";
  EXPECT_EQ(lower.CurrentState(), State::Open);
  world.Play(0.2);
  EXPECT_EQ(lower.CurrentState(), State::Closing);
  world.Play(0.2);
  EXPECT_EQ(lower.CurrentState(), State::Cached);
  EXPECT_EQ(tutorial.count, 1);
}

TEST_F(ScreensTest, ElementsShowThroughTheBackdrop) {
  OpenIsland();
  auto& below = world.Place(
      "Below at=fill +Canvas camera=\n"
      "  Gems pos=100,200 size=100,40 +Image +UIMask connectedMasks=[../Coins ../Lives]\n"
      "  Coins size=50,50 +Image +UIMask connectedMasks=../Level\n"
      "  Lives size=50,50 +Image +UIMask\n"
      "  Level size=50,50 +Image +UIMask connectedMasks=../Gems\n");
  below.Get<Engine::Canvas>()->SetCamera(UIService::Camera());
  auto& popup = service.GetUIContainer<Shop>();
  popup.AddUIMaskToOverlay(below.Child("Gems")->Get<UIMask>());
  popup.Show();
  world.Step();
  std::vector<UIMask*> holes;
  overlays.GetActiveItemByIndex(0).Object().FindAllInSubtree(holes);
  ASSERT_EQ(holes.size(), 4u);
  const char* order[] = {"Gems", "Coins", "Level", "Lives"};
  for (std::size_t i = 0; i < 4; ++i) EXPECT_EQ(holes[i]->Target()->Object().Name(), order[i]);
  auto& hole = *Engine::Rect::Of(holes[0]->Object());
  EXPECT_EQ(hole.Size(), Engine::Vec2(98, 38));
  EXPECT_NEAR(hole.AnchoredPosition().x, 100, 0.01);
  EXPECT_NEAR(hole.AnchoredPosition().y, 202, 0.01);
  popup.Close();
  EXPECT_EQ(service.Object().Child("Masks")->Get<UIMaskPool>()->ActiveItemCount(), 0);
}

TEST_F(ScreensTest, OnlyABackdropThatCoversAllSparesTheWorldBelow) {
  OpenIsland();
  auto& mask = *world.Place("Gems size=100,40 +Canvas +Image +UIMask\n").Get<UIMask>();
  const auto isHidden = [] {
    return std::ranges::any_of(Engine::Canvas::All(), &Engine::Canvas::HidesWorld);
  };
  auto& shop = service.GetUIContainer<Shop>();
  for (const bool withHole : {true, false}) {
    shop.Show();
    world.Play(0.1);
    EXPECT_FALSE(isHidden()) << "the world must be drawn while the backdrop fades in";
    world.Play(0.2);
    EXPECT_TRUE(isHidden());
    if (withHole) {
      shop.AddUIMaskToOverlay(&mask);
      EXPECT_FALSE(isHidden()) << "the world must be drawn if the backdrop has a hole";
      world.Step();
      EXPECT_FALSE(isHidden());
    }
    shop.Close();
    world.Play(0.1);
    EXPECT_EQ(OverlaysOut(), 1);
    EXPECT_FALSE(isHidden()) << "the world must be drawn while the backdrop fades out";
    world.Play(0.3);
  }
}

TEST_F(ScreensTest, ABackdropShowsTheWorldAndThePetsOfPopupsBelow) {
  const Engine::OffscreenGraphics graphics(108, 192);
  OpenIsland();
  const std::string square =
      "\n    +ParticleSystem speed=0 size=1.4 life=100\n      bursts\n        - least=1\n";
  auto& firefly = world.Place("Firefly pos=-1.8,0,9\n  Light" + square);
  auto& petBelow = world.Place("Holder pos=0,0,11 tag=OnScreen\n  Pet" + square);
  auto& pet = world.Place("Holder pos=1.8,0,9 tag=OnScreen\n  Pet" + square);
  service.GetUIContainer<Shop>().Show();
  world.Play(0.4);
  Engine::Screen::SetSize(108, 180);  // draws the backdrop anew, while the popup's pet is there
  world.Step();
  for (auto* object : {&firefly, &petBelow, &pet}) object->SetActive(false);
  world.Step();
  const Engine::Bitmap seen = Engine::Graphics::ReadScreen();
  EXPECT_GT(seen.At(22, 90).r, seen.At(86, 90).r + 50)
      << "the backdrop must show a world object that is nearer than the popup";
  EXPECT_GT(seen.At(54, 90).r, seen.At(86, 90).r + 50);
}

TEST_F(ScreensTest, NothingIsLeftAfterAnyOrderOfOpeningAndClosing) {
  OpenIsland();
  Engine::Log::Quiet(true);  // each close from below is logged
  for (int seed = 1; seed <= 10; ++seed) {
    SCOPED_TRACE(seed);
    Engine::Random random;
    random.Seed(seed);
    std::vector<Engine::Ref<UIContainer>> known;
    for (int i = 0; i < 2000; ++i) {
      std::erase_if(known, [](auto& c) { return !c; });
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
        case 9: service.CloseAllPopups(random.Int(0, 2) == 0); break;
        case 10: service.BackButtonPressed(); break;
        case 11: world.Step(0.05); break;
      }
    }
    while (service.PopupCount() > 0) {
      service.CloseAllPopups();
      world.Play(0.4, 0.05);
    }
    EXPECT_EQ(OverlaysOut(), 0);
    EXPECT_FALSE(service.HasActivePopups());
    auto& popup = service.GetUIContainer<Shop>();
    popup.Show();
    EXPECT_EQ(popup.SortingOrder(), 20);
    EXPECT_EQ(popup.Get<Engine::Canvas>()->Distance(), 10);
    world.Play(0.4);
    service.BackButtonPressed();
    EXPECT_EQ(popup.CurrentState(), State::Closing);
  }
}

}  // namespace
}  // namespace Vexo
