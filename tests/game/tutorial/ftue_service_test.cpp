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

/// Steps A to E, by their numbers. C belongs to level 3, and E is saved.
constexpr int A = 0, B = 1, C = 10, D = 11, E = 12;
constexpr const char* fiveSteps = R"(
    IntroductionToTheWorld1 +FlowElement
    IntroductionToTheWorld2 +FlowElement
    IntroductionToThePetShop1 +WaitForLevelEventFlowElement levelNumber=3 saveOnCompletingThisStep=yes
    IntroductionToThePetShop2WaitForFirstPet +FlowElement
    IntroductionToThePetShop3 +FlowElement saveOnCompletingThisStep=yes)";

/// The states of a step in a saved record. 0 is a step that hasn't started.
constexpr int started = 1, completed = 2, saved = 3;

FTUEStepSaveData SavedSteps(const std::vector<int>& steps) {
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

struct Script : Engine::Tracked {
  explicit Script(const std::string& flow = fiveSteps, const std::string& contextual = "")
      : service(
            *world
                 .Place(
                     "Tutorials +LevelEventHandler\n  +FTUEService flow=Flow contextual=Contextual\n  Flow" +
                     flow + "\n  Contextual" + contextual)
                 .Get<FTUEService>()) {
    service.OnProgressDataNeedsSaving.RegisterListener(Engine::Listen<&Script::NeedsSaving>(this));
  }
  void NeedsSaving(FTUEService*) { ++saves; }
  void Begin() { BeginWithSaved({}); }
  void BeginWithSaved(const std::vector<int>& steps) {
    service.LoadFTUESaveData(SavedSteps(steps), 0, /*acceptReloadWithLessProgress=*/false);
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
  /// Returns a word for each of the steps A to E. "-" is a step that hasn't started.
  std::string States() const {
    constexpr const char* words[] = {"-", "started", "completed", "saved"};
    std::string states;
    for (const int step : {A, B, C, D, E}) {
      const auto state = service.Progress().GetFinishedTutorialSteps()[FTUEStep(step)];
      states += (states.empty() ? "" : " ") + std::string(words[static_cast<int>(state)]);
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

/// The script has the steps A to E. C belongs to level 3.
TEST(FTUEService, TheFirstLoadCountsAllStepsBeforeTheLastSavedOneAsSaved) {
  const struct {
    const char* name;
    FTUEStepSaveData data;  // {0, steps, their states}
    int level;              // the index of the player's current level
    const char* afterLoading;
    const char* afterStart;
  } cases[] = {
      {"a new player", {}, 0, "- - - - -", "started - - - -"},
      {"started and completed are dropped",
       {0, {A, B, C}, {saved, completed, started}},
       0,
       "saved - - - -",
       "saved started - - -"},
      {"a later step is saved", SavedSteps({D}), 0, "saved saved saved saved -",
       "saved saved saved saved started"},
      {"the level is not yet passed", {}, 2, "- - - - -", "started - - - -"},
      {"a record from before the tutorials", {}, 10, "saved saved saved - -", "saved saved saved started -"},
      {"fewer states than steps", {0, {A, E}, {saved}}, 0, "saved - - - -", "saved started - - -"},
      {"fewer steps than states",
       {0, {B}, {saved, saved, saved}},
       0,
       "saved saved - - -",
       "saved saved started - -"},
      {"a number that is no step", SavedSteps({777}), 0, "- - - - -", "started - - - -"},
      {"all is done", SavedSteps({E}), 0, "saved saved saved saved saved", "saved saved saved saved saved"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Script script;
    script.service.LoadFTUESaveData(c.data, c.level, /*acceptReloadWithLessProgress=*/false);
    EXPECT_EQ(script.States(), c.afterLoading);
    script.service.Initialize();
    EXPECT_EQ(script.States(), c.afterStart);
    const FTUEStepSaveData snapshot = script.service.CreateFTUESaveData();
    EXPECT_EQ(snapshot.steps.size(), Engine::NamesOf<FTUEStep>::Values().size());
    EXPECT_EQ(snapshot.steps.back(), -1) << "the rest of the list must be filled with -1";
  }
}

/// A second device may have played further, or less far. Here, step A is completed when its record comes.
TEST(FTUEService, ALoadDuringTheFlowContinuesAtTheStepThatIsFurther) {
  const struct {
    const char* name;
    std::vector<int> loadedSteps;
    int level;        // the index of the player's current level. Step C belongs to level 3
    bool acceptLess;  // whether the flow may go back
    const char* states;
    std::string active;  // the step that is then running
  } cases[] = {
      {"the same place", {A}, 0, false, "saved started - - -", "B"},
      {"ahead", {C}, 0, false, "saved saved saved started -", "D"},
      {"ahead by its level alone", {}, 5, false, "saved saved saved started -", "D"},
      {"behind", {}, 0, false, "saved started - - -", "B"},
      {"behind, and accepted", {}, 0, true, "started - - - -", "A"},
      {"at the end", {E}, 0, false, "saved saved saved saved saved", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Script script;
    script.Begin();
    script.Complete(A);
    script.service.LoadFTUESaveData(SavedSteps(c.loadedSteps), c.level, c.acceptLess);
    script.world.Step();
    EXPECT_EQ(script.States(), c.states);
    EXPECT_EQ(script.ActiveSteps(), c.active);
    if (c.active == "B") continue;  // otherwise, the load has cancelled the element of step B
    script.Complete(B);
    EXPECT_EQ(script.ActiveSteps(), c.active) << "a cancelled element must not move the flow on";
  }
}

TEST(FTUEService, AnOlderRecordDoesNotRestartAFinishedFlowButAResetDoes) {
  Script script;
  script.BeginWithSaved({E});
  script.service.LoadFTUESaveData(SavedSteps({A}), 0, /*acceptReloadWithLessProgress=*/false);
  script.world.Step();
  EXPECT_EQ(script.States(), "saved saved saved saved saved");
  EXPECT_EQ(script.service.CurrentState(), State::FlowCompleted);
  script.service.ResetProgress();
  script.world.Step();
  EXPECT_EQ(script.ActiveSteps(), "A");
}

TEST(FTUEService, SavesAllStepsWhenAnElementAsksForItAndCanGoBackOneStep) {
  Script script;  // has the steps A to E. C waits for the start of level 3, and then asks to be saved
  script.Begin();
  script.Complete(A);
  script.service.RewindOneStep();
  EXPECT_EQ(script.States(), "started - - - -");
  EXPECT_EQ(script.ActiveSteps(), "A");
  script.Complete(A);
  script.Complete(B);
  script.Fire(LevelEvent::LevelStarted, /*levelIndex=*/1);
  EXPECT_EQ(script.States(), "completed completed started - -")
      << "the start of another level must not complete the step";
  EXPECT_EQ(script.saves, 0);
  script.Fire(LevelEvent::LevelStarted, /*levelIndex=*/2);
  EXPECT_EQ(script.States(), "saved saved saved started -");
  EXPECT_EQ(script.saves, 1);
}

TEST(FTUEService, SkipsTheStepsOfLevelsThatThePlayerHasPassed) {
  Script script;  // has the steps A to E. C belongs to level 3
  script.Begin();
  script.Fire(LevelEvent::PreGameScreenOpened, /*levelIndex=*/3);  // level 4
  EXPECT_EQ(script.States(), "saved saved saved started -");
  EXPECT_EQ(script.ActiveSteps(), "D");
}

TEST(FTUEService, AStartSkipsStepsThatMakeNoSenseAsTheFirstOfASession) {
  Script script(R"(
    IntroductionToTheWorld1 +FlowElement +SkipFlowElementOnStateReconstruction
    IntroductionToTheWorld2 off +FlowElement
    IntroductionToThePetShop1 +ComplexFlowElement
      +WaitForLevelEventFlowElementComponent forceTriggerOnHardRestart=yes
    IntroductionToThePetShop2WaitForFirstPet +FlowElement +SkipFlowElementOnStateReconstruction)");
  script.Begin();
  // The first step skips itself, the second is disabled, and the third completes at once after a start.
  // The fourth would skip itself as the first of a session, but is no longer the first.
  script.world.Play(0.1);
  EXPECT_EQ(script.States(), "completed completed completed started -");
}

TEST(ElementHider, ShowsItsElementsOnceItsStepHasStarted) {
  // The hider waits for the step after B.
  for (const int savedStep : {A, B}) {
    Script script;
    script.BeginWithSaved({savedStep});
    ServiceLocator::SetFTUEService(&script.service);
    const auto& screen = script.world.Place(R"(
Screen +ElementHider ftueStepToWaitFor=IntroductionToThePetShop1 elementsToHide=[Shop]
  Shop off)");
    EXPECT_EQ(screen.Child("Shop")->ActiveSelf(), savedStep == B);
    script.Complete(B);
    EXPECT_TRUE(screen.Child("Shop")->ActiveSelf());
  }
}

TEST(LevelFlowElement, CompletesOnlyIfTheAttemptInWhichItStartedIsWon) {
  Script script(R"(
    IntroductionToTheWorld1 +LevelFlowElement levelNo=2 saveOnCompletingThisStep=yes
      LevelStart +WaitForLevelEventFlowElementComponent eventToWaitFor=LevelWonPostGameScreen levelNumber=-1
        +SaveStepFlowElementComponent stepToSave=IntroductionToThePetShop3)");
  script.Begin();
  constexpr int level = 1, otherLevel = 7;  // indices. The component accepts the win of any level
  // The first of the five states is that of the LevelFlowElement. The last is that of stepToSave.
  for (const LevelEvent end : {LevelEvent::LevelLostPostGameScreen, LevelEvent::LevelQuit}) {
    script.Fire(LevelEvent::LevelStarted, level);
    script.Fire(end, level);
    script.Fire(LevelEvent::LevelWonPostGameScreen, otherLevel);
    EXPECT_EQ(script.States(), "started - - - -")
        << "a win after the end of the attempt must not complete the step";
  }
  script.Fire(LevelEvent::LevelStarted, level);
  script.Fire(LevelEvent::LevelWonPostGameScreen, otherLevel);
  EXPECT_EQ(script.States(), "started - - - completed");
  script.Fire(LevelEvent::LevelWinAboutToBeSaved, level);
  EXPECT_EQ(script.States(), "saved - - - saved");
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
    const char *flow, *contextual;  // the elements of the two parts of the script
    const char* mistake;            // a part of the report. Empty: the script is good
  } cases[] = {
      {"StartLevel1Step6 +ComplexFlowElement +UIFlowElementComponent", "",
       "no term \"FTUEStep/StartLevel1Step6"},
      {"StartLevel1Step6 +ComplexFlowElement +UIFlowElementComponent displayToaster=no "
       "arrowToDisplay=MetagameUIXPButton",
       "", "no UIArrowHolder has the id MetagameUIXPButton"},
      {"StartLevel1Step6 +LevelFlowElement", "", "needs saveOnCompletingThisStep"},
      {"Misspelt +FlowElement", "", "nor its step is an FTUEStep"},
      {"StartLevel1Step6 +FlowElement", "\n    ContextualIntroToSpawner +ComplexFlowElement",
       "must show something that closes"},
      {"StartLevel1Step6 +FlowElement",
       "\n    ContextualIntroToSpawner +FlowElement +ContextualFTUEFlowElement", "never runs"},
      {"StartLevel1Step6 +LevelFlowElement saveOnCompletingThisStep=yes\n      Start +UIFlowElementComponent",
       "", "never runs"},
      {"StartLevel1Step6 +FlowElement", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.flow);
    Engine::TestWorld world;
    const std::string script =
        "Tutorials +LevelEventHandler +FTUEService flow=Flow contextual=Contextual\n  Flow\n    " +
        std::string(c.flow) + "\n  Contextual" + c.contextual;
    std::string report;
    Engine::ContentCheck::Run(Engine::Assets::AddText({{"Script.tree", script}}),
                              [&](const std::string& mistake) { report += mistake; });
    EXPECT_EQ(report.empty(), std::string(c.mistake).empty()) << report;
    EXPECT_NE(report.find(c.mistake), report.npos) << report;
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
