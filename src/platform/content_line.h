// A line of content that an embedded service reads itself, since it may do so on a worker.
#pragma once
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/describe/tree.h"

namespace Platform {

/// None unless the whole text is a number.
std::optional<int> WholeNumber(std::string_view text);

/// "head name key=value …". What is wrong throws Engine::ContentError with file and line.
class ContentLine {
 public:
  ContentLine(const Engine::Tree& tree, const Engine::Tree::Line& line) : tree(&tree), line(&line) {}
  static std::vector<ContentLine> AllOf(const Engine::Tree& tree);

  std::string_view Head() const { return line->head; }
  /// The plain word after the head.
  std::string Name() const;
  const std::vector<Engine::Tree::Pair>& Pairs() const { return line->pairs; }
  std::vector<ContentLine> Children() const;

  /// Refuses all other keys, a key that stands twice, and lines below this one.
  void AllowOnly(std::initializer_list<std::string_view> keys) const;
  std::optional<std::string_view> Find(std::string_view key) const;
  /// Without the key, empty, no, or none.
  std::string Text(std::string_view key) const { return std::string(Find(key).value_or("")); }
  bool Flag(std::string_view key) const;
  std::vector<std::string> Words(std::string_view key) const;
  /// Not below 0.
  int Count(std::string_view key, int otherwise = 0) const;

  [[noreturn]] void Fail(const std::string& what) const { tree->Fail(line->number, what); }

 private:
  const Engine::Tree* tree;
  const Engine::Tree::Line* line;
};

}  // namespace Platform
