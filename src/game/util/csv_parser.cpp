#include "game/util/csv_parser.h"

#include <algorithm>

#include "engine/base/log.h"
#include "game/util/string_builder.h"

namespace Vexo::CSVSupport {

namespace {

std::vector<std::string> Split(std::string_view line) {
  std::vector<std::string> fields;
  std::size_t start = 0;
  while (!line.empty()) {
    const auto quote = line.find('"', start), comma = line.find(',', start);
    const auto closing = quote < comma ? line.find('"', quote + 1) : line.npos;
    if (comma == line.npos || (quote < comma && closing == line.npos)) {
      fields.emplace_back(line);
      break;
    }
    if (quote < comma) {
      start = closing + 1;
      continue;
    }
    fields.emplace_back(line.substr(0, comma));
    line.remove_prefix(comma + 1);
    start = 0;
  }
  return fields;
}

std::string Cell(std::string_view field) {
  const auto first = std::min(field.find_first_not_of(' '), field.size());
  field = field.substr(first, field.find_last_not_of(' ') + 1 - first);
  const bool quoted = field.size() >= 3 && field.front() == '"' && field.back() == '"';
  return std::string(quoted ? field.substr(1, field.size() - 2) : field);
}

}  // namespace

std::size_t TotalFields(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of("\r\n"), text.size()));
  return Split(text.substr(0, text.find_first_of("\r\n"))).size();
}

Grid ParseCSVContents(std::string_view text, bool ignoreFirstRow) {
  const std::size_t totalFields = TotalFields(text);
  Grid grid;
  int lines = 0;
  while (!text.empty()) {
    const auto end = std::min(text.find_first_of("\r\n"), text.size());
    auto fields = Split(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
    if (fields.empty()) continue;
    ++lines;
    while (totalFields == 2 && fields.size() > 2) {
      fields[1] += ',' + fields[2];
      fields.erase(fields.begin() + 2);
    }
    if (fields.size() != totalFields) {
      GCFree::Strings::StringBuilder message(60);
      message.AppendFormat("line 1 has {0}, and line {1} has {2}", static_cast<int>(totalFields), lines,
                           static_cast<int>(fields.size()));
      Engine::Log::Error(message.ToString());
      return {};
    }
    if (lines == 1 && ignoreFirstRow) continue;
    for (auto& field : fields) field = Cell(field);
    grid.push_back(std::move(fields));
  }
  return grid;
}

std::string PrepareCSVContents(const Grid& contents) {
  std::string text;
  for (auto& row : contents) {
    for (std::size_t i = 0; i < row.size(); ++i) {
      std::string cell = row[i];
      std::replace(cell.begin(), cell.end(), '"', '\'');
      text += (i ? ",\"" : "\"") + cell + '"';
    }
    text += '\n';
  }
  return text;
}

}  // namespace Vexo::CSVSupport
