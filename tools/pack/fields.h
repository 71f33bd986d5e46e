// Reads the key=value pairs in a line of a content file, such as pictures.tree.
#pragma once
#include <string_view>
#include <vector>

#include "engine/base/math.h"
#include "engine/describe/tree.h"

namespace Pack {

/// First read the pairs by name with Take(). Then call Done(), which fails if the line has other pairs.
/// Errors name file and line.
class Fields {
 public:
  Fields(const Engine::Tree& tree, const Engine::Tree::Line& line);

  bool Take(std::string_view name, std::string_view& text);
  bool Take(std::string_view name, int& number);
  bool Take(std::string_view name, bool& yes);
  bool Take(std::string_view name, float& number);
  /// Takes `least` to `most` numbers, separated by commas.
  bool Take(std::string_view name, std::vector<float>& numbers, std::size_t least, std::size_t most);
  void Done() const;
  [[noreturn]] void Fail(std::string_view what) const { tree.Fail(line.number, what); }

 private:
  const Engine::Tree& tree;
  const Engine::Tree::Line& line;
  std::vector<bool> taken;
};

}  // namespace Pack
