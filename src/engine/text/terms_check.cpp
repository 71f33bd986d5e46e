// What translators get wrong: placeholders that one language lacks, and keys that stand there twice.
#include <map>
#include <set>

#include "engine/assets/bundle_file.h"
#include "engine/scene/content_check.h"
#include "engine/text/csv_rows.h"

namespace Engine {

namespace {

/// "{0} of {1}" gives "{0} {1}".
std::string Placeholders(std::string_view text) {
  std::set<std::string_view> found;
  for (std::size_t at = 0; (at = text.find('{', at)) != text.npos; ++at) {
    const std::size_t end = text.find_first_not_of("0123456789", at + 1);
    if (end != text.npos && end > at + 1 && (text[end] == '}' || text[end] == ':'))
      found.insert(text.substr(at + 1, end - at - 1));
  }
  std::string all;
  for (const std::string_view number : found)
    all.append(all.empty() ? "" : " ").append("{").append(number).append("}");
  return all.empty() ? "none" : all;
}

bool CheckTerms(const BundleEntry& file, const ContentCheck::Tell& tell) {
  if (file.path != "Localization/terms" || file.Extension() != "csv") return false;
  CsvRows rows(file.Text());
  std::vector<std::string> languages, row;
  std::map<std::string, int> keys;
  rows.Next(languages);
  while (rows.Next(row)) {
    auto say = [&](const std::string& what) {
      tell(std::string(file.source) + ':' + std::to_string(rows.Line()) + ": " + what);
    };
    if (row[0].empty()) continue;
    if (const auto [first, isNew] = keys.emplace(row[0], rows.Line()); !isNew)
      say('"' + row[0] + "\" stands in line " + std::to_string(first->second) + " already");
    if (row.size() > languages.size()) say("more texts than languages");
    for (std::size_t i = 2; i < std::min(row.size(), languages.size()); ++i)
      if (!row[i].empty() && Placeholders(row[i]) != Placeholders(row[1]))
        say(row[0] + " has " + Placeholders(row[i]) + " in " + languages[i] + ", but " +
            Placeholders(row[1]) + " in " + languages[1]);
  }
  return true;
}

const ContentCheck check(&CheckTerms);

}  // namespace

}  // namespace Engine
