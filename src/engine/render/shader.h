// A shader colours a surface. It is written in GLSL ES 3.00, and the engine adds the code that all shaders
// have in common. This is a complete shader:
//
//   uniform sampler2D _MainTex;
//   uniform float _FadeLine = 0;              // the default, for materials that don't set it
//   vec4 Shade() { return MainTex(uv) * colour * (1.0 - _FadeLine * uv2.y); }
//
// Each sampler2D _X comes with a function X(uv), which returns the picture's colour at that point. The
// function also applies the tiling and offset in _X_ST. Shaders can also use these names: `at` (the position
// in the world), `uv`, `uv2`, `colour` (the vertex's, times the renderer's), `edge`, `tint` (the renderer's
// colour alone), `screen` (width and height in pixels), `time`, `eye` and `ahead` (the camera's position and
// direction), and Multiplied(vec4). In all colours, red, green and blue are already multiplied by the
// opacity. To add a colour to the background instead of covering it, return the colour with an opacity of 0.
// For the position in the picture, from 0,0 to 1,1, use WorldToViewport(at). gl_FragCoord doesn't work with
// SmoothEdges, which draws parts of the picture into other textures.
//
// A shader for packed models begins with the line "stage model", or "stage outline" for their outlines. It
// can't use `uv` and the vertex colours. Instead it has `normal` and Model(), which returns the colour that
// the engine's own shader would use. model_text.h lists the properties of such shaders.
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
    int numberCount;
    Vec4 value;  // the default, for materials that don't set it
  };
  enum class Stage { Flat, Model, Outline };
  /// Throws ContentError with file and line when a uniform can't be read.
  explicit Shader(std::string_view text, std::string_view file = "shader");
  ~Shader() override;

  /// Returns one of the engine's own shaders: "sprite" (for particles, too), "text", "line", "mesh",
  /// "tinted", "model", "outline" or "spot". Null for other names.
  static const Shader* Find(std::string_view name);
  /// Looks among the engine's own shaders first, then for a .glsl file.
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);

  const std::vector<Property>& Properties() const { return properties; }
  bool ForModels() const { return stage != Stage::Flat; }
  /// Returns the errors of the GLSL compiler, or an empty text.
  std::string CompileErrors() const;
  /// Formats a line of CompileErrors() as an error in content: "glow.glsl:2: 'x' : undeclared identifier".
  static std::string FormatError(std::string_view file, const std::string& error);

  /// Returns the id of a property name, even of a new one. A name keeps its id until the game ends.
  static int Id(std::string_view name);

  /// The compiled program, with the locations of its uniforms.
  struct Program {
    GpuObject handle;
    int view = -1, place = -1, tint = -1, screen = -1, time = -1, eye = -1, ahead = -1;
    struct ModelLocations {
      int palette, pixel, dusk, haze, bones, boneCount, lamps, lampStrengths, lampCount;
    } model{};
    struct PropertyLocations {
      int value, part, limits;  // only pictures have `part` and `limits`
    };
    std::vector<PropertyLocations> properties;  // in the order of Shader::Properties()
  };
  /// Compiles the program if needed. Returns null if that fails, which is logged once. With `cutsHole`,
  /// returns the version for Hole::Cut: it cuts a hole into panels, where the picture is at least half
  /// opaque.
  const Program* CompiledProgram(bool cutsHole = false) const;

 private:
  std::string ReadProperties(std::string_view source, std::string_view file);
  std::string Compile(Program& program, const std::string& fragmentText) const;
  std::string HeadText() const;
  std::string VertexText() const;
  std::string FragmentText(bool cutsHole) const;
  void FindUniforms(Program& program) const;
  Stage stage = Stage::Flat;
  std::string text, stageProperties;
  std::vector<Property> properties;
  mutable Program plainProgram, holeProgram;
  mutable bool errorsLogged = false;
};

}  // namespace Engine
