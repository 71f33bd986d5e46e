// The rows of a table as spreadsheets write it: a,b,"with commas, ""quotes"" and line breaks", or a;b;c where
// the first row does so, as in countries that write 1,5.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

class CsvRows {
 public:
  explicit CsvRows(std::string_view csv);
  /// False when there are no more.
  bool Next(std::vector<std::string>& fields);
  /// Where the last row begins.
  int Line() const { return line; }

 private:
  bool Take(char c);
  std::string Field();
  std::string_view rest;
  const char* fieldEnds = ",\r\n";  // the first stands between two fields
  int line = 0, next = 1;
};

}  // namespace Engine
