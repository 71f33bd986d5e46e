// A new player's way through the tutorials, with the real script.
#include <set>

#include "engine/app/app.h"
#include "engine/input/input.h"
#include "engine/system/device.h"
#include "engine/ui/image.h"
#include "game/debug/journey/journey.h"
#include "game/debug/journey/sight.h"
#include "game/gameplay/ui/level_objective_ui.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/level_flow/power_up_ui.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/metagame/level_flow/ui_helper.h"
#include "game/metagame/screens/pet_list_ui.h"
#include "game/metagame/screens/post_game_banner_ui.h"
#include "game/metagame/tutorials/aim_line_tutorial_finger.h"
#include "game/services/analytics/data_cortex_send_event_service.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "platform/prompt.h"
#include "platform/social/embedded_social.h"
#include "tutorial_game.h"

namespace {

using QIV::Debug::RunJourney;
using Step = QIV::FTUE::FTUEStep;

/// Loads the record of a player who is far beyond the first tutorials, which ends them.
void LoadRecordOfLevel30() {
  // The record that is passed in is empty, so the level index alone carries the progress. Tests
  // use this to end a showing step from outside, as a load does, without any action of the player.
  TutorialGame::Tutorials().LoadFTUESaveData({}, /*currentLevelIndex=*/30,
                                             /*acceptReloadWithLessProgress=*/false);
}

TEST(Tutorials, ShowsEveryLessonAndReportsTheMilestonesOnceAndInOrder) {
  TutorialGame game;
  ASSERT_TRUE(game.Start());
  std::set<std::string> seen;
  std::string milestones, expected;
  const auto isOver = [&] {
    // The predicate runs before each frame and can meet the same queued event many times. The set
    // lets an event_index through once, so the string keeps the order in which the milestones were
    // first seen. Two events with different indexes are both added, so a milestone that is
    // reported twice spoils the comparison below.
    for (const auto& event : QIV::DataCortexSendEventService::Instance().QueuedEvents())
      if (event.kingdom == "ftue" && seen.insert(event.event_index).second)
        milestones += event.phylum + ' ' + event.order + ' ';
    // The loop comes before this check, so that events queued in the frame that completes the last
    // step are still collected.
    return TutorialGame::IsComplete(Step::FTUEEndFTUE);
  };
  // At 1/20 s a frame, 1500 s of play are up to 30000 frames. The default limit of 300 s serves
  // tests that need just a part of the tutorial.
  ASSERT_TRUE(game.PlayUntil(isOver, 1500));
  // Analytics numbers the 40 milestones "0100" to "4000". "accept" means that the player has followed the
  // lesson.
  for (int i = 1; i <= 40; ++i) expected += (i < 10 ? "0" : "") + std::to_string(i) + "00 accept ";
  // The expected text runs from "0100 accept 0200 accept " to "4000 accept ", with the same space
  // at the end that the loop above adds. Comparing one string checks the number of milestones,
  // their order and their phylum together.
  EXPECT_EQ(milestones, expected);
  constexpr int gemsAtTheStart = 50, reward = 10;
  EXPECT_EQ(game.GemsOnBackend(), gemsAtTheStart + reward)
      << "the reward must be paid once, and no gem spent";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// A robot plays the whole tutorial, and reports the first fault.
TEST(Tutorials, GoesOnIfTheGameIsKilledAtAnyStep) {
  const auto report = RunJourney({.goal = "tutorial", .killAtEachStep = true});
  EXPECT_EQ(report.fault, "");
  // This count guards the check above: a journey in which the game was never killed could report
  // no fault either.
  EXPECT_GT(report.kills, 50) << "the game must be killed at each step, and there are more than 50";
}

TEST(Tutorials, TeachesTheFirstLevelAgainToAPlayerWhoWasInterruptedInIt) {
  TutorialGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.PlayUntilABubbleWasShot());
  // One bubble has been shot, so the level was under way when the game ended. After the restart
  // the lessons must begin at step 1 of the level, and not at the step that was reached.
  game.Kill();
  ASSERT_TRUE(game.Start());
  // The order of the list matters, as the robot plays on between the waits. If the restarted level
  // left a step out, the wait for it would time out, and its message would name the step in which
  // the flow stands.
  for (const Step step :
       {Step::StartLevel1Step1, Step::StartLevel1Step4, Step::StartLevel1Step5DisplayFinger})
    EXPECT_TRUE(game.PlayUntilShown(step));
}

// A robot plays the whole tutorial, and reports the first fault.
TEST(Tutorials, GoesOnForAPlayerWhoTapsAnywhereAndPressesTheBackKey) {
  EXPECT_EQ(RunJourney({.goal = "tutorial", .strayTaps = true}).fault, "");
}

TEST(Tutorials, HoweverAStepEndsInputAndItsButtonWorkAgain) {
  using QIV::ServiceLocator;
  // The rows end the same step in different ways. The functions capture nothing and reach the
  // running game through service locators and static members, so plain function pointers are
  // enough, and the table can stand before any game exists.
  const struct {
    const char* name;
    void (*end)();
  } ends[] = {
      {"completed elsewhere",
       [] { QIV::FTUE::TutorialSteps::SetAsCompleted(Step::IntroductionToThePetShop1); }},
      {"a loaded record is further ahead", LoadRecordOfLevel30},
      {"all popups are closed", [] { ServiceLocator::GetUIService()->CloseAllPopups(); }},
      {"its screen is switched off",
       [] {
         // No frame is played between showing and hiding the letter box, so the step has to cope
         // with a screen that is off for less than a frame.
         ServiceLocator::GetUIService()->ShowLetterBox(), ServiceLocator::GetUIService()->HideLetterBox();
       }},
      {"a notice opens above it",
       [] { ServiceLocator::GetUIService()->GetUIContainer<QIV::ConfirmUI>().Show("Notice", "Text"); }},
  };
  for (const auto& c : ends) {
    SCOPED_TRACE(c.name);
    TutorialGame game;
    ASSERT_TRUE(game.Start());
    ASSERT_TRUE(game.PlayUntilShown(Step::IntroductionToThePetShop1));
    // This is the real button of the pet shop, not the cover that lies over it. It is looked up
    // while the step still shows, and the same object is checked again after the step has ended.
    const Engine::Button& button =
        *game.Tutorials().ArrowHolder(QIV::FTUE::ArrowID::MetagameUIPetShopButton)->TargetButton();
    // These two checks fix the starting state. If input were free or the button enabled already,
    // the checks after c.end() would pass without proving anything.
    ASSERT_FALSE(game.InputIsFree());
    ASSERT_FALSE(button.IsEnabled());
    c.end();
    game.Play(0.3);
    EXPECT_TRUE(game.InputIsFree());
    EXPECT_TRUE(button.IsEnabled());
    // A cover that stayed behind would go on taking the taps meant for the button, even though the
    // button itself is enabled again.
    EXPECT_FALSE(game.CanTap("CoverButton"));
    EXPECT_EQ(game.Errors(), std::vector<std::string>());
  }
}

// While an arrow points to a button, the button is disabled: a "CoverButton" over it takes the player's taps.
TEST(Tutorials, AnArrowMovesToTheButtonThatTakesOverItsId) {
  using QIV::FTUE::ArrowID;
  constexpr Step step = Step::IntroductionToThePetShop1;
  for (const bool tapped : {true, false}) {
    SCOPED_TRACE(tapped ? "the player taps the button" : "the step is completed, which removes the arrow");
    TutorialGame game;
    ASSERT_TRUE(game.Start());
    ASSERT_TRUE(game.PlayUntilShown(step));
    // Both holders are looked up before the id changes hands. Afterwards the pet shop's id leads
    // to the Play button's holder, and the old holder could no longer be found by it.
    Vexo::FTUE::UIArrowHolder& before = *game.Tutorials().ArrowHolder(ArrowID::MetagameUIPetShopButton);
    Vexo::FTUE::UIArrowHolder& after = *game.Tutorials().ArrowHolder(ArrowID::MetagameUIPlayButton);
    // The lesson's arrow points to the button with this id. Now the Play button has it, too, and the last one
    // counts.
    after.SetID(ArrowID::MetagameUIPetShopButton);
    game.Play(1);
    EXPECT_TRUE(game.Shows(step));
    // The arrow and the disabled state must move together. A button that is disabled without an
    // arrow could not be used, and one that is enabled under an arrow would not leave the taps to
    // the cover.
    EXPECT_TRUE(after.HoldsAnArrow() && !after.TargetButton()->IsEnabled());
    EXPECT_TRUE(!before.HoldsAnArrow() && before.TargetButton()->IsEnabled());
    if (tapped) {
      // The cover now lies over the Play button, so the tap must do what Play does, although the
      // step that shows the arrow is about the pet shop.
      ASSERT_TRUE(game.Tap("CoverButton"));
      EXPECT_TRUE(game.Until([] { return QIV::Debug::Sight::Level() != nullptr; }))
          << "the tap must start the level, as the button says";
    } else {
      QIV::FTUE::TutorialSteps::SetAsCompleted(step);
      // Switching the holder off and on again gives it an occasion to ask for its arrow once more.
      // The order matters: it has to end with true, since the next line expects an enabled button.
      for (const bool enabled : {false, true}) after.SetEnabled(enabled);  // must not bring the arrow back
      EXPECT_TRUE(!after.HoldsAnArrow() && after.TargetButton()->IsEnabled());
      // InputIsFree is static, so it can be handed over as a plain function without a lambda
      // around it.
      EXPECT_TRUE(game.Until(game.InputIsFree, 3));
    }
    EXPECT_EQ(game.Errors(), std::vector<std::string>());
  }
}

// A text or an animated panel blocks input until the player closes it. Here the step ends before that.
TEST(Tutorials, ATextOrAnAnimatedPanelThatEndsUnreadLeavesInputFree) {
  constexpr Step text = Step::IntroductionToTheWorld2, animatedPanel = Step::StartLevel1Step4;
  for (const Step step : {text, animatedPanel})
    for (const bool byALoad : {false, true}) {
      SCOPED_TRACE(std::string(step == text ? "text" : "animated panel") +
                   (byALoad ? ", ended by a loaded record" : ", completed elsewhere"));
      TutorialGame game;
      ASSERT_TRUE(game.Start());
      ASSERT_TRUE(game.PlayUntilShown(step));
      ASSERT_FALSE(game.InputIsFree());
      if (step == animatedPanel) {
        // The path starts at the object of the active flow element. This is checked while the
        // panel is open, as the step is ended right after it.
        EXPECT_FALSE(game.Tutorials()
                         .CurrentlyActiveFlowElement()
                         .Object()
                         .Find("View/Panel/Speaker")
                         ->Children()
                         .empty())
            << "the panel must show its speaker";
      }

      if (byALoad)
        LoadRecordOfLevel30();
      else
        QIV::FTUE::TutorialSteps::SetAsCompleted(step);
      // No frame has been played since the step ended, so input must come back within the call
      // that ends it. The step's disappearance from the screen is given 0.3 s more.
      EXPECT_TRUE(game.InputIsFree());
      game.Play(0.3);
      EXPECT_FALSE(game.Shows(step));
      // This flag belongs to the progress and not to the screen. A step that has vanished from
      // view could otherwise still count as a running animation.
      EXPECT_FALSE(game.Tutorials().Progress().IsAnimatedStepInProgress);
    }
}

TEST(Tutorials, TheScreenStaysDarkBetweenAnAnimatedPanelAndTheTextAfterIt) {
  TutorialGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.PlayUntilShown(Step::StartedLevel3Step2));
  // The panel's dark background stays, though the panel takes no taps any more.
  const Engine::SceneObject& panel = *game.Tutorials().CurrentlyActiveFlowElement().Object().Child("View");
  ASSERT_TRUE(game.Tap("View/Tap"));
  // The tap must end the step at once. That way the loop below watches the whole gap, from the
  // first frame without the panel's step to the frame that shows the next text.
  ASSERT_FALSE(game.Shows(Step::StartedLevel3Step2));
  // The loop looks at every frame of the gap. It ends when the text shows or, through the ASSERT,
  // as soon as the panel is switched off, because the darkness would go with it.
  while (!game.Shows(Step::StartedLevel3Step3)) {
    ASSERT_TRUE(panel.Active());
    // An active panel alone is not enough, as its background could have faded while the object
    // stayed on. The alpha has to remain above one half.
    EXPECT_GT(panel.Child("Dusk")->Get<Engine::Image>()->GetColour().a, 0.5f);
    EXPECT_FALSE(game.CanTap("View/Tap"));
    game.Step();
  }
  game.Play(0.5);
  // The panel is kept on just to bridge the gap. Half a second after the text has come, it must be
  // off.
  EXPECT_FALSE(panel.Active());
}

// Usually a step is complete when the player closes its animated panel. Content can switch that off. Then the
// step stays open until the level is won.
TEST(Tutorials, AWonLevelCompletesTheStepThatAClosedPanelHasLeftOpen) {
  constexpr Step step = Step::StartLevel1Step4;
  TutorialGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.PlayUntilShown(step));
  Vexo::FTUE::FlowElement& element = game.Tutorials().CurrentlyActiveFlowElement();
  // Engine::Listen binds a member function, so a small local struct does the listening. The struct
  // has no name, which is why the template argument below reaches it through decltype(completion).
  struct : Engine::Tracked {
    bool heard = false;
    void Hear() { heard = true; }
  } completion;
  // The listener has to be in place before the panel closes. Otherwise a completion that is
  // announced at that moment would go unheard, and the check of `completion.heard` would pass for
  // nothing.
  element.Components().front()->OnCompleted.RegisterListener(
      Engine::Listen<&decltype(completion)::Hear>(&completion));

  // The setting is private, so the test changes it through the description of the class.
  using Panel = QIV::AnimatedFTUEElementView;
  Panel& panel = *element.Object().FindInSubtree<Panel>();
  // The field is looked up by its name as text, so the compiler does not notice when it is renamed
  // in the panel's class. The cast below also relies on the field being a bool: change its type
  // there, and this must change too.
  const Engine::Field* setting = Engine::ClassOf<Panel>().FindField("MarkStepAsCompleteOnClosingDialog");
  *static_cast<bool*>(setting->at(&panel)) = false;

  panel.OnPlayerTap();  // closes it
  game.Play(0.3);
  EXPECT_FALSE(game.Shows(step));
  EXPECT_TRUE(game.InputIsFree());
  // Closing the panel and completing the step are apart here: the panel is gone and input is free,
  // yet neither the record nor the listeners may know of a completion before the win.
  EXPECT_FALSE(game.IsComplete(step));
  EXPECT_FALSE(completion.heard) << "listeners must not hear that the step is complete";

  game.Level().InstantWin();
  EXPECT_TRUE(game.Until([&] { return game.IsComplete(step); }));
}

TEST(Tutorials, AFingerThatIsDownBeforeALessonOpensShootsNothing) {
  using Kind = Engine::InputEvent::Kind;
  const struct {
    const char* moment;
    bool (*lessonIsNear)();  // the finger comes down as soon as input is free after that
    Step lesson;
  } cases[] = {
      {"as the banner closes",
       [] {
         // The level objective is the banner meant here. With another container on top, or none,
         // the dynamic_cast gives null, which makes the whole condition false.
         return QIV::Debug::Sight::Level() && TutorialGame::IsComplete(Step::StartLevel2Step1) &&
                dynamic_cast<QIV::Gameplay::UI::LevelObjectiveUI*>(
                    QIV::ServiceLocator::GetUIService()->GetTopUIContainer());
       },
       Step::StartLevel2Step4},
      {"as the animated panel closes", [] { return TutorialGame::IsComplete(Step::StartLevel1Step4); },
       Step::StartLevel1Step5DisplayFinger},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.moment);
    TutorialGame game;
    ASSERT_TRUE(game.Start());
    ASSERT_TRUE(game.PlayUntil(c.lessonIsNear));
    // PlayUntil can stop while input is still blocked. From here on the robot is out of play, as
    // it acts within PlayUntil alone, so the touches below are the test's own.
    ASSERT_TRUE(game.Until(game.InputIsFree));
    Engine::Input::Take({Kind::TouchDown, 0, game.MiddleOfScreen()});
    // With the finger held down for 3 s, the lesson has ample time to open if it does not wait.
    // The 2 s after the finger is up are the time in which it must appear.
    game.Play(3);
    ASSERT_FALSE(game.Shows(c.lesson)) << "the lesson must wait until the finger is up";
    Engine::Input::Take({Kind::TouchUp, 0, game.MiddleOfScreen()});
    game.Play(2);
    EXPECT_TRUE(game.Shows(c.lesson));
    // The turn is read last, after the finger has come down and gone up, so that a shot on either
    // event is noticed.
    EXPECT_EQ(game.Level().CurrentTurn().Value(), 0) << "no bubble may be shot";
  }
}

// On the island, a lesson must not wait until the player has lifted all fingers: another finger could start
// the next level meanwhile.
TEST(Tutorials, WhileOneFingerIsDownAnotherCannotTapPlayAndSkipTheNextLesson) {
  using Kind = Engine::InputEvent::Kind;
  const struct {
    Step stepBefore, lesson;
    bool followsBanner;  // the banner that welcomes the player after a won level
  } cases[] = {
      {Step::FinishedLevel1Step3ShowingFirstPostgameBanner, Step::FinishedLevel2IslandUpgradeXPButton, true},
      {Step::StartLevel2Step4, Step::CustomizationIntro, true},
      {Step::Contextual_CustomizationFirstColorChangeApplyButton,
       Step::Contextual_CustomizationFirstColorChangeComplete, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Vexo::EnumService::ToName(c.lesson));
    TutorialGame game;
    ASSERT_TRUE(game.Start());
    const auto isBannerOpen = [] {
      const auto* banner = dynamic_cast<QIV::Metagame::UI::PostGameBannerUI*>(
          QIV::ServiceLocator::GetUIService()->GetTopUIContainer());
      // Being on top is not enough, as a container can be there in other states than Open. The
      // finger must come down on a banner that has opened fully.
      return banner && banner->CurrentState() == Vexo::UIContainer::State::Open;
    };
    // Where no banner follows, c.followsBanner is false and the completed step alone ends the
    // wait. In the other cases the finger comes down while the banner is open.
    ASSERT_TRUE(game.PlayUntil(
        [&] { return game.IsComplete(c.stepBefore) && (!c.followsBanner || isBannerOpen()); }));

    Engine::Input::Take({Kind::TouchDown, /*finger=*/0, game.MiddleOfScreen()});
    game.Play(5);  // the banner closes by itself
    // The pixel is worked out after the 5 s in which the banner closes, right before it is used. A
    // lesson's arrow may cover the button by then, which this lookup allows for.
    const Engine::Vec2 playButton = game.PixelOfPlayButton();
    Engine::Input::Take({Kind::TouchDown, /*finger=*/1, playButton});
    game.Play(0.1);
    Engine::Input::Take({Kind::TouchUp, /*finger=*/1, playButton});
    game.Play(1);
    // Finger 0 is lifted after the tap of finger 1 is over. If the lesson waited for all fingers,
    // nothing would cover the Play button during that tap, and the level would start without the
    // lesson.
    Engine::Input::Take({Kind::TouchUp, /*finger=*/0, game.MiddleOfScreen()});
    game.Play(1);
    EXPECT_TRUE(game.Shows(c.lesson)) << "the lesson must be neither skipped nor closed unread";
    // A lesson that shows but cannot be followed would fail here after 10 s of play instead of the
    // usual 300.
    EXPECT_TRUE(game.PlayUntil([&] { return game.IsComplete(c.lesson); }, 10));
  }
}

TEST(Tutorials, ALongPressClosesAHintOnTheIslandToo) {
  constexpr Step hint = Step::ContextualIntroToThePetList;
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/30);
  ASSERT_TRUE(game.PlayUntilIslandIsAtRest());
  game.ShowAgain(hint);
  ASSERT_TRUE(game.Until([&] { return game.Shows(hint); }));
  game.Play(1);
  // The two events are sent by hand, so that the test itself sets how long the finger stays down.
  Engine::Input::Take({Engine::InputEvent::Kind::TouchDown, 0, game.MiddleOfScreen()});
  game.Play(0.4);  // longer than a tap
  Engine::Input::Take({Engine::InputEvent::Kind::TouchUp, 0, game.MiddleOfScreen()});
  EXPECT_TRUE(game.Until([&] { return game.IsComplete(hint); }, 2));
}

TEST(Tutorials, ATapAnywhereEndsAStepWhoseArrowPointsAtNoButton) {
  using QIV::FTUE::ArrowID;
  constexpr Step step = Step::PowerupIntroFireBallPowerupStep2Level18Toaster;
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/18);
  // The holder is looked up anew on each call. It is null until the level has brought its aim
  // line, and the wait below relies on that.
  const auto aimLine = [] {
    return TutorialGame::Tutorials().ArrowHolder(ArrowID::GameplayUIAimLineTutorial);
  };
  // The wait is for the holder and not for the step, because the id has to change before the step
  // looks for its target.
  ASSERT_TRUE(game.PlayUntil([&] { return aimLine() != nullptr; }));
  // Now the step's arrow points at the aim line, which is no button.
  aimLine()->SetID(ArrowID::GameplayUIPowerUpFireBall);
  ASSERT_TRUE(game.Until([&] { return game.Shows(step); }));
  EXPECT_FALSE(game.InputIsFree());
  game.Play(1);
  Engine::TapTargets::Tap(game.MiddleOfScreen());
  // Both parts have to hold in the same frame. A step that vanished with input still blocked would
  // leave the player stuck.
  EXPECT_TRUE(game.Until([&] { return !game.Shows(step) && game.InputIsFree(); }, 3));
  EXPECT_EQ(game.Level().CurrentTurn(), 0) << "the tap must not shoot";
}

// The start screen is the first milestone. The loading screen, which comes after a tap on "Play", is the
// second.
TEST(Tutorials, DoesNotReportTheNextMilestoneTooEarly) {
  using enum QIV::FTUE::DataCortexFTUEEvent;
  TutorialGame game;
  const auto isReported = [&](auto milestone) {
    return std::ranges::count(game.User().FiredDataCortexFTUEEvents, milestone) > 0;
  };
  // Launch does less than Start, which the other tests use: the terms are still to be accepted
  // here, and nobody has tapped "Play" yet. This leaves the game at the start screen, between the
  // two milestones.
  game.Launch();
  ASSERT_TRUE(game.Tap("Terms/Accept"));
  ASSERT_TRUE(game.Until([&] { return isReported(StartScreenReached); }));
  EXPECT_FALSE(isReported(LoadingScreenPassed));
}

TEST(Tutorials, ReportsTheMilestoneOfAHintAsSoonAsThePlayerHasClosedIt) {
  constexpr Step hint = Step::ContextualIntroToChargeBarFull;
  TutorialGame game;
  const auto isReported = [&] {
    return std::ranges::count(game.User().FiredDataCortexFTUEEvents,
                              QIV::FTUE::DataCortexFTUEEvent::ChargeBarFull) > 0;
  };
  game.StartWithoutTutorialRecord(/*level=*/7);
  ASSERT_TRUE(game.PlayUntilABubbleWasShot());
  game.ShowAgain(hint);
  ASSERT_TRUE(game.PlayUntilShown(hint));
  // Had the milestone been reported before the hint was closed, the wait at the end would succeed
  // at once and prove nothing.
  EXPECT_FALSE(isReported());
  ASSERT_TRUE(game.PlayUntil([&] { return !game.Shows(hint); }));  // the robot closes it with a tap
  EXPECT_TRUE(game.Until(isReported, 2)) << "the report must not wait until the level is won";
}

TEST(Tutorials, APetsPowerUpIsArmedAfterThatOfTheLesson) {
  constexpr QIV::ItemType gift = QIV::ItemType::PowerUpRainbowBlast;
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/18);
  ASSERT_TRUE(game.PlayUntilShown(Step::PowerupIntroFireBallPowerupStep2Level18Toaster));
  // The requests are kept in the order in which they arrive, so front() is the first power-up that
  // was required after the listener was added.
  struct : Engine::Tracked {
    std::vector<QIV::ItemType> types;
    void Armed(QIV::Gameplay::PowerUpRequest request) { types.push_back(request.type); }
  } armed;
  game.Level().OnPowerUpIsRequired().RegisterListener(Engine::Listen<&decltype(armed)::Armed>(&armed));
  game.Level().OnPetPowerUpIsRequired().CallListeners(gift);  // the pet brings it during the lesson
  // The wait is for the gift and not for the fireball. If the gift came first, the wait would end
  // with it at the front, and the next check would fail.
  ASSERT_TRUE(game.PlayUntil([&] { return std::ranges::count(armed.types, gift) > 0; }, 30));
  EXPECT_EQ(armed.types.front(), QIV::ItemType::PowerUpFireball) << "the lesson's fireball must come first";
}

TEST(Tutorials, AHintForTheIslandLeavesTheQueueDuringALevelSoThatTheLevelsHintsCanFollow) {
  constexpr Step hint = Step::ContextualCollectionEventShopReward1;
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/30);
  // The level must be ready for a shot and the queue empty. Then no other hint can hold this one
  // back, and its leaving the queue has to do with the hint itself.
  const auto canShootAndNoHintIsQueued = [&] {
    return QIV::Debug::Sight::Level() && game.InputIsFree() && game.Level().LauncherOfLevel().AllowInput() &&
           game.Tutorials().CurrentAndNextContextuals().empty();
  };
  ASSERT_TRUE(game.PlayUntil(canShootAndNoHintIsQueued));
  game.ShowAgain(hint);
  const auto isQueued = [&] {
    return std::ranges::count(game.Tutorials().CurrentAndNextContextuals(), hint) > 0;
  };
  // No frame has passed since ShowAgain, so the hint must be queued at once. Without this check, a
  // hint that never entered the queue would satisfy the next line.
  ASSERT_TRUE(isQueued());
  EXPECT_TRUE(game.Until(std::not_fn(isQueued), 5));
  EXPECT_FALSE(game.Tutorials().Progress().HasFTUEStepStarted(hint))
      << "the hint must not count as started, so that it comes again on the island";
}

TEST(Tutorials, TwoLinkedHintsBothComeAgainUnlessThePlayerHasReadBoth) {
  constexpr Step first = Step::ContextualCollectionEventShopReward1,
                 second = Step::ContextualCollectionEventShopReward2;
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/30);
  // Both rounds use the same game, and their order matters. The first must leave the hint
  // incomplete, as the second begins by checking just that.
  for (const bool readsBoth : {false, true}) {
    SCOPED_TRACE(readsBoth ? "killed after the second hint" : "killed during the second hint");
    ASSERT_TRUE(game.PlayUntilIslandIsAtRest());
    EXPECT_FALSE(game.IsComplete(first));
    // Unlike ShowAgain, this does not reset the step first, so the record that the last round has
    // left decides whether the hint can come. The second hint is not triggered at all: it must
    // follow through its link to the first.
    game.Tutorials().Progress().TriggerFTUEStep(first);
    ASSERT_TRUE(game.PlayUntilShown(second));
    if (readsBoth) {
      ASSERT_TRUE(game.PlayUntil([&] { return game.IsComplete(second); }));
    }
    game.Play(1);
    game.Kill();
    ASSERT_TRUE(game.Start());
    // In both rounds the first hint has given way to the second before the kill. It still counts
    // as complete after the restart only if the second one was completed too.
    EXPECT_EQ(game.IsComplete(first), readsBoth) << "only a complete hint stays away";
  }
}

TEST(Tutorials, APlayerWithoutATutorialRecordBeginsWithTheLessonOfTheirLevel) {
  const struct {
    int level;  // counted from 1
    Step firstLesson;
  } cases[] = {{2, Step::FinishedLevel2IslandUpgradeXPButton},
               {4, Step::PetShopIntro2Step1},
               {7, Step::FTUEEndFTUE},  // the end of the main tutorial
               {13, Step::PregameBoosterIntroExtraBubblesLevel13Start1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.level);
    TutorialGame game;
    game.StartWithoutTutorialRecord(c.level);
    Step first = Step::None;  // contextual lessons don't count, as they depend on the situation
    ASSERT_TRUE(game.PlayUntil([&] {
      const auto* showing = game.Tutorials().ShowingComponent();
      if (showing && !QIV::FTUE::FTUEStepExtension::IsContextualFTUE(showing->Step()))
        first = showing->Step();
      // The wait ends with the first step that is not contextual, so a later step cannot overwrite
      // `first`.
      return first != Step::None;
    }));
    // Names are compared instead of enum values, so that a failure prints which lesson came.
    EXPECT_EQ(Vexo::EnumService::ToName(first), Vexo::EnumService::ToName(c.firstLesson));

    // A player at level 7 starts with CurrentLevel 6, since the start moves them level - 1 levels
    // on. Winning that level makes it 7, which equals c.level without any correction.
    const auto hasWonLevel = [&] { return game.User().CurrentLevel == c.level; };  // this counts from 0
    EXPECT_TRUE(game.PlayUntil(hasWonLevel, 900)) << "the lessons must let the player go on";
  }
}

TEST(Tutorials, ATapOnAColourEndsTheHintAndChoosesThatColour) {
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/2);
  ASSERT_TRUE(game.PlayUntilShown(Step::Contextual_CustomizationFirstColorChange));
  game.Play(1);
  // This Tap is expected to fail. If it went through, the picker could close, and the tap on the
  // colour below would have no target.
  EXPECT_FALSE(game.Tap("ColorPickerDialogView/Cancel")) << "the lesson must block Cancel";
  ASSERT_TRUE(game.Tap("Color2"));
  game.Play(2);
  EXPECT_TRUE(game.Shows(Step::Contextual_CustomizationFirstColorChangeApplyButton))
      << "the lesson must go on from the colours to the button Apply";
  const auto* picker =
      game.Tutorials().ArrowHolder(QIV::FTUE::ArrowID::CustomColorDialog)->ParentUIContainer();
  // The mark on the colour shows that the tap reached the picker too. A tap that ended the hint
  // but was swallowed by it would pass all checks before this one.
  EXPECT_TRUE(picker->Object().Find("Panel/Mode/Sheet/Colors/Color2/Scaler/Chosen")->Active());
}

TEST(Tutorials, TheLessonAboutFreeGemsIsNotRepeatedOnceTheyAreClaimed) {
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/10);
  constexpr Step pointsToShop = Step::FTUEFreeDailyDiamonds1, pointsToFreeGems = Step::FTUEFreeDailyDiamonds3,
                 speaksAfterTheClaim = Step::FTUEFreeDailyDiamonds4,
                 endOfLesson = Step::FTUEFreeDailyDiamonds5;
  ASSERT_TRUE(game.PlayUntilShown(pointsToShop));
  // The gems are read while the lesson still points to the shop, before the claim. Comparing them
  // with the backend's number later shows that the claim has arrived there, so the kill cannot
  // undo it.
  const int gems = game.User().Gems;
  for (const Step step : {pointsToFreeGems, speaksAfterTheClaim}) ASSERT_TRUE(game.PlayUntilShown(step));
  EXPECT_GT(game.GemsOnBackend(), gems);
  game.Kill();
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.Tap("StartScreen/Play"));
  ASSERT_TRUE(game.Until([&] {
    // The check stands inside the predicate, so it runs each time the wait looks at the game. A
    // step that showed up for a short time would be missed by a single check at the end.
    EXPECT_FALSE(game.Tutorials().ShowingComponent()) << "no step of the lesson may be shown again";
    return game.IsComplete(endOfLesson);
  }));
}

TEST(Tutorials, APetIsBoughtByATapOnThePictureThatItsLessonShows) {
  const struct {
    Step lesson;
    const char* pet;  // the item that the player buys in the lesson
  } cases[] = {{Step::IntroductionToThePetShop3, "Pet20"}, {Step::FTUEBuySecondPet, "Pet51"}};
  // One game serves both cases, in this order, because the robot plays on from the first purchase
  // to the lesson about the second pet.
  TutorialGame game;
  ASSERT_TRUE(game.Start());
  const auto& list = QIV::ServiceLocator::GetUIService()->GetUIContainer<QIV::Metagame::UI::PetListUI>();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.pet);
    ASSERT_TRUE(game.PlayUntilShown(c.lesson));
    // The arrow's invisible CoverButton takes the taps for the button that the arrow points at.
    ASSERT_TRUE(game.Until([] { return TutorialGame::CanTap("CoverButton"); }));
    const auto& tiles = list.CurrentPage()->GetElements();
    // The projection compares the name of each tile's object with c.pet, so the test depends on
    // tiles being named after their items, such as "Pet20".
    const auto tile = std::ranges::find(tiles, c.pet, [](const auto& any) { return any->Object().Name(); });
    const Engine::Vec3 picture = (*tile)->Object().Find("Picture")->GetTransform().Position();
    // The picture's place in the world is turned into a pixel by the camera of the UI. Tapping
    // that pixel, and not the cover by its name, also tests that the cover reaches over the
    // picture.
    Engine::TapTargets::Tap(Engine::Vec2(Vexo::UIService::Camera()->WorldToScreen(picture)));
    EXPECT_TRUE(game.Until([&] { return QIV::InventoryService::Instance().ContainsItem(c.pet); }, 5));
  }
}

TEST(Tutorials, TheLessonsPetArrivesBeforeAQuickPlayerCanStartALevel) {
  TutorialGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.PlayUntilShown(Step::PetShopIntro2Step1));
  // Right after a start, the lesson comes while the island is still opening.
  game.Kill();
  ASSERT_TRUE(game.Start());
  for (const Step step : {Step::PetShopIntro2Step1, Step::FTUEBuySecondPet}) {
    // Until keeps the robot out, so no other tap mixes in, and each tap of the test follows as
    // soon as its lesson shows, as with a quick player.
    ASSERT_TRUE(game.Until([step] { return TutorialGame::Shows(step); }));
    ASSERT_TRUE(game.Tap("CoverButton"));  // the button that the lesson's arrow points at
  }

  const auto& island = *QIV::ServiceLocator::GetMetagameService();
  const auto isPetOnItsWay = [&] { return island.HasYetToShow(); };
  ASSERT_TRUE(game.Until(isPetOnItsWay));
  // The wait ends with whichever comes first, the pet's arrival or a Play button that takes taps.
  // If Play wins, the pet is still on its way and the next check fails.
  ASSERT_TRUE(game.Until([&] { return !isPetOnItsWay() || game.CanTap("MetagameUI/Play"); }));
  EXPECT_FALSE(isPetOnItsWay()) << "no level may begin before the pet has arrived";
  ASSERT_TRUE(game.Until([] { return TutorialGame::Shows(Step::FTUEPlayLevelFour); }));
  // One pet comes from the first lesson in the pet shop, and the other was bought just now.
  EXPECT_EQ(island.IslandService()->Pets().size(), 2u);
}

TEST(Tutorials, AnArrowAtAPetIsHiddenWhileAnotherPageOfTheShopIsOpen) {
  constexpr Step arrowAtPet = Step::IntroductionToThePetShop3;  // the pet is on the first page
  TutorialGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.PlayUntil([&] { return game.IsComplete(Step::IntroductionToThePetShop1); }));
  // The arrow would keep the player from turning the page, but it doesn't appear while the game is offline.
  game.SetOnline(false);
  ASSERT_TRUE(game.Tap("PetListUI/Next"));
  game.SetOnline(true);
  game.Play(3);
  // The game is online again, so the missing connection no longer explains why the arrow stays
  // away. What remains is the page that is open.
  EXPECT_FALSE(game.Shows(arrowAtPet));
  ASSERT_TRUE(game.Tap("PetListUI/Previous"));
  EXPECT_TRUE(game.Until([&] { return game.Shows(arrowAtPet); }, 3));
}

TEST(Tutorials, APlayerWhoMissesALessonOfflineStillGetsTheLessonOfTheNextLevel) {
  constexpr Step missedLesson = Step::IntroductionToThePetShop1, lessonOfLevel2 = Step::StartLevel2Step4;
  for (const bool comesBack : {true, false}) {
    SCOPED_TRACE(comesBack ? "offline until the first shot" : "offline for good");
    TutorialGame game;
    ASSERT_TRUE(game.Start());
    ASSERT_TRUE(game.PlayUntilShown(Step::IntroductionToTheWorld2));
    // The connection goes while the text before the missed lesson is showing, so the pet shop's
    // lesson finds the game offline when its turn comes.
    game.SetOnline(false);
    ASSERT_TRUE(game.PlayUntilABubbleWasShot());
    EXPECT_FALSE(game.IsComplete(missedLesson)) << "the pet shop needs a connection";
    // In the second case this sets the game offline once more, which changes nothing: the lesson
    // of level 2 then has to come without any connection.
    game.SetOnline(comesBack);
    ASSERT_TRUE(game.PlayUntilShown(lessonOfLevel2));
    EXPECT_EQ(game.User().CurrentLevel, 1) << "the lesson must come in the second level";
  }
}

TEST(Tutorials, TheLessonAboutFreeGemsWaitsForTheStoreWithoutBlockingThePlayer) {
  constexpr Step lesson = Step::FTUEFreeDailyDiamonds1;
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/12);
  game.Kill();
  // Launch and Load take the place of Start here, so that the store's faults can be set between
  // them, before the game has loaded.
  game.Launch();
  Platform::Faults::Of(Platform::Service::Store).FailNext(100);  // until Clear is called below
  ASSERT_TRUE(game.Load());
  // The flow can stand at a step that does not show yet. The test waits for the former and then
  // checks that the latter does not happen while the store fails.
  ASSERT_TRUE(game.PlayUntil([&] { return game.Tutorials().CurrentlyActiveFTUEFlowStep() == lesson; }));
  game.Play(10);
  EXPECT_FALSE(game.Shows(lesson));
  EXPECT_TRUE(game.InputIsFree());
  Platform::Faults::Clear();
  ASSERT_TRUE(game.Tap("MetagameUI/Gems"));  // asks the store again
  ASSERT_TRUE(game.Until([&] { return game.CanTap("DiamondShopUI/Close"); }));
  ASSERT_TRUE(game.Tap("DiamondShopUI/Close"));
  EXPECT_TRUE(game.Until([&] { return game.Shows(lesson); }, 5));
}

TEST(Tutorials, ASecondDeviceGoesOnWhereTheFirstHasStopped) {
  TutorialGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.PlayUntilShown(Step::StartLevel2Step1));
  // The second device can know only what has reached the backend, so nothing may be left in the
  // queue of the first.
  ASSERT_TRUE(game.EmptyQueue());
  game.LaunchWithAccountOf(game.User().DeviceId(), "tablet");
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.Until([&] { return game.Tutorials().ShowingComponent() != nullptr; }));
  // The wait above ends with any step that shows, so this also proves that no earlier lesson came
  // first on the second device.
  EXPECT_TRUE(game.Shows(Step::StartLevel2Step1));
  constexpr int gemsAtTheStart = 50, reward = 10;
  EXPECT_EQ(game.GemsOnBackend(), gemsAtTheStart + reward) << "the first lessons' reward must be paid once";
}

TEST(Tutorials, TeachesAnotherPersonWhoBeginsAnewOnTheSameDevice) {
  TutorialGame game;
  ASSERT_TRUE(game.Start());
  const auto hasLearned = [] { return TutorialGame::IsComplete(Step::FTUEEndFTUE); };
  ASSERT_TRUE(game.PlayUntil(hasLearned, 1500));
  ASSERT_TRUE(game.ConnectAs({}));  // the first person
  // The queue is emptied while the first person is still connected, so that nothing of theirs is
  // waiting when the account changes.
  ASSERT_TRUE(game.EmptyQueue());
  game.User().LogoutFromFacebook();
  game.Play(1);

  Platform::EmbeddedSocial::Current()->People().AddProfile({.id = "77", .name = "Cleo"});
  ASSERT_TRUE(game.ConnectAs("Cleo"));
  ASSERT_TRUE(game.Tap("Buttons/Confirm"));
  // The record of the first person still says that all is learned. Without this wait for the new
  // record, the next PlayUntil would return at once, and no lesson would be played.
  ASSERT_TRUE(game.Until(std::not_fn(hasLearned)));
  ASSERT_TRUE(game.PlayUntil(hasLearned, 1500));
  constexpr std::size_t allMilestones = 40;
  EXPECT_EQ(game.User().FiredDataCortexFTUEEvents.size(), allMilestones)
      << "all milestones must be reported for Cleo, too";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(Tutorials, ANewBubbleIsIntroducedAgainOnlyIfItsLessonWasNotShown) {
  constexpr Step puffballs = Step::ContextualIntroToSpawner, thorns = Step::ContextualIntroToSpikeBubbles,
                 wheel = Step::ContextualIntroToHamsterWheel;
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/7);
  ASSERT_TRUE(game.PlayUntil([&] { return game.IsComplete(Step::FTUEEndFTUE); }));
  auto& progress = game.Tutorials().Progress();
  // These two look at different facts. A saved step is over for good, while a step that has not
  // started can be triggered again. A lesson that was shown must reach the first state, and one
  // that just waited must fall back to the second.
  const auto isOverForGood = [&](Step lesson) { return progress.HasFTUEStepBeenSaved(lesson); };
  const auto willComeAgain = [&](Step lesson) { return !progress.HasFTUEStepStarted(lesson); };
  // As if the player saw two new kinds of bubbles at once: the second lesson waits behind the first.
  const auto meetTwo = [&](Step first, Step second) {
    // Both steps are triggered before a frame is played, so the queue holds them together, in the
    // order of the arguments.
    for (const Step step : {first, second}) progress.TriggerFTUEStep(step);
    return game.Until([&] { return game.Shows(first); });
  };

  // The level is lost during the first lesson.
  ASSERT_TRUE(game.PlayUntilABubbleWasShot());
  ASSERT_TRUE(meetTwo(puffballs, thorns));
  // Calling the listeners tells them of a loss without playing one out. The checks that follow
  // expect the queue and the record to be settled when the call returns.
  game.Level().OnLevelEnded().CallListeners(/*won=*/false);
  EXPECT_TRUE(game.Tutorials().CurrentAndNextContextuals().empty());
  EXPECT_TRUE(isOverForGood(puffballs));
  EXPECT_TRUE(willComeAgain(thorns));
  EXPECT_TRUE(game.Until(game.InputIsFree, 5));

  // The player leaves the level during the first lesson.
  ASSERT_TRUE(meetTwo(thorns, wheel));
  QIV::UI::UIHelper::ConfirmedQuitGameplay(*QIV::ServiceLocator::GetGameService());
  EXPECT_TRUE(isOverForGood(thorns));
  EXPECT_TRUE(willComeAgain(wheel));
}

TEST(Tutorials, WinningALevelOfAChallengeSavesTheLessonOfANewBubble) {
  constexpr Step lesson = Step::ContextualIntroToHamsterWheel;
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/7);
  ASSERT_TRUE(game.PlayUntil([&] { return game.IsComplete(Step::FTUEEndFTUE); }));
  ASSERT_TRUE(game.PlayUntilABubbleWasShot());
  game.Tutorials().Progress().TriggerFTUEStep(lesson);
  ASSERT_TRUE(game.PlayUntilShown(lesson));
  // An empty queue means that the lesson has been closed, not just shown. The lesson is still
  // unsaved then, so the win below is what must save it.
  ASSERT_TRUE(game.PlayUntil([&] { return game.Tutorials().CurrentAndNextContextuals().empty(); }));
  EXPECT_FALSE(game.IsComplete(lesson)) << "without a win, a restart must bring the lesson again";

  QIV::Gameplay::ILevelHost& host = *Engine::World::Current().Find<QIV::LevelPlay>(true);
  // The win is handed straight to the host with DailyChallenge as its mode. The running level thus
  // counts as one of a challenge, and no challenge has to be set up and played.
  host.GrantWin(
      {*game.Level().Level(), QIV::Gameplay::GameplayMode::DailyChallenge, /*won=*/true, /*finalScore=*/0});
  EXPECT_TRUE(game.Tutorials().Progress().HasFTUEStepBeenSaved(lesson));
}

TEST(Tutorials, TheLessonBeforeALevelWaitsWhileTheScreenOfAnEventLevelIsOpen) {
  struct Event : Engine::Tracked, QIV::IEventLevels {
    // The mode is ignored and the same level returned each time, as the test needs no more than
    // something for the event's screen to offer.
    QIV::Gameplay::LevelSetup LevelToPlay(QIV::Gameplay::GameplayMode) override {
      return {.level = Engine::Load<QIV::Gameplay::LevelData>("Levels/2001")};
    }
    int RemaingPumpkinsInLevel() const override { return 0; }
  } event;
  constexpr Step lesson = Step::PregameBoosterIntroAdditionalSlotLevel15Start1;
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/15);
  ASSERT_TRUE(game.PlayUntil([&] { return game.CanTap("MetagameUI/Play") && game.InputIsFree(); }));
  // `event` is declared before `game` and so outlives it, even if an ASSERT leaves the test before
  // the pointer is set back to null.
  QIV::LevelPlay::Current().SetEventLevels(&event);
  using PreGameUI = QIV::Gameplay::UI::PreGameUI;
  auto& screen = QIV::ServiceLocator::GetUIService()->GetUIContainer<PreGameUI>();
  screen.Show(*QIV::ServiceLocator::GetGameService(), PreGameUI::PreGameUIState::CollectionEventStandard,
              QIV::Gameplay::GameplayMode::CollectionEvent);
  game.Play(3);
  // A lesson that came too early would cover or block this button, so the screen has to be usable
  // as well as free of the lesson.
  EXPECT_TRUE(game.CanTap("PreGameUI/Play"));
  EXPECT_FALSE(game.Shows(lesson));

  screen.Close();
  // The event is taken away before the robot plays on, so that the next level is a standard one
  // again.
  QIV::LevelPlay::Current().SetEventLevels(nullptr);
  EXPECT_TRUE(game.PlayUntilShown(lesson)) << "the next standard level must bring the lesson";
}

// Two gifts can arrive at the start of a level. The player's pet brings more bubbles, and is exhausted after
// that. An ad that was watched after a loss gives a fireball.
TEST(Tutorials, GiftsArriveInALevelOnlyAfterItsTutorialTextIsClosed) {
  constexpr Step text = Step::PregameBoosterIntroExtendedAimLevel9Start4WaitForLevelFinished;
  TutorialGame game;
  game.StartWithoutTutorialRecord(/*level=*/9);
  const auto bubbles = [&] { return game.Level().Hopper().RemainingBubbles(); };
  const auto hasFireball = [] { return QIV::LevelPlay::Current().PowerUpUI().HasActivePowerup(); };
  const auto tapTextsAwayUntil = [&](const std::function<bool()>& holds) {
    return game.Until(
        [&] {
          // The tap is repeated for as long as a text shows, since a level can begin with more
          // than one. Without a text there is no tap, so the game is left alone while the gift
          // arrives.
          if (game.Tutorials().ShowingComponent()) Engine::TapTargets::Tap({10, 10});
          return holds();
        },
        10);
  };

  ASSERT_TRUE(game.PlayUntilShown(text));
  // The count is taken while the text is open, before the pet's gift. If the gift were in it
  // already, the wait for a higher number below could not succeed.
  const int withoutGift = bubbles();
  game.Play(4);
  EXPECT_EQ(bubbles(), withoutGift) << "the pet's bubbles must wait";
  EXPECT_TRUE(game.User().exhaustedPets.pets.empty())
      << "the pet must not be exhausted yet, or a kill loses its present";
  EXPECT_TRUE(tapTextsAwayUntil([&] { return bubbles() > withoutGift; }))
      << "the pet's bubbles must come after the text";

  game.Level().InstantLose();
  ASSERT_TRUE(game.Tap("ConfirmLevelFailUI/Anywhere"));
  game.Tutorials().RewindTo(text);        // or the text wouldn't come again
  Platform::Prompts::SetViewer(nullptr);  // the ad is watched to its end without the test
  ASSERT_TRUE(game.Tap("PreGameUI/WatchAd"));
  ASSERT_TRUE(game.Until([&] { return game.Shows(text); }));
  game.Play(4);
  EXPECT_FALSE(hasFireball()) << "the ad's fireball must wait";
  EXPECT_TRUE(tapTextsAwayUntil(hasFireball)) << "the ad's fireball must come after the text";
}

TEST(Tutorials, ATextAtTheStartOfALevelDoesNotComeBackAfterALoss) {
  const struct {
    int level;
    Step text;
  } cases[] = {{3, Step::StartedLevel3Step3},
               {9, Step::PregameBoosterIntroExtendedAimLevel9Start4WaitForLevelFinished}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.level);
    TutorialGame game;
    game.StartWithoutTutorialRecord(c.level);
    ASSERT_TRUE(game.PlayUntilShown(c.text));
    ASSERT_TRUE(game.PlayUntil([&] { return !game.Shows(c.text); }));
    game.Play(1);  // the text has closed
    game.Level().InstantLose();
    ASSERT_TRUE(game.Tap("ConfirmLevelFailUI/Anywhere"));
    bool cameBack = false;
    ASSERT_TRUE(game.PlayUntil([&] {
      // The robot may close the text before the first shot, so a look at the end would miss it.
      // The flag gathers what was seen in each frame up to that shot.
      cameBack |= game.Shows(c.text);
      return QIV::Debug::Sight::Level() && game.Level().CurrentTurn() > 0;
    }));
    EXPECT_FALSE(cameBack);
  }
}

TEST(Tutorials, TheFingerThatShowsHowToAimComesBackAfterATapAndAfterAPause) {
  constexpr Step lesson = Step::StartLevel1Step5DisplayFinger;
  TutorialGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.PlayUntilShown(lesson));
  const auto& finger = *game.Tutorials()
                            .CurrentlyActiveFlowElement()
                            .Object()
                            .FindInSubtree<QIV::FTUE::AimLineTutorialFinger>();
  ASSERT_TRUE(game.Until([&] { return finger.IsShowing(); }));

  Engine::TapTargets::Tap({10, 10});  // below the launcher: no shot
  // The short wait gives the tap time to act. Otherwise the next line could be satisfied by the
  // finger as it was before the tap.
  game.Play(0.1);
  EXPECT_TRUE(game.Until([&] { return finger.IsShowing(); }));
  EXPECT_TRUE(game.Shows(lesson));

  // The app loses the focus and gets it back with no frame between, so the finger must recover
  // from the pause even if no frame was played during it.
  for (const bool isFocused : {false, true}) Engine::App::OnFocus()(isFocused);
  game.Play(0.2);
  EXPECT_TRUE(finger.IsShowing());
  EXPECT_EQ(game.Level().LauncherOfLevel().CurrentState(),
            QIV::Gameplay::Launcher::LauncherState::PreviewShot)
      << "the launcher must aim again where the finger points";
}

TEST(Tutorials, TheFirstLevelIsWonByShootingOnlyWhereTheFingerShowed) {
  for (int seed = 1; seed <= 3; ++seed) {
    SCOPED_TRACE(seed);
    TutorialGame game(seed);
    ASSERT_TRUE(game.Start());
    ASSERT_TRUE(game.PlayUntilShown(Step::StartLevel1Step5DisplayFinger));
    const auto& finger = *game.Tutorials()
                              .CurrentlyActiveFlowElement()
                              .Object()
                              .FindInSubtree<QIV::FTUE::AimLineTutorialFinger>();
    ASSERT_TRUE(game.Until([&] { return finger.IsShowing(); }));
    std::vector<Engine::Vec2> shownPixels;
    // Thirty samples, 0.1 s apart, record 3 s of the finger's movement. The shots below choose
    // among these pixels, so they go nowhere that the player was not shown.
    for (int i = 0; i < 30; ++i) {
      game.Play(0.1);
      shownPixels.push_back(finger.CurrentFingerTipUIPosition());
    }

    Engine::Random random;
    random.Seed(seed);
    using States = QIV::Gameplay::GameplayService::States;
    // The state is read before each shot, so no tap follows once the level is won or lost. The
    // limit of 100 shots ends the loop if neither happens.
    for (int shots = 0; shots < 100 && game.Level().State() == States::Playing; ++shots) {
      Engine::TapTargets::Tap(shownPixels[static_cast<std::size_t>(random.Int(0, 30))]);
      // Three seconds at 1/30 s a frame are 90 frames, in which a shot can play out before the
      // next tap.
      game.Play(3, /*frame=*/1 / 30.);
    }
    EXPECT_FALSE(finger.IsShowing());
    EXPECT_EQ(game.Level().State(), States::Won);
  }
}

}  // namespace
