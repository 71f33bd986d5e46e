// Reads .kit files. They define colours, flat shapes and ready-made things, such as trees, for use in models.
#pragma once
#include <map>
#include <set>

#include "engine/assets/packed_mesh.h"
#include "pack/model/line.h"

namespace Pack::Model {

/// A colour as the shader needs it: four tones, and how the material behaves.
struct Tone {
  Vec3 light, body, deep, ink;  // of the lit side, in between, of the shade, and of the outline
  float gloss = 0;              // strength of the highlight
  float glow = 0;               // 1: shines by itself
  float outlineWidth = 1;       // 0: no outline
  Engine::PackedTone::Tinted tinted = Engine::PackedTone::Tinted::No;
};

class Kit {
 public:
  Kit() = default;
  /// Reads the .kit files of the bundle "game", which all models may use.
  explicit Kit(const Content& content);

  /// Adds all that the bundle's .kit files define. This replaces entries with the same names.
  void AddFiles(const Bundle& bundle);
  /// Adds all that one file defines. This replaces entries with the same names.
  void Add(const TextLine& file);

  const std::vector<Tone>& Palette() const { return palette; }
  /// Returns -1 if no colour has this name.
  int FindTone(std::string_view name) const;
  /// Returns the palette index of the same colour after years outside: dull, and without its glow.
  static int Worn(int tone) { return tone + 1; }
  const TextLine* FindShape(std::string_view name) const;
  const TextLine* FindThing(std::string_view name) const;

  /// Returns a digest of the line and of everything that it uses from the kit, for Job::key.
  std::string JobKey(const TextLine& line) const;

 private:
  using Lines = std::map<std::string, TextLine, std::less<>>;
  void AddUsed(const TextLine& line, std::set<const TextLine*>& seen, std::string& definitions) const;

  Lines colours, shapes, things;
  std::map<std::string, int, std::less<>> toneIndices;  // in `palette`, by the name of the colour
  std::vector<Tone> palette;
};

}  // namespace Pack::Model
