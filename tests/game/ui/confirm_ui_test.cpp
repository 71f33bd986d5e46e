#include "game/ui/confirm_ui.h"

#include "engine/text/terms.h"
#include "game/core/time/time.h"
#include "game/ui/game_ui_service.h"
#include "screens.h"

namespace QIV {
namespace {

using State = Vexo::UIContainer::State;

/// The dialog's parts without their looks.
std::string Dialog(const std::string& name, const std::string& instantiation) {
  return name + " at=fill +Canvas +HitTest +Animator machine=ui/Popup\n  +UIAnimationHelper\n  +" + name +
         " instantiation=" + instantiation + R"(
    headlineText=Panel/Head headlineHolder=Panel/Head text=Panel/Body textHolder=Panel/Body
    timer=Panel/Timer timerHolder=Panel/Timer confirmButton=Panel/Yes confirmButtonText=Panel/Yes
    cancelButton=Panel/No centralImageToShow=Panel/Picture
  Panel +CanvasGroup
    Head +Text
    Body +Text
    Timer off +Text
    Picture off +Image
    Yes +Text +Button
    No +Text +Button
)";
}

class ConfirmUITest : public testing::Test {
 protected:
  ConfirmUITest() {
    world.Place("Eye tag=MainCamera +Camera");
    service.Initialize();
    Vexo::ServiceLocator::SetUIService(&service);
  }
  static Engine::SceneObject& Part(ConfirmUI& dialog, const char* name) {
    return *dialog.Object().Child("Panel")->Child(name);
  }
  static std::string Text(ConfirmUI& dialog, const char* name) {
    auto& part = Part(dialog, name);
    return part.ActiveSelf() ? part.Get<Engine::Text>()->Value() : "(hidden)";
  }
  void Press(ConfirmUI& dialog, const char* name) {
    Part(dialog, name).Get<Engine::Button>()->Click();
    world.Play(0.2);
  }

  Vexo::WorldOfScreens world{{Vexo::GameFile("ui/Popup.tree"),
                              Vexo::GameFile("ui/Fade.tree"),
                              Vexo::GameFile("ui/Overlay.tree"),
                              Vexo::GameFile("ui/Mask.tree"),
                              {"Confirm.tree", Dialog("ConfirmUI", "Pooled")},
                              {"Offline.tree", Dialog("OfflineNoticeUI", "Cached")},
                              {"Localization/terms.csv", "Key,English\nMisc/Ok,Fine\n"}}};
  UIService& service =
      *world
           .Place(
               "UI\n"
               "  +UIService uiRoot=Root overlayPool=Overlays maskPool=Masks confirmUIPool=Dialogs\n"
               "    uiContainerTemplates=[Offline]\n"
               "  Root\n"
               "  Overlays +UIOverlayPool template=Overlay\n"
               "    Overlay off from=ui/Overlay\n"
               "  Masks +UIMaskPool template=Mask\n"
               "    Mask off from=ui/Mask\n"
               "  Dialogs +ConfirmUIPool template=Dialog\n"
               "    Dialog off from=Confirm\n")
           .Get<UIService>();
  int answers = 0;  // how many callbacks were called
};

TEST_F(ConfirmUITest, HasASecondButtonIfACallbackNeedsIt) {
  const ConfirmUI::Callback countAndClose = [this](ConfirmUI& d) {
    ++answers;
    d.Close();
  };
  const struct {
    const char* name;
    bool hasConfirm, hasCancel;  // whether the button "Yes" and the button "No" have a callback
    bool confirmOnly;
    const char* pressed;
    const char* second;  // the state of the second button, "No"
    int answers;         // how many callbacks are called
  } cases[] = {
      {"a notice", false, false, false, "Yes", "hidden", 0},
      {"yes", true, false, true, "Yes", "hidden", 1},
      {"only yes has a callback", true, false, false, "No", "shown", 0},
      {"yes and no have callbacks", true, true, false, "No", "shown", 1},
      {"yes and no have callbacks, but only yes is asked for", true, true, true, "No", "shown", 1},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    answers = 0;
    auto& dialog = service.GetUIContainer<ConfirmUI>();
    dialog.Show("Head", "Body", c.hasConfirm ? countAndClose : nullptr, c.hasCancel ? countAndClose : nullptr,
                c.confirmOnly);
    world.Play(0.4);
    EXPECT_EQ(Text(dialog, "Yes"), Engine::Terms::Get("Misc/Ok"));
    EXPECT_EQ(Part(dialog, "No").ActiveSelf(), std::string(c.second) == "shown");
    Press(dialog, c.pressed);
    EXPECT_EQ(answers, c.answers);
    EXPECT_EQ(dialog.CurrentState(), State::Despawned);
  }
}

TEST_F(ConfirmUITest, ShowsOnlyTheTextsTimerAndPictureThatItIsGiven) {
  Vexo::GCFree::Strings::StringBuilder text(20);
  text.Append("Soon");
  auto& dialog = service.GetUIContainer<ConfirmUI>();
  dialog.Show(/*headLine=*/"", /*time=*/3.9f, text, /*confirm=*/{}, /*cancel=*/{}, /*confirmOnly=*/true);
  EXPECT_EQ(Text(dialog, "Head"), "(hidden)");
  EXPECT_EQ(Text(dialog, "Body"), "Soon");
  std::string countdown;          // the digits that the player sees
  for (int i = 0; i < 70; ++i) {  // 3.5 s
    world.Step(0.05);
    Vexo::Time::GamePlay::Update();
    if (const std::string now = Text(dialog, "Timer"); !countdown.ends_with(now)) countdown += now;
  }
  EXPECT_EQ(countdown, "210") << "3.9 s are cut to 3, of which less than 3 are left in the first frame";
  EXPECT_EQ(dialog.CurrentState(), State::Open) << "the end of the countdown must not answer the dialog";
  Press(dialog, "Yes");

  auto& again = service.GetUIContainer<ConfirmUI>();
  ASSERT_EQ(&again, &dialog) << "the dialog must come from its pool";
  again.Show("Head", "Body");
  EXPECT_EQ(Text(again, "Head"), "Head");
  EXPECT_EQ(Text(again, "Timer"), "(hidden)");
  EXPECT_FALSE(Part(again, "Picture").ActiveSelf());
}

TEST_F(ConfirmUITest, TheCallbackOfOneDialogMayShowAnotherDialog) {
  auto& first = service.GetUIContainer<ConfirmUI>();
  ConfirmUI* second = nullptr;
  first.Show("First", "", [&](ConfirmUI& d) {
    second = &service.GetUIContainer<ConfirmUI>();
    second->Show("Second", "");
    d.Close();
  });
  world.Play(0.4);
  Engine::Log::Quiet(true);  // closing a dialog that isn't on top is logged
  Press(first, "Yes");
  ASSERT_NE(second, &first);
  EXPECT_EQ(service.GetTopUIContainer(), second);

  // A dialog that is shown again while it is open answers only the new question.
  std::vector<std::string> answered;
  second->Show("Third", "", [&](ConfirmUI&) { answered.push_back("Third"); });
  second->Show("Fourth", "", [&](ConfirmUI&) { answered.push_back("Fourth"); });
  Press(*second, "Yes");
  EXPECT_EQ(answered, std::vector<std::string>{"Fourth"});

  // The same goes for a dialog that is closing.
  second->Close();
  world.Step();
  second->Show("Fifth", "", [&](ConfirmUI& d) {
    answered.push_back("Fifth");
    d.Close();
  });
  world.Play(0.4);
  EXPECT_EQ(Text(*second, "Head"), "Fifth");
  Press(*second, "Yes");
  EXPECT_EQ(answered, (std::vector<std::string>{"Fourth", "Fifth"}));
  EXPECT_EQ(service.PopupCount(), 0);
}

TEST_F(ConfirmUITest, AnOfflineNoticeForgetsItsCallbackWhenItIsClosedWithoutAnAnswer) {
  auto& notice = service.GetUIContainer<OfflineNoticeUI>();
  const auto showWithCallback = [&] {
    notice.ShowOfflineNotice([this] { ++answers; });
    world.Play(0.4);
  };
  showWithCallback();
  Press(notice, "Yes");
  EXPECT_EQ(answers, 1);
  showWithCallback();
  service.CloseAllPopups();          // as at the end of a level
  notice.ShowGoogleOfflineNotice();  // has no callback
  world.Play(0.4);
  Press(notice, "Yes");
  EXPECT_EQ(answers, 1) << "the callback of the notice before must not be called";
}

}  // namespace
}  // namespace QIV
