/*
 * Turns the transform and settings of a camera into a View, and converts points between the world,
 * the viewport (0 to 1) and the screen (pixels). Enabled cameras are listed in the current Stage,
 * where Main looks for them and which also does the drawing. The conversions to and from pixels
 * only scale those for the viewport. Each conversion computes the view anew, so it follows the
 * transform at once.
 */
#include "engine/render/camera.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/render/screen.h"
#include "engine/render/stage.h"
#include "engine/scene/frame.h"

namespace Engine {

ENGINE_REGISTER(Camera);

void Camera::Describe(Description<Camera>& d) {
  d.Base<Behaviour>()
      .Fields<&Camera::halfHeight, &Camera::fieldOfView, &Camera::nearest, &Camera::farthest, &Camera::depth,
              &Camera::shows, &Camera::clears, &Camera::background, &Camera::samples>();
}

// Returns the first enabled camera with the main tag, or null if there is none.
Camera* Camera::Main() {
  for (Camera* camera : Stage::Cameras())
    if (camera->Object().Tag() == mainTag) return camera;
  return nullptr;
}

void Camera::Enabled() { Stage::Current().cameras.push_back(this); }
void Camera::Disabled() { std::erase(Stage::Current().cameras, this); }

int Camera::Width() const { return target ? target->Width() : Screen::Width(); }
int Camera::Height() const { return target ? target->Height() : Screen::Height(); }

View Camera::View() const {
  const Transform& transform = GetTransform();
  const Quat rotation = transform.Rotation();
  Engine::View view;
  view.eye = transform.Position();
  view.right = rotation * Vec3(1, 0, 0);
  view.up = rotation * Vec3(0, 1, 0);
  // The camera looks along its positive z axis, which fits the left-handed matrices below.
  view.forward = rotation * Vec3(0, 0, 1);
  view.width = Width();
  view.height = Height();
  // Starts again each hour, as a float couldn't hold a longer time exactly enough for animated shaders.
  view.time = static_cast<float>(std::fmod(Frame::Time(), 3600));
  const float halfWidth = halfHeight * Aspect();
  // A `fieldOfView` above 0 is the vertical angle in degrees. Otherwise the projection is
  // parallel, and `halfHeight` sets the visible size.
  const Mat4 projection =
      fieldOfView > 0 ? glm::perspectiveLH_NO(glm::radians(fieldOfView), Aspect(), nearest, farthest)
                      : glm::orthoLH_NO(-halfWidth, halfWidth, -halfHeight, halfHeight, nearest, farthest);
  view.matrix = projection * glm::lookAtLH(view.eye, view.eye + view.forward, view.up);
  return view;
}

Vec3 Camera::WorldToViewport(Vec3 point) const {
  const Engine::View view = View();
  const Vec4 clip = view.matrix * Vec4(point, 1);
  // In perspective, w is 0 for points level with the eye. The tiny substitute avoids a division by
  // zero and puts them far outside the viewport.
  const float w = clip.w == 0 ? 1e-6f : clip.w;
  return {(clip.x / w + 1) / 2, (clip.y / w + 1) / 2, view.Distance(point)};
}

Vec3 Camera::ViewportToWorld(Vec3 point) const {
  const Engine::View view = View();
  // In perspective the visible height grows with the depth `point.z`: at 90 degrees and depth 10,
  // it is tan(45°) * 10 = 10 to each side of the middle.
  const float halfHeightThere =
      fieldOfView > 0 ? std::tan(glm::radians(fieldOfView / 2)) * point.z : halfHeight;
  return view.eye + view.forward * point.z + view.right * ((point.x * 2 - 1) * halfHeightThere * Aspect()) +
         view.up * ((point.y * 2 - 1) * halfHeightThere);
}

Vec3 Camera::WorldToScreen(Vec3 point) const { return WorldToViewport(point) * Vec3(Width(), Height(), 1); }
Vec3 Camera::ScreenToWorld(Vec3 point) const { return ViewportToWorld(point / Vec3(Width(), Height(), 1)); }

Ray Camera::RayThrough(Vec2 pixel) const {
  // Two points under the same pixel, one unit of depth apart, give the direction. This works for
  // both projections; in a parallel one, all rays point along `forward`.
  const Vec3 from = ScreenToWorld(Vec3(pixel, nearest));
  return {from, glm::normalize(ScreenToWorld(Vec3(pixel, nearest + 1)) - from)};
}

void Camera::Render() {
  if (!Graphics::Drawing()) return;
  Stage::Current().DrawCamera(*this);
}

}  // namespace Engine
