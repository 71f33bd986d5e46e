#include "engine/text/terms.h"

#include <map>

#include "engine/assets/bundle.h"
#include "engine/base/state.h"
#include "engine/scene/transform.h"
#include "engine/system/device.h"
#include "engine/system/settings.h"
#include "engine/text/csv_rows.h"
#include "engine/text/right_to_left.h"

namespace Engine {

namespace {

constexpr const char *languageKey = "Language", *codeKey = "LanguageCode";

struct Table {
  std::map<std::string, std::vector<std::string>, std::less<>> terms;  // a text for each language
  /// Right-to-left texts with their letters in drawing order, added when they are first requested.
  std::map<std::string, std::string, std::less<>> fixed;
  std::vector<std::string> languages;
  std::size_t current = 0;
  std::string code;
  std::uint32_t version = 1;
  bool read = false;

  std::size_t Find(std::string_view language) const {
    return static_cast<std::size_t>(std::find(languages.begin(), languages.end(), language) -
                                    languages.begin());
  }
  void Change() {
    ++version;
    fixed.clear();
    ILayout::MarkChanged();  // labels may be longer now
  }
  void Import(std::string_view csv);
  void ReadFirst();
};

Table& Current() {
  Table& table = State::Get<Table>();
  if (!std::exchange(table.read, true)) table.ReadFirst();
  return table;
}

void Table::Import(std::string_view csv) {
  CsvRows rows(csv);
  std::vector<std::string> fields;
  if (!rows.Next(fields)) return;
  std::vector<std::size_t> columns;
  for (std::size_t i = 1; i < fields.size(); ++i) {
    columns.push_back(Find(fields[i]));
    if (columns.back() == languages.size()) languages.push_back(fields[i]);
  }
  while (rows.Next(fields)) {
    if (fields[0].empty()) continue;
    auto& texts = terms[fields[0]];
    texts.resize(languages.size());
    for (std::size_t i = 0; i < columns.size(); ++i)
      texts[columns[i]] = i + 1 < fields.size() ? fields[i + 1] : "";
  }
  Change();
}

void Table::ReadFirst() {
  for (auto& bundle : Assets::Bundles())
    for (const BundleEntry& entry : bundle->File().Entries())
      if (entry.path.starts_with("Localization/") && entry.Extension() == "csv") Import(entry.Text());
  const std::string chosen = Settings::Text(languageKey), device = Device::Language();
  const bool remembered = Find(chosen) < languages.size();
  current = remembered ? Find(chosen) : Find(device) < languages.size() ? Find(device) : 0;
  code = remembered ? Settings::Text(codeKey) : Device::Locale();
  std::replace(code.begin(), code.end(), '_', '-');
}

}  // namespace

const std::string& Terms::Get(std::string_view key) {
  if (!IsRightToLeft(Language())) return AsWritten(key);
  auto& fixed = Current().fixed;
  if (const auto found = fixed.find(key); found != fixed.end()) return found->second;
  return fixed.emplace(key, FixRightToLeft(AsWritten(key), {})).first->second;
}

const std::string& Terms::AsWritten(std::string_view key) {
  static const std::string none;
  const Table& table = Current();
  const auto found = table.terms.find(key);
  return found == table.terms.end() || found->second.size() <= table.current ? none
                                                                             : found->second[table.current];
}

std::vector<std::string> Terms::In(std::string_view category) {
  const std::string start = std::string(category) + '/';
  const auto& terms = Current().terms;
  std::vector<std::string> names;
  for (auto term = terms.lower_bound(start); term != terms.end() && term->first.starts_with(start); ++term)
    names.push_back(term->first.substr(start.size()));
  return names;
}

void Terms::Import(std::string_view csv) { Current().Import(csv); }

const std::string& Terms::Language() {
  static const std::string none;
  const Table& table = Current();
  return table.languages.empty() ? none : table.languages[table.current];
}
const std::string& Terms::Code() { return Current().code; }
const std::vector<std::string>& Terms::Languages() { return Current().languages; }
bool Terms::HasStoredChoice() { return Settings::Has(languageKey); }
std::uint32_t Terms::Version() { return Current().version; }

bool Terms::SetLanguage(std::string_view name, std::string_view code, bool remember, bool force) {
  Table& table = Current();
  const std::size_t wanted = table.Find(name);
  if (wanted == table.languages.size()) return false;
  table.code = code;
  if (remember) {
    Settings::SetText(languageKey, name);
    Settings::SetText(codeKey, code);
  }
  if (wanted != table.current || force) {
    table.current = wanted;
    table.Change();
  }
  return true;
}

}  // namespace Engine
