#include "engine/render/view.h"

#include <glm/gtc/matrix_transform.hpp>

namespace Engine {

View View::Pixels(int width, int height) {
  constexpr float depth = 10000;  // room for cards that turn over
  View view;
  view.matrix = glm::orthoLH_NO(0.f, float(width), 0.f, float(height), -depth, depth);
  view.eye = {0, 0, -depth};
  view.width = width;
  view.height = height;
  return view;
}

}  // namespace Engine
