// A rack as text, for logs and tests.
#pragma once
#include <string>

namespace QIV::Gameplay {
class GameplayService;
}

namespace QIV::Debug {

/// The fields of a row, with blanks between: "." is empty, 1 to 6 a plain bubble by its BubbleColor, "t137"
/// any other by its type, "+" what a larger bubble covers.
std::string DrawRow(Gameplay::GameplayService& level, int row);
/// All rows down to the lowest bubble, a line each.
std::string DrawRack(Gameplay::GameplayService& level);

}  // namespace QIV::Debug
