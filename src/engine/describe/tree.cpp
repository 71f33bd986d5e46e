#include "engine/describe/tree.h"

namespace Engine {

Tree::Tree(std::string fileName, std::string content) : file(std::move(fileName)), text(std::move(content)) {
  std::vector<std::vector<Line>*> level{&lines};  // for each indent, the list to which the next line is added
  int number = 0;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t end = std::min(text.find('\n', at), text.size());
    std::string_view row(text.data() + at, end - at);
    if (row.ends_with('\r')) row.remove_suffix(1);
    at = end + 1;
    ++number;
    const std::size_t indent = row.find_first_not_of(' ');
    if (indent == row.npos || row[indent] == '#') continue;
    if (row.find('\t') != row.npos) Fail(number, "expected spaces, got a tab");
    if (indent % 2 || indent / 2 >= level.size()) Fail(number, "wrong indent");
    level.resize(indent / 2 + 1);
    Line line{number, {}, {}, {}};
    for (std::size_t i = indent; i < row.size();) {
      if (row[i] == ' ') {
        ++i;
        continue;
      }
      const bool alone = i + 1 == row.size() || row[i + 1] == ' ';
      if (row[i] == '#' && alone) break;  // a comment; "#ff8800" is a colour
      Pair pair;
      const std::size_t start = i;
      if (row[i] == '"' && start != indent) {  // a text without a key, as in: - "Well done!"
        pair.value = Value(row, i, number);
        line.pairs.push_back(pair);
        continue;
      }
      while (i < row.size() && row[i] != ' ' && row[i] != '=') ++i;
      if (i < row.size() && row[i] == '=') {
        pair.key = row.substr(start, i - start);
        if (pair.key.empty()) Fail(number, "missing name before =");
        pair.value = Value(row, ++i, number);
      } else {
        pair.value = row.substr(start, i - start);
      }
      if (start == indent && pair.key.empty())
        line.head = pair.value;
      else
        line.pairs.push_back(pair);
    }
    level.back()->push_back(std::move(line));
    level.push_back(&level.back()->back().children);
  }
}

std::string_view Tree::Value(std::string_view row, std::size_t& i, int number) const {
  const char open = i < row.size() ? row[i] : ' ';
  const char close = open == '"' ? '"' : open == '[' ? ']' : ' ';
  const std::size_t start = close == ' ' ? i : i + 1;
  const std::size_t end = row.find(close, start);
  if (end == row.npos && close != ' ') Fail(number, std::string("missing ") + close);
  i = end == row.npos ? row.size() : end + (close != ' ');
  if (i < row.size() && row[i] != ' ') Fail(number, std::string("missing space after ") + close);
  return row.substr(start, (end == row.npos ? row.size() : end) - start);
}

void Tree::Fail(int line, std::string_view what) const {
  throw ContentError(file + ":" + std::to_string(line) + ": " + std::string(what));
}

}  // namespace Engine
