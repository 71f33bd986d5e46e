#include "pack/islands/island.h"

#include <algorithm>
#include <map>

namespace Pack::Islands {

namespace {

constexpr int maxPets = 20, minPetsFromStart = 2, maxPaints = 3;
constexpr float threatSpotRadius = 0.7f;

/// Returns the number that stands for this word. The line is for errors.
int NumberOf(const TextLine& line, const std::string& word, const std::map<std::string, int>& numbers) {
  if (const auto found = numbers.find(word); found != numbers.end()) return found->second;
  std::string names;
  for (const auto& [name, number] : numbers) names += ' ' + name;
  line.Fail("unknown value \"" + word + "\", expected one of:" + names);
}

/// Checks that the line has a text in both languages, and only the keywords of a speech and `moreKeywords`.
void CheckSpeech(const TextLine& line, std::string_view moreKeywords = {}) {
  line.AllowOnly({"en de", moreKeywords});
  if (line.Text("en").empty() || line.Text("de").empty())
    line.Fail("missing English or German text: en=\"…\" de=\"…\"");
}

/// Checks that the line has a place, and only the keywords of a place and `moreKeywords`.
void CheckPosition(const TextLine& line, std::string_view moreKeywords = {}) {
  line.AllowOnly({"at turn drop", moreKeywords});
  if (!line.Has("at")) line.Fail("missing place: at=x,z");
}

/// Returns x and z from at=x,z or at=x,height,z.
Vec2 PositionOf(const TextLine& line) {
  const std::vector<float> at = line.Numbers("at");
  return at.empty() ? Vec2(0) : Vec2(at.front(), at.back());
}

/// Returns the major that must be built before an upgrade, unless after= names another one. "none" if there
/// is no earlier major.
std::string UsualRequiredMajor(bool isMajor, std::size_t number,
                               const std::vector<std::string>& earlierMajors) {
  if (earlierMajors.empty()) return "none";
  if (isMajor) return earlierMajors.back();
  // Minor 1 needs major 3, minor 2 needs major 4, and so on up to the last major.
  const std::size_t majorNumber = std::min(number + 2, earlierMajors.size());
  return earlierMajors[majorNumber - 1];
}

/// Checks the keywords of a `major` or `minor` line. The line can begin with a name, which is only a note for
/// the island's authors.
void CheckUpgradeKeywords(const TextLine& line) {
  TextLine withoutName = line;
  const bool hasName = !line.FirstWord().empty();
  if (hasName) withoutName.pairs.erase(withoutName.pairs.begin());
  withoutName.AllowOnly({"at turn drop room view focus rarity paint after from"});
}

/// Stores a line below a `major` or `minor` line. The upgrade's texts and its icon have fields of their own.
/// All other lines become children of Upgrade::line: they describe the model, and places for pets.
void StoreLineBelowUpgrade(const TextLine& line, Upgrade& upgrade) {
  if (line.head == "board") {  // the text on the order board, where players buy upgrades
    CheckSpeech(line);
    upgrade.board = line;
  } else if (line.head == "icon") {
    line.AllowOnly({"with turn focus sprite"});
    upgrade.icon = line;
  } else if (line.head == "says") {  // what a character says when the upgrade is built
    if (!upgrade.isMajor) line.Fail("only a major can have a line \"says\"");
    CheckSpeech(line, /*moreKeywords=*/"by");
    SpeakerNumber(line);  // throws if nobody has this name
    upgrade.says = line;
  } else {
    if (line.head == "pet") {
      CheckPosition(line, /*moreKeywords=*/"view");
      ++upgrade.pets;
    }
    upgrade.line.children.push_back(line);
  }
}

/// Checks that the upgrade has a text on the order board, where players buy it. After a major, which is a
/// large upgrade, a character also makes a speech.
void CheckHasTexts(const Upgrade& upgrade) {
  const bool hasBoardText = !upgrade.board.head.empty(), hasSpeech = !upgrade.says.head.empty();
  if (!hasBoardText) upgrade.line.Fail("missing text for the order board: board en=… de=…");
  if (upgrade.isMajor && !hasSpeech)
    upgrade.line.Fail("missing speech after this major: says by=… en=… de=…");
}

}  // namespace

int SpeakerNumber(const TextLine& says) {
  return NumberOf(says, says.Text("by", "Bollard"),
                  {{"Wick", 0}, {"Tallow", 8}, {"Purl", 9}, {"Bollard", 10}});
}

Island::Island(const Source& source, const Bundle& home) : name(source.path), bundle(home.name) {
  const TextLine file = Model::ReadLines(source);
  const bool isInSubfolder = name.find('/') != name.npos;
  const bool isSharedBundle = !home.isInAssetBundlesList;  // such as "game"
  if (isInSubfolder || isSharedBundle)
    file.Fail("an island needs its own bundle, with this file directly in the bundle's folder");
  if (file.children.empty() || file.children[0].head != "island")
    file.Fail("the first line must be \"island id=…\"");
  for (const TextLine& line : file.children) ReadLine(line);  // stores the line "island" in `firstLine`
  // Put the majors before the minors.
  std::stable_partition(upgrades.begin(), upgrades.end(),
                        [](const Upgrade& upgrade) { return upgrade.isMajor; });
  NumberUpgrades();
  id = int(firstLine.Number("id", 0));
  isDraft = firstLine.Has("draft");
  Check();
}

/// Sets the id of each upgrade, such as "minor2", and the major that must be built before it. The majors must
/// already come before the minors in `upgrades`.
void Island::NumberUpgrades() {
  std::vector<std::string> earlierMajors;
  std::size_t minorCount = 0;
  for (Upgrade& upgrade : upgrades) {
    if (!upgrade.isMajor) ++minorCount;
    const std::size_t number = upgrade.isMajor ? earlierMajors.size() + 1 : minorCount;
    upgrade.id = (upgrade.isMajor ? "major" : "minor") + std::to_string(number);
    const std::string usualMajor = UsualRequiredMajor(upgrade.isMajor, number, earlierMajors),
                      requiredMajor = upgrade.line.Text("after", usualMajor);
    if (requiredMajor != "none") {
      if (std::ranges::count(earlierMajors, requiredMajor) == 0)
        upgrade.line.Fail("after=" + requiredMajor + " must name an earlier major");
      upgrade.dependsOn = requiredMajor;
    }
    if (upgrade.isMajor) earlierMajors.push_back(upgrade.id);
  }
}

/// Stores a line of the file in the field for its keyword. Fails if the line is wrong.
void Island::ReadLine(const TextLine& line) {
  const std::map<std::string_view, TextLine*> singleLines{
      {"island", &firstLine}, {"sky", &sky},         {"style", &style},
      {"greets", &greets},    {"chest", &chest},     {"threats", &threatPlaces},
      {"ground", &ground},    {"scenery", &scenery}, {"far", &far}};
  if (const auto found = singleLines.find(line.head); found != singleLines.end()) {
    if (!found->second->head.empty()) line.Fail("duplicate line \"" + line.head + '"');
    *found->second = line;
  } else if (line.head == "paints") {
    for (const TextLine::Pair& pair : line.pairs) {
      line.Colour(pair.value);  // throws if the value is no colour
      paints.push_back(pair.value);
    }
    if (paints.size() > maxPaints)
      line.Fail("expected at most 3 colours, got " + std::to_string(paints.size()));
  } else if (line.head == "life") {
    line.AllowOnly({"from"});
    life.push_back(line);
  } else if (line.head == "pet") {
    CheckPosition(line, /*moreKeywords=*/"view");
    pets.push_back(line);
  } else if (line.head == "major" || line.head == "minor") {
    ReadUpgrade(line);
  } else {
    line.Fail("unknown keyword \"" + line.head + '"');
  }
}

/// Reads a `major` or `minor` line, and the lines below it.
void Island::ReadUpgrade(const TextLine& line) {
  CheckUpgradeKeywords(line);
  Upgrade& upgrade = upgrades.emplace_back();
  upgrade.isMajor = line.head == "major";
  upgrade.rarity = NumberOf(line, line.Text("rarity", "Common"),
                            {{"Common", 0}, {"Uncommon", 1}, {"Rare", 2}, {"Mythic", 3}});
  // With paint=0, players can recolour the upgrade. It starts with the first colour of the line `paints`.
  upgrade.paintIndex = NumberOf(line, line.Text("paint", "no"),
                                {{"no", Upgrade::notRecolourable}, {"0", 0}, {"1", 1}, {"2", 2}});
  if (!line.Has("at")) line.Fail("missing place: at=x,z");
  upgrade.line = TextLine{line.head, line.pairs, /*children=*/{}, line.file, line.number};
  for (const TextLine& child : line.children) StoreLineBelowUpgrade(child, upgrade);
}

/// Checks the whole island, after all of its lines were read.
void Island::Check() const {
  firstLine.AllowOnly({"id pets next distance turn draft"});
  if (id < 1) firstLine.Fail("missing id of the island, such as id=8");
  for (const auto& [word, line] :
       {std::pair{"sky", &sky}, {"ground", &ground}, {"chest", &chest}, {"threats", &threatPlaces}})
    if (line->head.empty()) firstLine.Fail(std::string("missing line \"") + word + '"');
  sky.AllowOnly({"top middle horizon dawn"});
  CheckThreats();
  if (!chest.Has("at")) chest.Fail("missing place: at=x,z");
  // The speech when the player arrives on the island. by= names the speaker.
  if (!greets.head.empty()) CheckSpeech(greets, /*moreKeywords=*/"by");

  for (const Upgrade& upgrade : upgrades)
    if (upgrade.paintIndex >= int(paints.size()))
      upgrade.line.Fail("no colour for paint=" + upgrade.line.Text("paint") + " in the line \"paints\"");
  CheckPetPlaces();
  if (!isDraft) CheckIsComplete();
}

/// Checks the places where threats appear, and that no upgrade is in their way. The line `threats` itself
/// sets a round patch for several threats. Each line below it sets one more place: a `spot` for a single
/// threat, or a `berth` for a ship or kraken, on the rim of the island.
void Island::CheckThreats() const {
  CheckPosition(threatPlaces, /*moreKeywords=*/"r");
  CheckHasNoUpgrade(threatPlaces, threatPlaces.Number("r", threatRoom));
  for (const TextLine& place : threatPlaces.children) {
    if (place.head != "berth" && place.head != "spot")
      place.Fail("expected berth or spot, got \"" + place.head + '"');
    CheckPosition(place);
    if (place.head == "spot") CheckHasNoUpgrade(place, threatSpotRadius);
  }
}

/// Checks that no upgrade is within this radius around the place of a threat.
void Island::CheckHasNoUpgrade(const TextLine& place, float radius) const {
  for (const Upgrade& upgrade : upgrades)
    if (glm::distance(PositionOf(place), PositionOf(upgrade.line)) < radius)
      upgrade.line.Fail("too close to the place of a threat: " + place.head + " at=" + place.Text("at"));
}

/// Checks that the island has as many places for pets as it says in pets=, and that this number is possible.
void Island::CheckPetPlaces() const {
  int places = int(pets.size());
  for (const Upgrade& upgrade : upgrades) places += upgrade.pets;
  if (places != int(firstLine.Number("pets", 0)))
    firstLine.Fail("pets=" + firstLine.Text("pets") + ", but there are " + std::to_string(places) +
                   " places for pets");
  if (places > maxPets || int(pets.size()) < minPetsFromStart)
    firstLine.Fail("an island can have at most 20 places for pets, and needs at least 2 from the start");
}

/// Checks that a finished island has all that it needs. Not called while the island is a draft.
void Island::CheckIsComplete() const {
  // The place of a ship or kraken that threatens the island.
  const auto berthCount = std::ranges::count(threatPlaces.children, "berth", &TextLine::head);
  if (berthCount != 1) threatPlaces.Fail("expected exactly one \"berth at=x,z turn=…\" below this line");
  for (const Upgrade& upgrade : upgrades) CheckHasTexts(upgrade);
}

}  // namespace Pack::Islands
