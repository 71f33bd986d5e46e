/*
 * Turns the program's arguments into values of the caller's variables. Each MakeOption stores a
 * reference to its variable in the option's `apply`, so the variable must outlive the option.
 * ReadCommandLine finds an option by its exact name and calls `apply`; what that throws, such as
 * the error from ReadNumber, becomes the message printed above the help. Options before a mistake
 * have already been applied by then.
 */
#include "engine/app/command_line.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

namespace Engine {

namespace {

template <class T>
void ReadNumber(const std::string& text, T& number) {
  const char* end = text.data() + text.size();
  const auto [rest, error] = std::from_chars(text.data(), end, number);
  // std::from_chars stops at the first character that doesn't fit, so the text must also be used
  // up: "12x" stops at "x" and is refused. An empty text or a number too large for T gives an
  // error code instead.
  if (error != std::errc() || rest != end)
    throw std::invalid_argument("expected a number, got \"" + text + '"');
}

void PrintHelp(const std::vector<Option>& options, const char* program, std::FILE* stream) {
  std::fprintf(stream, "usage: %s [options]\n", program);
  for (const Option& option : options)
    std::fprintf(stream, "  %-22s %s\n", (option.name + ' ' + option.valueName).c_str(), option.help.c_str());
}

}  // namespace

Option MakeOption(std::string name, std::string valueName, std::string help, std::string& variable) {
  return {std::move(name), std::move(valueName), std::move(help),
          [&variable](const std::string& text) { variable = text; }};
}
Option MakeOption(std::string name, std::string valueName, std::string help, int& variable) {
  return {std::move(name), std::move(valueName), std::move(help),
          [&variable](const std::string& text) { ReadNumber(text, variable); }};
}
Option MakeOption(std::string name, std::string valueName, std::string help, double& variable) {
  return {std::move(name), std::move(valueName), std::move(help),
          [&variable](const std::string& text) { ReadNumber(text, variable); }};
}
Option MakeOption(std::string name, std::string help, bool& variable) {
  // The empty valueName tells ReadCommandLine not to take the next argument as a value.
  return {std::move(name), "", std::move(help), [&variable](const std::string&) { variable = true; }};
}

bool ReadCommandLine(const std::vector<Option>& options, int argumentCount, const char* const* arguments) {
  for (int i = 1; i < argumentCount; ++i) {
    const std::string name = arguments[i];
    if (name == "--help") {
      PrintHelp(options, arguments[0], stdout);
      std::exit(0);
    }
    const auto option = std::ranges::find(options, name, &Option::name);
    const bool takesValue = option != options.end() && !option->valueName.empty();
    std::string mistake;
    if (option == options.end()) {
      mistake = "unknown option";
    } else if (takesValue && i + 1 == argumentCount) {
      mistake = "missing value";
    } else {
      try {
        // Moves past the value, so that it isn't read as an option. With "--frames 5 --debug", i
        // goes from 1 to 2 here, and the loop continues at 3.
        option->apply(takesValue ? arguments[++i] : "");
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
