// The steps that start the services, one after the other.
#pragma once
#include <functional>
#include <initializer_list>
#include <string_view>

namespace QIV {

/// A new service adds its line where its turn is.
struct StartStep {
  std::string_view name;
  std::function<void()> run;
};

/// One that fails is reported, and the next one runs.
void Start(std::initializer_list<StartStep> steps);

}  // namespace QIV
