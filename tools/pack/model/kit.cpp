#include "pack/model/kit.h"

#include <cctype>

#include "pack/store.h"

namespace Pack::Model {

namespace {

using Tinted = Engine::PackedTone::Tinted;

/// Reads tinted=. Players choose the colour of a tinted surface. A tinted line on it gets a darker variant of
/// this colour.
Tinted ReadTinted(const TextLine& definition) {
  if (!definition.Has("tinted")) return Tinted::No;
  return definition.Text("tinted") == "line" ? Tinted::Line : Tinted::Surface;
}

/// Reads a colour such as `moss body=#4e9c78`. If the line lacks `light`, `deep` or `ink`, which colour the
/// lit side, the shade and the outline, computes them from `body`. The model shader does the same for colours
/// that players choose.
Tone ReadTone(const TextLine& definition) {
  definition.AllowOnly({"light body deep ink gloss glow line tinted"});
  const Vec3 body = definition.Colour(definition.Text("body"));
  const auto colourOr = [&](std::string_view key, Vec3 otherwise) {
    return definition.Has(key) ? definition.Colour(definition.Text(key)) : otherwise;
  };
  return {.light = colourOr("light", glm::mix(body, Vec3(1, 0.97f, 0.82f), 0.42f)),
          .body = body,
          .deep = colourOr("deep", body * Vec3(0.68f, 0.55f, 0.78f)),
          .ink = colourOr("ink", body * Vec3(0.26f, 0.14f, 0.24f) + Vec3(0.06f, 0.03f, 0.1f)),
          .gloss = definition.Number("gloss", 0),
          .glow = definition.Number("glow", 0),
          .outlineWidth = definition.Number("line", 1),
          .tinted = ReadTinted(definition)};
}

/// Returns the colour after years outside: dull, and without gloss and glow. What shines by itself looks like
/// an unlit lamp.
Tone MakeWornTone(const Tone& tone) {
  constexpr Vec3 dust(0.72f, 0.67f, 0.74f), unlit(0.3f, 0.25f, 0.43f);
  if (tone.glow > 0.85f)
    return {.light = unlit * 1.25f,
            .body = unlit,
            .deep = unlit * 0.75f,
            .ink = unlit * 0.4f,
            .outlineWidth = tone.outlineWidth};
  const auto dull = [&](Vec3 colour, float brightness) {
    const Vec3 grey(glm::dot(colour, Vec3(0.3f, 0.5f, 0.2f)));
    return glm::mix(glm::mix(colour, grey, 0.25f), dust * brightness, 0.34f);
  };
  return {.light = dull(tone.light, 1.2f),
          .body = dull(tone.body, 1),
          .deep = dull(tone.deep, 0.75f),
          .ink = dull(tone.ink, 0.35f),
          .outlineWidth = tone.outlineWidth};
}

/// Whether the line has colours or shapes below it. Any other line defines a thing.
bool IsTable(const TextLine& line) { return line.head == "colours" || line.head == "shapes"; }

template <class Map>
const TextLine* FindIn(const Map& lines, std::string_view name) {
  const auto found = lines.find(name);
  return found == lines.end() ? nullptr : &found->second;
}

}  // namespace

Kit::Kit(const Content& content) { AddFiles(content.bundles[0]); }

/// Fails if the bundle defines a name twice. It may replace what other bundles define.
void Kit::AddFiles(const Bundle& bundle) {
  std::map<std::string, std::string> locations;  // by kind and name: where it is defined
  const auto checkIsNew = [&](const std::string& kind, const TextLine& line) {
    const auto [first, isNew] = locations.try_emplace(kind + ' ' + line.head, line.Location());
    if (!isNew) line.Fail("duplicate \"" + line.head + "\", already defined in " + first->second);
  };
  for (const Source& source : bundle.sources) {
    if (!source.file.ends_with(".kit")) continue;
    const TextLine file = ReadLines(source);
    for (const TextLine& line : file.children) {
      if (IsTable(line)) {
        for (const TextLine& entry : line.children) checkIsNew(line.head, entry);
      } else {
        checkIsNew("things", line);
      }
    }
    Add(file);
  }
}

/// Each colour has two places in the palette. The second is for its worn variant, see Worn().
void Kit::Add(const TextLine& file) {
  for (const TextLine& line : file.children) {
    if (line.head == "colours") {
      for (const TextLine& colour : line.children) {
        colours[colour.head] = colour;
        toneIndices[colour.head] = int(palette.size());
        const Tone tone = ReadTone(colour);
        palette.insert(palette.end(), {tone, MakeWornTone(tone)});
      }
    } else if (line.head == "shapes") {
      for (const TextLine& shape : line.children) shapes[shape.head] = shape;
    } else {
      things[line.head] = line;
    }
  }
}

int Kit::FindTone(std::string_view name) const {
  const auto found = toneIndices.find(name);
  return found == toneIndices.end() ? -1 : found->second;
}
const TextLine* Kit::FindShape(std::string_view name) const { return FindIn(shapes, name); }
const TextLine* Kit::FindThing(std::string_view name) const { return FindIn(things, name); }

/// Adds the text of all colours, shapes and things that the line and its child lines use, and of those that
/// they use in turn. Any value may be such a name.
void Kit::AddUsed(const TextLine& line, std::set<const TextLine*>& seen, std::string& definitions) const {
  const auto addIfDefined = [&](std::string_view name) {
    for (const Lines* lines : {&colours, &shapes, &things}) {
      const TextLine* definition = FindIn(*lines, name);
      if (!definition || !seen.insert(definition).second) continue;
      definitions += definition->ToText();
      AddUsed(*definition, seen, definitions);
    }
  };
  addIfDefined(line.head);
  if (line.head == "light") addIfDefined("lamplight");  // the default colour of lights
  for (const TextLine::Pair& pair : line.pairs)
    if (!pair.value.empty() && std::isalpha(static_cast<unsigned char>(pair.value[0])))
      addIfDefined(pair.value);
  for (const TextLine& child : line.children) AddUsed(child, seen, definitions);
}

std::string Kit::JobKey(const TextLine& line) const {
  std::set<const TextLine*> seen;
  std::string text = line.ToText();
  AddUsed(line, seen, text);
  return Digest({text});
}

}  // namespace Pack::Model
