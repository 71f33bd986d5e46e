// Reverses the letters of right-to-left texts, as the engine draws all texts from left to right.
#pragma once
#include <string>
#include <string_view>

namespace Engine {

/// Takes the language's English name, such as "Arabic".
bool IsRightToLeft(std::string_view language);

struct RightToLeftFix {
  /// Breaks lines with more letters than this before reversing them. 0: no limit.
  int maxLineLength = 0;
  bool ignoreNumbers = false;  // keeps digits as they are, even among Arabic letters
};
/// Returns each line's letters in their order on the screen, Arabic ones in their joined forms.
std::string FixRightToLeft(std::string_view text, RightToLeftFix fix);

}  // namespace Engine
