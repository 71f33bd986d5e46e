#include "engine/describe/tree.h"

namespace Engine {

/// Returns the list to which the next line with this indent belongs: `lines`, or the children of the last
/// line that is indented one step less. Returns null if the indent is wrong.
static std::vector<Tree::Line>* FindSiblings(std::vector<Tree::Line>& lines, std::size_t indent) {
  if (indent % 2) return nullptr;
  std::vector<Tree::Line>* siblings = &lines;
  for (std::size_t depth = indent / 2; depth > 0; --depth) {
    if (siblings->empty()) return nullptr;
    siblings = &siblings->back().children;
  }
  return siblings;
}

Tree::Tree(std::string fileName, std::string content) : file(std::move(fileName)), text(std::move(content)) {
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
    std::vector<Line>* siblings = FindSiblings(lines, indent);
    if (!siblings) Fail(number, "wrong indent");
    siblings->push_back(ReadLine(row, indent, number));
  }
}

Tree::Line Tree::ReadLine(std::string_view row, std::size_t indent, int lineNumber) const {
  Line line{lineNumber, /*head=*/{}, /*pairs=*/{}, /*children=*/{}};
  for (std::size_t i = indent; i < row.size();) {
    if (row[i] == ' ') {
      ++i;
      continue;
    }
    const bool isSingleSign = i + 1 == row.size() || row[i + 1] == ' ';
    if (row[i] == '#' && isSingleSign) break;  // a comment; "#ff8800" is a colour
    const bool isFirstInLine = i == indent;
    // A text without a key, as in: - "Well done!" The first word is never taken as a text.
    const bool isText = row[i] == '"' && !isFirstInLine;
    const Pair pair =
        isText ? Pair{/*key=*/{}, TakeValue(row, i, lineNumber)} : TakeWordOrPair(row, i, lineNumber);
    // The head is the first word of the line, unless that is a key=value pair.
    if (isFirstInLine && pair.key.empty())
      line.head = pair.value;
    else
      line.pairs.push_back(pair);
  }
  return line;
}

Tree::Pair Tree::TakeWordOrPair(std::string_view row, std::size_t& position, int lineNumber) const {
  const std::size_t start = position;
  position = std::min(row.find_first_of(" =", start), row.size());
  const std::string_view word = row.substr(start, position - start);
  const bool isKey = position < row.size() && row[position] == '=';
  if (!isKey) return {/*key=*/{}, word};
  if (word.empty()) Fail(lineNumber, "missing name before =");
  ++position;  // behind the =
  return {word, TakeValue(row, position, lineNumber)};
}

std::string_view Tree::TakeValue(std::string_view row, std::size_t& position, int lineNumber) const {
  const char first = position < row.size() ? row[position] : ' ';
  const bool isEnclosed = first == '"' || first == '[';
  if (!isEnclosed) {
    const std::size_t start = position;
    position = std::min(row.find(' ', start), row.size());
    return row.substr(start, position - start);
  }
  const char closingSign = first == '"' ? '"' : ']';
  const std::size_t start = position + 1, end = row.find(closingSign, start);
  if (end == row.npos) Fail(lineNumber, std::string("missing ") + closingSign);
  position = end + 1;
  if (position < row.size() && row[position] != ' ')
    Fail(lineNumber, std::string("missing space after ") + closingSign);
  return row.substr(start, end - start);
}

void Tree::Fail(int line, std::string_view what) const {
  throw ContentError(file + ":" + std::to_string(line) + ": " + std::string(what));
}

}  // namespace Engine
