#include "pack/pets/pet_look.h"

#include <stdexcept>

#include "engine/describe/tree.h"

namespace Pack::Pets {

namespace {

// Later blocks paint over earlier ones.
constexpr std::string_view bodyBlocks = "head body eyes muzzle ears tail horns beard front fleece coat";
constexpr std::string_view clothingBlocks = "token wears hat light";
constexpr std::string_view trinketPlaces = "top ear chest paw over";  // as in ear=flower
constexpr int minDifferences = 3;                                     // between two pets of one kind

std::string PointText(Model::Vec3 point) {
  return std::to_string(point.x) + ',' + std::to_string(point.y) + ',' + std::to_string(point.z);
}

bool HasLumps(const TextLine& clay) { return clay.FindChild("ball") || clay.FindChild("limb"); }

/// Returns several of the pet's settings in one text, to compare them.
std::string SettingsOf(const Look& look, std::string_view keys) {
  std::string all;
  Engine::ForEachWord(keys, [&](std::string_view key) { all += look.Setting(key) + '/'; });
  return all;
}

}  // namespace

/// Collects the blocks of all files, such as "ears". Each may only be defined once.
Parts::Parts(const Bundle& bundle) {
  for (const Source& source : bundle.sources)
    if (source.file.ends_with(".parts"))
      for (TextLine& block : Model::ReadLines(source).children) {
        if (const TextLine* first = blocks.FindChild(block.head))
          block.Fail("duplicate \"" + block.head + "\", already defined in " + first->Location());
        blocks.children.push_back(std::move(block));
      }
}

const TextLine& Parts::Block(std::string_view name) const {
  const TextLine* block = blocks.FindChild(name);
  if (!block) throw std::runtime_error("missing block \"" + std::string(name) + "\" in the .parts files");
  return *block;
}

const TextLine& Parts::Part(std::string_view block, std::string_view name, const TextLine& user) const {
  const TextLine& all = Block(block);
  if (const TextLine* part = all.FindChild(name)) return *part;
  std::string choices;
  for (const TextLine& part : all.children) choices += (choices.empty() ? "" : ", ") + part.head;
  const bool few = all.children.size() <= 12;
  const std::string kind(block == "colours" ? "colour" : block);
  user.Fail("unknown " + kind + " \"" + std::string(name) + "\"; the choices are in " + all.Location() +
            (few ? ": " + choices : ""));
}

/// Finds all parts of the pet, and collects its settings. Of two settings with the same key, the first
/// counts, so they are added in the order of their precedence.
Look::Look(const TextLine& line, const TableEntry& tableEntry, const Parts& parts)
    : line(line), tableEntry(tableEntry), parts(parts), settings(line) {
  const TextLine& every = parts.Block("every");
  std::string colourRoles;
  for (const TextLine::Pair& role : ColourRoles()) colourRoles += role.key + ' ';
  line.AllowOnly({bodyBlocks, clothingBlocks, trinketPlaces, colourRoles});

  const TextLine& kind = parts.Part("kind", tableEntry.kind, tableEntry.line);
  const TextLine& rarity = parts.Part("rarity", tableEntry.rarity, tableEntry.line);
  const TextLine& breed = parts.Part("breed", tableEntry.kind + tableEntry.rarity, tableEntry.line);
  AddSettings(breed);
  AddSettings(rarity);
  AddSettings(parts.Part("family", tableEntry.island, tableEntry.line));
  const auto choosePart = [&](std::string_view block) {
    Engine::ForEachWord(settings.Text(block, kind.Text(block)), [&](std::string_view name) {
      if (name != "none") chosenParts.push_back({std::string(block), &parts.Part(block, name, line)});
    });
  };
  chosenParts = {{"every", &every}, {"kind", &kind}};
  Engine::ForEachWord(bodyBlocks, choosePart);
  chosenParts.push_back({"breed", &breed});
  Engine::ForEachWord(clothingBlocks, choosePart);
  for (auto chosen = chosenParts.rbegin(); chosen != chosenParts.rend(); ++chosen) AddSettings(*chosen->part);

  for (const char* needed : {"head", "body", "eyes", "ears"})
    if (!Part(needed)) line.Fail(line.head + " needs " + needed + "=…");
  for (const TextLine::Pair& role : ColourRoles())
    parts.Part("colours", Colour(role.key), line);  // throws if the colour doesn't exist
}

const TextLine* Look::Part(std::string_view block) const {
  for (const auto& [name, part] : chosenParts)
    if (name == block) return part;
  return nullptr;
}

/// Whether the name stands for one of the pet's colours, such as "fur". All other names are colours.
bool Look::IsColourRole(std::string_view name) const { return parts.Block("every").Has(name); }

/// A role may stand for another role, as in earfur=fur. Follows them to a colour.
std::string Look::Colour(std::string_view role) const {
  std::string name(role);
  for (std::size_t steps = 0; IsColourRole(name); ++steps) {
    // After so many steps, a role has come twice, as in earfur=fur fur=earfur.
    if (steps > ColourRoles().size()) line.Fail("the colour " + std::string(role) + " refers to itself");
    name = Setting(name);
  }
  return name;
}

Model::Vec3 Look::HandPlace() const { return parts.Part("places", "light", line).Vector("at", {}); }

/// Returns a group of lines for Model::Builder that puts a thing, such as a flower, at a place of the pet,
/// such as "ear".
TextLine Look::PlaceThing(const TextLine& thing, std::string_view placeName) const {
  const TextLine& place = parts.Part("places", placeName, line);
  Model::Vec3 at = place.Vector("at", {});
  const bool isOnTop = placeName == "hat" || place.Text("bone") == "Hat";
  if (isOnTop) at.y += Number("lift", 0);  // high wool lifts what is on top of it
  // The thing's child lines describe its model. Its own settings, such as halo=, aren't for the builder.
  TextLine group{"group", {{"at", PointText(at)}}, thing.children, thing.file, thing.number};
  for (const TextLine::Pair& setting : place.pairs)  // such as bone=Head
    if (setting.key != "at") group.pairs.push_back(setting);
  return group;
}

TextLine Look::ModelLines() const {
  TextLine model{"group", {}, {}, line.file, line.number};
  for (const TextLine::Pair& role : ColourRoles()) model.pairs.push_back({role.key, Colour(role.key)});
  AddParts(model);
  AddTrinkets(model);
  AddSkins(model);
  return model;
}

/// The pet's body consists of skins: smooth surfaces of clay, such as the face. Whether this line of a part,
/// such as the muzzle, adds clay to one of them. The line then begins with the skin's name: "face".
bool Look::IsClayOfSkin(const TextLine& partLine) const {
  return parts.Block("skins").FindChild(partLine.head) != nullptr;
}

/// Adds the pet's parts, such as its eyes and its hat, but not its body. AddSkins() makes the body from the
/// clay of all parts.
void Look::AddParts(TextLine& model) const {
  for (const ChosenPart& chosen : chosenParts) {
    if (chosen.IsWornOrHeld()) {
      const std::string& place = chosen.block;  // a hat belongs to the place "hat"
      model.children.push_back(PlaceThing(*chosen.part, place));
    } else {
      for (const TextLine& partLine : chosen.part->children)
        if (!IsClayOfSkin(partLine)) model.children.push_back(partLine);
    }
  }
}

/// Adds the small things that the pet wears, as in ear=flower.
void Look::AddTrinkets(TextLine& model) const {
  Engine::ForEachWord(trinketPlaces, [&](std::string_view place) {
    const std::string trinket = Setting(place);
    if (!trinket.empty()) model.children.push_back(PlaceThing(parts.Part("trinket", trinket, line), place));
  });
}

/// Adds the pet's body. It consists of skins: smooth surfaces of clay, such as the face and the arms.
void Look::AddSkins(TextLine& model) const {
  for (const TextLine& skin : parts.Block("skins").children) {
    TextLine clay = CollectClay(skin);
    if (HasLumps(clay)) model.children.push_back(std::move(clay));  // else, the pet has no such skin
  }
}

/// Several parts of a pet can add lumps of clay to one skin. For example, head and muzzle both add to the
/// skin "face". Returns a line with the lumps of all parts, from which the builder makes a single smooth
/// surface.
TextLine Look::CollectClay(const TextLine& skin) const {
  TextLine clay = skin;
  clay.head = "clay";  // the builder's word for such a surface
  for (const ChosenPart& chosen : chosenParts) {
    if (chosen.IsWornOrHeld()) continue;  // a hat or a lamp isn't part of the pet's body
    for (const TextLine& partLine : chosen.part->children) {
      const std::vector<TextLine>& lumps = partLine.children;
      const bool isForThisSkin = partLine.head == skin.head;
      if (isForThisSkin) clay.children.insert(clay.children.end(), lumps.begin(), lumps.end());
    }
  }
  return clay;
}

void CheckLooksDiffer(const std::vector<Look>& looks, Mistakes& mistakes) {
  const std::string clothingKeys = std::string(clothingBlocks) + ' ' + std::string(trinketPlaces);
  std::vector<std::vector<std::string>> traits;
  for (const Look& look : looks)
    traits.push_back({look.Setting("head"), look.Setting("body"), look.Setting("eyes"), look.Setting("ears"),
                      look.Setting("coat"), SettingsOf(look, clothingKeys)});
  const auto isSame = [](const Look& a, const Look& b, std::string_view key) {
    return a.Setting(key) == b.Setting(key);
  };
  for (std::size_t i = 0; i < looks.size(); ++i)
    for (std::size_t k = 0; k < i; ++k) {
      const Look &look = looks[i], &other = looks[k];
      const auto addMistake = [&](const std::string& what) {
        const TextLine& line = look.OwnLine();
        // The line's `head` is the pet's name.
        mistakes.Add(line.Location() + ": " + line.head + " and " + other.OwnLine().head + what);
      };
      int differences = 0;
      for (std::size_t t = 0; t < traits[i].size(); ++t) differences += traits[i][t] != traits[k][t];
      if (look.GetTableEntry().kind == other.GetTableEntry().kind && differences < minDifferences)
        addMistake(
            " must differ in at least three of these: head, body, eyes, ears, coat and what they wear");
      else if (look.GetTableEntry().island == other.GetTableEntry().island && isSame(look, other, "head") &&
               isSame(look, other, "body"))
        addMistake(" are from the same island, so they need different heads or bodies");
    }
}

}  // namespace Pack::Pets
