// How a surface is coloured: GLSL ES 3.00, short because the engine puts before it what every shader needs.
//
//   uniform sampler2D _MainTex;
//   uniform float _FadeLine = 0;              // with its value, for materials that say nothing
//   vec4 Shade() { return MainTex(uv) * colour * (1.0 - _FadeLine * uv2.y); }
//
// Each sampler2D _X brings a function X(uv), which knows where the picture lies on its page, and repeats it
// by the tiling and offset in _X_ST. Also there: at (in the world), uv, uv2, colour (of the corner, times the
// renderer's), edge, tint (the renderer's colour alone), screen (width and height in pixels), time, and
// Multiplied(vec4). Colours are multiplied by their opacity; one with opacity 0 adds its light. Further:
// eye and ahead (where the camera stands and looks), and WorldToViewport(at), which is the place in the
// picture; gl_FragCoord may count from the corner of a part of it.
//
// A shader for the packer's models begins with the line "stage model" or, for their outlines, "stage
// outline". It has at, normal and vec4 Model(), the colour that the engine's own would give, in place of uv
// and the corners' colours; model_text.h has its properties.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/asset.h"
#include "engine/base/math.h"
#include "engine/render/graphics.h"

namespace Engine {

class Shader : public Resource {
 public:
  struct Property {
    std::string name;
    int id;
    enum Kind { Number, Whole, Vector, Picture } kind;
    int parts;   // how many numbers
    Vec4 value;  // unless the material says otherwise
  };
  enum class Stage { Flat, Model, Outline };
  /// Throws ContentError with file and line when a uniform can't be read.
  explicit Shader(std::string_view text, std::string_view file = "shader");
  ~Shader() override;

  /// The engine's own: "sprite" (particles too), "text", "line", "mesh", "tinted", "model", "outline" and
  /// "spot". None for other names.
  static const Shader* Find(std::string_view name);
  /// The engine's own first, then the .glsl files of content.
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);

  const std::vector<Property>& Properties() const { return properties; }
  bool ForModels() const { return stage != Stage::Flat; }
  /// What the compiler of this card says against it; empty when all is well.
  std::string Faults() const;
  /// A line of it as a mistake in content is told: "glow.glsl:2: 'x' : undeclared identifier".
  static std::string Mistake(std::string_view file, const std::string& fault);

  /// One number per name for the whole run, also for names that no shader has.
  static int Id(std::string_view name);

  /// As the card knows it.
  struct Program {
    OnCard card;
    int view = -1, place = -1, tint = -1, screen = -1, time = -1, eye = -1, ahead = -1;
    struct OfModels {
      int palette, pixel, dusk, haze, bones, boneCount, lamps, lampStrengths, lampCount;
    } model{};
    struct Spot {
      int value, part, limits;  // the last two of pictures
    };
    std::vector<Spot> spots;  // of each property
  };
  /// `cut`: leaves out pixels below half opacity, for cut-outs. None when it does not compile, with one
  /// error.
  const Program* Ready(bool cut = false) const;

 private:
  std::string ReadProperties(std::string_view source, std::string_view file);
  std::string Compile(Program& program, bool cut) const;
  Stage stage = Stage::Flat;
  std::string text, stageProperties;
  std::vector<Property> properties;
  mutable Program plain, cutting;
  mutable bool reported = false;
};

}  // namespace Engine
