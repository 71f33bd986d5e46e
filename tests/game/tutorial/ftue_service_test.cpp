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

FTUEStepSaveData Saved(const std::vector<int>& steps) {
  return {.steps = steps, .stepFinishedStates = std::vector<int>(steps.size(), 3)};
}

TEST(Progress, MadeFromAnotherSharesItsListenersAndNotItsStates) {
  struct : Engine::Tracked {
    int heard = 0;
    void Heard(FTUEStep) { ++heard; }
  } ear;
  Progress first;
  Progress second(first);
  first.OnFTUEStepStarted.RegisterListener(Engine::Listen<&decltype(ear)::Heard>(&ear));
  second.TriggerFTUEStep(FTUEStep(A));
  EXPECT_EQ(ear.heard, 1);
  EXPECT_FALSE(first.HasFTUEStepStarted(FTUEStep(A)));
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
  void Begin(const std::vector<int>& saved = {}) {
    service.LoadFTUESaveData(Saved(saved), 0, false);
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
  /// Returns a digit for each of A to E: 0 not started, 1 started, 2 completed, 3 saved.
  std::string States() const {
    std::string states;
    for (const int step : {A, B, C, D, E})
      states +=
          std::to_string(static_cast<int>(service.Progress().GetFinishedTutorialSteps()[FTUEStep(step)]));
    return states;
  }
  std::string Active() const {
    std::string active;
    for (const FlowElement* element : service.MainFlow())
      active += element->CurrentState() == FlowElement::State::Active ? 'x' : '-';
    return active;
  }

  Engine::TestWorld world;
  FTUEService& service;
  int saves = 0;
};

TEST(FTUEService, AFirstLoadKeepsOnlyWhatWasSavedAndLeavesNoGap) {
  const struct {
    const char* name;
    FTUEStepSaveData data;
    int level;
    const char *loaded, *running;
  } cases[] = {
      {"a new player", {}, 0, "00000", "10000"},
      {"started and completed are dropped", {0, {A, B, C}, {3, 2, 1}}, 0, "30000", "31000"},
      {"a later step is saved", Saved({D}), 0, "33330", "33331"},
      {"the level is not yet passed", {}, 2, "00000", "10000"},
      {"a record from before the tutorials", {}, 10, "33300", "33310"},
      {"fewer states than steps", {0, {A, E}, {3}}, 0, "30000", "31000"},
      {"fewer steps than states", {0, {B}, {3, 3, 3}}, 0, "33000", "33100"},
      {"a number that is no step", Saved({777}), 0, "00000", "10000"},
      {"all is done", Saved({E}), 0, "33333", "33333"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Script script;
    script.service.LoadFTUESaveData(c.data, c.level, false);
    EXPECT_EQ(script.States(), c.loaded);
    script.service.Initialize();
    EXPECT_EQ(script.States(), c.running);
    const FTUEStepSaveData snapshot = script.service.CreateFTUESaveData();
    EXPECT_EQ(snapshot.steps.size(), Engine::NamesOf<FTUEStep>::Values().size());
    EXPECT_EQ(snapshot.steps.back(), -1);
  }
}

TEST(FTUEService, ALoadWhileItRunsLeavesExactlyOneElementActive) {
  const struct {
    const char* name;
    std::vector<int> saved;
    int level;
    bool acceptLess;
    const char *states, *active;
  } cases[] = {
      {"the same place", {A}, 0, false, "31000", "-x---"},
      {"ahead", {C}, 0, false, "33310", "---x-"},
      {"ahead by its level alone", {}, 5, false, "33310", "---x-"},
      {"behind", {}, 0, false, "31000", "-x---"},
      {"behind, and accepted", {}, 0, true, "10000", "x----"},
      {"at the end", {E}, 0, false, "33333", "-----"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Script script;
    script.Begin();
    script.Complete(A);
    script.service.LoadFTUESaveData(Saved(c.saved), c.level, c.acceptLess);
    script.world.Step();
    EXPECT_EQ(script.States(), c.states);
    EXPECT_EQ(script.Active(), c.active);
    if (c.active[1] == 'x') continue;
    script.Complete(B);
    EXPECT_EQ(script.Active(), c.active) << "a cancelled element must not move the flow on";
  }
}

TEST(FTUEService, AFinishedFlowStaysFinishedWhenAnOlderRecordComes) {
  Script script;
  script.Begin({E});
  script.service.LoadFTUESaveData(Saved({A}), 0, false);
  script.world.Step();
  EXPECT_EQ(script.States(), "33333");
  EXPECT_EQ(script.service.CurrentState(), State::FlowCompleted);
  script.service.ResetProgress();
  script.world.Step();
  EXPECT_EQ(script.Active(), "x----");
}

TEST(FTUEService, SavesAtTheElementsThatAskForItAndRewinds) {
  Script script;
  script.Begin();
  script.Complete(A);
  script.service.RewindOneStep();
  EXPECT_EQ(script.States(), "10000");
  EXPECT_EQ(script.Active(), "x----");
  script.Complete(A);
  script.Complete(B);
  script.Fire(LevelEvent::LevelStarted, 1);
  EXPECT_EQ(script.States(), "22100") << "the start of another level must not complete the step";
  EXPECT_EQ(script.saves, 0);
  script.Fire(LevelEvent::LevelStarted, 2);
  EXPECT_EQ(script.States(), "33310");
  EXPECT_EQ(script.saves, 1);
}

TEST(FTUEService, DoesNotWaitForALevelThatThePlayerHasPassed) {
  Script script;
  script.Begin();
  script.Fire(LevelEvent::PreGameScreenOpened, 3);
  EXPECT_EQ(script.States(), "33310");
  EXPECT_EQ(script.Active(), "---x-");
}

TEST(FTUEService, AStartSkipsTheElementsThatCannotBeginIt) {
  Script script(R"(
    IntroductionToTheWorld1 +FlowElement +SkipFlowElementOnStateReconstruction
    IntroductionToTheWorld2 off +FlowElement
    IntroductionToThePetShop1 +ComplexFlowElement
      +WaitForLevelEventFlowElementComponent forceTriggerOnHardRestart=yes
    IntroductionToThePetShop2WaitForFirstPet +FlowElement +SkipFlowElementOnStateReconstruction)");
  script.Begin();
  script.world.Play(0.1);
  EXPECT_EQ(script.States(), "22210");
}

TEST(ElementHider, ShowsFromTheStartOfItsStepOnWhatATemplateHasSwitchedOff) {
  for (const int saved : {A, B}) {
    Script script;
    script.Begin({saved});
    ServiceLocator::SetFTUEService(&script.service);
    const auto& screen = script.world.Place(R"(
Screen +ElementHider ftueStepToWaitFor=IntroductionToThePetShop1 elementsToHide=[Shop]
  Shop off)");
    EXPECT_EQ(screen.Child("Shop")->ActiveSelf(), saved == B);
    script.Complete(B);
    EXPECT_TRUE(screen.Child("Shop")->ActiveSelf());
  }
}

TEST(LevelFlowElement, BeginsAnewWithEachAttemptAndCompletesWithTheWin) {
  Script script(R"(
    IntroductionToTheWorld1 +LevelFlowElement levelNo=2 saveOnCompletingThisStep=yes
      LevelStart +WaitForLevelEventFlowElementComponent eventToWaitFor=LevelWonPostGameScreen levelNumber=-1
        +SaveStepFlowElementComponent stepToSave=IntroductionToThePetShop3)");
  script.Begin();
  for (const LevelEvent end : {LevelEvent::LevelLostPostGameScreen, LevelEvent::LevelQuit}) {
    script.Fire(LevelEvent::LevelStarted, 1);
    script.Fire(end, 1);
    script.Fire(LevelEvent::LevelWonPostGameScreen, 7);
    EXPECT_EQ(script.States(), "10000") << "a win after the end of the attempt must not complete the step";
  }
  script.Fire(LevelEvent::LevelStarted, 1);
  script.Fire(LevelEvent::LevelWonPostGameScreen, 7);
  EXPECT_EQ(script.States(), "10002");
  script.Fire(LevelEvent::LevelWinAboutToBeSaved, 1);
  EXPECT_EQ(script.States(), "30003");
}

TEST(LevelEventHandler, PassesEveryNthEventAndCountsOnlyStartsAnewAfterAQuit) {
  Engine::TestWorld world;
  auto& handler = *world
                       .Place(
                           "Events\n  +LevelEventHandler\n"
                           "    levelEventsThresholdSetup LevelStarted=2 LevelWonPostGameScreen=2")
                       .Get<LevelEventHandler>();
  struct : Engine::Tracked {
    std::vector<int> levels;
    void Heard(int level) { levels.push_back(level); }
  } ear;
  for (const LevelEvent event : {LevelEvent::LevelStarted, LevelEvent::LevelWonPostGameScreen})
    handler.GetLevelEvent(event).RegisterListener(Engine::Listen<&decltype(ear)::Heard>(&ear));
  for (const int call : {1, 2, 3}) handler.FireLevelEvent(LevelEvent::LevelStarted, call);
  handler.FireLevelEvent(LevelEvent::LevelWonPostGameScreen, 10);
  handler.FireLevelEvent(LevelEvent::LevelQuit, 0);
  for (const int call : {4, 5}) handler.FireLevelEvent(LevelEvent::LevelStarted, call);
  handler.FireLevelEvent(LevelEvent::LevelWonPostGameScreen, 11);
  EXPECT_EQ(ear.levels, (std::vector{2, 5, 11}));
}

TEST(TutorialScript, ThePackRefusesWhatWouldLeaveAPlayerWaiting) {
  const struct {
    const char *flow, *contextual, *mistake;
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
    std::string told;
    Engine::ContentCheck::Run(Engine::Assets::AddText({{"Script.tree", script}}),
                              [&](const std::string& mistake) { told += mistake; });
    EXPECT_EQ(told.empty(), *c.mistake == 0) << told;
    EXPECT_NE(told.find(c.mistake), told.npos) << told;
  }
}

TEST(TutorialScript, ThePackMissesTheStepThatIntroducesABubble) {
  Engine::TestWorld world;
  std::string told;
  Engine::ContentCheck::Run(
      Engine::Assets::AddText(
          {{"Script.tree",
            "Tutorials +LevelEventHandler +FTUEService flow=Flow contextual=Contextual\n"
            "  Flow\n    StartLevel1Step6 +FlowElement\n  Contextual"},
           {"Wheel.tree", "Wheel\n  +ContextualBubbleFTUETrigger stepToTrigger=ContextualIntroToSpawner\n"}}),
      [&](const std::string& mistake) { told += mistake + '\n'; });
  EXPECT_EQ(told, "Wheel.tree:2: the tutorials have no step ContextualIntroToSpawner\n");
}

}  // namespace
}  // namespace Vexo::FTUE
