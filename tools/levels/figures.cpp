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
  Aim oneAndTwo, threeToSix, sevenToNine, hard;
};
constexpr Band bands[] = {{10, {90, 100}, {90, 100}, {80, 90}, {70, 80}},
                          {20, {85, 95}, {75, 85}, {65, 75}, {45, 55}},
                          {40, {80, 90}, {70, 80}, {60, 70}, {40, 50}},
                          {70, {75, 85}, {60, 70}, {50, 60}, {35, 45}},
                          {100, {70, 80}, {55, 65}, {45, 55}, {30, 40}}};
constexpr Aim dailyChallenge{85, 95};  // easy, as the first lost level ends the challenge
constexpr Aim collectionEvent{70, 85};

constexpr int mostGoneEarly = 35;  // limit for Figures::goneEarly, in percent
constexpr double longestEnding = 3;

std::string Text(const Aim& aim) { return std::to_string(aim.least) + " to " + std::to_string(aim.most); }

std::string Head() {
  std::string text =
      "# How hard the levels are\n"
      "Written by `./dev levels`: a robot that aims like a casual player has played each level 200 times. "
      "It swaps bubbles and uses the charge bar. But its aim is off by about a degree, it sometimes "
      "overlooks a shot through a narrow gap, and one shot in ten is only the second best. With the number "
      "of shots under \"needed\", it wins half of the games. With the number that the level gives, it should "
      "win the percentage in this table, which depends on the last digit of the level's number:\n\n"
      "| levels | …1, …2 | …3 to …6 | …7 to …9 | …0 (hard) |\n|--:|:--|:--|:--|:--|\n";
  int first = 1;
  for (const Band& band : bands) {
    text += "| " + std::to_string(first) + " to " + std::to_string(band.lastLevel);
    for (const Aim& aim : {band.oneAndTwo, band.threeToSix, band.sevenToNine, band.hard})
      text += " | " + Text(aim);
    text += " |\n";
    first = band.lastLevel + 1;
  }
  return text + "\nIn levels of daily challenges (from 1001), it should win " + Text(dailyChallenge) +
         " %, and in levels of collection events (from 2001) " + Text(collectionEvent) +
         " %.\n\nA level should be neither too short nor slow to end. It gives " + Text(shotsOfALevel) +
         " shots, and the first three free at most " + std::to_string(mostGoneEarly) +
         " % of its bubbles (\"gone early\"). When only a quarter of the animals or three fields of the top "
         "row are left, the robot should need at most " +
         std::to_string(static_cast<int>(longestEnding)) +
         " more shots (\"ending\"). Levels with a boss are exempt from these limits, and one level in " +
         std::to_string(levelsForOneCleverShot) +
         " may exceed them to reward a clever shot. \"idle\" is the longest series of shots "
         "that free nothing: the shorter, the better.\n\n"
         "| level | idea | shots | needed | won % | hardest seed % | gone early % | ending | idle | turn s "
         "| file |\n"
         "|--:|:--|--:|--:|--:|--:|--:|--:|--:|--:|:--|\n";
}
}  // namespace

std::string Figures::SumOf(std::string_view file) {
  return Engine::Crypto::Hex(Engine::Crypto::Md5(file)).substr(0, 8);
}

Table ReadTable() {
  Table table;
  std::istringstream lines(Engine::Files::Read(tableFile).value_or(""));
  for (std::string line; std::getline(lines, line);) {
    std::vector<std::string> cells;
    std::istringstream row(line);
    for (std::string cell; std::getline(row, cell, '|');) {
      const std::size_t first = cell.find_first_not_of(' ');
      cells.push_back(first == cell.npos ? "" : cell.substr(first, cell.find_last_not_of(' ') - first + 1));
    }
    if (cells.size() != 12 || cells[1].find_first_not_of("0123456789") != cells[1].npos) continue;
    table[std::stoi(cells[1])] = {.idea = cells[2],
                                  .shots = std::stoi(cells[3]),
                                  .needed = std::stoi(cells[4]),
                                  .won = std::stoi(cells[5]),
                                  .hardestSeed = std::stoi(cells[6]),
                                  .goneEarly = std::stoi(cells[7]),
                                  .ending = std::stod(cells[8]),
                                  .idle = std::stod(cells[9]),
                                  .turn = std::stod(cells[10]),
                                  .sum = cells[11]};
  }
  return table;
}

bool WriteTable(const Table& table) {
  std::ostringstream text;
  text << Head() << std::fixed << std::setprecision(1);
  for (const auto& [level, f] : table)
    text << "| " << level << " | " << f.idea << " | " << f.shots << " | " << f.needed << " | " << f.won
         << " | " << f.hardestSeed << " | " << f.goneEarly << " | " << f.ending << " | " << f.idle << " | "
         << f.turn << " | " << f.sum << " |\n";
  return Engine::Files::Write(tableFile, text.str());
}

Aim AimOf(int level) {
  if (Bot::UseOf(level) == Bot::Use::DailyChallenge) return dailyChallenge;
  if (Bot::UseOf(level) == Bot::Use::CollectionEvent) return collectionEvent;
  const auto* band = std::ranges::find_if(bands, [&](const Band& b) { return level <= b.lastLevel; });
  if (band == std::end(bands)) band = std::prev(std::end(bands));
  const int digit = level % 10;
  if (digit == 0) return band->hard;
  return digit <= 2 ? band->oneAndTwo : digit <= 6 ? band->threeToSix : band->sevenToNine;
}

std::string LengthFault(const Figures& figures) {
  std::ostringstream text;
  if (figures.shots < shotsOfALevel.least || figures.shots > shotsOfALevel.most)
    text << " gives " << figures.shots << " shots (limit: " << Text(shotsOfALevel) << ");";
  if (figures.goneEarly > mostGoneEarly)
    text << " loses " << figures.goneEarly
         << " % of its bubbles in the first three shots (limit: " << mostGoneEarly << " %);";
  if (figures.ending > longestEnding)
    text << " needs " << figures.ending << " shots when it is nearly won (limit: " << longestEnding << ");";
  std::string faults = text.str();
  if (!faults.empty()) faults.pop_back();
  return faults;
}

}  // namespace Levels
