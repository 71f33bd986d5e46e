// Call stacks, kept as addresses and turned into text only when they are read.
#pragma once
#include <array>
#include <stdexcept>
#include <string>
#include <typeinfo>

namespace Engine {

struct Stack {
  std::array<void*, 32> frames{};
  int count = 0;
  /// A line for each function, with file and line number. Takes tens of milliseconds.
  std::string Text() const;
  friend bool operator==(const Stack&, const Stack&) = default;
};

/// The type's name as in the source, with namespaces.
std::string FullNameOf(const std::type_info& type);

Stack StackHere();
/// The stack at the last throw of this thread.
const Stack& StackOfThrow();
/// Makes the program write its call stack to stderr when it crashes.
void ReportCrashes();

/// An assertion that release builds check, too. It throws an exception instead of ending the program.
inline void Require(bool condition, const char* text) {
  if (!condition) throw std::logic_error(text);
}

}  // namespace Engine
