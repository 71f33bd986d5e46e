#include "engine/render/shader.h"

#include <GLES3/gl3.h>

#include <charconv>
#include <map>
#include <regex>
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

std::string_view NextWord(std::string_view& line) {
  line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
  const auto end = std::min(line.find_first_of(" \t\r;="), line.size());
  const auto word = line.substr(0, end);
  line.remove_prefix(end);
  return word;
}

/// Reads default values, such as "= 1,0.5;". Returns false if there are too few numbers.
bool ReadNumbers(Vec4& value, int parts, std::string_view text) {
  const auto equals = text.find('=');
  if (equals == text.npos) return true;
  text.remove_prefix(equals + 1);
  for (int i = 0; i < parts; ++i) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t,"), text.size()));
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value[i]);
    if (error != std::errc()) return false;
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
  }
  return true;
}

GLuint CompileStage(GLenum stage, const std::string& text, std::string& faults) {
  const GLuint shader = glCreateShader(stage);
  const char* source = text.c_str();
  glShaderSource(shader, 1, &source, nullptr);
  glCompileShader(shader);
  GLint fine = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &fine);
  if (!fine) {
    char report[2000] = "";
    glGetShaderInfoLog(shader, sizeof report, nullptr, report);
    faults += report;
  }
  return shader;
}

struct OwnShaders {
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
  std::string text;
  int number = 0;
  auto fail = [&](const std::string& what) {  // in the format of all errors in content
    throw ContentError(std::string(file) + ':' + std::to_string(number) + ": " + what);
  };
  while (!source.empty()) {
    ++number;
    const auto end = std::min(source.find('\n'), source.size());
    std::string_view line = source.substr(0, end), rest = line;
    source.remove_prefix(std::min(end + 1, source.size()));
    const std::string_view first = NextWord(rest);
    if (first == "stage") {
      const std::string_view name = NextWord(rest);
      if (name != "model" && name != "outline") fail("expected stage model or stage outline");
      stage = name == "model" ? Stage::Model : Stage::Outline;
      text += '\n';
      continue;
    }
    if (first != "uniform") {
      text.append(line) += '\n';
      continue;
    }
    const std::string type(NextWord(rest)), name(NextWord(rest));
    Property p{name, Id(name), Property::Vector, 0, Vec4(0)};
    if (type == "float") p.kind = Property::Number, p.parts = 1;
    if (type == "int") p.kind = Property::Whole, p.parts = 1;
    if (type == "vec2" || type == "vec3" || type == "vec4") p.parts = type[3] - '0';
    if (type == "sampler2D") p.kind = Property::Picture;
    if (name.empty() || (!p.parts && p.kind != Property::Picture))
      fail("expected a uniform with a name and the type float, int, vec2, vec3, vec4 or sampler2D");
    if (!ReadNumbers(p.value, p.parts, rest))
      fail("expected " + std::to_string(p.parts) + (p.parts == 1 ? " number" : " numbers") + " after =");
    properties.push_back(p);
    text += "uniform " + type + ' ' + name + ';';
    if (p.kind == Property::Picture) {
      properties.push_back({name + "_ST", Id(name + "_ST"), Property::Vector, 4, {1, 1, 0, 0}});
      text += " uniform vec4 " + name + "_ST, " + name + "_Part, " + name + "_Limits; vec4 " +
              name.substr(1) + "(vec2 uv) { return Part(" + name + ", uv, " + name + "_ST, " + name +
              "_Part, " + name + "_Limits); }";
    }
    text += '\n';
  }
  return text;
}

Shader::~Shader() {
  for (auto* program : {&plain, &cutting})
    if (const GLuint name = program->handle.Name()) glDeleteProgram(name);
}

const Shader* Shader::Find(std::string_view name) {
  auto& all = State::Part<OwnShaders>().all;
  const auto known = all.find(name);
  if (known != all.end()) return &known->second;
  for (auto& [own, text] : ShaderText::own)
    if (own == name) return &all.try_emplace(std::string(name), text).first->second;
  return nullptr;
}

static const ContentCheck shaderCheck([](const BundleEntry& file, const ContentCheck::Tell& tell) {
  if (file.Extension() != "glsl") return false;
  const Shader shader(file.Text(), file.source);
  if (!Graphics::Drawing()) return true;
  std::istringstream faults(shader.Faults());
  for (std::string fault; std::getline(faults, fault);)
    if (!fault.empty()) tell(Shader::Mistake(file.source, fault));
  return true;
});

std::unique_ptr<Resource> Shader::FromBundle(Bundle& bundle, std::string_view path) {
  for (auto& [own, text] : ShaderText::own)
    if (own == path) return std::make_unique<Shader>(text);
  const BundleEntry* file = bundle.Text(path, "glsl");
  if (!file) return nullptr;
  return std::make_unique<Shader>(file->Text(), file->source);
}

std::string Shader::Compile(Program& program, bool cut) const {
  using namespace ShaderText;
  std::string faults;
  const std::string head =
      std::string(common) + (stage == Stage::Outline ? "#define OUTLINE\n" : "") + stageProperties;
  const GLuint stages[] = {
      CompileStage(GL_VERTEX_SHADER, head + std::string(ForModels() ? ModelText::vertex : vertex), faults),
      CompileStage(GL_FRAGMENT_SHADER,
                   head + std::string(ForModels() ? ModelText::fragment : fragment) + std::string(picture) +
                       "#line 1\n" + text + std::string(cut ? ShaderText::cut : whole),
                   faults)};
  const GLuint name = glCreateProgram();
  for (const GLuint compiled : stages) {
    glAttachShader(name, compiled);
    glDeleteShader(compiled);  // OpenGL waits until the shader is detached
  }
  GLint fine = 0;
  if (faults.empty()) {
    glLinkProgram(name);
    glGetProgramiv(name, GL_LINK_STATUS, &fine);
  }
  for (const GLuint compiled : stages) glDetachShader(name, compiled);
  if (!fine) {
    char report[2000] = "";
    if (faults.empty()) glGetProgramInfoLog(name, sizeof report, nullptr, report);
    glDeleteProgram(name);
    return faults.empty() ? std::string("can't be linked: ") + report : faults;
  }
  program.handle.Set(name);
  program.spots.clear();
  auto at = [name](const std::string& uniform) { return glGetUniformLocation(name, uniform.c_str()); };
  program.view = at("view"), program.place = at("place"), program.tint = at("tint");
  program.screen = at("screen"), program.time = at("time");
  program.eye = at("eye"), program.ahead = at("ahead");
  program.model = {at("palette"),   at("pixel"), at("dusk"),          at("haze"),     at("bones"),
                   at("boneCount"), at("lamps"), at("lampStrengths"), at("lampCount")};
  for (auto& p : properties)
    program.spots.push_back({at(p.name), at(p.name + "_Part"), at(p.name + "_Limits")});
  return {};
}

const Shader::Program* Shader::Ready(bool cut) const {
  Program& program = cut ? cutting : plain;
  if (program.handle) return &program;
  if (reported) return nullptr;
  const std::string faults = Compile(program, cut);
  if (faults.empty()) return &program;
  reported = true;
  Log::Error("can't use the shader " + Where() + '\n' + faults);
  return nullptr;
}

std::string Shader::Faults() const {
  Program tried;
  std::string faults = Compile(tried, false);
  if (faults.empty()) glDeleteProgram(tried.handle.Name());
  return faults;
}

std::string Shader::Mistake(std::string_view file, const std::string& fault) {
  // Drivers report line 2 as "0:2(9): ", "ERROR: 0:2: " or "0(2) : ". The 0 stands for the first source.
  static const std::regex place(R"(^(?:ERROR: )?0[:(](\d+)[()\d]*\s*:\s*)");
  std::smatch found;
  if (!std::regex_search(fault, found, place)) return std::string(file) + ": " + fault;
  return std::string(file) + ':' + found.str(1) + ": " + found.suffix().str();
}

}  // namespace Engine
