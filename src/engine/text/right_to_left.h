// Texts are drawn from left to right, letter by letter; these functions prepare those of other scripts.
#pragma once
#include <string>
#include <string_view>

namespace Engine {

/// By its English name.
bool IsRightToLeft(std::string_view language);

struct RightToLeftFix {
  int maxLineLength = 0;  // letters; lines must be broken before they are turned. 0: only where the text has
  bool ignoreNumbers = false;  // digits stay as they are also among Arabic letters
};
/// Each line in the order in which its letters stand on the screen, Arabic ones in their joined forms.
std::string FixRightToLeft(std::string_view text, RightToLeftFix fix);

}  // namespace Engine
