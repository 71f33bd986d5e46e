#include "engine/render/painter.h"

#include <GLES3/gl3.h>

#include "engine/base/state.h"
#include "engine/render/mesh.h"
#include "engine/render/model_text.h"
#include "engine/render/vertex_array.h"

namespace Engine {

namespace {

const int mainTexture = Material::Id("_MainTex");

struct Tools {
  GpuObject array, corners, indices;
  Texture white{Bitmap(2, 2)};
  Material plain{Shader::Find("sprite")};

  ~Tools() {
    const GLuint buffers[] = {corners.Name(), indices.Name()}, name = array.Name();
    if (!name) return;
    glDeleteVertexArrays(1, &name);
    glDeleteBuffers(2, buffers);
  }
};

void Upload(Tools& tools, const DrawList& list) {
  GLuint buffers[] = {tools.corners.Name(), tools.indices.Name()};
  if (!tools.array) {
    glGenBuffers(2, buffers);
    tools.corners.Set(buffers[0]);
    tools.indices.Set(buffers[1]);
    tools.array.Set(MakeVertexArray(buffers[0], buffers[1]));
  }
  glBindVertexArray(tools.array.Name());
  glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(list.Vertices().size_bytes()), list.Vertices().data(),
               GL_STREAM_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(list.Indices().size_bytes()),
               list.Indices().data(), GL_STREAM_DRAW);
}

void SetNumbers(const Shader::Property& property, int spot, const Vec4& v) {
  if (property.kind == Shader::Property::Whole) return glUniform1i(spot, static_cast<int>(v.x));
  switch (property.parts) {
    case 1: return glUniform1f(spot, v.x);
    case 2: return glUniform2f(spot, v.x, v.y);
    case 3: return glUniform3f(spot, v.x, v.y, v.z);
    default: return glUniform4f(spot, v.x, v.y, v.z, v.w);
  }
}

void SetPicture(const Shader::Program::Spot& spot, GLuint unit, const Texture& texture,
                const TexturePart& where) {
  glActiveTexture(GL_TEXTURE0 + unit);
  glBindTexture(GL_TEXTURE_2D, texture.Name());
  glUniform1i(spot.value, static_cast<GLint>(unit));
  if (spot.part < 0) return;
  // Leaves out half a texel at each edge, so that neighbouring pictures in the texture don't shine through.
  const float x = 0.5f / float(texture.Width()), y = 0.5f / float(texture.Height());
  const Box &part = where.part, &drawn = where.drawn;
  glUniform4f(spot.part, part.left, part.bottom, part.width, part.height);
  glUniform4f(spot.limits, drawn.left + x, drawn.bottom + y, drawn.Right() - x, drawn.Top() - y);
}

/// Returns the number of texture units used.
GLuint SetProperties(const DrawItem& look, const Material& material, const Shader::Program& program,
                     Tools& tools) {
  const auto& properties = material.GetShader().Properties();
  GLuint unit = 0;
  for (std::size_t i = 0; i < properties.size(); ++i) {
    const auto& property = properties[i];
    const auto& spot = program.spots[i];
    if (spot.value < 0) continue;
    if (property.kind == Shader::Property::Picture) {
      const TexturePart* picture = material.Picture(property.id);
      if (look.page && property.id == mainTexture)
        SetPicture(spot, unit++, *look.page, {});
      else if (picture && picture->texture)
        SetPicture(spot, unit++, *picture->texture, *picture);
      else
        SetPicture(spot, unit++, tools.white, {});
    } else {
      const Vec4* own = look.own ? look.own->Find(property.id) : nullptr;
      SetNumbers(property, spot.value, own ? *own : material.Vector(property.id));
    }
  }
  return unit;
}

/// Tells the shader which lamps light the mesh.
void SetLamps(const DrawList::Call& call, const Lighting& lighting, const Shader::Program::OfModels& spots) {
  Vec3 least(1e9f), greatest(-1e9f);
  for (int i = 0; i < 8; ++i) {
    const Vec3 corner(call.toWorld * Vec4(call.mesh->BoundsCorner(i), 1));
    least = glm::min(least, corner), greatest = glm::max(greatest, corner);
  }
  Vec4 lamps[ModelText::mostLamps];
  float strengths[ModelText::mostLamps];
  int count = 0;
  for (const Lighting::Lamp& lamp : lighting.lamps) {
    const Vec3 way = (glm::clamp(lamp.at, least, greatest) - lamp.at) * Vec3(1, 0.5f, 1);
    if (count == ModelText::mostLamps || glm::length(way) >= lamp.reach) continue;
    lamps[count] = Vec4(lamp.at, 1 / lamp.reach);
    strengths[count++] = lamp.strength;
  }
  glUniform1i(spots.lampCount, count);
  if (count == 0) return;
  glUniform4fv(spots.lamps, count, &lamps[0].x);
  glUniform1fv(spots.lampStrengths, count, strengths);
}

void SetModel(const DrawList::Call& call, const DrawList& list, const Shader::Program::OfModels& spots,
              GLuint freeUnit) {
  const View& view = list.View();
  const Lighting& lighting = list.Lighting();
  glActiveTexture(GL_TEXTURE0 + freeUnit);
  glUniform1i(spots.palette, static_cast<GLint>(freeUnit));
  const float pixelAtOne = view.PixelAt(view.eye + view.forward);
  const float pixelGrowth = view.PixelAt(view.eye + view.forward * 2.f) - pixelAtOne;
  glUniform2f(spots.pixel, pixelAtOne - pixelGrowth, pixelGrowth);
  glUniform3fv(spots.dusk, 1, &lighting.dusk.x);
  glUniform3fv(spots.haze, 1, &lighting.haze.x);
  const auto bones = static_cast<GLsizei>(std::min(call.look.bones.size(), PackedMesh::mostBones));
  glUniform1i(spots.boneCount, bones);
  if (bones > 0) glUniformMatrix4fv(spots.bones, bones, GL_FALSE, &call.look.bones[0][0][0]);
  if (spots.lampCount >= 0) SetLamps(call, lighting, spots);
}

void SetHole(const DrawItem& look) {
  const bool cut = look.hole == Hole::Cut;
  glColorMask(!cut, !cut, !cut, !cut);
  if (look.hole == Hole::None) return glDisable(GL_STENCIL_TEST);
  glEnable(GL_STENCIL_TEST);
  glStencilFunc(cut ? GL_ALWAYS : GL_NOTEQUAL, look.holeNumber, 0xff);
  glStencilOp(GL_KEEP, GL_KEEP, cut ? GL_REPLACE : GL_KEEP);
}

void SetSides(Material::Sides sides) {
  if (sides == Material::Sides::Both) return glDisable(GL_CULL_FACE);
  glEnable(GL_CULL_FACE);
  glCullFace(sides == Material::Sides::Front ? GL_BACK : GL_FRONT);
}

void Draw(const DrawList::Call& call, const DrawList& list, Tools& tools) {
  const Material& material = call.look.material ? *call.look.material : tools.plain;
  const bool model = call.mesh && call.mesh->IsModel();
  if (model != material.GetShader().ForModels()) return;  // the shader can't read these vertices
  const auto* program = material.GetShader().Ready(call.look.hole == Hole::Cut);
  if (!program) return;
  glUseProgram(program->handle.Name());
  glUniformMatrix4fv(program->view, 1, GL_FALSE, &list.View().matrix[0][0]);
  glUniformMatrix4fv(program->place, 1, GL_FALSE, &call.toWorld[0][0]);
  const Rgba t = call.tint;
  glUniform4f(program->tint, t.r / 255.f, t.g / 255.f, t.b / 255.f, t.a / 255.f);
  glUniform2f(program->screen, float(list.View().width), float(list.View().height));
  glUniform1f(program->time, list.View().time);
  glUniform3fv(program->eye, 1, &list.View().eye.x);
  glUniform3fv(program->ahead, 1, &list.View().forward.x);
  const GLuint units = SetProperties(call.look, material, *program, tools);
  if (model) SetModel(call, list, program->model, units);
  SetHole(call.look);
  SetSides(material.VisibleSides());

  auto& work = Graphics::Done();
  ++work.calls;
  if (call.mesh) {
    const bool outline = model && material.VisibleSides() == Material::Sides::Back;
    const int triangles = outline ? call.mesh->DrawOutline() : call.mesh->Draw(call.part);
    work.triangles += triangles;
    if (outline) work.outlineTriangles += triangles;
    return;
  }
  work.triangles += static_cast<int>(call.count / 3);
  glBindVertexArray(tools.array.Name());
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(call.count), GL_UNSIGNED_INT,
                 reinterpret_cast<const void*>(call.first * sizeof(std::uint32_t)));
}

}  // namespace

void Paint(const DrawList& list) {
  auto& tools = State::Part<Tools>();
  Upload(tools, list);
  glFrontFace(GL_CW);
  glEnable(GL_DEPTH_TEST);
  glDepthFunc(GL_LEQUAL);
  glDepthMask(GL_TRUE);
  glDisable(GL_BLEND);
  for (auto& call : list.Solids()) Draw(call, list, tools);
  glDepthMask(GL_FALSE);
  glEnable(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  for (auto& call : list.Calls()) Draw(call, list, tools);
  glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
  glDisable(GL_STENCIL_TEST);
  glDisable(GL_CULL_FACE);
}

}  // namespace Engine
