#include "pack/pets/pet_look.h"

#include <stdexcept>

#include "engine/describe/tree.h"

namespace Pack::Pets {

namespace {

// Later blocks paint over earlier ones.
constexpr std::string_view bodyBlocks = "head body eyes muzzle ears tail horns beard front fleece coat";
constexpr std::string_view dressBlocks = "token wears hat light";
constexpr std::string_view placeBlocks = "top ear chest paw over";
constexpr int leastDifferences = 3;  // between two pets of one kind

std::string Written(Model::Vec3 point) {
  return std::to_string(point.x) + ',' + std::to_string(point.y) + ',' + std::to_string(point.z);
}

/// Returns a group with the part's lines, placed at the point `at`, and with the settings of `place`.
Line Placed(const Line& part, const Line& place, Model::Vec3 at) {
  Line group{"group", {{"at", Written(at)}}, part.lines, part.file, part.number};
  group.pairs.insert(group.pairs.end(), place.pairs.begin(), place.pairs.end());
  return group;
}

bool HasLumps(const Line& skin) { return skin.Find("ball") || skin.Find("limb"); }

std::string WordsOf(const Look& look, std::string_view keys) {
  std::string all;
  Engine::ForEachWord(keys, [&](std::string_view key) { all += look.Word(key) + '/'; });
  return all;
}

}  // namespace

Parts::Parts(const Bundle& bundle) {
  for (const Source& source : bundle.sources)
    if (source.file.ends_with(".parts"))
      for (Line& block : Model::ReadLines(source).lines) {
        if (const Line* first = blocks.Find(block.head))
          block.Fail("duplicate \"" + block.head + "\", already defined in " + first->Place());
        blocks.lines.push_back(std::move(block));
      }
}

const Line& Parts::Block(std::string_view name) const {
  const Line* block = blocks.Find(name);
  if (!block) throw std::runtime_error("missing block \"" + std::string(name) + "\" in the .parts files");
  return *block;
}

const Line& Parts::Part(std::string_view block, std::string_view name, const Line& user) const {
  const Line& all = Block(block);
  if (const Line* part = all.Find(name)) return *part;
  std::string choices;
  for (const Line& part : all.lines) choices += (choices.empty() ? "" : ", ") + part.head;
  const bool few = all.lines.size() <= 12;
  const std::string kind(block == "colours" ? "colour" : block);
  user.Fail("unknown " + kind + " \"" + std::string(name) + "\"; the choices are in " + all.Place() +
            (few ? ": " + choices : ""));
}

Look::Look(const Line& line, const Facts& facts, const Parts& parts)
    : line(line), facts(facts), parts(parts), words(line) {
  const Line& every = parts.Block("every");
  std::string roles;
  for (const Line::Pair& role : every.pairs) roles += role.key + ' ';
  line.Allow({bodyBlocks, dressBlocks, placeBlocks, roles});

  const Line& kind = parts.Part("kind", facts.kind, facts.line);
  const Line& rarity = parts.Part("rarity", facts.rarity, facts.line);
  const Line& breed = parts.Part("breed", facts.kind + facts.rarity, facts.line);
  TakeWords(breed);
  TakeWords(rarity);
  TakeWords(parts.Part("family", facts.island, facts.line));
  const auto choose = [&](std::string_view block) {
    Engine::ForEachWord(words.Text(block, kind.Text(block)), [&](std::string_view name) {
      if (name != "none") chosen.emplace_back(block, &parts.Part(block, name, line));
    });
  };
  chosen = {{"every", &every}, {"kind", &kind}};
  Engine::ForEachWord(bodyBlocks, choose);
  chosen.emplace_back("breed", &breed);
  Engine::ForEachWord(dressBlocks, choose);
  for (auto part = chosen.rbegin(); part != chosen.rend(); ++part) TakeWords(*part->second);

  for (const char* needed : {"head", "body", "eyes", "ears"})
    if (!Part(needed)) line.Fail(line.head + " needs " + needed + "=…");
  for (const Line::Pair& role : every.pairs) parts.Part("colours", Colour(role.key), line);
}

const Line* Look::Part(std::string_view block) const {
  for (const auto& [name, part] : chosen)
    if (name == block) return part;
  return nullptr;
}

std::string Look::Colour(std::string_view role) const {
  const Line& every = parts.Block("every");
  std::string name(role);
  for (std::size_t steps = 0; every.Has(name); ++steps) {
    if (steps > every.pairs.size()) line.Fail("the colour " + std::string(role) + " refers to itself");
    name = Word(name);
  }
  return name;
}

Model::Vec3 Look::HatPlace() const {
  return parts.Part("places", "hat", line).Vector("at", {}) + Model::Vec3(0, Number("lift", 0), 0);
}
Model::Vec3 Look::HandPlace() const { return parts.Part("places", "light", line).Vector("at", {}); }

void Look::AddPart(const Line& part, Line& skins, Line& pieces) const {
  for (const Line& below : part.lines) {
    const auto skin = std::ranges::find(skins.lines, below.head, &Line::head);
    if (skin == skins.lines.end())
      pieces.lines.push_back(below);
    else
      skin->lines.insert(skin->lines.end(), below.lines.begin(), below.lines.end());
  }
}

Line Look::Model() const {
  Line model{"group", {}, {}, line.file, line.number}, skins = parts.Block("skins");
  for (const Line::Pair& role : parts.Block("every").pairs)
    model.pairs.push_back({role.key, Colour(role.key)});
  for (const auto& [block, part] : chosen) {
    if (block == "hat" || block == "light")
      model.lines.push_back(
          Placed(*part, parts.Part("places", block, line), block == "hat" ? HatPlace() : HandPlace()));
    else
      AddPart(*part, skins, model);
  }
  Engine::ForEachWord(placeBlocks, [&](std::string_view name) {
    if (Word(name).empty()) return;
    const Line& place = parts.Part("places", name, line);
    const float lift = place.Text("bone") == "Hat" ? Number("lift", 0) : 0;
    model.lines.push_back(Placed(parts.Part("trinket", Word(name), line), place,
                                 place.Vector("at", {}) + Model::Vec3(0, lift, 0)));
  });
  for (Line& skin : skins.lines) {
    skin.head = "clay";
    if (HasLumps(skin)) model.lines.push_back(std::move(skin));
  }
  return model;
}

void CheckLooksDiffer(const std::vector<Look>& looks, Mistakes& mistakes) {
  const std::string worn = std::string(dressBlocks) + ' ' + std::string(placeBlocks);
  std::vector<std::vector<std::string>> traits;
  for (const Look& look : looks)
    traits.push_back({look.Word("head"), look.Word("body"), look.Word("eyes"), look.Word("ears"),
                      look.Word("coat"), WordsOf(look, worn)});
  for (std::size_t i = 0; i < looks.size(); ++i)
    for (std::size_t k = 0; k < i; ++k) {
      const Facts &one = looks[i].GetFacts(), &other = looks[k].GetFacts();
      const auto tell = [&](const std::string& what) {
        const Line& line = looks[i].OwnLine();
        mistakes.Add(line.Place() + ": " + line.head + " and " + looks[k].OwnLine().head + what);
      };
      int differences = 0;
      for (std::size_t t = 0; t < traits[i].size(); ++t) differences += traits[i][t] != traits[k][t];
      if (one.kind == other.kind && differences < leastDifferences)
        tell(" must differ in at least three of these: head, body, eyes, ears, coat and what they wear");
      else if (one.island == other.island && traits[i][0] == traits[k][0] && traits[i][1] == traits[k][1])
        tell(" are from the same island, so they need different heads or bodies");
    }
}

}  // namespace Pack::Pets
