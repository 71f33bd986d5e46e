// A line of a model's text. Unlike Engine::Tree::Line, it owns its text, so that code can also create lines.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/math.h"
#include "pack/content.h"

namespace Pack::Model {

using Engine::Mat4, Engine::Vec2, Engine::Vec3, Engine::Vec4;

/// Its functions throw errors with the text "file:line: what is wrong". If the line lacks a key, they return
/// `otherwise`.
struct TextLine {
  struct Pair {
    std::string key, value;  // a plain word has an empty key
  };
  std::string head;         // its first word, such as "group"
  std::vector<Pair> pairs;  // of two with the same key, the first counts
  std::vector<TextLine> children;
  std::string file;
  int number = 0;

  /// Whether the line has this key or plain word.
  bool Has(std::string_view key) const;
  std::string Text(std::string_view key, std::string_view otherwise = {}) const;
  /// Returns the first plain word, such as "worn" in `old worn top=2`. Empty if there is none.
  std::string FirstWord() const;
  /// Numbers separated by commas or blanks; empty without the key.
  std::vector<float> Numbers(std::string_view key) const;
  float Number(std::string_view key, float otherwise) const;
  /// One number is used for all three axes. With two, z is the same as x.
  Vec3 Vector(std::string_view key, Vec3 otherwise) const;
  /// At least `least` points, written as "[1,2 3,4]".
  std::vector<Vec2> Points2(std::string_view key, std::size_t least = 2) const;
  std::vector<Vec3> Points3(std::string_view key, std::size_t least = 2) const;
  /// Converts a colour such as "#ff8800" into numbers from 0 to 1.
  Vec3 Colour(std::string_view text) const;

  /// Returns the first child line with this head, or null.
  const TextLine* FindChild(std::string_view head) const;
  /// Throws if the line has a key or plain word that is in none of these lists.
  void AllowOnly(std::initializer_list<std::string_view> lists) const;
  /// Returns the line and all lines below it as text. Leaves out line numbers, so that the text stays the
  /// same when the line only moves within its file.
  std::string ToText() const;
  /// Returns "file:line", for errors.
  std::string Location() const { return file + ':' + std::to_string(number); }
  [[noreturn]] void Fail(std::string_view what) const;
};

/// Parses a file. The result has an empty `head`, and the file's lines in `children`.
TextLine ReadLines(const Source& source);

}  // namespace Pack::Model
