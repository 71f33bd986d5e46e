#include "world/sheets.h"

#include <cstdio>
#include <stdexcept>

#include "engine/app/step_frame.h"
#include "engine/system/files.h"

namespace WorldTool {

using Engine::Bitmap, Gallery::IslandShow;

static std::vector<SheetKind>& AllKinds() {
  static std::vector<SheetKind> all;
  return all;
}

SheetKind::SheetKind(std::string name, Draw draw) : name(std::move(name)), draw(draw) {
  AllKinds().push_back(*this);
}
const std::vector<SheetKind>& SheetKind::All() { return AllKinds(); }

void Request::Save(const std::string& name, const Bitmap& picture) const {
  const std::string file = folder + '/' + name + ".png";
  if (!Engine::Files::Write(file, picture.ToPng())) throw std::runtime_error("can't write " + file);
  std::puts(file.c_str());
}

Bitmap Photograph(Engine::Camera& camera, int width, int height) {
  const auto target = Engine::RenderTarget::Borrow(width, height);
  camera.SetTarget(target.get());
  camera.Render();
  camera.SetTarget(nullptr);
  return target->Read(0, 0, width, height);
}

void ShowAllUpgrades(IslandShow& show) { show.SetBuilt(static_cast<int>(show.Upgrades().size())); }

void RunFor(double seconds) {
  for (int frame = 0; frame < seconds * 30; ++frame) Engine::StepFrame(1 / 30., false);
}

Bitmap PhotographIsland(IslandShow& show, const IslandShow::Orbit& orbit, int width, int height,
                        float visibleFraction) {
  Engine::Camera& camera = show.Camera();
  const float fieldOfView = camera.FieldOfView();
  show.LookFrom(orbit);
  camera.SetFieldOfView(
      glm::degrees(2 * std::atan(std::tan(glm::radians(fieldOfView / 2)) * visibleFraction)));
  Bitmap picture = Photograph(camera, width, height);
  camera.SetFieldOfView(fieldOfView);
  return picture;
}

Bitmap ArrangeInGrid(const std::vector<Bitmap>& pictures, int columns) {
  if (pictures.empty()) return Bitmap(1, 1);
  const int count = static_cast<int>(pictures.size()), width = pictures[0].width, height = pictures[0].height;
  const int rows = (count + columns - 1) / columns;
  Bitmap sheet(width * std::min(count, columns), height * rows, {34, 44, 96, 255});
  for (int i = 0; i < count; ++i)
    for (int y = 0; y < height; ++y)
      std::copy_n(pictures[static_cast<std::size_t>(i)].Row(y), width,
                  sheet.Row((rows - 1 - i / columns) * height + y) + i % columns * width);
  return sheet;
}

}  // namespace WorldTool
