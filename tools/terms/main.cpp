// Makes a function for each term of a table, so that the compiler finds misspelt terms.
#include <algorithm>
#include <cstdio>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>

#include "engine/text/csv_rows.h"

namespace {

// Returns an empty text if the file can't be opened. So a missing header counts as different and
// gets written, and a missing table fails the check for the column names. Binary mode keeps line
// ends as they are, for an exact comparison.
std::string ReadFile(const std::string& file) {
  std::ifstream in(file, std::ios::binary);
  std::ostringstream text;
  text << in.rdbuf();
  return text.str();
}

bool IsValidName(std::string_view text) {
  return !text.empty() &&
         text.find_first_not_of(
             "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"
             "0123456789_") == text.npos &&
         (text[0] < '0' || text[0] > '9');
}

/// Returns a header with a function for each term: Rate_Us::Text() for the term "Rate Us/Text".
std::string HeaderWithFunctions(const std::string& file) {
  // Sorted maps put each namespace in the header once, and keep its text the same when rows of
  // different terms change places.
  std::map<std::string, std::map<std::string, std::string>> keysByCategory;
  const std::string table = ReadFile(file);
  Engine::CsvRows rows(table);
  std::vector<std::string> row;
  if (!rows.Next(row) || row[0] != "Key")
    throw std::runtime_error(
        file + ":1: expected column names such as Key,English,German; save the table as UTF-8 with commas");
  while (rows.Next(row)) {
    const std::string& key = row[0];
    if (key.empty()) continue;
    // "Rate Us/Text" has its slash at 7, which gives "Rate Us" and "Text". Without a slash, the
    // category is the whole key and the term is empty, which IsValidName rejects. A second slash
    // stays in the term and is rejected as well.
    const auto slash = std::min(key.find('/'), key.size());
    std::string category = key.substr(0, slash), term = key.substr(std::min(slash + 1, key.size()));
    // Only categories may contain spaces. A space in a term is an error.
    std::replace(category.begin(), category.end(), ' ', '_');
    if (!IsValidName(category) || !IsValidName(term))
      throw std::runtime_error(file + ':' + std::to_string(rows.Line()) +
                               ": expected a key such as Shop/Buy, with only letters, digits and _, got \"" +
                               key + '"');
    // Keeps the key as the table spells it, since the generated function passes it to Get, while
    // the names around it have underscores.
    keysByCategory[category][term] = key;
  }
  std::string text = "// Made from " + file + ".\n#pragma once\n\nnamespace Loc::ScriptLocalization {\n";
  for (const auto& [category, terms] : keysByCategory) {
    text += "\nnamespace " + category + " {\n";
    for (const auto& [term, key] : terms)
      text += "inline const std::string& " + term + "() { return Get(\"" + key + "\"); }\n";
    text += "}\n";
  }
  return text + "\n}  // namespace Loc::ScriptLocalization\n";
}

}  // namespace

int main(int count, char** words) {
  if (count != 3) {
    std::fputs("usage: terms TABLE.csv HEADER.h\n", stderr);
    return 2;
  }
  try {
    // Don't write an unchanged header, as that would recompile the game.
    const std::string text = HeaderWithFunctions(words[1]);
    // Opening the stream empties the file, so the comparison has to come first. The flush makes a
    // failed write show in the stream's state while it can still be tested.
    if (text != ReadFile(words[2]) && !(std::ofstream(words[2], std::ios::binary) << text).flush())
      throw std::runtime_error(std::string("can't write ") + words[2]);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
