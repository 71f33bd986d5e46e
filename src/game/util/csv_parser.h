// Small tables of comma-separated text.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace Vexo::CSVSupport {

using Grid = std::vector<std::vector<std::string>>;

/// Skips empty lines. Commas between double quotes stay in their field. Every line must have as many fields
/// as the first, or an error is logged and the grid is empty. If there are only two fields, the second may
/// contain commas without quotes.
Grid ParseCSVContents(std::string_view text, bool ignoreFirstRow);
/// Returns the number of fields in the first line. All other lines must have as many.
std::size_t TotalFields(std::string_view text);
/// Double quotes in a cell become apostrophes.
std::string PrepareCSVContents(const Grid& contents);

}  // namespace Vexo::CSVSupport
