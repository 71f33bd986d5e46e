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

/// Runs the steps. One that fails is reported, and the next one runs.
void Start(std::initializer_list<StartStep> steps);

}  // namespace QIV
