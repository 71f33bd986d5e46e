// Finds translators' mistakes, such as missing texts, duplicate keys, or placeholders missing in a language.
#include <map>
#include <set>

#include "engine/assets/bundle_file.h"
#include "engine/scene/content_check.h"
#include "engine/text/csv_rows.h"

namespace Engine {

namespace {

/// Lists a text's placeholders, such as "{0} {1}", or returns "none". Empty if the text has a stray brace.
std::string Placeholders(std::string_view text) {
  std::set<std::string_view> found;
  for (std::size_t at = 0; (at = text.find_first_of("{}", at)) != text.npos;) {
    const std::size_t end = text.find_first_not_of("0123456789", at + 1),
                      close = text.find_first_of("{}", at + 1);
    if (text[at] == '}' || end == at + 1 || close == text.npos || text[close] != '}') return {};
    if (end != close && text[end] != ':') return {};
    found.insert(text.substr(at + 1, end - at - 1));
    at = close + 1;
  }
  std::string all;
  for (const std::string_view number : found)
    all.append(all.empty() ? "" : " ").append("{").append(number).append("}");
  return all.empty() ? "none" : all;
}

void CheckRow(const std::vector<std::string>& languages, const std::vector<std::string>& row,
              const ContentCheck::Report& say) {
  if (row.size() > languages.size()) say("more texts than languages");
  for (std::size_t i = 1; i < languages.size(); ++i) {
    if (i >= row.size() || row[i].empty()) {
      say(row[0] + " has no text in " + languages[i]);
      continue;
    }
    const std::string placeholders = Placeholders(row[i]), first = Placeholders(row[1]);
    if (placeholders.empty())
      say(row[0] + " has a stray brace in " + languages[i]);
    else if (!row[1].empty() && !first.empty() && placeholders != first)
      say(row[0] + " has the placeholders " + placeholders + " in " + languages[i] + ", but " + first +
          " in " + languages[1]);
  }
}

bool CheckTerms(const BundleEntry& file, const ContentCheck::Report& report) {
  if (!file.path.starts_with("Localization/") || file.Extension() != "csv") return false;
  CsvRows rows(file.Text());
  std::vector<std::string> languages, row;
  std::map<std::string, int> keys;
  rows.Next(languages);
  while (rows.Next(row)) {
    if (row[0].empty()) continue;
    const auto say = [&](const std::string& what) {
      report(std::string(file.source) + ':' + std::to_string(rows.Line()) + ": " + what);
    };
    if (const auto [first, isNew] = keys.emplace(row[0], rows.Line()); !isNew)
      say("duplicate term \"" + row[0] + "\", already in line " + std::to_string(first->second));
    CheckRow(languages, row, say);
  }
  return true;
}

const ContentCheck check(&CheckTerms);

}  // namespace

}  // namespace Engine
