/*
 * Checks the confirmation dialogs through the real UI service: which buttons, texts and timers
 * they show, which callback a press calls, and what is left over when a dialog is used again. The
 * fixture builds the service and its pools from small text files. A test fetches a dialog, shows
 * it, lets time pass until it has opened, presses a button and looks at the state. The waits
 * matter, because opening and closing take several frames.
 */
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
  // The name serves as both the object's and the component's, so one layout does for both dialog
  // types. Timer and Picture start switched off, so they appear only if the dialog turns them on.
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
  // Returns "(hidden)" for a part that is switched off, so one comparison covers both the text and
  // the visibility. A part's old text can't pass for a visible one.
  static std::string Text(ConfirmUI& dialog, const char* name) {
    auto& part = Part(dialog, name);
    return part.ActiveSelf() ? part.Get<Engine::Text>()->Value() : "(hidden)";
  }
  // The 0.2 s after the click give a dialog that closes time to reach Despawned.
  void Press(ConfirmUI& dialog, const char* name) {
    Part(dialog, name).Get<Engine::Button>()->Click();
    world.Play(0.2);
  }

  // Declared before service, which is built from it: members are initialised in the order of their
  // declaration. The term Misc/Ok has the unusual text "Fine", so the button's label must come
  // from this table.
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

TEST_F(ConfirmUITest, HasTheButtonNoIfThePlayerCanChoose) {
  const ConfirmUI::Callback none, callback = [](ConfirmUI&) {};
  // The rule behind the table: No is shown if it has a callback, or if Yes has one and confirmOnly
  // is not set. In the third case, only Yes has a callback and confirmOnly is true, so No is
  // hidden.
  const struct {
    const char* name;
    ConfirmUI::Callback yes, no;
    bool confirmOnly;
    bool hasButtonNo;
  } cases[] = {
      {"a notice can only be closed", none, none, false, false},
      {"a question can be declined, even if nothing follows from that", callback, none, false, true},
      {"a question that can only be confirmed", callback, none, true, false},
      {"something follows from both answers", callback, callback, false, true},
      {"what follows from No is more important than confirmOnly", callback, callback, true, true},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    auto& dialog = service.GetUIContainer<ConfirmUI>();
    dialog.Show("Head", "Body", c.yes, c.no, c.confirmOnly);
    world.Play(0.4);
    EXPECT_EQ(Text(dialog, "Yes"), Engine::Terms::Get("Misc/Ok"));
    EXPECT_EQ(Part(dialog, "No").ActiveSelf(), c.hasButtonNo);
    dialog.Close();
    world.Play(0.4);
  }
}

TEST_F(ConfirmUITest, AButtonWithoutACallbackClosesTheDialog) {
  std::string called;
  const ConfirmUI::Callback none;
  const ConfirmUI::Callback yes = [&](ConfirmUI& d) { called += "yes", d.Close(); };
  const ConfirmUI::Callback no = [&](ConfirmUI& d) { called += "no", d.Close(); };
  const struct {
    ConfirmUI::Callback yes, no;
    const char* pressedButton;
    // The empty strings stand for presses that call nothing. The dialog must close in these cases
    // too, although no callback calls Close.
    const char* calledCallback;
  } cases[] = {
      {none, none, "Yes", ""}, {yes, none, "Yes", "yes"}, {yes, none, "No", ""}, {yes, no, "No", "no"}};
  for (auto& c : cases) {
    called.clear();
    auto& dialog = service.GetUIContainer<ConfirmUI>();
    dialog.Show("Head", "Body", c.yes, c.no);
    world.Play(0.4);
    Press(dialog, c.pressedButton);
    EXPECT_EQ(called, c.calledCallback);
    EXPECT_EQ(dialog.CurrentState(), State::Despawned);
  }
}

// The dialog drops the fraction of the time that it is given: 3.9 s become 3 s. In the first frame, a little
// less is left, of which it shows the whole seconds: 2.
TEST_F(ConfirmUITest, CountsDownWholeSecondsAndStaysOpenAtTheEnd) {
  ConfirmUI::StringBuilder text(/*capacity=*/20);
  text.Append("Soon");
  auto& dialog = service.GetUIContainer<ConfirmUI>();
  dialog.Show("Head", /*time=*/3.9f, text, /*confirm=*/{}, /*cancel=*/{}, /*confirmOnly=*/true);
  std::vector<std::string> shownNumbers;
  // 80 frames of 0.05 s are 4 s, longer than the 3 s of the countdown, so the loop also covers the
  // time after it has run out.
  for (int frame = 0; frame < 80; ++frame) {
    world.Step(0.05);
    const std::string number = Text(dialog, "Timer");
    // Keeps only changes, so each number appears once however many frames it is shown.
    if (shownNumbers.empty() || shownNumbers.back() != number) shownNumbers.push_back(number);
  }
  EXPECT_EQ(shownNumbers, (std::vector<std::string>{"2", "1", "0"}));
  EXPECT_EQ(dialog.CurrentState(), State::Open);
}

TEST_F(ConfirmUITest, ADialogThatIsUsedAgainShowsOnlyWhatItIsGivenThisTime) {
  ConfirmUI::StringBuilder text(/*capacity=*/20);
  text.Append("Soon");
  auto& dialog = service.GetUIContainer<ConfirmUI>();
  dialog.Show(/*headLine=*/"", /*time=*/3, text, /*confirm=*/{}, /*cancel=*/{}, /*confirmOnly=*/true);
  world.Play(0.4);
  EXPECT_EQ(Text(dialog, "Head"), "(hidden)");
  EXPECT_EQ(Text(dialog, "Body"), "Soon");
  // 3 s less the 0.4 s played leave about 2.6, shown as 2.
  EXPECT_EQ(Text(dialog, "Timer"), "2");
  Press(dialog, "Yes");

  auto& again = service.GetUIContainer<ConfirmUI>();
  // The rest of the test makes sense only with the same object, as another one would have no old
  // timer or text to hide.
  ASSERT_EQ(&again, &dialog) << "the dialog must come from its pool";
  again.Show("Head", "Body");
  EXPECT_EQ(Text(again, "Head"), "Head");
  EXPECT_EQ(Text(again, "Body"), "Body");
  EXPECT_EQ(Text(again, "Timer"), "(hidden)");
  EXPECT_FALSE(Part(again, "Picture").ActiveSelf());
}

TEST_F(ConfirmUITest, TheCallbackOfOneDialogMayShowAnotherDialog) {
  auto& first = service.GetUIContainer<ConfirmUI>();
  ConfirmUI* second = nullptr;
  // The second dialog opens while the first is still open, so the service must hand out another
  // one. The first then closes from below the new one and must leave it on top.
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
}

TEST_F(ConfirmUITest, ADialogThatIsShownAgainBeforeItHasClosedAnswersOnlyTheNewQuestion) {
  std::vector<std::string> answered;
  auto& dialog = service.GetUIContainer<ConfirmUI>();
  dialog.Show("First", "", [&](ConfirmUI&) { answered.push_back("First"); });
  world.Play(0.4);
  // Replaces the question while the dialog is open. The first callback must be dropped, not kept
  // beside the new one. This second callback doesn't close the dialog, so the test does it below.
  dialog.Show("Second", "", [&](ConfirmUI&) { answered.push_back("Second"); });
  Press(dialog, "Yes");
  EXPECT_EQ(answered, std::vector<std::string>{"Second"});

  dialog.Close();
  // A single step leaves the closing unfinished, so Show has to take over a dialog that is on its
  // way out. The popup count at the end shows that this leaves no stale entry in the service.
  world.Step();  // the dialog is still closing
  dialog.Show("Third", "", [&](ConfirmUI& d) {
    answered.push_back("Third");
    d.Close();
  });
  world.Play(0.4);
  EXPECT_EQ(Text(dialog, "Head"), "Third");
  Press(dialog, "Yes");
  EXPECT_EQ(answered, (std::vector<std::string>{"Second", "Third"}));
  EXPECT_EQ(service.PopupCount(), 0);
}

TEST_F(ConfirmUITest, AnOfflineNoticeForgetsItsCallbackWhenItIsClosedWithoutAnAnswer) {
  // This type is cached, and the one notice serves the whole test, so a callback that is left in
  // it would still be there at the next Show.
  auto& notice = service.GetUIContainer<OfflineNoticeUI>();
  const auto showWithCallback = [&] {
    notice.ShowOfflineNotice([this] { ++answers; });
    world.Play(0.4);
  };
  showWithCallback();
  Press(notice, "Yes");
  EXPECT_EQ(answers, 1);
  showWithCallback();
  // Closes the notice without pressing a button, so the callback isn't used up by an answer.
  service.CloseAllPopups();          // as at the end of a level
  notice.ShowGoogleOfflineNotice();  // has no callback
  world.Play(0.4);
  Press(notice, "Yes");
  EXPECT_EQ(answers, 1) << "the callback of the notice before must not be called";
}

}  // namespace
}  // namespace QIV
