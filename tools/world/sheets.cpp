/*
 * Keeps the list of sheet kinds and gives their drawing functions shared steps: run frames,
 * photograph, join the pictures and write a PNG. Photographing renders but steps no frames, so
 * callers run time forward first. Camera changes last beyond a photograph, except for the field of
 * view, which is put back.
 */
#include "world/sheets.h"

#include <cstdio>
#include <stdexcept>

#include "engine/app/step_frame.h"
#include "engine/system/files.h"

namespace WorldTool {

using Engine::Bitmap, Gallery::IslandShow;

// Built on first use, so kinds can register during static initialization, whichever source file
// comes first.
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
  // Rounds up to whole frames: 0.25 seconds gives 7.5, so 8 frames run.
  for (int frame = 0; frame < seconds * 30; ++frame) Engine::StepFrame(1 / 30., false);
}

Bitmap PhotographIsland(IslandShow& show, const IslandShow::Orbit& orbit, int width, int height,
                        float visibleFraction) {
  Engine::Camera& camera = show.Camera();
  const float fieldOfView = camera.FieldOfView();
  show.LookFrom(orbit);
  const float halfHeight = std::tan(glm::radians(fieldOfView / 2));  // of what is visible at distance 1
  // Scales the tangent, as visible height isn't proportional to the angle: 60 degrees at 0.7
  // becomes about 44, not 42.
  camera.SetFieldOfView(glm::degrees(2 * std::atan(halfHeight * visibleFraction)));
  Bitmap picture = Photograph(camera, width, height);
  camera.SetFieldOfView(fieldOfView);
  return picture;
}

Bitmap ArrangeInGrid(const std::vector<Bitmap>& pictures, int columns) {
  if (pictures.empty()) return Bitmap(1, 1);
  const int count = static_cast<int>(pictures.size()), width = pictures[0].width, height = pictures[0].height;
  // Rounds up, so 15 pictures in 7 columns take 3 rows. `columns` must be positive.
  const int rows = (count + columns - 1) / columns;
  Bitmap sheet(width * std::min(count, columns), height * rows, {34, 44, 96, 255});
  for (int i = 0; i < count; ++i) {
    const Bitmap& picture = pictures[static_cast<std::size_t>(i)];
    const int column = i % columns, row = i / columns;
    const int rowFromBottom = rows - 1 - row;  // bitmaps begin with their lowest line
    for (int y = 0; y < height; ++y)
      std::copy_n(picture.Row(y), width, sheet.Row(rowFromBottom * height + y) + column * width);
  }
  return sheet;
}

}  // namespace WorldTool
