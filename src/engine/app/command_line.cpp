#include "engine/app/command_line.h"

#include <algorithm>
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
    const std::string name = arguments[i];
    if (name == "--help") {
      PrintHelp(options, arguments[0], stdout);
      std::exit(0);
    }
    const auto option = std::ranges::find(options, name, &Option::name);
    const bool takesValue = option != options.end() && !option->value.empty();
    std::string mistake;
    if (option == options.end()) {
      mistake = "unknown option";
    } else if (takesValue && i + 1 == argumentCount) {
      mistake = "missing value";
    } else {
      try {
        option->take(takesValue ? arguments[++i] : "");
      } catch (const std::exception& error) {
        mistake = error.what();
      }
    }
    if (mistake.empty()) continue;
    std::fprintf(stderr, "%s: %s\n", name.c_str(), mistake.c_str());
    PrintHelp(options, arguments[0], stderr);
    return false;
  }
  return true;
}

}  // namespace Engine
