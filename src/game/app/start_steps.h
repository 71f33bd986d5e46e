// The steps that start the services, one after the other.
#pragma once
#include <exception>
#include <functional>
#include <initializer_list>
#include <string_view>

namespace QIV {

/// A new service adds its line where its turn is.
template <class T>
struct StartStep {
  std::string_view name;
  void (T::*run)();
};

/// One that fails is reported, and the next one runs.
void ReportFailedStart(std::string_view name, const std::exception& fault);
template <class T>
void Start(T& owner, std::initializer_list<StartStep<T>> steps) {
  for (const StartStep<T>& step : steps) try {
      (owner.*step.run)();
    } catch (const std::exception& fault) {
      ReportFailedStart(step.name, fault);
    }
}

/// The same for steps that are no member functions.
inline void Start(std::initializer_list<std::pair<std::string_view, std::function<void()>>> steps) {
  for (const auto& [name, run] : steps) try {
      run();
    } catch (const std::exception& fault) {
      ReportFailedStart(name, fault);
    }
}

}  // namespace QIV
