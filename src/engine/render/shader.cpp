#include "engine/render/shader.h"

#include <GLES3/gl3.h>

#include <charconv>
#include <map>
#include <regex>
#include <span>
#include <sstream>
#include <stdexcept>

#include "engine/assets/bundle.h"
#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/render/model_text.h"
#include "engine/render/shader_text.h"
#include "engine/scene/content_check.h"

namespace Engine {

namespace {

/// Removes the next word from the line, and returns it.
std::string_view TakeWord(std::string_view& line) {
  line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
  const auto end = std::min(line.find_first_of(" \t\r;="), line.size());
  const auto word = line.substr(0, end);
  line.remove_prefix(end);
  return word;
}

/// Reads default values, such as "= 1,0.5;". Returns false if there are too few numbers.
bool ReadNumbers(Vec4& value, int count, std::string_view text) {
  const auto equals = text.find('=');
  if (equals == text.npos) return true;  // no default values
  text.remove_prefix(equals + 1);
  for (int i = 0; i < count; ++i) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t,"), text.size()));
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value[i]);
    if (error != std::errc()) return false;
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
  }
  return true;
}

/// Returns a property without its default value. An unknown type makes it a Vector without numbers.
Shader::Property MakeProperty(const std::string& type, const std::string& name) {
  using Property = Shader::Property;
  Property property{name, Shader::Id(name), Property::Vector, 0, Vec4(0)};
  if (type == "float") property.kind = Property::Number;
  if (type == "int") property.kind = Property::Whole;
  if (type == "sampler2D") property.kind = Property::Picture;
  if (type == "float" || type == "int") property.numberCount = 1;
  if (type == "vec2" || type == "vec3" || type == "vec4") property.numberCount = type[3] - '0';
  return property;
}

/// Returns GLSL code for the uniforms that belong to a picture, and for the function that reads its colours.
std::string PictureFunction(const std::string& name) {
  return " uniform vec4 " + name + "_ST, " + name + "_Part, " + name + "_Limits; vec4 " + name.substr(1) +
         "(vec2 uv) { return Part(" + name + ", uv, " + name + "_ST, " + name + "_Part, " + name +
         "_Limits); }";
}

/// Appends the compiler's report to `errors` if the text can't be compiled.
GLuint CompileStage(GLenum stage, const std::string& text, std::string& errors) {
  const GLuint shader = glCreateShader(stage);
  const char* source = text.c_str();
  glShaderSource(shader, 1, &source, nullptr);
  glCompileShader(shader);
  GLint compiled = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
  if (!compiled) {
    char report[2000] = "";
    glGetShaderInfoLog(shader, sizeof report, nullptr, report);
    errors += report;
  }
  return shader;
}

/// Links the stages and deletes them. Returns 0 if `errors` was not empty, or if linking adds an error.
GLuint LinkProgram(std::span<const GLuint> stages, std::string& errors) {
  const GLuint program = glCreateProgram();
  for (const GLuint stage : stages) {
    glAttachShader(program, stage);
    glDeleteShader(stage);  // OpenGL waits until the shader is detached
  }
  if (errors.empty()) {
    glLinkProgram(program);
    GLint linked = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    if (!linked) {
      char report[2000] = "";
      glGetProgramInfoLog(program, sizeof report, nullptr, report);
      errors = std::string("can't be linked: ") + report;
    }
  }
  for (const GLuint stage : stages) glDetachShader(program, stage);
  if (errors.empty()) return program;
  glDeleteProgram(program);
  return 0;
}

struct EngineShaders {
  std::map<std::string, Shader, std::less<>> all;
};

}  // namespace

int Shader::Id(std::string_view name) {
  // Ids must stay the same until the program ends, as other code keeps them in static constants.
  static std::map<std::string, int, std::less<>> ids;
  const auto known = ids.find(name);
  return known != ids.end() ? known->second : ids.emplace(name, static_cast<int>(ids.size())).first->second;
}

Shader::Shader(std::string_view source, std::string_view file) {
  text = ReadProperties(source, file);
  if (ForModels()) stageProperties = ReadProperties(ModelText::properties, file);
}

/// Collects the properties, and returns the source as plain GLSL.
std::string Shader::ReadProperties(std::string_view source, std::string_view file) {
  std::string glsl;  // has the same lines as the source, so that errors of the compiler name the right one
  int lineNumber = 0;
  auto fail = [&](const std::string& what) {  // in the format of all errors in content
    throw ContentError(std::string(file) + ':' + std::to_string(lineNumber) + ": " + what);
  };
  while (!source.empty()) {
    ++lineNumber;
    const auto end = std::min(source.find('\n'), source.size());
    const std::string_view line = source.substr(0, end);
    source.remove_prefix(std::min(end + 1, source.size()));
    std::string_view rest = line;
    const std::string_view keyword = TakeWord(rest);
    if (keyword == "stage") {
      const std::string_view name = TakeWord(rest);
      if (name != "model" && name != "outline") fail("expected stage model or stage outline");
      stage = name == "model" ? Stage::Model : Stage::Outline;
    } else if (keyword == "uniform") {
      const std::string type(TakeWord(rest)), name(TakeWord(rest));
      Property property = MakeProperty(type, name);
      const bool isPicture = property.kind == Property::Picture;
      if (name.empty() || (!property.numberCount && !isPicture))
        fail("expected a uniform with a name and the type float, int, vec2, vec3, vec4 or sampler2D");
      if (!ReadNumbers(property.value, property.numberCount, rest))
        fail("expected " + std::to_string(property.numberCount) +
             (property.numberCount == 1 ? " number" : " numbers") + " after =");
      properties.push_back(property);
      glsl += "uniform " + type + ' ' + name + ';';
      if (isPicture) {
        properties.push_back({name + "_ST", Id(name + "_ST"), Property::Vector, 4, {1, 1, 0, 0}});
        glsl += PictureFunction(name);
      }
    } else {
      glsl += line;
    }
    glsl += '\n';
  }
  return glsl;
}

Shader::~Shader() {
  for (auto* program : {&plainProgram, &holeProgram})
    if (const GLuint name = program->handle.Name()) glDeleteProgram(name);
}

const Shader* Shader::Find(std::string_view name) {
  auto& created = State::Get<EngineShaders>().all;
  const auto known = created.find(name);
  if (known != created.end()) return &known->second;
  for (auto& [engineName, text] : ShaderText::engineShaders)
    if (engineName == name) return &created.try_emplace(std::string(name), text).first->second;
  return nullptr;
}

/// Checks a .glsl file when content is packed: reads its uniforms and, if there are graphics, compiles it.
/// Returns false for all other files.
static const ContentCheck shaderCheck([](const BundleEntry& file, const ContentCheck::Report& report) {
  if (file.Extension() != "glsl") return false;
  const Shader shader(file.Text(), file.source);
  if (!Graphics::Drawing()) return true;
  std::istringstream errors(shader.CompileErrors());
  for (std::string error; std::getline(errors, error);)
    if (!error.empty()) report(Shader::FormatError(file.source, error));
  return true;
});

std::unique_ptr<Resource> Shader::FromBundle(Bundle& bundle, std::string_view path) {
  for (auto& [engineName, text] : ShaderText::engineShaders)
    if (engineName == path) return std::make_unique<Shader>(text);
  const BundleEntry* file = bundle.Text(path, "glsl");
  if (!file) return nullptr;
  return std::make_unique<Shader>(file->Text(), file->source);
}

/// Returns the GLSL code with which both stages begin. It declares uniforms.
std::string Shader::HeadText() const {
  return std::string(ShaderText::common) + (stage == Stage::Outline ? "#define OUTLINE\n" : "") +
         stageProperties;
}

/// Returns the GLSL code that turns vertices into positions on the screen.
std::string Shader::VertexText() const {
  return HeadText() + std::string(ForModels() ? ModelText::vertex : ShaderText::vertex);
}

/// Returns the GLSL code that colours the pixels: the shader's own text, which defines Shade(), and what the
/// engine adds to it. With `cutsHole`, the pixels aren't shown, but mark a hole that is left open in a panel.
/// Those below half opacity don't belong to the hole.
std::string Shader::FragmentText(bool cutsHole) const {
  std::string code = HeadText();
  code += ForModels() ? ModelText::fragment : ShaderText::fragment;
  code += ShaderText::partFunction;  // reads a picture that is a part of a texture
  code += "#line 1\n";               // so that the compiler's errors name the lines of the shader's own text
  code += text;
  code += cutsHole ? ShaderText::mainForHoles : ShaderText::mainFunction;  // calls Shade() for each pixel
  return code;
}

/// Fills in `program`. `fragmentText` is the code that colours the pixels. Returns the errors of the GLSL
/// compiler, or an empty text.
std::string Shader::Compile(Program& program, const std::string& fragmentText) const {
  std::string errors;
  const GLuint stages[] = {CompileStage(GL_VERTEX_SHADER, VertexText(), errors),
                           CompileStage(GL_FRAGMENT_SHADER, fragmentText, errors)};
  const GLuint name = LinkProgram(stages, errors);
  if (!name) return errors;
  program.handle.Set(name);
  FindUniforms(program);
  return {};
}

/// Looks up the locations of the compiled program's uniforms.
void Shader::FindUniforms(Program& program) const {
  auto locationOf = [name = program.handle.Name()](const std::string& uniform) {
    return glGetUniformLocation(name, uniform.c_str());
  };
  program.view = locationOf("view");
  program.place = locationOf("place");
  program.tint = locationOf("tint");
  program.screen = locationOf("screen");
  program.time = locationOf("time");
  program.eye = locationOf("eye");
  program.ahead = locationOf("ahead");
  program.model = {locationOf("palette"), locationOf("pixel"),         locationOf("dusk"),
                   locationOf("haze"),    locationOf("bones"),         locationOf("boneCount"),
                   locationOf("lamps"),   locationOf("lampStrengths"), locationOf("lampCount")};
  // Pictures have two more uniforms: their place in the texture, and the limits within which it is read.
  program.properties.clear();
  for (auto& property : properties)
    program.properties.push_back({locationOf(property.name), locationOf(property.name + "_Part"),
                                  locationOf(property.name + "_Limits")});
}

const Shader::Program* Shader::CompiledProgram(bool cutsHole) const {
  Program& program = cutsHole ? holeProgram : plainProgram;
  if (program.handle) return &program;
  if (errorsLogged) return nullptr;
  const std::string errors = Compile(program, FragmentText(cutsHole));
  if (errors.empty()) return &program;
  errorsLogged = true;
  Log::Error("can't use the shader " + LogName() + '\n' + errors);
  return nullptr;
}

std::string Shader::CompileErrors() const {
  Program program;
  std::string errors = Compile(program, FragmentText(/*cutsHole=*/false));
  if (errors.empty()) glDeleteProgram(program.handle.Name());
  return errors;
}

std::string Shader::FormatError(std::string_view file, const std::string& error) {
  // Drivers report line 2 as "0:2(9): ", "ERROR: 0:2: " or "0(2) : ". The 0 stands for the first source.
  static const std::regex lineNumber(R"(^(?:ERROR: )?0[:(](\d+)[()\d]*\s*:\s*)");
  std::smatch found;
  if (!std::regex_search(error, found, lineNumber)) return std::string(file) + ": " + error;
  return std::string(file) + ':' + found.str(1) + ": " + found.suffix().str();
}

}  // namespace Engine
