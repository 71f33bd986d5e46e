// Chooses a pet's parts and colours by its line in looks.pets, its kind, its rarity and its family.
#pragma once
#include <map>

#include "pack/model/line.h"

namespace Pack::Pets {

using Model::TextLine;

/// Reads the .parts files of a bundle.
class Parts {
 public:
  explicit Parts(const Bundle& bundle);

  /// Returns a block of the .parts files, such as "ears". Throws if it is missing.
  const TextLine& Block(std::string_view name) const;
  /// Returns a part that the line `user` asks for. If it doesn't exist, throws an error that names this line.
  const TextLine& Part(std::string_view block, std::string_view name, const TextLine& user) const;

 private:
  TextLine blocks;
};

/// A pet's line in the table of all pets.
struct TableEntry {
  std::string kind, rarity, island;
  TextLine line;
};

class Look {
 public:
  Look(const TextLine& line, const TableEntry& tableEntry, const Parts& parts);

  const TextLine& OwnLine() const { return line; }
  const TableEntry& GetTableEntry() const { return tableEntry; }
  /// Returns one of the pet's settings. Looks for it in this order: the pet's own line, breed, rarity,
  /// family, parts, kind, and the line `every`.
  std::string Setting(std::string_view key) const { return settings.Text(key); }
  float Number(std::string_view key, float otherwise) const { return settings.Number(key, otherwise); }
  /// Returns the pet's "ears", "tail" or another part. Returns null if it has no such part.
  const TextLine* Part(std::string_view block) const;
  /// The colour that a role such as "fur" stands for.
  std::string Colour(std::string_view role) const;

  /// Returns the pet as a group of lines for Model::Builder. The group's settings are the pet's colours.
  TextLine ModelLines() const;
  /// Where the standard pet has its hand. Figure::FromStandardPet() tells where it is on this pet.
  Model::Vec3 HandPlace() const;

 private:
  void AddSettings(const TextLine& from) {
    settings.pairs.insert(settings.pairs.end(), from.pairs.begin(), from.pairs.end());
  }
  /// Returns the names that parts use for the pet's colours, with their usual colours, such as fur=cream.
  const std::vector<TextLine::Pair>& ColourRoles() const { return parts.Block("every").pairs; }
  bool IsColourRole(std::string_view name) const;
  TextLine PlaceThing(const TextLine& thing, std::string_view placeName) const;
  bool IsClayOfSkin(const TextLine& partLine) const;
  void AddParts(TextLine& model) const;
  void AddTrinkets(TextLine& model) const;
  void AddSkins(TextLine& model) const;
  TextLine CollectClay(const TextLine& skin) const;

  const TextLine& line;
  const TableEntry& tableEntry;
  const Parts& parts;
  TextLine settings;
  struct ChosenPart {
    std::string block;     // such as "ears"
    const TextLine* part;  // the pet's choice from this block, such as "pointed"

    /// Whether this is a thing, and not a part of the pet's body.
    bool IsWornOrHeld() const { return block == "hat" || block == "light"; }
  };
  std::vector<ChosenPart> chosenParts;  // in the order of painting
};

/// Adds a mistake for each pair of pets that look too much alike.
void CheckLooksDiffer(const std::vector<Look>& looks, Mistakes& mistakes);

}  // namespace Pack::Pets
