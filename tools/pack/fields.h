// The pairs of one line of the packer's own texts.
#pragma once
#include <string_view>
#include <vector>

#include "engine/base/math.h"
#include "engine/describe/tree.h"

namespace Pack {

/// Takes pairs by name; Done finds what was not taken. All fail with file and line.
class Fields {
 public:
  Fields(const Engine::Tree& tree, const Engine::Tree::Line& line);

  bool Take(std::string_view name, std::string_view& text);
  bool Take(std::string_view name, int& number);
  bool Take(std::string_view name, bool& yes);
  bool Take(std::string_view name, float& number);
  /// As many numbers as stand there, parted by commas: at least `least`, at most `most`.
  bool Take(std::string_view name, std::vector<float>& numbers, std::size_t least, std::size_t most);
  void Done() const;
  [[noreturn]] void Fail(std::string_view what) const { tree.Fail(line.number, what); }

 private:
  const Engine::Tree& tree;
  const Engine::Tree::Line& line;
  std::vector<bool> taken;
};

}  // namespace Pack
