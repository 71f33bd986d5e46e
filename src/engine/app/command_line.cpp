#include "engine/app/command_line.h"

#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

namespace Engine {

namespace {

template <class T>
void ReadNumber(const std::string& text, T& to) {
  const char* end = text.data() + text.size();
  const auto [rest, error] = std::from_chars(text.data(), end, to);
  if (error != std::errc() || rest != end)
    throw std::invalid_argument("expected a number, got \"" + text + '"');
}

void PrintHelp(const std::vector<Option>& options, const char* program, std::FILE* to) {
  std::fprintf(to, "usage: %s [options]\n", program);
  for (const Option& option : options)
    std::fprintf(to, "  %-22s %s\n", (option.name + ' ' + option.value).c_str(), option.help.c_str());
}

}  // namespace

Option MakeOption(std::string name, std::string value, std::string help, std::string& to) {
  return {std::move(name), std::move(value), std::move(help), [&to](const std::string& text) { to = text; }};
}
Option MakeOption(std::string name, std::string value, std::string help, int& to) {
  return {std::move(name), std::move(value), std::move(help),
          [&to](const std::string& text) { ReadNumber(text, to); }};
}
Option MakeOption(std::string name, std::string value, std::string help, double& to) {
  return {std::move(name), std::move(value), std::move(help),
          [&to](const std::string& text) { ReadNumber(text, to); }};
}
Option MakeOption(std::string name, std::string help, bool& to) {
  return {std::move(name), "", std::move(help), [&to](const std::string&) { to = true; }};
}

bool ReadCommandLine(const std::vector<Option>& options, int argumentCount, const char* const* arguments) {
  for (int i = 1; i < argumentCount; ++i) {
    const std::string_view name = arguments[i];
    if (name == "--help") {
      PrintHelp(options, arguments[0], stdout);
      std::exit(0);
    }
    std::string mistake = "unknown option";
    for (const Option& option : options) {
      if (option.name != arguments[i]) continue;
      mistake.clear();
      if (!option.value.empty() && ++i == argumentCount) {
        mistake = "missing value";
        --i;
        break;
      }
      try {
        option.take(option.value.empty() ? "" : arguments[i]);
      } catch (const std::exception& e) {
        mistake = e.what();
      }
      break;
    }
    if (mistake.empty()) continue;
    std::fprintf(stderr, "%s: %s\n", name.data(), mistake.c_str());
    PrintHelp(options, arguments[0], stderr);
    return false;
  }
  return true;
}

}  // namespace Engine
