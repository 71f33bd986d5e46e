// A rack as text, for logs and tests.
#pragma once
#include <string>

namespace QIV::Gameplay {
class GameplayService;
}

namespace QIV::Debug {

/// Returns the fields of a row, separated by blanks: "." for an empty field, 1 to 6 for the BubbleColor of a
/// plain bubble, "t137" for any other bubble of type 137, "+" if a larger bubble covers it.
std::string DrawRow(Gameplay::GameplayService& level, int row);
/// Returns all rows down to the lowest bubble, one per line.
std::string DrawRack(Gameplay::GameplayService& level);

}  // namespace QIV::Debug
