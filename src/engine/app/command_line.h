#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

struct Option {
  std::string name;       // "--frames"
  std::string valueName;  // what --help calls the value, such as "FOLDER"; empty if the option has no value
  std::string help;
  std::function<void(const std::string& value)> apply;  // may throw when the value is wrong
};

/// Makes an option that writes its value to `variable`. With a bool, the option has no value and writes true.
Option MakeOption(std::string name, std::string valueName, std::string help, std::string& variable);
Option MakeOption(std::string name, std::string valueName, std::string help, int& variable);
Option MakeOption(std::string name, std::string valueName, std::string help, double& variable);
Option MakeOption(std::string name, std::string help, bool& variable);

/// Handles the arguments in order. If an argument is unknown or has a wrong value, prints all options and
/// returns false. "--help" also prints the options, and ends the program.
bool ReadCommandLine(const std::vector<Option>& options, int argumentCount, const char* const* arguments);

}  // namespace Engine
