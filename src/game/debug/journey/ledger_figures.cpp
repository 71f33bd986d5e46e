/*
 * Turns a ledger's running totals into a Markdown report and an SVG picture. Table columns and
 * chart areas are both described by `LedgerColumn`, which points to an `int` member of `Totals`,
 * so the same loops can print or plot different figures. `WriteFigures` passes the rows by level
 * and by day first to the table writer, then to the picture. Tables subtract the previous row in
 * some columns, while charts plot the totals as they are.
 */
#include "game/debug/journey/ledger_figures.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <span>
#include <sstream>

#include "game/debug/journey/thrift.h"

namespace QIV::Debug {

namespace {

using Totals = Ledger::Totals;

// `row.*column.value` reads the column's figure from a row. Tables ignore `colour`, but a column
// used in a chart needs one for its area and its legend entry.
struct LedgerColumn {
  const char* name;
  int Totals::*value;
  const char* colour = "";
};
constexpr LedgerColumn winColumns[] = {{"challenge levels", &Totals::challengeWins},
                                       {"event levels", &Totals::eventWins},
                                       {"lost", &Totals::losses}};
// The order counts twice: from left to right in the tables, and from bottom to top in the chart.
constexpr LedgerColumn earnedColumns[] = {{"from levels", &Totals::fromLevels, "#f2b134"},
                                          {"from pets", &Totals::fromPets, "#e8788a"},
                                          {"from challenges", &Totals::fromChallenges, "#6f74d8"},
                                          {"from chests", &Totals::fromChests, "#4e9c78"},
                                          {"from events and gifts", &Totals::fromEventsAndGifts, "#5cc3d8"}};
constexpr LedgerColumn spentColumns[] = {{"for upgrades", &Totals::spentOnUpgrades, "#b07a4a"},
                                         {"for pets", &Totals::spentOnPets, "#e8788a"},
                                         {"for islands", &Totals::spentOnIslands, "#4e9c78"}};
// An array of one, so that the island chart can go through the same code as the stacked charts.
constexpr LedgerColumn islandColumns[] = {{"island", &Totals::island, "#4e9c78"}};
constexpr LedgerColumn ownedColumns[] = {{"coins", &Totals::coins},   {"gems", &Totals::gems},
                                         {"island", &Totals::island}, {"upgrades", &Totals::upgrades},
                                         {"pets", &Totals::pets},     {"chests", &Totals::chests}};

/// Writes a table in Markdown.
void WriteLedgerTable(std::ostream& out, const std::vector<Totals>& rows, const LedgerColumn& firstColumn,
                      const LedgerColumn& secondColumn) {
  // The bool is true if the column shows changes since the previous row, and false if it shows totals.
  std::vector<std::pair<LedgerColumn, bool>> columns{{firstColumn, false}, {secondColumn, false}};
  // The arrays differ in length, so spans give them a common type. The first span is spelled out
  // because the compiler can't deduce the type from the braced ones.
  for (const auto changeColumns :
       {std::span<const LedgerColumn>(winColumns), {earnedColumns}, {spentColumns}})
    for (const LedgerColumn& column : changeColumns) columns.emplace_back(column, true);
  for (const LedgerColumn& column : ownedColumns) columns.emplace_back(column, false);

  for (const auto& [column, isChange] : columns) out << "| " << column.name << ' ';
  out << "|\n";
  for (std::size_t i = 0; i < columns.size(); ++i) out << "|--:";
  out << "|\n";
  // The first row has no predecessor, so its changes are counted from a default `Totals`.
  Totals previousRow;
  for (const Totals& row : rows) {
    // If a total is 100 in one row and 250 in the next, a column of changes shows 150 in the
    // second, and a column of totals shows 250.
    for (const auto& [column, isChange] : columns)
      out << "| " << row.*column.value - (isChange ? previousRow.*column.value : 0) << ' ';
    out << "|\n";
    previousRow = row;
  }
}

constexpr int chartWidth = 400, chartHeight = 240, chartMargin = 70;

/// Returns the distance between two labels of an axis: the smallest of 1, 2, 5, 10, 20 … with which six steps
/// reach `highestValue`.
int AxisStep(int highestValue) {
  // For 70, the steps 1, 2, 5 and 10 reach at most 60, so the result is 20. The result is at least
  // 1, so loops that advance by it come to an end.
  for (int power = 1;; power *= 10)
    for (const int digit : {1, 2, 5})
      if (6 * digit * power >= highestValue) return digit * power;
}

struct LedgerChart {
  const char* title;
  std::span<const LedgerColumn> columns;  // drawn as stacked areas, the first at the bottom
};

/// The sum of the first `columnCount` columns.
int SumOfColumns(const LedgerChart& chart, const Totals& row, std::size_t columnCount) {
  // `columnCount` must not exceed the number of columns, as `first` requires.
  int sum = 0;
  for (const LedgerColumn& column : chart.columns.first(columnCount)) sum += row.*column.value;
  return sum;
}

/// Draws a small square in the colour of each column, and the column's name.
void DrawLegend(std::ostream& out, std::span<const LedgerColumn> columns) {
  constexpr int lineHeight = 17, margin = 6;
  out << "<rect width='170' height='" << margin + lineHeight * columns.size()
      << "' fill='#fff' opacity='.8'/>\n";
  for (int top = margin; const LedgerColumn& column : columns) {
    out << "<rect x='6' y='" << top << "' width='11' height='11' fill='" << column.colour
        << "'/><text x='22' y='" << top + 10 << "'>" << column.name << "</text>\n";
    top += lineHeight;
  }
}

// Draws in coordinates whose origin is the top left corner of the plot; the title and labels lie
// outside it. `rows` must not be empty, because `x` divides by their number.
void DrawLedgerChart(std::ostream& out, const LedgerChart& chart, const std::vector<Totals>& rows,
                     const char* unit) {
  const int rowCount = static_cast<int>(rows.size());
  // Starts at 1 so that `y` doesn't divide by zero when all sums are 0.
  int highestSum = 1;
  for (const Totals& row : rows)
    highestSum = std::max(highestSum, SumOfColumns(chart, row, chart.columns.size()));
  const auto x = [&](int row) { return row * chartWidth / rowCount; };
  // SVG's y axis points down, so 0 lies at 240 and the highest sum at 0. With a highest sum of
  // 300, the value 100 lies at 240 - 80 = 160.
  const auto y = [&](int value) { return chartHeight - value * chartHeight / highestSum; };

  out << "<text y='-14' font-weight='bold'>" << chart.title << ", by " << unit << "</text>\n";
  // Each area begins at the bottom of the chart, so the highest one is drawn first, and the others cover it.
  for (std::size_t columnCount = chart.columns.size(); columnCount > 0; --columnCount) {
    // The colour is that of the topmost column in this sum. Only its own strip stays visible once
    // the smaller sums are painted over the rest.
    out << "<path fill='" << chart.columns[columnCount - 1].colour << "' d='M0 " << chartHeight;
    // Each row becomes a flat step from `x(row)` to `x(row + 1)`: V moves to its height, H to its
    // right edge.
    for (int row = 0; row < rowCount; ++row)
      out << 'V' << y(SumOfColumns(chart, rows[static_cast<std::size_t>(row)], columnCount)) << 'H'
          << x(row + 1);
    out << 'V' << chartHeight << "z'/>\n";
  }
  for (int value = 0; value <= highestSum; value += AxisStep(highestSum))
    out << "<path stroke='#000' opacity='.15' d='M0 " << y(value) << 'h' << chartWidth
        << "'/><text x='-6' y='" << y(value) + 4 << "' text-anchor='end'>" << value << "</text>\n";
  // Label n stands at the right edge of the nth row, so 0 marks the start.
  for (int row = 0; row <= rowCount; row += AxisStep(rowCount))
    out << "<text x='" << x(row) << "' y='" << chartHeight + 18 << "' text-anchor='middle'>" << row
        << "</text>\n";
  DrawLegend(out, chart.columns);
}

/// Returns an SVG picture with two lines of charts: by level, and by day.
std::string LedgerPicture(const std::vector<Totals>& levels, const std::vector<Totals>& days) {
  const LedgerChart charts[] = {
      {"Coins earned", earnedColumns}, {"Coins spent", spentColumns}, {"Island reached", islandColumns}};
  constexpr int columnWidth = chartWidth + chartMargin, lineHeight = chartHeight + chartMargin;
  constexpr int topMargin = 44;  // leaves room for the titles above the charts
  const int width = static_cast<int>(std::size(charts)) * columnWidth + chartMargin / 2;
  const int height = 2 * lineHeight + 20;
  std::ostringstream out;
  out << "<svg xmlns='http://www.w3.org/2000/svg' width='" << width << "' height='" << height
      << "' font-family='sans-serif' font-size='13'>\n<rect width='" << width << "' height='" << height
      << "' fill='#fff'/>\n";
  // Pairs of pointers, because an initializer list of vectors would copy all rows.
  for (int top = topMargin;
       const auto& [rows, unit] : {std::pair(&levels, "level"), std::pair(&days, "day")}) {
    for (int left = chartMargin; const LedgerChart& chart : charts) {
      out << "<g transform='translate(" << left << ' ' << top << ")'>\n";
      // Without rows, the chart's place stays blank.
      if (!rows->empty()) DrawLedgerChart(out, chart, *rows, unit);
      out << "</g>\n";
      left += columnWidth;
    }
    top += lineHeight;
  }
  out << "</svg>\n";
  return out.str();
}

void WriteWholeFile(const std::string& file, const std::string& text) {
  // The flush makes a failed write show up in this check. Otherwise buffered text might be written
  // only when the stream is destroyed, and an error would go unnoticed.
  if (!(std::ofstream(file) << text << std::flush)) throw std::runtime_error("can't write " + file);
}

}  // namespace

void WriteFigures(const Ledger& ledger, const std::string& player, const std::string& file) {
  const auto picture = std::filesystem::path(file).replace_extension(".svg");
  // A copy, so that the present state can follow as the last row without changing the ledger.
  std::vector<Totals> days = ledger.totalsByDay;
  days.push_back(ledger.now);
  const LedgerColumn level{"level", &Totals::mainWins}, day{"day", &Totals::day};

  std::ostringstream out;
  // The report links to the picture by its bare file name, which works because both are in the
  // same folder.
  out << "# What players earn and spend if they never pay real money\n"
      << "Written by `./dev journey --until end --player " << player << " --figures FILE`. Each day the "
      << "robot feeds its pets, tries the daily challenge, and wins up to " << ThriftyMode::mainWinsADay
      << " main levels and " << ThriftyMode::eventWinsADay
      << " of a collection event. It finishes each island, with its pets and its chest, "
      << "before it unlocks the next. The longest series of wins without enough coins to buy anything: "
      << ledger.mostWinsWithTooFewCoins << ".\n\n![Coins and islands](" << picture.filename().string()
      << ")\n\n## Level by level\n";
  WriteLedgerTable(out, ledger.totalsByLevel, level, day);
  out << "\n## Day by day\n";
  WriteLedgerTable(out, days, day, level);
  WriteWholeFile(file, out.str());
  WriteWholeFile(picture, LedgerPicture(ledger.totalsByLevel, days));
}

}  // namespace QIV::Debug
