// What the player could spend coins on now, whatever the balance. Nothing here changes the game.
#pragma once
#include <string>
#include <vector>

namespace QIV::Debug::Wares {

struct Item {
  std::string name;  // of the object that shows it on the order board or in the pet shop
  int price = 0;
  int level = 0;  // from which a pet is for sale
};
inline constexpr std::string_view nextIsland = "NextIsland";

/// The lines of the current island's order board, from the top.
std::vector<Item> OrderBoardItems();
/// The pets that the shop would sell on the current island, in the order of its pages.
std::vector<Item> PetsForSale();
/// Counts the pets that the player lacks, including those that the shop only sells later.
int CountMissingPets();

}  // namespace QIV::Debug::Wares
