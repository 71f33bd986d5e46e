/*
 * Reads comma-separated text into a grid of strings, and writes a grid as such text.
 * ParseCSVContents() takes the number of fields from the first line that isn't empty and holds the
 * other lines to it. Each line is split first, and its fields are trimmed and unquoted afterwards.
 * A line break ends a row even between quotes.
 */
#include "game/util/csv_parser.h"

#include <algorithm>

#include "engine/base/log.h"
#include "game/util/string_builder.h"

namespace Vexo::CSVSupport {

namespace {

/// Splits a line at its commas, but not at those between double quotes. The quotes stay in the fields.
std::vector<std::string> SplitAtCommas(std::string_view line) {
  std::vector<std::string> fields;
  // `line` begins at the current field; the search may start further on, behind a quoted part.
  std::size_t searchStart = 0;
  while (!line.empty()) {
    const auto quote = line.find('"', searchStart), comma = line.find(',', searchStart);
    // npos is the largest value, so a missing quote is never first, and any quote comes before a
    // missing comma. In "a,b",c the quote at 0 precedes the comma at 2, so the search resumes at 5
    // and finds the comma there.
    const bool quoteIsFirst = quote < comma;
    const auto closingQuote = quoteIsFirst ? line.find('"', quote + 1) : line.npos;
    // After a quote that is never closed, the rest of the line is one field, commas included.
    const bool isLastField = comma == line.npos || (quoteIsFirst && closingQuote == line.npos);
    if (isLastField) {
      fields.emplace_back(line);
      break;
    }
    if (quoteIsFirst) {  // skip the text between the quotes, and search for the comma behind it
      searchStart = closingQuote + 1;
      continue;
    }
    fields.emplace_back(line.substr(0, comma));
    line.remove_prefix(comma + 1);
    searchStart = 0;
  }
  return fields;
}

/// Removes spaces and double quotes around a field. An empty pair of quotes stays.
std::string TrimAndUnquote(std::string_view field) {
  // For a field of spaces only, `start` is its size, so the result is empty whatever length the
  // subtraction wraps to.
  const auto start = std::min(field.find_first_not_of(' '), field.size());
  field = field.substr(start, field.find_last_not_of(' ') + 1 - start);
  const bool quoted = field.size() >= 3 && field.front() == '"' && field.back() == '"';
  return std::string(quoted ? field.substr(1, field.size() - 2) : field);
}

}  // namespace

std::size_t TotalFields(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of("\r\n"), text.size()));
  return SplitAtCommas(text.substr(0, text.find_first_of("\r\n"))).size();
}

Grid ParseCSVContents(std::string_view text, bool ignoreFirstRow) {
  const std::size_t totalFields = TotalFields(text);
  Grid grid;
  int lineNumber = 0;  // empty lines don't count
  while (!text.empty()) {
    // "\r\n" ends the line at '\r'; the '\n' then looks like an empty line and is skipped below.
    const auto end = std::min(text.find_first_of("\r\n"), text.size());
    auto fields = SplitAtCommas(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
    if (fields.empty()) continue;
    ++lineNumber;
    // So the second of two columns may hold commas without quotes: greeting,Hello, world is split
    // into three and joined again to "Hello, world".
    while (totalFields == 2 && fields.size() > 2) {  // the second field contains commas
      fields[1] += ',' + fields[2];
      fields.erase(fields.begin() + 2);
    }
    // One line that doesn't fit discards the whole grid, including the rows read so far.
    if (fields.size() != totalFields) {
      GCFree::Strings::StringBuilder message(60);
      message.AppendFormat("line 1 has {0}, and line {1} has {2}", static_cast<int>(totalFields), lineNumber,
                           static_cast<int>(fields.size()));
      Engine::Log::Error(message.ToString());
      return {};
    }
    if (lineNumber == 1 && ignoreFirstRow) continue;
    // Trimming waits until the fields are joined; otherwise the space after a comma would be lost.
    for (auto& field : fields) field = TrimAndUnquote(field);
    grid.push_back(std::move(fields));
  }
  return grid;
}

std::string PrepareCSVContents(const Grid& contents) {
  std::string text;
  for (auto& row : contents) {
    for (std::size_t i = 0; i < row.size(); ++i) {
      std::string cell = row[i];
      // SplitAtCommas() knows no escaped quotes, so a double quote inside a cell would end it
      // early. It is written as a single quote instead.
      std::replace(cell.begin(), cell.end(), '"', '\'');
      const char* opening = i > 0 ? ",\"" : "\"";
      text += opening + cell + '"';
    }
    text += '\n';
  }
  return text;
}

}  // namespace Vexo::CSVSupport
