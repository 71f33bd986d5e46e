/*
 * Keeps the measured figures of levels in a Markdown table that is both storage and report, and
 * judges them. WriteTable() replaces the whole file, with an explanation on top, and ReadTable()
 * picks out the level rows again, so both must agree on the number and order of the columns. The
 * bands and limits feed the explanation as well as TargetWinRate() and DescribeLengthFaults(), so
 * that the text and the checks change together.
 */
#include "levels/figures.h"

#include <algorithm>
#include <iomanip>
#include <sstream>
#include <vector>

#include "bot/level_use.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"

namespace Levels {

namespace {
/// How often players should win the levels up to `lastLevel` at the first try. The last digit of a level's
/// number chooses the rate: every tenth level is hard.
struct Band {
  int lastLevel;
  Range oneAndTwo, threeToSix, sevenToNine, hard;
};
// Must be in ascending order, as TargetWinRate() takes the first band that reaches the level. The
// last one also covers the levels after it.
constexpr Band bands[] = {{10, {90, 100}, {90, 100}, {80, 90}, {70, 80}},
                          {20, {85, 95}, {75, 85}, {65, 75}, {45, 55}},
                          {40, {80, 90}, {70, 80}, {60, 70}, {40, 50}},
                          {70, {75, 85}, {60, 70}, {50, 60}, {35, 45}},
                          {100, {70, 80}, {55, 65}, {45, 55}, {30, 40}}};
constexpr Range dailyChallenge{85, 95};  // easy, as the first lost level ends the challenge
constexpr Range collectionEvent{70, 85};

constexpr int maxPercentFreedByThreeShots = 35;  // limit for Figures::percentFreedByThreeShots
// The explanation prints this without its fraction, so 3.5 would appear there as 3.
constexpr double maxShotsWhenNearlyWon = 3;

std::string RangeText(const Range& range) {
  return std::to_string(range.least) + " to " + std::to_string(range.most);
}

/// The text of the table's file up to the first row.
std::string ExplanationAndTableHead() {
  // ReadTable() must not take this text for a level's row. The rows of the bands have too few
  // cells, and the head of the large table has "level" where a number belongs.
  std::string text =
      "# How hard the levels are\n"
      "Written by `./dev levels`: a robot that aims like a casual player has played each level 200 times. "
      "It swaps bubbles and uses the charge bar. But its aim is off by about a degree, it sometimes "
      "overlooks a shot through a narrow gap, and one shot in ten is only the second best. With the number "
      "of shots under \"needed\", it wins half of the games. With the number that the level gives, it should "
      "win the percentage in this table, which depends on the last digit of the level's number:\n\n"
      "| levels | …1, …2 | …3 to …6 | …7 to …9 | …0 (hard) |\n|--:|:--|:--|:--|:--|\n";
  int firstLevel = 1;
  for (const Band& band : bands) {
    text += "| " + std::to_string(firstLevel) + " to " + std::to_string(band.lastLevel);
    for (const Range& range : {band.oneAndTwo, band.threeToSix, band.sevenToNine, band.hard})
      text += " | " + RangeText(range);
    text += " |\n";
    firstLevel = band.lastLevel + 1;
  }
  return text + "\nIn levels of daily challenges (from 1001), it should win " + RangeText(dailyChallenge) +
         " %, and in levels of collection events (from 2001) " + RangeText(collectionEvent) +
         " %.\n\nA level should be neither too short nor slow to end. It gives " + RangeText(allowedShots) +
         " shots, and the first three free at most " + std::to_string(maxPercentFreedByThreeShots) +
         " % of its bubbles (\"gone early\"). When only a quarter of the animals or three fields of the top "
         "row are left, the robot should need at most " +
         std::to_string(static_cast<int>(maxShotsWhenNearlyWon)) +
         " more shots (\"ending\"). Levels with a boss are exempt from these limits, and one level in " +
         std::to_string(levelsPerAllowedFault) +
         " may exceed them to reward a clever shot. \"idle\" is the longest series of shots "
         "that free nothing: the shorter, the better.\n\n"
         "| level | idea | shots | needed | won % | hardest seed % | gone early % | ending | idle | turn s "
         "| file |\n"
         "|--:|:--|--:|--:|--:|--:|--:|--:|--:|--:|:--|\n";
}
}  // namespace

// Keeps 8 of the 32 hexadecimal digits, which is 32 bits. That is short enough for a table cell,
// but two different files can share a checksum by chance.
std::string Figures::ChecksumOf(std::string_view file) {
  return Engine::Crypto::Hex(Engine::Crypto::Md5(file)).substr(0, 8);
}

Table ReadTable() {
  Table table;
  std::istringstream lines(Engine::Files::Read(tableFile).value_or(""));
  for (std::string line; std::getline(lines, line);) {
    std::vector<std::string> cells;
    std::istringstream row(line);
    for (std::string cell; std::getline(row, cell, '|');) {
      // Removes the spaces around a cell: in " 12 ", the text starts at 1 and ends at 2, so 2
      // characters are kept. A cell of spaces alone becomes empty.
      const std::size_t start = cell.find_first_not_of(' ');
      cells.push_back(start == cell.npos ? "" : cell.substr(start, cell.find_last_not_of(' ') - start + 1));
    }
    // Skip the explanation and the table's head. The line starts with |, so cells[0] is empty.
    if (cells.size() != 12 || cells[1].find_first_not_of("0123456789") != cells[1].npos) continue;
    // A row's 11 columns and the empty cells[0] make 12 cells. A repeated level replaces the
    // earlier row, and stoi() or stod() throws if a cell doesn't start with a number.
    table[std::stoi(cells[1])] = {.description = cells[2],
                                  .shots = std::stoi(cells[3]),
                                  .shotsNeeded = std::stoi(cells[4]),
                                  .percentWon = std::stoi(cells[5]),
                                  .percentWonWithHardestSeed = std::stoi(cells[6]),
                                  .percentFreedByThreeShots = std::stoi(cells[7]),
                                  .shotsWhenNearlyWon = std::stod(cells[8]),
                                  .idleShotsInARow = std::stod(cells[9]),
                                  .secondsPerShot = std::stod(cells[10]),
                                  .checksum = cells[11]};
  }
  return table;
}

bool WriteTable(const Table& table) {
  std::ostringstream text;
  // Figures with a fraction are rounded to one digit, so 2.34 is read back as 2.3.
  text << ExplanationAndTableHead() << std::fixed << std::setprecision(1);
  // A description must not contain |, as ReadTable() would then count more cells and skip the row.
  for (const auto& [level, figures] : table)
    text << "| " << level << " | " << figures.description << " | " << figures.shots << " | "
         << figures.shotsNeeded << " | " << figures.percentWon << " | " << figures.percentWonWithHardestSeed
         << " | " << figures.percentFreedByThreeShots << " | " << figures.shotsWhenNearlyWon << " | "
         << figures.idleShotsInARow << " | " << figures.secondsPerShot << " | " << figures.checksum << " |\n";
  return Engine::Files::Write(tableFile, text.str());
}

Range TargetWinRate(int level) {
  // These two uses come first: their numbers lie above the bands, so they would otherwise get the
  // rates of the last one.
  if (Bot::LevelUseOf(level) == Bot::LevelUse::DailyChallenge) return dailyChallenge;
  if (Bot::LevelUseOf(level) == Bot::LevelUse::CollectionEvent) return collectionEvent;
  const auto* band =
      std::ranges::find_if(bands, [&](const Band& candidate) { return level <= candidate.lastLevel; });
  if (band == std::end(bands)) band = std::prev(std::end(bands));  // all further levels
  const int lastDigit = level % 10;
  // Checked first, as 0 would also pass the test for 2 or less below. Level 27 is in the band up
  // to 40 and ends in 7, so it gets 60 to 70. Level 130 falls to the last band and is hard, with
  // 30 to 40.
  if (lastDigit == 0) return band->hard;
  return lastDigit <= 2 ? band->oneAndTwo : lastDigit <= 6 ? band->threeToSix : band->sevenToNine;
}

// The limits themselves are allowed: 35 % and 3 shots are no faults, but 36 % is one. The
// exemptions that the explanation names, such as for levels with a boss, aren't applied here.
std::string DescribeLengthFaults(const Figures& figures) {
  std::ostringstream text;  // each fault ends with "; "
  if (figures.shots < allowedShots.least || figures.shots > allowedShots.most)
    text << "gives " << figures.shots << " shots (limit: " << RangeText(allowedShots) << "); ";
  if (figures.percentFreedByThreeShots > maxPercentFreedByThreeShots)
    text << "loses " << figures.percentFreedByThreeShots
         << " % of its bubbles in the first three shots (limit: " << maxPercentFreedByThreeShots << " %); ";
  if (figures.shotsWhenNearlyWon > maxShotsWhenNearlyWon)
    text << "needs " << figures.shotsWhenNearlyWon
         << " shots when it is nearly won (limit: " << maxShotsWhenNearlyWon << "); ";
  const std::string faults = text.str();
  // Cuts off the last "; ". Without a fault, rfind() returns npos, and the result is an empty
  // text.
  return faults.substr(0, faults.rfind("; "));
}

}  // namespace Levels
