#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

struct Option {
  std::string name;   // "--frames"
  std::string value;  // what --help calls the value, such as "FOLDER"; empty if the option has no value
  std::string help;
  std::function<void(const std::string& value)> take;  // may throw when the value is wrong
};

/// Makes an option that writes its value to `to`. With a bool, the option has no value and writes true.
Option MakeOption(std::string name, std::string value, std::string help, std::string& to);
Option MakeOption(std::string name, std::string value, std::string help, int& to);
Option MakeOption(std::string name, std::string value, std::string help, double& to);
Option MakeOption(std::string name, std::string help, bool& to);

/// Handles the arguments in order. If an argument is unknown or has a wrong value, prints all options and
/// returns false. "--help" also prints the options, and ends the program.
bool ReadCommandLine(const std::vector<Option>& options, int argumentCount, const char* const* arguments);

}  // namespace Engine
