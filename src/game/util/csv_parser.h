// Small tables of text with commas.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace Vexo::CSVSupport {

using Grid = std::vector<std::vector<std::string>>;

/// Empty lines don't count. Commas between double quotes stay in their field. Every line must have as many
/// fields as the first, else the error is logged and the grid is empty; only in a table of two fields the
/// second takes all the rest of its line.
Grid ParseCSVContents(std::string_view text, bool ignoreFirstRow);
/// In the first line, and so in each row; known also when the grid is empty.
std::size_t TotalFields(std::string_view text);
/// Double quotes in a cell become apostrophes.
std::string PrepareCSVContents(const Grid& contents);

}  // namespace Vexo::CSVSupport
