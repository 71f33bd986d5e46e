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
  /// Removes `c` from the start of `rest`. Returns false if `rest` starts with something else.
  bool SkipIfNext(char c);
  /// Removes the next field from `rest`, and returns its text without the quotes around it.
  std::string TakeField();
  std::string_view rest;
  const char* fieldEnds = ",\r\n";  // the first character is the separator
  int line = 0;
  int nextLine = 1;  // the number of the line in which `rest` begins
};

}  // namespace Engine
