// Reads and checks the file that describes an island. content/README.md explains how to write such a file.
#pragma once
#include "pack/model/line.h"

namespace Pack::Islands {

using Model::TextLine, Model::Mat4, Model::Vec2, Model::Vec3, Model::Vec4;

struct Upgrade {
  static constexpr int notRecolourable = -1;  // value of `paintIndex` if players can't choose a colour

  std::string id, dependsOn;  // "major3", "major2"
  bool isMajor = true;
  int rarity = 0;
  int paintIndex = notRecolourable;  // the colour that a new upgrade has, an index of Island::paints
  TextLine line;                     // its child lines describe the upgrade's model, and places for pets
  /// Optional lines of the upgrade. The `head` of a missing line is empty.
  TextLine board, says;
  TextLine icon;
  int pets = 0;

  bool IsRecolourable() const { return paintIndex != notRecolourable; }
};

struct Island {
  /// The least distance between upgrades and threats. An island can change it with r= in its `threats` line.
  static constexpr float threatRoom = 1.6f;

  /// Throws "file:line: what is wrong".
  Island(const Source& source, const Bundle& bundle);

  std::string name, bundle;  // "KettleCove", "island_ftux"
  int id = 0;
  bool isDraft = false;  // looks and terms may be missing
  TextLine firstLine, sky, style, greets, chest;
  TextLine threatPlaces;  // the line `threats`; its child lines set more places
  TextLine ground, scenery, far;
  std::vector<TextLine> life, pets;
  std::vector<std::string> paints;  // "#e25674"
  std::vector<Upgrade> upgrades;    // majors, then minors

 private:
  void ReadLine(const TextLine& line);
  void ReadUpgrade(const TextLine& line);
  void NumberUpgrades();
  void Check() const;
  void CheckThreats() const;
  void CheckHasNoUpgrade(const TextLine& place, float radius) const;
  void CheckPetPlaces() const;
  void CheckIsComplete() const;
};

/// The number of the talking head who says the line.
int SpeakerNumber(const TextLine& says);

}  // namespace Pack::Islands
