// Finds translators' mistakes, such as missing texts, duplicate keys, or placeholders missing in a language.
#include <map>
#include <set>

#include "engine/assets/bundle_file.h"
#include "engine/scene/content_check.h"
#include "engine/text/csv_rows.h"

namespace Engine {

namespace {

/// Returns the number of the placeholder at the start of the text: "0" for "{0}", and also for "{0:…}" with a
/// format. Empty if the text doesn't start with a placeholder.
std::string_view NumberOfPlaceholder(std::string_view text) {
  const std::size_t afterNumber = text.find_first_not_of("0123456789", 1);
  const std::size_t nextBrace = text.find_first_of("{}", 1);
  const bool isClosed = nextBrace != text.npos && text[nextBrace] == '}';
  if (!text.starts_with('{') || !isClosed) return {};
  if (afterNumber != nextBrace && text[afterNumber] != ':') return {};
  return text.substr(1, afterNumber - 1);
}

/// Lists a text's placeholders, such as "{0} {1}", or returns "none". Empty if the text has a stray brace.
std::string Placeholders(std::string_view text) {
  std::set<std::string_view> numbers;
  for (std::size_t i = text.find_first_of("{}"); i != text.npos; i = text.find_first_of("{}", i)) {
    const std::string_view number = NumberOfPlaceholder(text.substr(i));
    if (number.empty()) return {};
    numbers.insert(number);
    i = text.find('}', i) + 1;
  }
  std::string list;
  for (const std::string_view number : numbers)
    list.append(list.empty() ? "" : " ").append("{").append(number).append("}");
  return list.empty() ? "none" : list;
}

/// Compares the texts of a term, which are in the columns after its key.
void CheckRow(const std::vector<std::string>& languages, const std::vector<std::string>& row,
              const ContentCheck::Report& report) {
  if (row.size() > languages.size()) report("more texts than languages");
  for (std::size_t i = 1; i < languages.size(); ++i) {
    if (i >= row.size() || row[i].empty()) {
      report(row[0] + " has no text in " + languages[i]);
      continue;
    }
    const std::string placeholders = Placeholders(row[i]), first = Placeholders(row[1]);
    if (placeholders.empty())
      report(row[0] + " has a stray brace in " + languages[i]);
    else if (!row[1].empty() && !first.empty() && placeholders != first)
      report(row[0] + " has the placeholders " + placeholders + " in " + languages[i] + ", but " + first +
             " in " + languages[1]);
  }
}

/// Reports the mistakes in a table of terms. Returns false for any other file.
bool CheckTerms(const BundleEntry& file, const ContentCheck::Report& report) {
  if (!file.path.starts_with("Localization/") || file.Extension() != "csv") return false;
  CsvRows rows(file.Text());
  std::vector<std::string> languages, row;
  std::map<std::string, int> linesByKey;
  rows.Next(languages);
  while (rows.Next(row)) {
    if (row[0].empty()) continue;
    const auto reportInRow = [&](const std::string& what) {
      report(std::string(file.source) + ':' + std::to_string(rows.Line()) + ": " + what);
    };
    if (const auto [firstUse, isNew] = linesByKey.emplace(row[0], rows.Line()); !isNew)
      reportInRow("duplicate term \"" + row[0] + "\", already in line " + std::to_string(firstUse->second));
    CheckRow(languages, row, reportInRow);
  }
  return true;
}

const ContentCheck check(&CheckTerms);

}  // namespace

}  // namespace Engine
