// The flow of the tutorials on small scripts, without any screen.
#include "game/tutorial/ftue_service.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"
#include "game/core/service_locator.h"

namespace Vexo::FTUE {
namespace {

using State = FTUEService::State;

/// The tests call the steps of their main flows A to E. These are their numbers in FTUEStep.
constexpr int A = 0, B = 1, C = 10, D = 11, E = 12;

/// Only step C belongs to a level. Steps C and E save the progress.
constexpr const char* stepsAToE = R"(
    IntroductionToTheWorld1 +FlowElement
    IntroductionToTheWorld2 +FlowElement
    IntroductionToThePetShop1 +WaitForLevelEventFlowElement levelNumber=3 saveOnCompletingThisStep=yes
    IntroductionToThePetShop2WaitForFirstPet +FlowElement
    IntroductionToThePetShop3 +FlowElement saveOnCompletingThisStep=yes)";
constexpr int levelOfC = 2;  // the index of level 3

/// The states of a step in a saved record. 0 is a step that hasn't started.
constexpr int started = 1, completed = 2, saved = 3;

FTUEStepSaveData RecordOfSavedSteps(const std::vector<int>& steps) {
  return {.steps = steps, .stepFinishedStates = std::vector<int>(steps.size(), saved)};
}

TEST(Progress, ACopySharesTheListenersButHasStatesOfItsOwn) {
  struct : Engine::Tracked {
    int calls = 0;
    void Call(FTUEStep) { ++calls; }
  } listener;
  Progress original;
  Progress copy(original);
  original.OnFTUEStepStarted.RegisterListener(Engine::Listen<&decltype(listener)::Call>(&listener));
  copy.TriggerFTUEStep(FTUEStep(A));
  EXPECT_EQ(listener.calls, 1);
  EXPECT_FALSE(original.HasFTUEStepStarted(FTUEStep(A)));
}

struct Tutorial : Engine::Tracked {
  explicit Tutorial(const std::string& mainFlow)
      : service(*world.Place("Tutorials +LevelEventHandler\n  +FTUEService flow=Flow\n  Flow" + mainFlow)
                     .Get<FTUEService>()) {
    service.OnProgressDataNeedsSaving.RegisterListener(Engine::Listen<&Tutorial::CountSave>(this));
  }
  void CountSave(FTUEService*) { ++saves; }
  void Start() { StartWithSaved({}); }
  void StartWithSaved(const std::vector<int>& steps) {
    service.LoadFTUESaveData(RecordOfSavedSteps(steps), /*currentLevelIndex=*/0,
                             /*acceptReloadWithLessProgress=*/false);
    service.Initialize();
  }
  void Complete(int step) {
    service.Progress().SetFTUEStepAsCompleted(FTUEStep(step));
    world.Step();
  }
  void Fire(LevelEvent event, int levelIndex) {
    service.LevelEventHandler().FireLevelEvent(event, levelIndex);
    world.Step();
  }
  /// Lists the steps that have at least started, such as "AB saved, C started".
  std::string States() const {
    std::string states;
    for (const auto& [state, word] :
         {std::pair(saved, " saved"), {completed, " completed"}, {started, " started"}}) {
      std::string letters;
      for (const auto& [step, letter] : {std::pair(A, 'A'), {B, 'B'}, {C, 'C'}, {D, 'D'}, {E, 'E'}})
        if (static_cast<int>(service.Progress().GetFinishedTutorialSteps()[FTUEStep(step)]) == state)
          letters += letter;
      if (!letters.empty()) states += (states.empty() ? "" : ", ") + letters + word;
    }
    return states;
  }
  /// Returns the letters of the elements that are active, which should never be more than one.
  std::string ActiveSteps() const {
    std::string active;
    char letter = 'A';
    for (const FlowElement* element : service.MainFlow()) {
      if (element->CurrentState() == FlowElement::State::Active) active += letter;
      ++letter;
    }
    return active;
  }

  Engine::TestWorld world;
  FTUEService& service;
  int saves = 0;
};

/// The tutorial has the steps A to E. Step C belongs to a level. Players who have passed this level don't
/// need the steps up to C.
TEST(FTUEService, TheFirstLoadCountsAllStepsBeforeTheLastSavedOneAsSaved) {
  const struct {
    const char* name;
    std::vector<int> steps, statesOfSteps;  // the record to load
    const char *afterLoading, *afterStart;
    int currentLevel = 0;
  } cases[] = {
      {"a new player", {}, {}, "", "A started"},
      {"B and C begin again", {A, B, C}, {saved, completed, started}, "A saved", "A saved, B started"},
      {"D is saved", {D}, {saved}, "ABCD saved", "ABCD saved, E started"},
      {"the last step is saved", {E}, {saved}, "ABCDE saved", "ABCDE saved"},
      {"the player is in the level of C", {}, {}, "", "A started", levelOfC},
      {"the player has passed the level of C", {}, {}, "ABC saved", "ABC saved, D started", levelOfC + 1},
      {"E has no state in the record", {A, E}, {saved}, "A saved", "A saved, B started"},
      {"only the first state has a step", {B}, {saved, saved, saved}, "AB saved", "AB saved, C started"},
      {"no step has the number 777", {777}, {saved}, "", "A started"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Tutorial tutorial(stepsAToE);
    const FTUEStepSaveData record{.steps = c.steps, .stepFinishedStates = c.statesOfSteps};
    tutorial.service.LoadFTUESaveData(record, c.currentLevel, /*acceptReloadWithLessProgress=*/false);
    EXPECT_EQ(tutorial.States(), c.afterLoading);
    tutorial.service.Initialize();
    EXPECT_EQ(tutorial.States(), c.afterStart);
  }
}

TEST(FTUEService, SavesTheStatesOfAllStepsThatTheGameKnowsAndOfNoOthers) {
  std::vector<int> allSteps;
  for (const FTUEStep step : Engine::NamesOf<FTUEStep>::Values()) allSteps.push_back(static_cast<int>(step));

  Tutorial tutorial(stepsAToE);
  tutorial.StartWithSaved({A, /*a step that the game doesn't know*/ 777});
  EXPECT_EQ(tutorial.service.CreateFTUESaveData().steps, allSteps);
}

/// The tutorial has the steps A to E. Step C belongs to a level. Step B runs when the record of another
/// device is loaded, on which the player has come further, or less far.
TEST(FTUEService, ALoadDuringTheFlowContinuesAtTheStepThatIsFurther) {
  const struct {
    const char* name;
    std::vector<int> savedSteps;  // in the loaded record
    const char* states;
    std::string activeStep;
    int currentLevel = 0;
    bool mayGoBack = false;
  } cases[] = {
      {"just as far", {A}, "A saved, B started", "B"},
      {"further", {C}, "ABC saved, D started", "D"},
      {"at the end", {E}, "ABCDE saved", ""},
      {"the player has passed the level of C", {}, "ABC saved, D started", "D", levelOfC + 1},
      {"less far", {}, "A saved, B started", "B"},
      {"less far, and the flow may go back", {}, "A started", "A", 0, /*mayGoBack=*/true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Tutorial tutorial(stepsAToE);
    tutorial.Start();
    tutorial.Complete(A);
    tutorial.service.LoadFTUESaveData(RecordOfSavedSteps(c.savedSteps), c.currentLevel, c.mayGoBack);
    tutorial.world.Step();
    EXPECT_EQ(tutorial.States(), c.states);
    EXPECT_EQ(tutorial.ActiveSteps(), c.activeStep);

    const bool loadHasCancelledB = c.activeStep != "B";
    if (loadHasCancelledB) {
      tutorial.Complete(B);
      EXPECT_EQ(tutorial.ActiveSteps(), c.activeStep) << "a cancelled step must not move the flow on";
    }
  }
}

TEST(FTUEService, AnOlderRecordDoesNotRestartAFinishedFlowButAResetDoes) {
  Tutorial tutorial(stepsAToE);
  tutorial.StartWithSaved({E});  // the last step, so the flow is finished
  tutorial.service.LoadFTUESaveData(RecordOfSavedSteps({A}), /*currentLevelIndex=*/0,
                                    /*acceptReloadWithLessProgress=*/false);
  tutorial.world.Step();
  EXPECT_EQ(tutorial.States(), "ABCDE saved");
  EXPECT_EQ(tutorial.service.CurrentState(), State::FlowCompleted);

  tutorial.service.ResetProgress();
  tutorial.world.Step();
  EXPECT_EQ(tutorial.ActiveSteps(), "A");
}

TEST(FTUEService, CanGoBackOneStep) {
  Tutorial tutorial(stepsAToE);
  tutorial.Start();
  tutorial.Complete(A);
  EXPECT_EQ(tutorial.ActiveSteps(), "B");

  tutorial.service.RewindOneStep();
  EXPECT_EQ(tutorial.States(), "A started");
  EXPECT_EQ(tutorial.ActiveSteps(), "A");

  tutorial.Complete(A);
  EXPECT_EQ(tutorial.ActiveSteps(), "B");
}

TEST(FTUEService, AStepOfALevelWaitsForThatLevelAndThenSavesAllStepsSoFar) {
  Tutorial tutorial(stepsAToE);  // C is a step of a level, and asks to be saved
  tutorial.Start();
  tutorial.Complete(A);
  tutorial.Complete(B);

  tutorial.Fire(LevelEvent::LevelStarted, levelOfC - 1);
  EXPECT_EQ(tutorial.States(), "AB completed, C started")
      << "the start of another level must not complete the step";
  EXPECT_EQ(tutorial.saves, 0);

  tutorial.Fire(LevelEvent::LevelStarted, levelOfC);
  EXPECT_EQ(tutorial.States(), "ABC saved, D started");
  EXPECT_EQ(tutorial.saves, 1);
}

TEST(FTUEService, SkipsTheStepOfALevelThatThePlayerHasPassedAndAllStepsBeforeIt) {
  Tutorial tutorial(stepsAToE);
  tutorial.Start();
  tutorial.Fire(LevelEvent::PreGameScreenOpened, levelOfC + 1);
  EXPECT_EQ(tutorial.States(), "ABC saved, D started");
  EXPECT_EQ(tutorial.ActiveSteps(), "D");
}

TEST(FTUEService, AStartSkipsStepsThatMakeNoSenseAsTheFirstOfASession) {
  Tutorial tutorial(R"(
    # A: completes itself if it is the first step of a session
    IntroductionToTheWorld1 +FlowElement +SkipFlowElementOnStateReconstruction
    # B: disabled steps are completed at once
    IntroductionToTheWorld2 off +FlowElement
    # C: is now the first step, so it doesn't wait for its level event
    IntroductionToThePetShop1 +ComplexFlowElement
      +WaitForLevelEventFlowElementComponent forceTriggerOnHardRestart=yes
    # D: would complete itself like A, but is no longer the first step
    IntroductionToThePetShop2WaitForFirstPet +FlowElement +SkipFlowElementOnStateReconstruction)");
  tutorial.Start();
  tutorial.world.Play(0.1);
  EXPECT_EQ(tutorial.States(), "ABC completed, D started");
}

TEST(ElementHider, ShowsItsElementsOnceItsStepHasStarted) {
  // The hider waits for step C, whose name is IntroductionToThePetShop1. The flow starts with the step after
  // the saved one.
  for (const auto& [savedStep, firstStep] : {std::pair(A, B), {B, C}}) {
    Tutorial tutorial(stepsAToE);
    tutorial.StartWithSaved({savedStep});
    ServiceLocator::SetFTUEService(&tutorial.service);
    const auto& screen = tutorial.world.Place(R"(
Screen +ElementHider ftueStepToWaitFor=IntroductionToThePetShop1 elementsToHide=[Shop]
  Shop off)");
    EXPECT_EQ(screen.Child("Shop")->ActiveSelf(), firstStep == C);

    tutorial.Complete(B);  // now C has started in any case
    EXPECT_TRUE(screen.Child("Shop")->ActiveSelf());
  }
}

// Step A belongs to a level. While the player tries this level, a component of A waits for a win, and then
// completes step E, whose name is IntroductionToThePetShop3.
TEST(LevelFlowElement, RunsItsComponentsDuringItsLevelAndEndsWithTheSavedWin) {
  Tutorial tutorial(R"(
    # Step A. levelNumber=-1 means that its component accepts a win in any level.
    IntroductionToTheWorld1 +LevelFlowElement levelNo=2 saveOnCompletingThisStep=yes
      LevelStart +WaitForLevelEventFlowElementComponent eventToWaitFor=LevelWonPostGameScreen levelNumber=-1
        +SaveStepFlowElementComponent stepToSave=IntroductionToThePetShop3)");
  constexpr int levelOfA = 1, otherLevel = 7;  // indices
  tutorial.Start();
  for (const LevelEvent endOfAttempt : {LevelEvent::LevelLostPostGameScreen, LevelEvent::LevelQuit}) {
    tutorial.Fire(LevelEvent::LevelStarted, levelOfA);
    tutorial.Fire(endOfAttempt, levelOfA);
    tutorial.Fire(LevelEvent::LevelWonPostGameScreen, otherLevel);
    EXPECT_EQ(tutorial.States(), "A started") << "after the attempt, A must not wait for a win any more";
  }

  tutorial.Fire(LevelEvent::LevelStarted, levelOfA);
  tutorial.Fire(LevelEvent::LevelWonPostGameScreen, levelOfA);
  EXPECT_EQ(tutorial.States(), "E completed, A started") << "A's component must see the win, and complete E";

  tutorial.Fire(LevelEvent::LevelWinAboutToBeSaved, levelOfA);
  EXPECT_EQ(tutorial.States(), "AE saved") << "now A must end, which saves all completed steps";
}

TEST(LevelEventHandler, CallsItsListenersAtEveryNthEvent) {
  // Both thresholds are 2. Quitting a level resets the count of the starts, but not that of the wins.
  Engine::TestWorld world;
  auto& handler = *world
                       .Place(
                           "Events\n  +LevelEventHandler\n"
                           "    levelEventsThresholdSetup LevelStarted=2 LevelWonPostGameScreen=2")
                       .Get<LevelEventHandler>();
  struct : Engine::Tracked {
    std::vector<int> calls;
    void Call(int number) { calls.push_back(number); }
  } listener;
  for (const LevelEvent event : {LevelEvent::LevelStarted, LevelEvent::LevelWonPostGameScreen})
    handler.GetLevelEvent(event).RegisterListener(Engine::Listen<&decltype(listener)::Call>(&listener));
  // Instead of a level's index, each event passes its own number.
  for (const int call : {1, 2, 3}) handler.FireLevelEvent(LevelEvent::LevelStarted, call);
  handler.FireLevelEvent(LevelEvent::LevelWonPostGameScreen, 10);
  handler.FireLevelEvent(LevelEvent::LevelQuit, 0);
  for (const int call : {4, 5}) handler.FireLevelEvent(LevelEvent::LevelStarted, call);
  handler.FireLevelEvent(LevelEvent::LevelWonPostGameScreen, 11);
  EXPECT_EQ(listener.calls, (std::vector{2, 5, 11}));
}

TEST(TutorialScript, TheContentCheckReportsScriptsThatWouldGetStuck) {
  const struct {
    const char* name;
    const char *mainFlow, *contextual;  // the steps of the two parts of the script
    const char* report;                 // a part of it. Empty: the script is good
  } cases[] = {
      {"the text of a speaker is missing", "StartLevel1Step6 +ComplexFlowElement +UIFlowElementComponent", "",
       "no term \"FTUEStep/StartLevel1Step6"},
      {"no screen has a place for the arrow",
       "StartLevel1Step6 +ComplexFlowElement +UIFlowElementComponent displayToaster=no "
       "arrowToDisplay=MetagameUIXPButton",
       "", "no UIArrowHolder has the id MetagameUIXPButton"},
      {"a step of a level isn't saved", "StartLevel1Step6 +LevelFlowElement", "",
       "needs saveOnCompletingThisStep"},
      {"no step has this name", "Misspelt +FlowElement", "", "nor its step is an FTUEStep"},
      {"a contextual step shows nothing, so it never closes", "StartLevel1Step6 +FlowElement",
       "ContextualIntroToSpawner +ComplexFlowElement", "must show something that closes"},
      {"a plain FlowElement runs no components", "StartLevel1Step6 +FlowElement",
       "ContextualIntroToSpawner +FlowElement +ContextualFTUEFlowElement", "never runs"},
      {"a LevelFlowElement only runs components below PregameScreen and LevelStart",
       "StartLevel1Step6 +LevelFlowElement saveOnCompletingThisStep=yes\n      Start +UIFlowElementComponent",
       "", "never runs"},
      {"a good script", "StartLevel1Step6 +FlowElement", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Engine::TestWorld world;
    const std::string script =
        "Tutorials +LevelEventHandler +FTUEService flow=Flow contextual=Contextual\n  Flow\n    " +
        std::string(c.mainFlow) + "\n  Contextual\n    " + c.contextual;
    std::string report;
    Engine::ContentCheck::Run(Engine::Assets::AddText({{"Script.tree", script}}),
                              [&](const std::string& mistake) { report += mistake; });
    EXPECT_EQ(report.empty(), std::string(c.report).empty()) << report;
    EXPECT_NE(report.find(c.report), report.npos) << report;
  }
}

TEST(TutorialScript, TheContentCheckReportsABubbleWhoseTutorialStepIsMissing) {
  Engine::TestWorld world;
  std::string report;
  Engine::ContentCheck::Run(
      Engine::Assets::AddText(
          {{"Script.tree",
            "Tutorials +LevelEventHandler +FTUEService flow=Flow contextual=Contextual\n"
            "  Flow\n    StartLevel1Step6 +FlowElement\n  Contextual"},
           {"Wheel.tree", "Wheel\n  +ContextualBubbleFTUETrigger stepToTrigger=ContextualIntroToSpawner\n"}}),
      [&](const std::string& mistake) { report += mistake + '\n'; });
  EXPECT_EQ(report, "Wheel.tree:2: the tutorials have no step ContextualIntroToSpawner\n");
}

}  // namespace
}  // namespace Vexo::FTUE
