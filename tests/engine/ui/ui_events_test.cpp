// Fingers find the right control, and only that one.
#include "engine/ui/ui_events.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/base/memory.h"
#include "engine/input/input.h"
#include "engine/system/clock.h"
#include "engine/ui/canvas.h"
#include "engine/ui/dropdown.h"
#include "engine/ui/event_trigger.h"
#include "engine/ui/page_view.h"

namespace Engine {
namespace {

using Kind = InputEvent::Kind;

// Every test gets its own world and talks to it as a device would: Input::Take hands over a finger
// or mouse event, and the next Step lets the engine react to it. A check that follows Input::Take
// without a Step would still see the old state.
class Fingers : public testing::Test {
 protected:
  // Steps once, so that the placed objects have lived through a frame before a test measures or
  // touches them. The world keeps the objects; the caller only gets a reference to the root.
  SceneObject& Put(const char* text) {
    SceneObject& root = world.Place(text);
    world.Step();
    return root;
  }
  void Step(int frames = 1) {
    for (; frames > 0; --frames) world.Step();
  }
  // Down and up come in separate frames, so a tap takes two frames. Tests that count the frames
  // between taps have to add these.
  void Tap(Vec2 at) {
    Input::Take({Kind::TouchDown, 0, at});
    Step();
    Input::Take({Kind::TouchUp, 0, at});
    Step();
  }
  void Drag(Vec2 from, Vec2 to, int frames = 10) {
    Input::Take({Kind::TouchDown, 0, from});
    Step();
    for (int i = 1; i <= frames; ++i) {
      // The last step has i == frames, so the finger ends exactly at its goal. From y = 900 to
      // 1440 in 10 frames, it moves 54 per frame.
      Input::Take({Kind::TouchMove, 0, Lerp(from, to, float(i) / float(frames))});
      Step();
    }
    Step(3);  // held still, so that nothing scrolls on
    Input::Take({Kind::TouchUp, 0, to});
    Step();
  }
  /// Returns the names of all objects that a tap at this place would hit, the topmost first.
  std::string HitsAt(Vec2 at) {
    std::vector<UIHit> hits;
    // Asks for the hits directly, without a finger and without a step. So this shows the state at
    // the moment of the call, even while events are disabled.
    UIEvents::HitsAt(at, hits);
    std::string names;
    for (auto& hit : hits) names += (names.empty() ? "" : ", ") + hit.object->Name();
    return names;
  }
  const Vec2 middle{540, 960};  // of the screen, which is 1080 x 1920, with 0,0 in the lower left corner
  TestWorld world;
};

/// Has operations for the events of controls. Each logs what it was called with.
struct EventLog : Behaviour {
  // Content binds these by name: in OnClick=.:LogObjectName the dot stands for the object itself,
  // and two dots stand for its parent.
  static void Describe(Description<EventLog>& d) {
    d.Base<Behaviour>()
        .Operations<&EventLog::LogObjectName, &EventLog::LogText, &EventLog::LogSwitch, &EventLog::LogPercent,
                    &EventLog::LogIndex>();
  }
  void LogText(std::string what) { text += (text.empty() ? "" : ", ") + what; }
  void LogObjectName() { LogText(Object().Name()); }
  void LogSwitch(bool on) { LogText(on ? "on" : "off"); }
  // Rounds to a whole number, so that a tiny float error in a slider's value can't change the
  // logged text.
  void LogPercent(float fraction) { LogText(std::to_string(std::lround(fraction * 100)) + '%'); }
  void LogIndex(int index) { LogText('#' + std::to_string(index)); }
  /// Returns what was logged since the last call of Take().
  std::string Take() { return std::exchange(text, {}); }

 private:
  // Entries in the order of the calls, separated by commas. Take() leaves it empty, so each check
  // sees only what came after the previous one.
  std::string text;
};
ENGINE_REGISTER(EventLog);

TEST_F(Fingers, TapsHitTheTopmostControl) {
  SceneObject& below = Put(R"(Below at=fill +Canvas +HitTest +Image
  Deep size=400,400 +Button OnClick=.:LogObjectName +EventLog
)");
  // Order 5 puts this canvas in front of Below. Around the middle of the screen, Panel covers x
  // from 240 to 840 and y from 660 to 1260, and Ok covers x from 440 to 640. Deep, on the lower
  // canvas, covers x from 340 to 740 and y from 760 to 1160.
  SceneObject& above = Put(R"(Above at=fill +Canvas order=5 +HitTest
  Panel size=600,600 +Image
    Ok size=200,200 +Image +Button OnClick=.:LogObjectName +EventLog
      Label size=500,50 +Image
        Word at=fill +Text text=Ok
    Help size=100,100 pos=220,220 +Image
    Free size=100,100 pos=-220,220 +Image hits=no
)");
  EventLog &aboveClicks = *above.FindInSubtree<EventLog>(), &belowClicks = *below.FindInSubtree<EventLog>();
  // Label has an image and lies in front of Ok, yet neither it nor Word is listed. Above is
  // missing because it has no image of its own, while Below has one.
  EXPECT_EQ(HitsAt(middle), "Ok, Panel, Deep, Below")
      << "a tap on a button's label must hit the button first";
  EXPECT_EQ(HitsAt({760, 1180}), "Help, Panel, Below");
  // This is the middle of Free, whose hits=no lets the finger through to Panel.
  EXPECT_EQ(HitsAt({320, 1180}), "Panel, Below");
  EXPECT_EQ(HitsAt({1070, 1900}), "Below");
  Tap(middle);
  EXPECT_EQ(aboveClicks.Take(), "Ok");
  // Left of Ok, which begins at x = 440, but on its label, which is 500 wide and begins at 290.
  // Deep lies below this place, too. Neither button may click.
  Tap({380, 960});
  EXPECT_EQ(aboveClicks.Take() + belowClicks.Take(), "") << "the panel must block taps on what lies below";

  UIEvents::SetEnabled(false);
  Tap(middle);
  EXPECT_EQ(aboveClicks.Take(), "") << "taps must do nothing while UI events are disabled";
  // Disabling stops the events but not the question of what lies at a place.
  EXPECT_EQ(HitsAt(middle), "Ok, Panel, Deep, Below");
  UIEvents::SetEnabled(true);

  // A finger presses Ok. Before it is lifted, events are disabled, as when a window closes.
  SceneObject& panel = *above.Find("Panel");
  UIEvents::SetModal(&panel);
  Input::Take({Kind::TouchDown, 0, middle});
  Step();
  // The order matters: the press begins before events are disabled, and the finger is lifted
  // before they are enabled again. If the press outlived this, the log below would hold more than
  // the one Ok of the last tap.
  UIEvents::SetEnabled(false);
  UIEvents::SetModal(nullptr);
  Input::Take({Kind::TouchUp, 0, middle});
  Step();
  UIEvents::SetEnabled(true);
  Tap(middle);
  EXPECT_EQ(aboveClicks.Take(), "Ok") << "a press in a closed window must not become a click";

  // The upper screen is no longer hit, so the lower one appears to the finger.
  above.Get<HitTest>()->SetEnabled(false);
  EXPECT_EQ(HitsAt(middle), "Deep, Below");
  Clock::Skip(1);  // a slow frame, as when a screen opens
  Tap(middle);
  EXPECT_EQ(aboveClicks.Take() + belowClicks.Take(), "")
      << "the second tap of a double tap must not hit what has just appeared";
  // After these frames, a tap at the same place counts as a new one and no longer as the second
  // half of a double tap.
  Step(20);
  Tap(middle);
  EXPECT_EQ(aboveClicks.Take() + belowClicks.Take(), "Deep");

  // other ways to change what is hit first
  above.Get<HitTest>()->SetEnabled(true);
  // The group takes Panel and all that it holds out of the hits, although the HitTest of Above is
  // enabled again.
  above.Find("Panel")->Add<CanvasGroup>().SetTakesHits(false);
  EXPECT_EQ(HitsAt(middle), "Deep, Below");
  above.Get<Canvas>()->SetOrder(-1);
  // No step follows, so the new order and the end of the group must both count at once. Panel
  // takes hits again, but now behind everything of Below.
  Destroy(above.Find("Panel")->Get<CanvasGroup>());
  EXPECT_EQ(HitsAt(middle), "Deep, Below, Ok, Panel");
}

TEST_F(Fingers, AButtonIsPressedWhileTouchedAndClicksWhenReleased) {
  // Brackets bind several listeners to one event, and they are called in this order. The first
  // passes a fixed text, so that the log can tell the two apart.
  SceneObject& page = Put(R"(Page at=fill +Canvas +HitTest
  Ok size=200,200 +Image +Button OnClick=[.:LogText(bound) .:LogObjectName] +EventLog
)");
  auto& ok = *page.Find("Ok")->Get<Button>();
  auto& clicks = *page.Find("Ok")->Get<EventLog>();
  using State = Control::State;
  ok.OnClick.Add(Listen<&EventLog::LogObjectName>(&clicks));
  Input::Take({Kind::TouchDown, 0, middle});
  Step();
  EXPECT_EQ(ok.GetState(), State::Pressed);
  // Ok reaches from x = 440 to 640, so 800 is outside it and 560, further down, is inside again.
  // The finger stays down all the while, and the click depends on where it is lifted.
  Input::Take({Kind::TouchMove, 0, {800, 960}});
  Step();
  EXPECT_EQ(ok.GetState(), State::Normal) << "the finger has left the button";
  Input::Take({Kind::TouchMove, 0, {560, 960}});
  Step();
  EXPECT_EQ(ok.GetState(), State::Pressed);
  Input::Take({Kind::TouchUp, 0, {560, 960}});
  Step();
  EXPECT_EQ(ok.GetState(), State::Normal);
  EXPECT_EQ(clicks.Take(), "bound, Ok, Ok")
      << "two listeners are bound in the content, and one was added by code";

  ok.OnClick.RemoveAll();
  // Click() calls the listeners without a finger, so the log shows just which of them are left.
  ok.Click();
  EXPECT_EQ(clicks.Take(), "bound, Ok") << "RemoveAll must keep the listeners that content has bound";
  ok.SetInteractable(false);
  EXPECT_EQ(ok.GetState(), State::Disabled);
  // Tries both ways to click, by finger and by code, since each must respect the disabled state.
  Tap(middle);
  ok.Click();
  EXPECT_EQ(clicks.Take(), "") << "a disabled button must not click";
}

TEST_F(Fingers, DragsScrollAListUpAndDownAndTurnPagesSideways) {
  // The list scrolls up and down inside pages that turn sideways, so the direction of a drag must
  // decide which of them follows the finger. List is also one large button, whose log would reveal
  // a drag that was taken for a click.
  SceneObject& shop = Put(R"(Shop at=fill +Canvas +HitTest
  Pages at=fill +PageView content=All
    All at=fill
      One at=fill +ScrollView content=List
        List at=top size=fill,3000 +Button OnClick=.:LogObjectName +EventLog
      Two at=fill
)");
  auto& pages = *shop.Find("Pages")->Get<PageView>();
  auto& list = *shop.Find("Pages/All/One")->Get<ScrollView>();
  EXPECT_EQ(list.VerticalPosition(), 1) << "a list must begin at its top";
  Drag({540, 900}, {540, 1440});  // by half of the 1080 that the list is longer than the screen
  // Position 1 is the top and 0 the lower end. The finger moved 540 of 1080, which gives 1 - 0.5.
  // The tolerance of 0.03 is about 32 units of the way.
  EXPECT_NEAR(list.VerticalPosition(), 0.5f, 0.03f);
  EXPECT_EQ(pages.Page(), 0);

  Drag({800, 900}, {300, 940});
  // The page number changes as soon as the swipe ends, while the page itself still needs the
  // frames below to arrive.
  EXPECT_EQ(pages.Page(), 1);
  Step(60);
  EXPECT_NEAR(shop.Find("Pages/All/Two")->GetTransform().Position().x, 540, 0.5f)
      << "the second page must glide to the middle of the screen";
  Drag({800, 900}, {300, 940});
  EXPECT_EQ(pages.Page(), 1) << "a swipe must not go past the last page";
  EXPECT_EQ(shop.FindInSubtree<EventLog>()->Take(), "") << "a drag must not click";
}

TEST_F(Fingers, OnlyTheVisiblePartOfAListIsHit) {
  // List is given no height; its Column stacks A and B to 1600, which is 600 more than the window
  // shows.
  SceneObject& page = Put(R"(Page at=fill +Canvas +HitTest
  Window at=bottom size=fill,1000 +ScrollView content=List
    List at=top size=fill,0 +Column
      A size=fill,800 +Button OnClick=.:LogObjectName +EventLog
      B size=fill,800
)");
  page.Find("Window")->Get<ScrollView>()->SetVerticalPosition(0);  // the lower end of the list
  // Now B covers the lowest 800 of the screen, and A the next 800, of which the window shows 200.
  EXPECT_NEAR(page.Find("Window/List/B")->GetTransform().Position().y, 400, 0.5f);
  Tap({540, 900});
  EXPECT_EQ(page.FindInSubtree<EventLog>()->Take(), "A");
  // This place is on A, which reaches up to 1600, but above the window, which ends at 1000. Page
  // has no image, so nothing is left to hit.
  EXPECT_EQ(HitsAt({540, 1100}), "");
}

// The second tap of a double tap is ignored if something else has appeared below the finger.
TEST_F(Fingers, ADragRightAfterATapIsNotIgnoredAsADoubleTap) {
  SceneObject& page = Put(R"(Page at=fill +Canvas +HitTest
  Window at=fill +ScrollView content=List
    List at=top size=fill,3000 +Image
)");
  SceneObject& dialog = Put("Dialog at=fill +Canvas order=5 +HitTest +Image +Button");
  Tap({540, 900});
  // Now the list appears where the finger has just tapped. A second tap here would be ignored, but
  // a drag must count.
  Destroy(&dialog);
  Drag({540, 900}, {540, 1440});
  // The whole drag would bring the list to about 0.5, so this limit only asks that it has clearly
  // moved.
  EXPECT_LT(page.Find("Window")->Get<ScrollView>()->VerticalPosition(), 0.9f) << "the list must scroll";
}

TEST_F(Fingers, TappingOnWhileASpendingButtonAppearsDoesNotPressIt) {
  constexpr int quickly = 20, calmly = 40;  // frames between taps
  // Opener covers y from 0 to 1200 and so lies below both the middle and this first place. Buy
  // covers only 860 to 1060, so a tap at 300 opens the shop without being on Buy.
  const Vec2 onOpener{540, 300}, onNothing{100, 100};
  Put(R"(Page at=fill +Canvas +HitTest
  Opener at=bottom size=200,1200 +Button
)");
  SceneObject& shop = Put(R"(Shop at=fill +Canvas order=5 +HitTest
  Buy size=200,200 +Button OnClick=.:LogObjectName +EventLog +SpendingButton
)");
  const auto tapAfter = [&](int frames) {
    Step(frames);
    Tap(middle);
    return shop.FindInSubtree<EventLog>()->Take();
  };
  // The shop is hidden for a calm while first, so that taps of the previous case have no effect on
  // this one. It then appears right after the tap, as if that tap had opened it.
  const auto openShop = [&](Vec2 tap) {
    shop.SetActive(false);
    Step(calmly);
    Tap(tap);
    shop.SetActive(true);
  };
  openShop(middle);
  // The third tap comes more than 60 frames after the shop has appeared, which is longer than
  // calmly. It is still ignored, because each quick tap at this place makes the wait begin anew.
  // Only a pause between taps ends it.
  for (int taps = 0; taps < 3; ++taps) EXPECT_EQ(tapAfter(quickly), "");
  EXPECT_EQ(tapAfter(calmly), "Buy");

  openShop(onOpener);
  EXPECT_EQ(tapAfter(quickly), "Buy") << "who moves the finger to the button has seen it";

  openShop(middle);
  Step(calmly);
  Tap(onNothing);
  EXPECT_EQ(tapAfter(quickly), "Buy") << "the player has had time to see it";
}

TEST_F(Fingers, TheMouseWheelMovesOnlyListsThatAreLongerThanTheirWindow) {
  SceneObject& page = Put(R"(Page at=fill +Canvas
  Long at=top size=500,500 +ScrollView content=All
    All at=top size=500,2000
  Short at=bottom size=500,500 +ScrollView content=All
    All at=top size=500,400
)");
  const Vec2 onLong(540, 1700), onShort(540, 250);
  for (const Vec2 at : {onLong, onShort}) {
    Input::Take({Kind::MouseMove, 0, at});
    // For a wheel event, the vector is how far the wheel turned and not a place. The mouse must
    // therefore be moved over the list first.
    Input::Take({Kind::Wheel, 0, {0, -1}});
    Step();
  }
  EXPECT_LT(page.Find("Long")->Get<ScrollView>()->VerticalPosition(), 1)
      << "the long list must have left its top";
  // The content is 400 high in a window of 500, so there is nothing to scroll and it must stay
  // put.
  EXPECT_EQ(Rect::Of(*page.Find("Short/All"))->AnchoredPosition(), Vec2(0));
}

TEST_F(Fingers, TogglesSlidersAndDropdownsReportEachChangeOnce) {
  SceneObject& page = Put(R"(Page at=fill +Canvas +HitTest +EventLog
  Music at=top size=200,100 +Toggle OnChange=..:LogSwitch
  Volume size=400,100 +Slider OnChange=..:LogPercent fill=Fill
    Fill at=fill
  Language at=bottom size=400,100 +Dropdown list=List item=List/Items/Item caption=Caption OnChange=..:LogIndex
    Caption +Text
    List off at=bottom size=400,600 +Canvas sortsItself=yes
      Items at=bottom size=400,0 +Column
        Item size=400,100 +Toggle
          Name +Text
)");
  auto& log = *page.Get<EventLog>();
  auto& music = *page.Find("Music")->Get<Toggle>();
  Tap({540, 1870});  // on Music
  // The tap has already switched it on, so this call must add nothing: the log holds one "on" and
  // not two.
  music.Set(true);
  EXPECT_EQ(log.Take(), "on") << "Set must report a change only if the value differs";
  music.Set(false);
  EXPECT_EQ(log.Take(), "off") << "a change made by code must be reported, too";
  music.SetSilently(true);
  EXPECT_EQ(log.Take(), "") << "SetSilently must not report a change";

  auto& volume = *page.Find("Volume")->Get<Slider>();
  Tap({440, 960});  // the slider reaches from 340 to 740
  // (440 - 340) / 400 is 0.25, and the fill is then a quarter of 400 wide.
  EXPECT_EQ(log.Take(), "25%");
  EXPECT_NEAR(Rect::Of(*page.Find("Volume/Fill"))->Width(), 100, 0.1f);
  volume.Set(7);  // too much: a slider goes from 0 to 1
  // The log gets the value after it was limited to 1, not the 700% that was asked for.
  EXPECT_EQ(log.Take(), "100%");

  auto& language = *page.Find("Language")->Get<Dropdown>();
  // The first option is chosen at once. The next log entry must be the choice by finger, so
  // neither this call nor opening the list may report a change.
  language.SetOptions({"English", "Deutsch", "Français"});
  EXPECT_EQ(language.Caption()->Value(), "English");
  Tap({540, 50});  // on the caption, which opens the list
  EXPECT_TRUE(page.Find("Language/List")->Active());
  Tap({540, 250});  // the second of three, above the caption
  // The index counts from 0, and the rows are 100 high, so y = 250 is in the middle one of the
  // three.
  EXPECT_EQ(log.Take(), "#1");
  EXPECT_EQ(language.Caption()->Value(), "Deutsch");
  EXPECT_FALSE(page.Find("Language/List")->Active());
}

TEST_F(Fingers, EventTriggersReportFingersAndEventsFromCode) {
  SceneObject& page = Put(R"(Page at=fill +Canvas +HitTest
  Widget size=200,200 +EventTrigger OnEnter=.:LogObjectName +EventLog
)");
  SceneObject& widget = *page.Find("Widget");
  auto& trigger = *widget.Get<EventTrigger>();
  trigger.Send(EventTrigger::Kind::Enter);
  EXPECT_EQ(widget.Get<EventLog>()->Take(), "Widget") << "Send must call the listeners of OnEnter";

  struct FollowsFinger {
    Transform& place;
    void Move(const Pointer& p) { place.Move(Vec3(p.movement, 0)); }
  } follower{widget.GetTransform()};
  // The listener points to follower, which must therefore live until the last step of this test.
  trigger.OnDrag.Add(Listen<&FollowsFinger::Move>(&follower));
  Drag(middle, {640, 1060});
  // Ten moves of 10 each have to add up to 100. Any movement that was swallowed before the drag
  // began would leave the widget short of the finger.
  EXPECT_NEAR(widget.GetTransform().Position().x, 640, 0.5f)
      << "OnDrag must report the whole way of the finger";
}

TEST_F(Fingers, AFingerHeldOnTheScreenAllocatesNothing) {
  Put(R"(Page at=fill +Canvas +HitTest +Image
  Ok size=200,200 +Image +Button
  List at=top size=500,500 +ScrollView content=All
    All at=top size=500,2000 +Image
)");
  Drag({540, 1700}, {540, 1500});  // scrolls the list, which may allocate
  Input::Take({Kind::TouchDown, 0, middle});
  // The press itself may allocate, so counting begins only when the finger has been down for two
  // frames.
  Step(2);
  const auto before = Memory::Allocations();
  Step(100);
  EXPECT_EQ(Memory::Allocations(), before);
}

}  // namespace
}  // namespace Engine
