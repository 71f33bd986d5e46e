#include "pack/islands/island.h"

#include <algorithm>
#include <map>

namespace Pack::Islands {

namespace {

constexpr int mostPets = 20, leastPetsAtOnce = 2, mostPaints = 3;
constexpr int minorLag = 2;  // minor upgrade n can be built after major upgrade n + 2
constexpr float threatSpotRadius = 0.7f;

int NumberOf(const Line& line, const std::string& word, const std::map<std::string, int>& numbers) {
  if (const auto found = numbers.find(word); found != numbers.end()) return found->second;
  std::string names;
  for (const auto& [name, number] : numbers) names += ' ' + name;
  line.Fail("unknown value \"" + word + "\", expected one of:" + names);
}

void CheckSaying(const Line& line, std::string_view moreWords = {}) {
  line.Allow({"en de", moreWords});
  if (line.Text("en").empty() || line.Text("de").empty())
    line.Fail("missing English or German text: en=\"…\" de=\"…\"");
}

void CheckPlace(const Line& line, std::string_view moreWords = {}) {
  line.Allow({"at turn drop", moreWords});
  if (!line.Has("at")) line.Fail("missing place: at=x,z");
}

/// Returns x and z from at=x,z or at=x,height,z.
Vec2 PlaceOf(const Line& line) {
  const std::vector<float> at = line.Numbers("at");
  return at.empty() ? Vec2(0) : Vec2(at.front(), at.back());
}

}  // namespace

int Speaker(const Line& says) {
  return NumberOf(says, says.Text("by", "Bollard"),
                  {{"Wick", 0}, {"Tallow", 8}, {"Purl", 9}, {"Bollard", 10}});
}

Island::Island(const Source& source, const Bundle& home) : name(source.path), bundle(home.name) {
  const Line file = Model::ReadLines(source);
  if (name.find('/') != name.npos || !home.listed)
    file.Fail("an island needs its own bundle, with this file directly in the bundle's folder");
  if (file.lines.empty() || file.lines[0].head != "island")
    file.Fail("the first line must be \"island id=…\"");
  for (const Line& line : file.lines) Read(line);
  std::stable_partition(upgrades.begin(), upgrades.end(), [](const Upgrade& one) { return one.major; });
  const auto majors = std::ranges::count(upgrades, true, &Upgrade::major);
  for (std::ptrdiff_t i = 0; i < std::ssize(upgrades); ++i) {
    Upgrade& upgrade = upgrades[std::size_t(i)];
    const auto number = upgrade.major ? i + 1 : i + 1 - majors;
    const auto awaited = upgrade.major ? number - 1 : std::min(number + minorLag, majors);
    upgrade.id = (upgrade.major ? "major" : "minor") + std::to_string(number);
    const std::string usual = awaited > 0 ? "major" + std::to_string(awaited) : "none";
    if (const std::string after = upgrade.line.Text("after", usual); after != "none") {
      const auto last = upgrades.begin() + (upgrade.major ? i : majors);
      if (std::ranges::find(upgrades.begin(), last, after, &Upgrade::id) == last)
        upgrade.line.Fail("after=" + after + " must name an earlier major");
      upgrade.dependsOn = after;
    }
  }
  id = int(head.Number("id", 0));
  draft = head.Has("draft");
  Check();
}

void Island::Read(const Line& line) {
  const std::map<std::string_view, Line*> single{
      {"island", &head},   {"sky", &sky},         {"style", &style},
      {"greets", &greets}, {"chest", &chest},     {"threats", &threats},
      {"ground", &ground}, {"scenery", &scenery}, {"far", &far}};
  if (const auto found = single.find(line.head); found != single.end()) {
    if (!found->second->head.empty()) line.Fail("duplicate line \"" + line.head + '"');
    *found->second = line;
  } else if (line.head == "paints") {
    for (const Line::Pair& pair : line.pairs) line.Colour(paints.emplace_back(pair.value));
    if (paints.size() > mostPaints)
      line.Fail("expected at most 3 colours, got " + std::to_string(paints.size()));
  } else if (line.head == "life") {
    line.Allow({"from"});
    life.push_back(line);
  } else if (line.head == "pet") {
    CheckPlace(line, "view");
    pets.push_back(line);
  } else if (line.head == "major" || line.head == "minor") {
    ReadUpgrade(line);
  } else {
    line.Fail("unknown keyword \"" + line.head + '"');
  }
}

void Island::ReadUpgrade(const Line& line) {
  // The first word may be any name, so check only what follows it.
  Line{line.head, {line.pairs.begin() + !line.Word().empty(), line.pairs.end()}, {}, line.file, line.number}
      .Allow({"at turn drop room view focus rarity paint after from"});
  Upgrade& upgrade = upgrades.emplace_back();
  upgrade.major = line.head == "major";
  upgrade.rarity = NumberOf(line, line.Text("rarity", "Common"),
                            {{"Common", 0}, {"Uncommon", 1}, {"Rare", 2}, {"Mythic", 3}});
  upgrade.paint = NumberOf(line, line.Text("paint", "no"), {{"no", -1}, {"0", 0}, {"1", 1}, {"2", 2}});
  upgrade.line = line;
  upgrade.line.lines.clear();
  if (!line.Has("at")) line.Fail("missing place: at=x,z");
  for (const Line& below : line.lines) {
    if (below.head == "board") {
      CheckSaying(upgrade.board = below);
    } else if (below.head == "icon") {
      (upgrade.icon = below).Allow({"with turn focus sprite"});
    } else if (below.head == "says") {
      if (!upgrade.major) below.Fail("only a major can have a line \"says\"");
      CheckSaying(upgrade.says = below, "by");
      Speaker(below);
    } else {
      if (below.head == "pet") CheckPlace(below, "view"), ++upgrade.pets;
      upgrade.line.lines.push_back(below);
    }
  }
}

void Island::Check() const {
  head.Allow({"id pets next distance turn draft"});
  if (id < 1) head.Fail("missing id of the island, such as id=8");
  for (const auto& [word, line] :
       {std::pair{"sky", &sky}, {"ground", &ground}, {"chest", &chest}, {"threats", &threats}})
    if (line->head.empty()) head.Fail(std::string("missing line \"") + word + '"');
  sky.Allow({"top middle horizon dawn"});
  CheckPlace(threats, "r");
  const auto checkIsFree = [this](const Line& place, float radius) {
    for (const Upgrade& upgrade : upgrades)
      if (glm::distance(PlaceOf(place), PlaceOf(upgrade.line)) < radius)
        upgrade.line.Fail("too close to the place of a threat: " + place.head + " at=" + place.Text("at"));
  };
  checkIsFree(threats, threats.Number("r", threatRoom));
  for (const Line& place : threats.lines) {
    if (place.head != "berth" && place.head != "spot")
      place.Fail("expected berth or spot, got \"" + place.head + '"');
    CheckPlace(place);
    if (place.head == "spot") checkIsFree(place, threatSpotRadius);
  }
  if (!chest.Has("at")) chest.Fail("missing place: at=x,z");
  if (!greets.head.empty()) CheckSaying(greets, "by");

  for (const Upgrade& upgrade : upgrades)
    if (upgrade.paint >= int(paints.size()))
      upgrade.line.Fail("no colour for paint=" + upgrade.line.Text("paint") + " in the line \"paints\"");

  int places = int(pets.size());
  for (const Upgrade& upgrade : upgrades) places += upgrade.pets;
  if (places != int(head.Number("pets", 0)))
    head.Fail("pets=" + head.Text("pets") + ", but there are " + std::to_string(places) + " places for pets");
  if (places > mostPets || int(pets.size()) < leastPetsAtOnce)
    head.Fail("an island can have at most 20 places for pets, and needs at least 2 from the start");

  if (draft) return;
  if (std::ranges::count(threats.lines, "berth", &Line::head) != 1)
    threats.Fail("expected exactly one \"berth at=x,z turn=…\" below this line");
  for (const Upgrade& upgrade : upgrades) {
    if (upgrade.board.head.empty()) upgrade.line.Fail("missing text for the order board: board en=… de=…");
    if (upgrade.major && upgrade.says.head.empty())
      upgrade.line.Fail("missing speech after this major: says by=… en=… de=…");
  }
}

}  // namespace Pack::Islands
