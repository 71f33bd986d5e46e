// The steps that start the services, one after the other.
#pragma once
#include <functional>
#include <initializer_list>
#include <string_view>

namespace QIV {

/// To start a new service, add a step to a list in App or GameService.
struct StartStep {
  std::string_view name;
  std::function<void()> run;
};

/// Runs all steps in order. If a step fails, reports that and continues with the next step.
void RunStartSteps(std::initializer_list<StartStep> steps);

}  // namespace QIV
