// Reads tables that spreadsheets have written: a,b,"with commas, ""quotes"" and line breaks". Some
// tables have semicolons between the fields instead of commas.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

class CsvRows {
 public:
  explicit CsvRows(std::string_view csv);
  /// Reads the next row. Returns false if none is left.
  bool Next(std::vector<std::string>& fields);
  /// The line in which the latest row begins.
  int Line() const { return line; }

 private:
  bool Take(char c);
  std::string Field();
  std::string_view rest;
  const char* fieldEnds = ",\r\n";  // the first character is the separator
  int line = 0, next = 1;
};

}  // namespace Engine
