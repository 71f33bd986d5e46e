// Command-line options.
#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

struct Option {
  std::string name;   // "--frames"
  std::string value;  // the name of its value, for the help; empty when it takes none
  std::string help;
  std::function<void(const std::string& value)> take;  // may throw when the value is no good
};

/// An option for a plain value: a number, text, or "1080x1920" for two whole numbers.
Option Takes(std::string name, std::string value, std::string help, std::string& to);
Option Takes(std::string name, std::string value, std::string help, int& to);
Option Takes(std::string name, std::string value, std::string help, double& to);
Option Takes(std::string name, std::string help, bool& to);

/// Takes all in their order. False when one is unknown or its value is no good; then the list has been
/// printed. "--help" prints it and ends the program.
bool ReadCommandLine(const std::vector<Option>& options, int count, const char* const* words);

}  // namespace Engine
