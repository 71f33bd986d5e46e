#include "engine/describe/tree.h"

namespace Engine {

Tree::Tree(std::string fileName, std::string content) : file(std::move(fileName)), text(std::move(content)) {
  // For each indent, the list to which the next line with this indent is added.
  std::vector<std::vector<Line>*> listsByIndent{&lines};
  int number = 0;
  for (std::size_t lineStart = 0; lineStart < text.size();) {
    const std::size_t end = std::min(text.find('\n', lineStart), text.size());
    std::string_view row(text.data() + lineStart, end - lineStart);
    if (row.ends_with('\r')) row.remove_suffix(1);
    lineStart = end + 1;
    ++number;
    const std::size_t indent = row.find_first_not_of(' ');
    if (indent == row.npos || row[indent] == '#') continue;
    if (row.find('\t') != row.npos) Fail(number, "expected spaces, got a tab");
    if (indent % 2 || indent / 2 >= listsByIndent.size()) Fail(number, "wrong indent");
    listsByIndent.resize(indent / 2 + 1);
    Line line{number, {}, {}, {}};
    for (std::size_t i = indent; i < row.size();) {
      if (row[i] == ' ') {
        ++i;
        continue;
      }
      const bool isSingleSign = i + 1 == row.size() || row[i + 1] == ' ';
      if (row[i] == '#' && isSingleSign) break;  // a comment; "#ff8800" is a colour
      Pair pair;
      const std::size_t start = i;
      if (row[i] == '"' && start != indent) {  // a text without a key, as in: - "Well done!"
        pair.value = TakeValue(row, i, number);
        line.pairs.push_back(pair);
        continue;
      }
      while (i < row.size() && row[i] != ' ' && row[i] != '=') ++i;
      if (i < row.size() && row[i] == '=') {
        pair.key = row.substr(start, i - start);
        if (pair.key.empty()) Fail(number, "missing name before =");
        pair.value = TakeValue(row, ++i, number);
      } else {
        pair.value = row.substr(start, i - start);
      }
      if (start == indent && pair.key.empty())
        line.head = pair.value;
      else
        line.pairs.push_back(pair);
    }
    listsByIndent.back()->push_back(std::move(line));
    listsByIndent.push_back(&listsByIndent.back()->back().children);
  }
}

std::string_view Tree::TakeValue(std::string_view row, std::size_t& position, int lineNumber) const {
  const char open = position < row.size() ? row[position] : ' ';
  const char close = open == '"' ? '"' : open == '[' ? ']' : ' ';
  const std::size_t start = close == ' ' ? position : position + 1;
  const std::size_t end = row.find(close, start);
  if (end == row.npos && close != ' ') Fail(lineNumber, std::string("missing ") + close);
  position = end == row.npos ? row.size() : end + (close != ' ');
  if (position < row.size() && row[position] != ' ')
    Fail(lineNumber, std::string("missing space after ") + close);
  return row.substr(start, (end == row.npos ? row.size() : end) - start);
}

void Tree::Fail(int line, std::string_view what) const {
  throw ContentError(file + ":" + std::to_string(line) + ": " + std::string(what));
}

}  // namespace Engine
