#include "pack/model/kit.h"

#include <cctype>

#include "pack/store.h"

namespace Pack::Model {

namespace {

/// If the line lacks `light`, `deep` or `ink`, computes them from `body`. The model shader does the same for
/// colours that players choose.
Tone ReadTone(const Line& line) {
  line.Allow({"light body deep ink gloss glow line tinted"});
  const Vec3 body = line.Colour(line.Text("body"));
  const auto given = [&](std::string_view key, Vec3 otherwise) {
    return line.Has(key) ? line.Colour(line.Text(key)) : otherwise;
  };
  Tone tone{.light = given("light", glm::mix(body, Vec3(1, 0.97f, 0.82f), 0.42f)),
            .body = body,
            .deep = given("deep", body * Vec3(0.68f, 0.55f, 0.78f)),
            .ink = given("ink", body * Vec3(0.26f, 0.14f, 0.24f) + Vec3(0.06f, 0.03f, 0.1f)),
            .gloss = line.Number("gloss", 0),
            .glow = line.Number("glow", 0),
            .line = line.Number("line", 1)};
  using Tinted = Engine::PackedTone::Tinted;
  if (line.Has("tinted")) tone.tinted = line.Text("tinted") == "line" ? Tinted::Line : Tinted::Surface;
  return tone;
}

Tone WornTone(const Tone& tone) {
  constexpr Vec3 dust(0.72f, 0.67f, 0.74f), unlit(0.3f, 0.25f, 0.43f);
  if (tone.glow > 0.85f) return {unlit * 1.25f, unlit, unlit * 0.75f, unlit * 0.4f, 0, 0, tone.line};
  const auto dull = [&](Vec3 colour, float brightness) {
    return glm::mix(glm::mix(colour, Vec3(glm::dot(colour, Vec3(0.3f, 0.5f, 0.2f))), 0.25f),
                    dust * brightness, 0.34f);
  };
  return {dull(tone.light, 1.2f),
          dull(tone.body, 1),
          dull(tone.deep, 0.75f),
          dull(tone.ink, 0.35f),
          0,
          0,
          tone.line};
}

bool HoldsSeveral(const Line& line) { return line.head == "colours" || line.head == "shapes"; }

template <class Map>
const Line* FindIn(const Map& lines, std::string_view name) {
  const auto found = lines.find(name);
  return found == lines.end() ? nullptr : &found->second;
}

}  // namespace

Kit::Kit(const Content& content) { AddFiles(content.bundles[0]); }
void Kit::AddOwn(const Bundle& bundle) { AddFiles(bundle); }

void Kit::AddFiles(const Bundle& bundle) {
  std::map<std::string, std::string> places;
  const auto once = [&](const std::string& kind, const Line& line) {
    const auto [first, isNew] = places.try_emplace(kind + ' ' + line.head, line.Place());
    if (!isNew) line.Fail("duplicate \"" + line.head + "\", already defined in " + first->second);
  };
  for (const Source& source : bundle.sources) {
    if (!source.file.ends_with(".kit")) continue;
    const Line file = ReadLines(source);
    for (const Line& line : file.lines) {
      if (!HoldsSeveral(line)) once("things", line);
      for (std::size_t i = 0; HoldsSeveral(line) && i < line.lines.size(); ++i)
        once(line.head, line.lines[i]);
    }
    Add(file);
  }
}

void Kit::Add(const Line& file) {
  for (const Line& line : file.lines) {
    if (line.head == "colours") {
      for (const Line& colour : line.lines) {
        colours[colour.head] = colour;
        tones[colour.head] = int(palette.size());
        const Tone tone = ReadTone(colour);
        palette.insert(palette.end(), {tone, WornTone(tone)});
      }
    } else if (line.head == "shapes") {
      for (const Line& shape : line.lines) shapes[shape.head] = shape;
    } else {
      things[line.head] = line;
    }
  }
}

int Kit::FindTone(std::string_view name) const {
  const auto found = tones.find(name);
  return found == tones.end() ? -1 : found->second;
}
const Line* Kit::FindShape(std::string_view name) const { return FindIn(shapes, name); }
const Line* Kit::FindThing(std::string_view name) const { return FindIn(things, name); }

void Kit::Collect(const Line& line, std::set<const Line*>& seen, std::string& text) const {
  const auto use = [&](std::string_view name) {
    for (const Lines* lines : {&colours, &shapes, &things}) {
      const Line* used = FindIn(*lines, name);
      if (!used || !seen.insert(used).second) continue;
      text += used->Written();
      Collect(*used, seen, text);
    }
  };
  use(line.head);
  if (line.head == "light") use("lamplight");  // the default colour of lights
  for (const Line::Pair& pair : line.pairs)
    if (!pair.value.empty() && std::isalpha(static_cast<unsigned char>(pair.value[0]))) use(pair.value);
  for (const Line& below : line.lines) Collect(below, seen, text);
}

std::string Kit::Key(const Line& line) const {
  std::set<const Line*> seen;
  std::string text = line.Written();
  Collect(line, seen, text);
  return Digest({text});
}

}  // namespace Pack::Model
