#include "game/debug/journey/checks/coverage.h"

#include <nlohmann/json.hpp>

#include "engine/system/http.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/rule.h"
#include "game/tutorial/ftue_service.h"
#include "game/ui/ui_service.h"
#include "game/util/enum_service.h"
#include "platform/backend/call.h"

namespace QIV::Debug {

namespace {
using FTUE::FTUEStep;

std::string CoverageName(const Engine::ClassInfo& screen) { return "screen " + std::string(screen.name); }
std::string CoverageName(FTUEStep step) { return "step " + std::string(Vexo::EnumService::ToName(step)); }
std::string CoverageName(std::string_view function) { return "function " + std::string(function); }

/// Listens for the backend functions and tutorial steps that the robot meets.
struct CoverageWatch {
  int listeningSinceStart = 0, watchingStepsSinceStart = 0;  // values of Robot::StartNumber()
  const Engine::ClassInfo* lastScreen = nullptr;
  Coverage* coverage = nullptr;

  void NoteRequest(const Engine::HttpCall& call) {
    constexpr std::string_view folder = "/Client/";
    const std::size_t folderStart = call.address.find(folder);
    if (folderStart == std::string::npos) return;
    std::string name = call.address.substr(folderStart + folder.size());
    if (name == "ExecuteCloudScript") name = Engine::Json::parse(*call.body).at("FunctionName");
    coverage->met[CoverageName(name)] = true;
  }

  void NoteStep(FTUEStep step) { coverage->met[CoverageName(step)] = true; }
};

/// Lists the screens and backend functions that a robot could meet, as not met yet. Leaves out base classes
/// of screens, as the game may never show them.
void ListScreensAndFunctions(Coverage& coverage) {
  const auto classes = Engine::AllClasses();
  for (const Engine::ClassInfo* type : classes)
    if (type->Is(Engine::ClassOf<Vexo::UIContainer>()) &&
        std::ranges::find(classes, type, &Engine::ClassInfo::base) == classes.end())
      coverage.met.try_emplace(CoverageName(*type), false);
  for (const auto& handler : Platform::Backend::AllHandlers())
    coverage.met.try_emplace(CoverageName(handler.name), false);
}

/// Lists all tutorial steps, and notes each one that starts.
void WatchSteps(CoverageWatch& watch, Vexo::FTUE::FTUEService& tutorials) {
  for (const auto& elements : {tutorials.MainFlow(), tutorials.ContextualElements()})
    for (const Vexo::FTUE::FlowElement* element : elements)
      watch.coverage->met.try_emplace(CoverageName(element->Step()), false);
  tutorials.Progress().OnFTUEStepStarted.RegisterListener(Engine::Listen<&CoverageWatch::NoteStep>(&watch));
}

/// Adds the listeners once in each run of the game, as a restart removes them.
void EnsureListening(CoverageWatch& watch, int startNumber) {
  if (watch.listeningSinceStart != startNumber) {
    watch.listeningSinceStart = startNumber;
    Engine::HttpRequest::OnStart().Add(Engine::Listen<&CoverageWatch::NoteRequest>(&watch));
  }
  // The tutorial service may only exist some frames later, so `watch` has a second start number for it.
  auto* tutorials = ServiceLocator::GetFTUEService();
  if (tutorials && watch.watchingStepsSinceStart != startNumber) {
    watch.watchingStepsSinceStart = startNumber;
    WatchSteps(watch, *tutorials);
  }
}

/// Runs in every frame. Notes each screen that opens, and listens for backend functions and tutorial steps.
void UpdateCoverage(Robot& robot) {
  auto& watch = robot.DeviceMemory<CoverageWatch>();
  if (!watch.coverage) {  // in the first frame
    watch.coverage = &robot.DeviceMemory<Coverage>();
    ListScreensAndFunctions(*watch.coverage);
  }
  EnsureListening(watch, robot.StartNumber());
  if (!Sight::GameIsLoaded()) return;
  const Vexo::UIContainer* top = ServiceLocator::GetUIService()->GetTopUIContainer();
  if (!top || &top->Class() == watch.lastScreen) return;
  watch.lastScreen = &top->Class();
  watch.coverage->met[CoverageName(top->Class())] = true;
}

const Check coverageCheck("coverage", UpdateCoverage);
}  // namespace

}  // namespace QIV::Debug
