#include "engine/render/painter.h"

#include <GLES3/gl3.h>

#include "engine/base/state.h"
#include "engine/render/mesh.h"
#include "engine/render/model_text.h"
#include "engine/render/vertex_array.h"

namespace Engine {

namespace {

const int mainTextureId = Material::Id("_MainTex");

/// Buffers for the vertices of a DrawList, and what items without a texture or a material use.
struct Resources {
  GpuObject vertexArray, vertexBuffer, indexBuffer;
  Texture white{Bitmap(2, 2)};
  Material defaultMaterial{Shader::Find("sprite")};

  ~Resources() {
    const GLuint buffers[] = {vertexBuffer.Name(), indexBuffer.Name()}, name = vertexArray.Name();
    if (!name) return;
    glDeleteVertexArrays(1, &name);
    glDeleteBuffers(2, buffers);
  }
};

void CreateBuffers(Resources& resources) {
  GLuint buffers[2];
  glGenBuffers(2, buffers);
  resources.vertexBuffer.Set(buffers[0]);
  resources.indexBuffer.Set(buffers[1]);
  resources.vertexArray.Set(MakeVertexArray(buffers[0], buffers[1]));
}

/// Copies the vertices and indices of the list to the GPU.
void UploadVertices(const DrawList& list, Resources& resources) {
  if (!resources.vertexArray) CreateBuffers(resources);
  glBindVertexArray(resources.vertexArray.Name());  // also binds the index buffer
  glBindBuffer(GL_ARRAY_BUFFER, resources.vertexBuffer.Name());
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(list.Vertices().size_bytes()), list.Vertices().data(),
               GL_STREAM_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(list.Indices().size_bytes()),
               list.Indices().data(), GL_STREAM_DRAW);
}

void SetNumberUniform(const Shader::Property& property, GLint location, const Vec4& v) {
  if (property.kind == Shader::Property::Whole) return glUniform1i(location, static_cast<int>(v.x));
  switch (property.numberCount) {
    case 1: return glUniform1f(location, v.x);
    case 2: return glUniform2f(location, v.x, v.y);
    case 3: return glUniform3f(location, v.x, v.y, v.z);
    default: return glUniform4f(location, v.x, v.y, v.z, v.w);
  }
}

void BindPicture(const Shader::Program::PropertyLocations& locations, GLuint textureUnit,
                 const Texture& texture, const TexturePart& picture) {
  glActiveTexture(GL_TEXTURE0 + textureUnit);
  glBindTexture(GL_TEXTURE_2D, texture.UploadedName());
  glUniform1i(locations.value, static_cast<GLint>(textureUnit));
  if (locations.part < 0) return;
  // Leaves out half a texel at each edge, so that neighbouring pictures in the texture don't shine through.
  const float x = 0.5f / float(texture.Width()), y = 0.5f / float(texture.Height());
  const Box &part = picture.part, &trimmed = picture.trimmed;
  glUniform4f(locations.part, part.left, part.bottom, part.width, part.height);
  glUniform4f(locations.limits, trimmed.left + x, trimmed.bottom + y, trimmed.Right() - x, trimmed.Top() - y);
}

/// Sets the pictures and numbers that the shader declares, and returns the number of texture units used.
GLuint SetProperties(const DrawItem& look, const Material& material, const Shader::Program& program,
                     const Texture& white) {
  const auto& properties = material.GetShader().Properties();
  GLuint textureUnit = 0;
  for (std::size_t i = 0; i < properties.size(); ++i) {
    const auto& property = properties[i];
    const auto& locations = program.properties[i];
    if (locations.value < 0) continue;
    if (property.kind == Shader::Property::Picture) {
      const TexturePart* picture = material.FindPicture(property.id);
      if (look.texture && property.id == mainTextureId)
        BindPicture(locations, textureUnit, *look.texture, {});
      else if (picture && picture->texture)
        BindPicture(locations, textureUnit, *picture->texture, *picture);
      else
        BindPicture(locations, textureUnit, white, {});
      ++textureUnit;
    } else {
      const Vec4* value = look.overrides ? look.overrides->Find(property.id) : nullptr;
      SetNumberUniform(property, locations.value, value ? *value : material.Vector(property.id));
    }
  }
  return textureUnit;
}

/// Tells the shader which lamps light the mesh.
void SetLamps(const DrawList::Call& call, const Lighting& lighting,
              const Shader::Program::ModelLocations& locations) {
  Vec3 least(1e9f), greatest(-1e9f);
  for (int i = 0; i < 8; ++i) {
    const Vec3 corner(call.toWorld * Vec4(call.mesh->BoundsCorner(i), 1));
    least = glm::min(least, corner), greatest = glm::max(greatest, corner);
  }
  Vec4 lamps[ModelText::maxLamps];
  float strengths[ModelText::maxLamps];
  int count = 0;
  for (const Lighting::Lamp& lamp : lighting.lamps) {
    if (count == ModelText::maxLamps) break;
    const Vec3 toMesh = glm::clamp(lamp.at, least, greatest) - lamp.at;
    const float distance = glm::length(toMesh * Vec3(1, 0.5f, 1));  // height counts half, as in the shader
    if (distance >= lamp.reach) continue;
    lamps[count] = Vec4(lamp.at, 1 / lamp.reach);
    strengths[count] = lamp.strength;
    ++count;
  }
  glUniform1i(locations.lampCount, count);
  if (count == 0) return;
  glUniform4fv(locations.lamps, count, &lamps[0].x);
  glUniform1fv(locations.lampStrengths, count, strengths);
}

/// Sets the uniforms that only shaders for models have.
void SetModelUniforms(const DrawList::Call& call, const DrawList& list,
                      const Shader::Program::ModelLocations& locations, GLuint freeTextureUnit) {
  const View& view = list.View();
  const Lighting& lighting = list.Lighting();
  // Mesh::Draw binds the model's palette to the active unit.
  glActiveTexture(GL_TEXTURE0 + freeTextureUnit);
  glUniform1i(locations.palette, static_cast<GLint>(freeTextureUnit));
  // The size of a pixel grows evenly with the distance.
  const float sizeAtDistanceOne = view.PixelSizeAt(view.eye + view.forward);
  const float growthPerUnit = view.PixelSizeAt(view.eye + view.forward * 2.f) - sizeAtDistanceOne;
  glUniform2f(locations.pixel, sizeAtDistanceOne - growthPerUnit, growthPerUnit);
  glUniform3fv(locations.dusk, 1, &lighting.dusk.x);
  glUniform3fv(locations.haze, 1, &lighting.haze.x);
  const auto boneCount = static_cast<GLsizei>(std::min(call.look.bones.size(), PackedMesh::mostBones));
  glUniform1i(locations.boneCount, boneCount);
  if (boneCount > 0) glUniformMatrix4fv(locations.bones, boneCount, GL_FALSE, &call.look.bones[0][0][0]);
  if (locations.lampCount >= 0) SetLamps(call, lighting, locations);
}

/// Hole::Cut only writes the hole's number into the stencil buffer, and Hole::LeaveOpen skips pixels with
/// that number.
void SetStencil(const DrawItem& look) {
  const bool cutsHole = look.hole == Hole::Cut;
  glColorMask(!cutsHole, !cutsHole, !cutsHole, !cutsHole);
  if (look.hole == Hole::None) return glDisable(GL_STENCIL_TEST);
  glEnable(GL_STENCIL_TEST);
  glStencilFunc(cutsHole ? GL_ALWAYS : GL_NOTEQUAL, look.holeNumber, 0xff);
  glStencilOp(GL_KEEP, GL_KEEP, cutsHole ? GL_REPLACE : GL_KEEP);
}

void SetVisibleSides(Material::Sides visible) {
  if (visible == Material::Sides::Both) return glDisable(GL_CULL_FACE);
  glEnable(GL_CULL_FACE);
  const GLenum hidden = visible == Material::Sides::Front ? GL_BACK : GL_FRONT;
  glCullFace(hidden);
}

/// Sets the uniforms that all shaders have.
void SetCommonUniforms(const Shader::Program& program, const View& view, const DrawList::Call& call) {
  glUniformMatrix4fv(program.view, 1, GL_FALSE, &view.matrix[0][0]);
  glUniformMatrix4fv(program.place, 1, GL_FALSE, &call.toWorld[0][0]);
  const Rgba tint = call.tint;
  glUniform4f(program.tint, tint.r / 255.f, tint.g / 255.f, tint.b / 255.f, tint.a / 255.f);
  glUniform2f(program.screen, float(view.width), float(view.height));
  glUniform1f(program.time, view.time);
  glUniform3fv(program.eye, 1, &view.eye.x);
  glUniform3fv(program.ahead, 1, &view.forward.x);
}

void DrawMesh(const DrawList::Call& call, const Material& material) {
  // An outline is the model drawn again, a little larger, with only its back sides visible.
  const bool isOutline = call.mesh->IsModel() && material.VisibleSides() == Material::Sides::Back;
  const int triangles = isOutline ? call.mesh->DrawOutline() : call.mesh->Draw(call.part);
  auto& stats = Graphics::FrameStats();
  stats.triangles += triangles;
  if (isOutline) stats.outlineTriangles += triangles;
}

/// Draws a range of the triangles that UploadVertices has copied to the GPU.
void DrawUploadedTriangles(const DrawList::Call& call, const Resources& resources) {
  glBindVertexArray(resources.vertexArray.Name());
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(call.indexCount), GL_UNSIGNED_INT,
                 reinterpret_cast<const void*>(call.firstIndex * sizeof(std::uint32_t)));
  Graphics::FrameStats().triangles += static_cast<int>(call.indexCount / 3);
}

/// Draws a mesh or, if the call has none, a range of the list's own triangles.
void Draw(const DrawList::Call& call, const DrawList& list, const Resources& resources) {
  const Material& material = call.look.material ? *call.look.material : resources.defaultMaterial;
  const bool isModel = call.mesh && call.mesh->IsModel();
  if (isModel != material.GetShader().ForModels()) return;  // the shader can't read these vertices
  // The shape of a hole isn't visible: it only marks pixels, which later items of a canvas leave open.
  const bool cutsHole = call.look.hole == Hole::Cut;
  const auto* program = material.GetShader().CompiledProgram(cutsHole);
  if (!program) return;
  glUseProgram(program->handle.Name());
  SetCommonUniforms(*program, list.View(), call);
  const GLuint textureUnits = SetProperties(call.look, material, *program, resources.white);
  if (isModel) SetModelUniforms(call, list, program->model, textureUnits);
  SetStencil(call.look);
  SetVisibleSides(material.VisibleSides());
  ++Graphics::FrameStats().drawCalls;
  if (call.mesh)
    DrawMesh(call, material);
  else
    DrawUploadedTriangles(call, resources);
}

}  // namespace

void Paint(const DrawList& list) {
  auto& resources = State::Get<Resources>();
  UploadVertices(list, resources);
  glFrontFace(GL_CW);
  glEnable(GL_DEPTH_TEST);
  glDepthFunc(GL_LEQUAL);
  glDepthMask(GL_TRUE);
  glDisable(GL_BLEND);
  for (auto& call : list.Solids()) Draw(call, list, resources);
  // The other items blend with what is behind them, and don't hide each other.
  glDepthMask(GL_FALSE);
  glEnable(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  for (auto& call : list.Calls()) Draw(call, list, resources);
  // Draw has changed these settings for its last item. Other code expects OpenGL's defaults.
  glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
  glDisable(GL_STENCIL_TEST);
  glDisable(GL_CULL_FACE);
}

}  // namespace Engine
