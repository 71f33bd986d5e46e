// Reads the lines of content files. Made for worker threads, which can't load assets.
#pragma once
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/describe/tree.h"

namespace Platform {

/// Empty unless the whole text is a number.
std::optional<int> WholeNumber(std::string_view text);

/// A line "head name key=value …". Mistakes throw Engine::ContentError with file and line.
class ContentLine {
 public:
  ContentLine(const Engine::Tree& tree, const Engine::Tree::Line& line) : tree(&tree), line(&line) {}
  static std::vector<ContentLine> AllOf(const Engine::Tree& tree);

  std::string_view Head() const { return line->head; }
  /// Throws if the line has no name.
  std::string Name() const;
  const std::vector<Engine::Tree::Pair>& Pairs() const { return line->pairs; }
  std::vector<ContentLine> Children() const;

  /// Throws if the line has other keys, duplicate keys or child lines.
  void AllowOnlyKeys(std::initializer_list<std::string_view> keys) const;
  std::optional<std::string_view> Find(std::string_view key) const;
  /// If the key is missing, Text returns an empty text, Flag false, and Words an empty list.
  std::string Text(std::string_view key) const { return std::string(Find(key).value_or("")); }
  bool Flag(std::string_view key) const;
  std::vector<std::string> Words(std::string_view key) const;
  /// Returns `otherwise` if the key is missing. Throws unless the value is a whole number of at least 0.
  int Number(std::string_view key, int otherwise = 0) const;

  [[noreturn]] void Fail(const std::string& what) const { tree->Fail(line->number, what); }

 private:
  const Engine::Tree* tree;
  const Engine::Tree::Line* line;
};

}  // namespace Platform
