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

class Fingers : public testing::Test {
 protected:
  SceneObject& Put(const char* text) {
    SceneObject& root = world.Place(text);
    world.Step();
    return root;
  }
  void Step(int frames = 1) {
    for (; frames > 0; --frames) world.Step();
  }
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
      Input::Take({Kind::TouchMove, 0, Lerp(from, to, float(i) / float(frames))});
      Step();
    }
    Step(3);  // held still, so that nothing scrolls on
    Input::Take({Kind::TouchUp, 0, to});
    Step();
  }
  std::string HitsAt(Vec2 at) {
    std::vector<UIHit> hits;
    UIEvents::HitsAt(at, hits);
    std::string names;
    for (auto& hit : hits) names += hit.object->Name() + ' ';
    return names;
  }
  TestWorld world;
};

struct Clicks : Behaviour {
  static void Describe(Description<Clicks>& d) {
    d.Base<Behaviour>()
        .Operations<&Clicks::Add, &Clicks::Say, &Clicks::Flag, &Clicks::Number, &Clicks::Whole>();
  }
  std::string said;
  void Flag(bool on) { said += on ? "on " : "off "; }
  void Number(float part) { said += std::to_string(std::lround(part * 100)) + "% "; }
  void Whole(int number) { said += '#' + std::to_string(number) + ' '; }
  void Add() { said += Object().Name() + ' '; }
  void Say(std::string what) { said += what + ' '; }
};
ENGINE_REGISTER(Clicks);

TEST_F(Fingers, HitTheTopmostControl) {
  SceneObject& below = Put(R"(Below at=fill +Canvas +HitTest +Image
  Deep size=400,400 +Button OnClick=.:Add +Clicks
)");
  SceneObject& above = Put(R"(Above at=fill +Canvas order=5 +HitTest
  Panel size=600,600 +Image
    Ok size=200,200 +Image +Button OnClick=.:Add +Clicks
      Label size=500,50 +Image
        Word at=fill +Text text=Ok
    Help size=100,100 pos=220,220 +Image
    Free size=100,100 pos=-220,220 +Image hits=no
)");
  auto said = [](SceneObject& o) { return std::exchange(o.FindInSubtree<Clicks>()->said, {}); };
  EXPECT_EQ(HitsAt({540, 960}), "Ok Panel Deep Below ")
      << "a tap on a button's label must hit the button first";
  EXPECT_EQ(HitsAt({760, 1180}), "Help Panel Below ");
  EXPECT_EQ(HitsAt({320, 1180}), "Panel Below ");
  EXPECT_EQ(HitsAt({1070, 1900}), "Below ");
  Tap({540, 960});
  EXPECT_EQ(said(above), "Ok ");
  Tap({380, 960});
  EXPECT_EQ(said(above) + said(below), "") << "the panel must block taps on what lies below";

  UIEvents::SetEnabled(false);
  Tap({540, 960});
  EXPECT_EQ(said(above), "");
  EXPECT_EQ(HitsAt({540, 960}), "Ok Panel Deep Below ");
  UIEvents::SetEnabled(true);

  SceneObject& panel = *above.Find("Panel");
  UIEvents::SetModal(&panel);
  Input::Take({Kind::TouchDown, 0, {540, 960}});
  Step();
  UIEvents::SetEnabled(false);
  UIEvents::SetModal(nullptr);
  Input::Take({Kind::TouchUp, 0, {540, 960}});
  Step();
  UIEvents::SetEnabled(true);
  Tap({540, 960});
  EXPECT_EQ(said(above), "Ok ") << "a press in a closed window must not become a click";

  above.Get<HitTest>()->SetEnabled(false);
  EXPECT_EQ(HitsAt({540, 960}), "Deep Below ");
  Clock::Skip(1);  // a slow frame, as when a screen opens
  Tap({540, 960});
  EXPECT_EQ(said(above) + said(below), "")
      << "the second tap of a double tap must not hit what has just appeared";
  Step(20);
  Tap({540, 960});
  EXPECT_EQ(said(above) + said(below), "Deep ");
  above.Get<HitTest>()->SetEnabled(true);
  above.Find("Panel")->Add<CanvasGroup>().SetTakesHits(false);
  EXPECT_EQ(HitsAt({540, 960}), "Deep Below ");
  above.Get<Canvas>()->SetOrder(-1);
  Destroy(above.Find("Panel")->Get<CanvasGroup>());
  EXPECT_EQ(HitsAt({540, 960}), "Deep Below Ok Panel ");
}

TEST_F(Fingers, PressedControlsShowItAndForgiveASlip) {
  SceneObject& page = Put(R"(Page at=fill +Canvas +HitTest
  Ok size=200,200 +Image +Button OnClick=[.:Say(bound) .:Add] +Clicks
)");
  auto& ok = *page.Find("Ok")->Get<Button>();
  auto& clicks = *page.Find("Ok")->Get<Clicks>();
  using State = Control::State;
  ok.OnClick.Add(Listen<&Clicks::Add>(&clicks));
  Input::Take({Kind::TouchDown, 0, {540, 960}});
  Step();
  EXPECT_EQ(ok.GetState(), State::Pressed);
  Input::Take({Kind::TouchMove, 0, {800, 960}});
  Step();
  EXPECT_EQ(ok.GetState(), State::Normal);
  Input::Take({Kind::TouchMove, 0, {560, 960}});
  Step();
  EXPECT_EQ(ok.GetState(), State::Pressed);
  Input::Take({Kind::TouchUp, 0, {560, 960}});
  Step();
  EXPECT_EQ(ok.GetState(), State::Normal);
  EXPECT_EQ(std::exchange(clicks.said, {}), "bound Ok Ok ");
  ok.OnClick.RemoveAll();
  ok.Click();
  EXPECT_EQ(std::exchange(clicks.said, {}), "bound Ok ")
      << "RemoveAll must keep the listeners that content has bound";
  ok.SetInteractable(false);
  EXPECT_EQ(ok.GetState(), State::Disabled);
  Tap({540, 960});
  ok.Click();
  EXPECT_EQ(clicks.said, "");
}

TEST_F(Fingers, ASidewaysDragOverAListTurnsThePage) {
  SceneObject& shop = Put(R"(Shop at=fill +Canvas +HitTest
  Pages at=fill +PageView content=All
    All at=fill
      One at=fill +ScrollView content=List
        List at=top size=fill,0 +Column
          A size=fill,1500 +Button OnClick=.:Add +Clicks
          B size=fill,1500
      Two at=fill
)");
  auto& pages = *shop.Find("Pages")->Get<PageView>();
  auto& list = *shop.Find("Pages/All/One")->Get<ScrollView>();
  EXPECT_EQ(list.VerticalPosition(), 1);
  Drag({540, 900}, {540, 1440});
  EXPECT_NEAR(list.VerticalPosition(), 0.5f, 0.03f);
  EXPECT_EQ(pages.Page(), 0);
  Drag({800, 900}, {300, 940});
  EXPECT_EQ(pages.Page(), 1);
  EXPECT_EQ(shop.FindInSubtree<Clicks>()->said, "") << "a drag must not click";
  Step(60);
  EXPECT_NEAR(shop.Find("Pages/All/Two")->GetTransform().Position().x, 540, 0.5f);
  Drag({800, 900}, {300, 940});
  EXPECT_EQ(pages.Page(), 1) << "a swipe must not go past the last page";
  list.SetVerticalPosition(0);
  pages.Jump(0);
  EXPECT_NEAR(shop.Find("Pages/All/One/List/B")->GetTransform().Position().y, 750, 0.5f);
  Tap({540, 1700});
  EXPECT_EQ(shop.FindInSubtree<Clicks>()->said, "A ");
  EXPECT_EQ(HitsAt({540, 2000}), "") << "nothing may be hit outside the scroll view";

  SceneObject& dialog = Put("Dialog at=fill +Canvas order=5 +HitTest +Image +Button");
  Tap({540, 1850});
  Destroy(&dialog);
  Drag({540, 1850}, {540, 1300});
  EXPECT_GT(list.VerticalPosition(), 0.1f) << "a drag right after a tap must not count as a double tap";
}

TEST_F(Fingers, TheWheelMovesOnlyAListThatIsLongerThanItsWindow) {
  SceneObject& page = Put(R"(Page at=fill +Canvas
  Long at=top size=500,500 +ScrollView content=All
    All at=top size=500,2000
  Short at=bottom size=500,500 +ScrollView content=All
    All at=top size=500,400
)");
  for (const Vec2 at : {Vec2(540, 1700), Vec2(540, 250)}) {
    Input::Take({Kind::MouseMove, 0, at});
    Input::Take({Kind::Wheel, 0, {0, -1}});
    Step();
  }
  EXPECT_LT(page.Find("Long")->Get<ScrollView>()->VerticalPosition(), 1);
  EXPECT_EQ(Rect::Of(*page.Find("Short/All"))->AnchoredPosition(), Vec2(0));
}

TEST_F(Fingers, ValuesTellOfChangesOnce) {
  SceneObject& page = Put(R"(Page at=fill +Canvas +HitTest +Clicks
  Music at=top size=200,100 +Toggle OnChange=..:Flag
  Volume size=400,100 +Slider OnChange=..:Number fill=Fill
    Fill at=fill
  Language at=bottom size=400,100 +Dropdown list=List item=List/Items/Item caption=Caption OnChange=..:Whole
    Caption +Text
    List off at=bottom size=400,600 +Canvas sortsItself=yes
      Items at=bottom size=400,0 +Column
        Item size=400,100 +Toggle
          Name +Text
)");
  auto said = [&page] { return std::exchange(page.Get<Clicks>()->said, {}); };
  auto& music = *page.Find("Music")->Get<Toggle>();
  Tap({540, 1870});
  music.Set(true);
  EXPECT_EQ(said(), "on ") << "Set must report a change only if the value differs";
  music.Set(false);
  EXPECT_EQ(said(), "off ") << "a change made by code must be reported, too";
  music.SetSilently(true);
  EXPECT_EQ(said(), "");

  auto& volume = *page.Find("Volume")->Get<Slider>();
  Tap({440, 960});
  EXPECT_EQ(said(), "25% ");
  EXPECT_NEAR(Rect::Of(*page.Find("Volume/Fill"))->Width(), 100, 0.1f);
  volume.Set(7);
  EXPECT_EQ(said(), "100% ");

  auto& language = *page.Find("Language")->Get<Dropdown>();
  language.SetOptions({"English", "Deutsch", "Français"});
  EXPECT_EQ(language.Caption()->Value(), "English");
  Tap({540, 50});
  EXPECT_TRUE(page.Find("Language/List")->Active());
  Tap({540, 250});  // the second of three, above the caption
  EXPECT_EQ(said(), "#1 ");
  EXPECT_EQ(language.Caption()->Value(), "Deutsch");
  EXPECT_FALSE(page.Find("Language/List")->Active());
}

TEST_F(Fingers, TriggersDragWhatTheySitOnAndAnswerToCode) {
  SceneObject& page = Put(R"(Page at=fill +Canvas +HitTest
  Widget size=200,200 +EventTrigger OnEnter=.:Add +Clicks
)");
  SceneObject& widget = *page.Find("Widget");
  auto& trigger = *widget.Get<EventTrigger>();
  struct Mover {
    Transform& place;
    void Move(const Pointer& p) { place.Move(Vec3(p.movement, 0)); }
  } mover{widget.GetTransform()};
  trigger.Send(EventTrigger::Kind::Enter);
  EXPECT_EQ(std::exchange(widget.Get<Clicks>()->said, {}), "Widget ");
  trigger.OnDrag.Add(Listen<&Mover::Move>(&mover));
  Drag({540, 960}, {640, 1060});
  EXPECT_NEAR(widget.GetTransform().Position().x, 640, 0.5f);
}

TEST_F(Fingers, HoldingAndLookingAllocatesNothing) {
  SceneObject& page = Put(R"(Page at=fill +Canvas +HitTest +Image
  Ok size=200,200 +Image +Button
  List at=top size=500,500 +ScrollView content=All
    All at=top size=500,2000 +Image
)");
  (void)page;
  Drag({540, 1700}, {540, 1500});
  Input::Take({Kind::TouchDown, 0, {540, 960}});
  Step(2);
  const auto before = Memory::Allocations();
  Step(100);
  EXPECT_EQ(Memory::Allocations(), before);
}

}  // namespace
}  // namespace Engine
