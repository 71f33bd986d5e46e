#include "engine/text/csv_rows.h"

#include <algorithm>

namespace Engine {

CsvRows::CsvRows(std::string_view csv) : rest(csv) {
  if (rest.starts_with("\xef\xbb\xbf")) rest.remove_prefix(3);  // the byte order mark of some editors
  const auto end = rest.find_first_of(",;\n");
  if (end != rest.npos && rest[end] == ';') fieldEnds = ";\r\n";
}

bool CsvRows::Next(std::vector<std::string>& fields) {
  fields.clear();
  if (rest.empty()) return false;
  line = nextLine;
  const char separator = fieldEnds[0];  // a comma or semicolon
  do fields.push_back(TakeField());
  while (SkipIfNext(separator));
  SkipIfNext('\r');
  if (SkipIfNext('\n')) ++nextLine;
  return true;
}

bool CsvRows::SkipIfNext(char c) {
  if (!rest.starts_with(c)) return false;
  rest.remove_prefix(1);
  return true;
}

std::string CsvRows::TakeField() {
  std::string text;
  if (!SkipIfNext('"')) {
    text = rest.substr(0, rest.find_first_of(fieldEnds));
    rest.remove_prefix(text.size());
    return text;
  }
  while (!rest.empty()) {
    const auto end = std::min(rest.find('"'), rest.size());
    text += rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    if (!SkipIfNext('"')) break;  // one quote ends the field; two stand for a quote in the text
    text += '"';
  }
  nextLine += static_cast<int>(std::count(text.begin(), text.end(), '\n'));
  return text;
}

}  // namespace Engine
