// What the game reports while a test runs.
#pragma once
#include <string>
#include <vector>

#include "platform/crash_reports.h"

/// Catches all crash reports from its construction on, as "name | reason".
class CrashReportsForTests {
 public:
  CrashReportsForTests() {
    Platform::Provided<Platform::ICrashReports>::Use(std::make_unique<Catcher>(sent));
  }
  std::vector<std::string> Take() { return std::exchange(*sent, {}); }

 private:
  using Sent = std::shared_ptr<std::vector<std::string>>;
  struct Catcher : Platform::ICrashReports {
    explicit Catcher(Sent sent) : sent(std::move(sent)) {}
    void Send(std::string_view name, std::string_view reason, const Engine::Stack&) override {
      sent->push_back(std::string(name) + " | " + std::string(reason));
    }
    Sent sent;
  };
  Sent sent = std::make_shared<std::vector<std::string>>();
};
