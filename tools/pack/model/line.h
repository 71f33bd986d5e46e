// A line of a model's text. It owns its words, so that generators can put lines together.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/math.h"
#include "pack/content.h"

namespace Pack::Model {

using Engine::Mat4, Engine::Vec2, Engine::Vec3, Engine::Vec4;

/// Whatever is wrong throws "file:line: what".
struct Line {
  struct Pair {
    std::string key, value;  // a plain word has an empty key
  };
  std::string head;
  std::vector<Pair> pairs;  // of two with one key the first counts
  std::vector<Line> lines;
  std::string file;
  int number = 0;

  /// As a key, or as a plain word.
  bool Has(std::string_view key) const;
  std::string Text(std::string_view key, std::string_view otherwise = {}) const;
  /// The first plain word; empty when there is none.
  std::string Word() const;
  /// Parted by commas or blanks; none when the key isn't there.
  std::vector<float> Numbers(std::string_view key) const;
  float Number(std::string_view key, float otherwise) const;
  /// One number counts for all three; with two, the third is the first again.
  Vec3 Vector(std::string_view key, Vec3 otherwise) const;
  /// "[1,2 3,4]": at least `least` of them.
  std::vector<Vec2> Points2(std::string_view key, std::size_t least = 2) const;
  std::vector<Vec3> Points3(std::string_view key, std::size_t least = 2) const;
  /// "#rrggbb"
  Vec3 Colour(std::string_view text) const;

  /// The first line below with this head; none when there is none.
  const Line* Find(std::string_view head) const;
  /// Refuses keys and plain words that stand in none of these lists of words.
  void Allow(std::initializer_list<std::string_view> lists) const;
  /// With all below it, and without line numbers: for the keys of jobs.
  std::string Written() const;
  std::string Place() const { return file + ':' + std::to_string(number); }
  [[noreturn]] void Fail(std::string_view what) const;
};

/// A line without a head, with the file's lines below it.
Line ReadLines(const Source& source);

}  // namespace Pack::Model
