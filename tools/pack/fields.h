// Reads the key=value pairs in a line of a content file, such as pictures.tree.
#pragma once
#include <string_view>
#include <vector>

#include "engine/base/math.h"
#include "engine/describe/tree.h"

namespace Pack {

/// First read the pairs by name with Read(). Then call RejectUnknown(), which fails if the line has other
/// pairs. Errors name file and line.
class Fields {
 public:
  Fields(const Engine::Tree& tree, const Engine::Tree::Line& line);

  /// Returns false, and leaves the value alone, if the line has no pair with this name.
  bool Read(std::string_view name, std::string_view& text);
  bool Read(std::string_view name, int& number);
  bool Read(std::string_view name, bool& flag);
  bool Read(std::string_view name, float& number);
  /// Reads `minCount` to `maxCount` numbers, separated by commas.
  bool Read(std::string_view name, std::vector<float>& numbers, std::size_t minCount, std::size_t maxCount);
  void RejectUnknown() const;
  [[noreturn]] void Fail(std::string_view what) const { tree.Fail(line.number, what); }

 private:
  const Engine::Tree& tree;
  const Engine::Tree::Line& line;
  std::vector<bool> wasRead;
};

}  // namespace Pack
