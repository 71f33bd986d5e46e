// The text format of all content: one item a line, its children indented by two blanks, and "#" for comments.
//   head word key=value key="with blanks" key=[a b c]      a line that starts with a pair has no head
#pragma once
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

/// Says "file:line: what is wrong".
struct ContentError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

class Tree {
 public:
  struct Pair {
    std::string_view key, value;  // a plain word has an empty key
  };
  struct Line {
    int number = 0;
    std::string_view head;
    std::vector<Pair> pairs;
    std::vector<Line> children;
  };

  /// Throws ContentError.
  Tree(std::string file, std::string text);
  Tree(const Tree&) = delete;  // lines point into the text
  Tree& operator=(const Tree&) = delete;

  const std::string& File() const { return file; }
  const std::vector<Line>& Lines() const { return lines; }
  [[noreturn]] void Fail(int line, std::string_view what) const;

 private:
  /// Reads the text of a line, from `indent` on.
  Line ReadLine(std::string_view row, std::size_t indent, int lineNumber) const;
  /// Returns the plain word or key=value pair that starts at row[position], and moves `position` behind it.
  Pair TakeWordOrPair(std::string_view row, std::size_t& position, int lineNumber) const;
  /// Returns the value that starts at row[position], and moves `position` behind it. A value is a word, "a
  /// text" or [a list]; quotes and brackets are left out.
  std::string_view TakeValue(std::string_view row, std::size_t& position, int lineNumber) const;
  std::string file, text;
  std::vector<Line> lines;
};

/// Calls `call` for each word of a list. `list` is the text between its brackets, such as "a b c".
template <class F>
void ForEachWord(std::string_view list, F&& call) {
  while (!list.empty()) {
    const auto end = std::min(list.find(' '), list.size());
    if (end) call(list.substr(0, end));
    list.remove_prefix(std::min(end + 1, list.size()));
  }
}

}  // namespace Engine
