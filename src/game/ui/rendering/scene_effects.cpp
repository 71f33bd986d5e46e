/*
 * Three independent behaviours: two set their object's rotation on each Update, and one sets a
 * material's tiling when it is created or its fields change.
 */
#include "game/ui/rendering/scene_effects.h"

#include "engine/render/camera.h"
#include "engine/scene/frame.h"
#include "game/core/service_locator.h"

ENGINE_REGISTER(Vexo::Billboard, RotateParticles, UvMover);

void Vexo::Billboard::Update() {
  const Engine::Camera* camera = QIV::ServiceLocator::GetMainCamera();
  if (!camera) return;
  Engine::Transform& transform = GetTransform();
  transform.LookAt(camera->GetTransform().Position(), /*up=*/{0, -1, 0});
  // A half turn about the object's own x axis undoes the downward `up` above, and leaves the
  // object facing away from the camera.
  if (mirrorTransform) transform.SetRotation(transform.Rotation() * Engine::FromEuler({180, 0, 0}));
}

void RotateParticles::Update() {
  // Scaling by the frame time keeps the speed independent of the frame rate: at 1.75, a frame of
  // 1/30 second turns by 3.5 degrees.
  const float degrees = mprSpeed * Engine::Frame::Delta() * 60;
  GetTransform().SetRotation(Engine::FromEuler({0, degrees, 0}) * GetTransform().Rotation());
}

void UvMover::Describe(Engine::Description<UvMover>& d) {
  using U = UvMover;
  d.Base<Vexo::SceneBehaviour>()
      .FieldsFromSameObject<&U::currentRenderer>()  // the object's own renderer, unless content names another
      .Fields<&U::textureName, &U::width, &U::height, &U::xCoordinate, &U::yCoordinate>()
      .Operations<&U::ChangeUVs>()
      .Changed<&U::FieldsChanged>();  // called when an animation clip changes a field, such as xCoordinate
}

void UvMover::ChangeUVs() {
  // With a width of 4 and a height of 2, a cell is 0.25 by 0.5, and xCoordinate 3 gives an offset
  // of 0.25 * 2 = 0.5.
  const Engine::Vec2 cell(1 / static_cast<float>(width), 1 / static_cast<float>(height));
  currentRenderer->GetMaterial()->SetTiling(Engine::Material::Id(textureName), cell, {OffsetX(), OffsetY()});
}
