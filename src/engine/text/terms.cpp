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
  std::map<std::string, std::string, std::less<>> textsInDrawingOrder;
  std::vector<std::string> languages;
  std::size_t currentLanguage = 0;
  std::string code;
  std::uint32_t version = 1;
  bool isLoaded = false;

  /// Returns languages.size() for a language that the table lacks.
  std::size_t IndexOf(std::string_view language) const {
    return static_cast<std::size_t>(std::find(languages.begin(), languages.end(), language) -
                                    languages.begin());
  }
  void UpdateShownTexts() {
    ++version;
    textsInDrawingOrder.clear();
    ILayout::MarkChanged();  // labels may be longer now
  }
  void Import(std::string_view csv);
  void LoadTerms();
  void ChooseInitialLanguage();
};

Table& LoadedTable() {
  Table& table = State::Get<Table>();
  if (!table.isLoaded) {
    table.isLoaded = true;
    table.LoadTerms();
    table.ChooseInitialLanguage();
  }
  return table;
}

void Table::Import(std::string_view csv) {
  CsvRows rows(csv);
  std::vector<std::string> fields;
  if (!rows.Next(fields)) return;
  std::vector<std::size_t> languageIndices;  // for each column after the key, the index of its language
  for (std::size_t i = 1; i < fields.size(); ++i) {
    languageIndices.push_back(IndexOf(fields[i]));
    if (languageIndices.back() == languages.size()) languages.push_back(fields[i]);
  }
  while (rows.Next(fields)) {
    if (fields[0].empty()) continue;
    auto& texts = terms[fields[0]];
    texts.resize(languages.size());
    for (std::size_t i = 0; i < languageIndices.size(); ++i)
      texts[languageIndices[i]] = i + 1 < fields.size() ? fields[i + 1] : "";
  }
  UpdateShownTexts();
}

/// Reads the tables of all open bundles.
void Table::LoadTerms() {
  for (auto& bundle : Assets::Bundles())
    for (const BundleEntry& entry : bundle->File().Entries())
      if (entry.path.starts_with("Localization/") && entry.Extension() == "csv") Import(entry.Text());
}

/// Chooses the language that the player has stored, or else that of the device, or else the first one.
void Table::ChooseInitialLanguage() {
  const std::size_t stored = IndexOf(Settings::Text(languageKey)), ofDevice = IndexOf(Device::Language());
  const bool hasStored = stored < languages.size(), hasOfDevice = ofDevice < languages.size();
  currentLanguage = hasStored ? stored : hasOfDevice ? ofDevice : 0;
  code = hasStored ? Settings::Text(codeKey) : Device::Locale();
  std::replace(code.begin(), code.end(), '_', '-');  // the device writes en_US instead of en-US
}

}  // namespace

const std::string& Terms::Get(std::string_view key) {
  if (!IsRightToLeft(Language())) return AsWritten(key);
  auto& textsInDrawingOrder = LoadedTable().textsInDrawingOrder;
  if (const auto found = textsInDrawingOrder.find(key); found != textsInDrawingOrder.end())
    return found->second;
  return textsInDrawingOrder.emplace(key, FixRightToLeft(AsWritten(key), {})).first->second;
}

const std::string& Terms::AsWritten(std::string_view key) {
  static const std::string empty;
  const Table& table = LoadedTable();
  // A term can lack a text for the current language, if another table has added that language.
  const auto found = table.terms.find(key);
  return found == table.terms.end() || found->second.size() <= table.currentLanguage
             ? empty
             : found->second[table.currentLanguage];
}

std::vector<std::string> Terms::In(std::string_view category) {
  const std::string prefix = std::string(category) + '/';
  const auto& terms = LoadedTable().terms;
  std::vector<std::string> names;
  for (auto term = terms.lower_bound(prefix); term != terms.end() && term->first.starts_with(prefix); ++term)
    names.push_back(term->first.substr(prefix.size()));
  return names;
}

void Terms::Import(std::string_view csv) { LoadedTable().Import(csv); }

const std::string& Terms::Language() {
  static const std::string empty;
  const Table& table = LoadedTable();
  return table.languages.empty() ? empty : table.languages[table.currentLanguage];
}
const std::string& Terms::Code() { return LoadedTable().code; }
const std::vector<std::string>& Terms::Languages() { return LoadedTable().languages; }
bool Terms::HasStoredChoice() { return Settings::Has(languageKey); }
std::uint32_t Terms::Version() { return LoadedTable().version; }

bool Terms::SetLanguage(std::string_view name, std::string_view code, bool remember, bool force) {
  Table& table = LoadedTable();
  const std::size_t index = table.IndexOf(name);
  if (index == table.languages.size()) return false;
  table.code = code;  // such as "en-US"
  if (remember) {
    Settings::SetText(languageKey, name);
    Settings::SetText(codeKey, code);
  }
  if (index != table.currentLanguage || force) {
    table.currentLanguage = index;
    table.UpdateShownTexts();
  }
  return true;
}

}  // namespace Engine
