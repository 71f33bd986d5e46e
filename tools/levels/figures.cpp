#include "levels/figures.h"

#include <iomanip>
#include <sstream>
#include <vector>

#include "bot/level_use.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"

namespace Levels {

static constexpr std::string_view head =
    "# How hard the levels are\n"
    "Written by `./dev levels`: a robot that takes what it can see, swaps and uses the charge bar has played "
    "each level 200 times. Half of "
    "the games needed no more shots than stand under \"needed\". It should win more than 95 % up to level "
    "10, "
    "80 to 90 % up to level 40, 55 to 75 % after that, 35 to 50 % of the hard levels 20, 30, 40 …, 85 to 95 "
    "% "
    "in daily challenges (from 1001), and 70 to 90 % in collection events (from 2001), with their "
    "collectibles.\n\n"
    "| level | idea | shots | needed | won % | hardest seed % | turn s | file |\n"
    "|--:|:--|--:|--:|--:|--:|--:|:--|\n";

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
    if (cells.size() != 9 || cells[1].find_first_not_of("0123456789") != cells[1].npos) continue;
    table[std::stoi(cells[1])] = {.idea = cells[2],
                                  .shots = std::stoi(cells[3]),
                                  .needed = std::stoi(cells[4]),
                                  .won = std::stoi(cells[5]),
                                  .hardestSeed = std::stoi(cells[6]),
                                  .turn = std::stod(cells[7]),
                                  .sum = cells[8]};
  }
  return table;
}

bool WriteTable(const Table& table) {
  std::ostringstream text;
  text << head << std::fixed << std::setprecision(1);
  for (const auto& [level, f] : table)
    text << "| " << level << " | " << f.idea << " | " << f.shots << " | " << f.needed << " | " << f.won
         << " | " << f.hardestSeed << " | " << f.turn << " | " << f.sum << " |\n";
  return Engine::Files::Write(tableFile, text.str());
}

Aim AimOf(int level) {
  if (Bot::UseOf(level) == Bot::Use::DailyChallenge) return {85, 95};  // one loss ends a challenge
  if (Bot::UseOf(level) == Bot::Use::CollectionEvent) return {70, 90};
  if (level <= 10) return {95, 100};
  if (level % 10 == 0) return {35, 50};
  return level <= 40 ? Aim{80, 90} : Aim{55, 75};
}

}  // namespace Levels
