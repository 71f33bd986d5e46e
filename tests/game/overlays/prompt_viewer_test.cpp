// With OVERLAY_SHOTS=FOLDER the first test leaves a picture of each window.
#include <gtest/gtest.h>

#include "engine/app/script_commands.h"
#include "engine/input/input.h"
#include "engine/render/graphics.h"
#include "engine/system/files.h"
#include "engine/text/terms.h"
#include "engine/ui/text.h"
#include "game/core/input/i_event_input.h"
#include "game/ui/loading_screen.h"
#include "game/whole_game.h"
#include "platform/prompt.h"
#include "platform/sharing/sharing.h"

namespace QIV::Overlays {
namespace {

using Platform::Prompt, Platform::Prompts;

// Gathers everything the prompts report in one string, `answers`, so that a single comparison
// checks both the content and the order of events. Post() adds to it when a window answers,
// HearBackKey() when the game itself gets the back key. gtest builds a new fixture for each test,
// so each starts with its own game and an empty string.
class PromptWindows : public testing::Test {
 protected:
  // Writes an answer as the choice, "+ID" for each picked item, the typed text in quotes if there
  // is any, and a closing space: picking b and c and then "send" gives "send+b+c ". One prompt can
  // add several answers, because a choice with `.closes = false` leaves the window open.
  Prompts::Id Post(Prompt prompt) {
    return Prompts::Post(&asker, std::move(prompt), [this](const Prompt::Answer& answer) {
      answers += answer.choice;
      for (const auto& id : answer.picked) answers += '+' + id;
      if (!answer.text.empty()) answers += " \"" + answer.text + '"';
      answers += ' ';
    });
  }
  // Both events are queued before the game runs, so text taken just before this call is handled
  // together with the key.
  void Press(Engine::Key key) {
    Engine::Input::Take({Engine::InputEvent::Kind::KeyDown, static_cast<int>(key)});
    Engine::Input::Take({Engine::InputEvent::Kind::KeyUp, static_cast<int>(key)});
    game.Play(0.1);
  }
  void HearBackKey() { answers += "the game "; }
  Engine::Listener<> GameHearsBackKey() { return Engine::Listen<&PromptWindows::HearBackKey>(this); }
  bool WindowCloses() {
    return game.Until([] { return !Engine::UIEvents::Modal(); }, 6);
  }

  WholeGame game;
  Engine::Tracked asker;
  std::string answers;
};

TEST_F(PromptWindows, EachKindCanBeAnsweredByTapsWhileTheGameIsPaused) {
  // The items differ on purpose: one is picked from the start, one isn't, and one has no picture
  // and a title that looks like markup. In the Login case only one pick is allowed, so tapping
  // Item1 must replace "a", and the answer is "accept+b", not "accept+a+b".
  const std::vector<Prompt::Item> people = {
      {.id = "a", .title = "Mabel", .picture = "pets/sheep", .picked = true},
      {.id = "b", .title = "Bruno", .picture = "pets/bear"},
      {.id = "c", .title = "<b>player"}};
  const std::string text = "A life comes back every half hour, also while the game is closed.";
  const struct {
    const char* name;
    Prompt prompt;
    std::vector<const char*> taps;
    const char* answers;  // the choice, with "+ID" for each item that was picked
  } cases[] = {
      {"Purchase",
       {.title = "A pouch of gems",
        .detail = "$1.99",
        .choices = {{"buy"}, {"cancel"}},
        .backChoice = "cancel"},
       {"buy"},
       "buy "},
      // Answers by itself after 5 seconds.
      {"Ad", {.kind = Prompt::Kind::Ad, .defaultChoice = "finish", .seconds = 5}, {}, "finish "},
      {"Login",
       {.kind = Prompt::Kind::Login,
        .items = people,
        .pick = Prompt::Pick::One,
        .choices = {{"accept"}, {"cancel"}}},
       {"Item1", "accept"},
       "accept+b "},
      {"Request",
       {.kind = Prompt::Kind::Request,
        .text = text,
        .items = people,
        .pick = Prompt::Pick::Many,
        .choices = {{"send"}, {"cancel"}}},
       {"Item0", "Item1", "Item2", "send"},  // item 0 was picked, and the tap undoes that
       "send+b+c "},
      {"Help",
       {.kind = Prompt::Kind::Help,
        .items = {9, {.title = "When do I get lives?", .text = text}},  // the same question nine times
        .choices = {{"contact"}},
        .backChoice = "close"},
       {"Close"},
       "close "},
      {"Chat",
       {.kind = Prompt::Kind::Chat,
        .detail = "Level: 12",
        .items = {{.text = "No lives!", .isFromPlayer = true}, {.text = text}},
        .hasField = true,
        .choices = {{"send"}, {"resolve"}}},
       {"resolve"},
       "resolve "},
      {"Share",
       {.kind = Prompt::Kind::Share, .text = text, .choices = {{"save"}, {"copy"}}},
       {"copy"},
       "copy "},
      {"Notice",
       {.kind = Prompt::Kind::Notice, .title = "Good to know", .text = text, .choices = {{"ok"}}},
       {"ok"},
       "ok "},
  };
  game.Launch();
  const char* shots = std::getenv("OVERLAY_SHOTS");  // a folder for a picture of each window
  std::optional<Engine::OffscreenGraphics> graphics;
  if (shots) graphics.emplace();
  ASSERT_TRUE(game.Load());
  // Stays in force during all the cases, so the taps below prove that the windows work although
  // the game's own UI and gestures are paused.
  ServiceLocator::GetInputService()->Pause(&asker, {.ui = true, .gestures = true});
  for (const char* language : {"English", "German"})
    for (const auto& c : cases) {
      SCOPED_TRACE(std::string(c.name) + " in " + language);
      Engine::Terms::SetLanguage(language, "");
      // Post() takes the prompt by value, so the table entry stays intact for the second language.
      Post(c.prompt);
      // Long enough for the window to appear, but shorter than the 5 seconds of the Ad case. Its
      // answer must still be missing in the checks below and arrive while WindowCloses() waits.
      game.Play(2.5, 0.1);
      ASSERT_TRUE(Engine::UIEvents::Modal());
      EXPECT_EQ(Engine::UIEvents::Modal()->Name(), c.name);
      std::vector<Engine::Text*> labels;
      Engine::UIEvents::Modal()->FindAllInSubtree(labels);
      for (const Engine::Text* label : labels)
        EXPECT_NE(label->Value(), "") << label->LogName() << " has no text in this language";
      if (shots) Engine::WriteScreenshot(std::string(shots) + '/' + c.name + '-' + language + ".png");
      EXPECT_EQ(answers, "") << "no window may answer before the player does";
      for (const char* name : c.taps) ASSERT_TRUE(game.Tap(std::string("Prompts/") + name));
      ASSERT_TRUE(WindowCloses());
      // Empties the string as well, since the next case expects to start without answers.
      EXPECT_EQ(std::exchange(answers, ""), c.answers);
    }
  EXPECT_FALSE(Engine::UIEvents::Enabled()) << "the game's own pause must stay";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// The window's two buttons are "copy" and "save". After a tap, the button's name tells the result. A tap on
// "save" resets "copied" to "copy".
TEST_F(PromptWindows, TheShareWindowSaysWhetherCopyingAndSavingSucceeded) {
  ASSERT_TRUE(game.Start());
  // Nothing has been written to this path yet, which is what makes the first attempt to save fail.
  const std::string picture = Engine::Files::DataFolder() + "/shot.png";
  Platform::Provided<Platform::ISharing>::Get().Share({.text = "My island", .picturePath = picture});
  ASSERT_TRUE(game.Tap("Prompts/copy"));
  EXPECT_TRUE(game.Tap("Prompts/copied", /*seconds=*/2));  // must do no harm
  ASSERT_TRUE(game.Tap("Prompts/save"));
  game.Play(1);
  ASSERT_TRUE(game.CanTap("Prompts/saveFailed")) << "saving must fail: there is no picture";

  // The content isn't a real picture. The test needs only a file that can be saved.
  ASSERT_TRUE(Engine::Files::Write(picture, "pixels"));
  ASSERT_TRUE(game.Tap("Prompts/saveFailed"));  // the same button: tries again
  game.Play(1);
  // The button was called "copied" until the tap on "save" reset it. Copying now must leave
  // "saved" alone, so both results show at the end.
  ASSERT_TRUE(game.Tap("Prompts/copy")) << "the window must stay open";
  game.Play(1);
  EXPECT_TRUE(game.CanTap("Prompts/saved") && game.CanTap("Prompts/copied"));
}

TEST_F(PromptWindows, GetTheKeysInsteadOfTheGame) {
  ASSERT_TRUE(game.Start());
  // Behind a loading screen, the game ignores the back key.
  ASSERT_TRUE(game.Until([] { return !Vexo::LoadingScreen::IsLoadingScreenOrSpinnerActive(); }));
  // Adds "the game" to `answers` whenever the game gets the back key (Escape).
  ServiceLocator::GetInputService()->OnBackButtonPressed().RegisterListener(GameHearsBackKey());
  // Sending keeps this window open, so the same chat can take a reply update and then the back
  // key.
  Prompt chat{.kind = Prompt::Kind::Chat,
              .hasField = true,
              .choices = {{.name = "send", .closes = false}},
              .backChoice = "close"};
  const auto id = Post(chat);
  game.Play(0.5);
  Press(Engine::Key::Enter);
  EXPECT_EQ(answers, "") << "an empty text must not be sent";

  // Two deletions turn "Grüß" into "Gr", and the last letter makes it "Grü". Each must remove a
  // whole letter: in UTF-8, ü and ß take two bytes, so deleting single bytes would remove just the
  // ß and leave "Grüü".
  Engine::Input::TakeTyped("Grüß\b\bü");  // \b deletes a letter
  // Lets the field take the text first, so that the update meets a half-typed message.
  game.Step();
  // Replies arrive while the player types, more than fit into the window. The typed text must stay.
  chat.items.assign(30, {.text = "a reply"});
  Prompts::Update(id, chat);
  Engine::Input::TakeTyped("n");
  Press(Engine::Key::Enter);  // in the same frame as the last letter
  // Items are numbered from 0, so Item29 is the last of the 30.
  EXPECT_TRUE(Engine::World::Current().FindByName("Item29")) << "the window must show the last reply";
  EXPECT_EQ(answers, "send \"Grün\" ");

  // Escape must give the prompt's `backChoice`. If the game heard the key too, "the game" would
  // appear in the comparison below.
  Press(Engine::Key::Escape);
  ASSERT_TRUE(WindowCloses());
  EXPECT_EQ(answers, "send \"Grün\" close ");
  Press(Engine::Key::Escape);
  EXPECT_EQ(answers, "send \"Grün\" close the game ") << "without a window, the game must get the key";

  answers.clear();
  Post(chat);
  // No frame runs between Post() and this key. Only the absence of "the game" is checked, so the
  // prompt may answer or not.
  Press(Engine::Key::Escape);
  EXPECT_EQ(answers.find("the game"), std::string::npos)
      << "the game must not get the key in the frame before the window opens";
}

TEST_F(PromptWindows, ShowTheirOwnPictureOnlyWhenTheLoadingScreenIsGone) {
  game.Launch();
  ASSERT_TRUE(game.Tap("Terms/Accept"));
  Post({.kind = Prompt::Kind::Notice, .title = "Saving doesn't work", .choices = {{"ok"}}});
  // Needs an open window, as it uses Modal() unchecked. The notice is never tapped, so it stays
  // open until the end.
  const auto showsPicture = [] { return Engine::UIEvents::Modal()->Find("Shade/Picture")->Active(); };
  ASSERT_TRUE(game.Until([] { return Engine::UIEvents::Modal(); }));
  game.Play(0.1);
  // Makes sure that loading is still going on, or the next check would prove nothing.
  ASSERT_TRUE(Vexo::LoadingScreenProgress::IsActive());
  EXPECT_FALSE(showsPicture());
  ASSERT_TRUE(game.Load());
  EXPECT_TRUE(game.Until(showsPicture, 20));
}

TEST_F(PromptWindows, AFailedSaveIsReportedToThePlayerOnlyOnce) {
  game.Launch();
  Engine::Log::Quiet(true);
  // The first failure must bring up the notice. In the second round the tap has to find no button
  // within its time limit, so `noticeAppeared` is false.
  for (int time = 0; time < 2; ++time) {
    Engine::Files::Write(game.Folder() + "/no such folder/save", "");  // fails
    const bool noticeAppeared = game.Tap("Notice/ok", 2);
    EXPECT_EQ(noticeAppeared, time == 0);
    ASSERT_TRUE(WindowCloses());
  }
}

}  // namespace
}  // namespace QIV::Overlays
