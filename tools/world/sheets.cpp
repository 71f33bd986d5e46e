#include "world/sheets.h"

#include <cstdio>
#include <stdexcept>

#include "engine/app/step_frame.h"
#include "engine/system/files.h"

namespace WorldTool {

using Engine::Bitmap, Gallery::IslandShow;

static std::vector<Sheets>& KnownSheets() {
  static std::vector<Sheets> all;
  return all;
}

Sheets::Sheets(std::string name, Draw draw) : name(std::move(name)), draw(draw) {
  KnownSheets().push_back(*this);
}
const std::vector<Sheets>& Sheets::All() { return KnownSheets(); }

void Order::Save(const std::string& name, const Bitmap& picture) const {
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

void Wait(double seconds) {
  for (int frame = 0; frame < seconds * 30; ++frame) Engine::StepFrame(1 / 30., false);
}

Bitmap Cropped(IslandShow& show, const IslandShow::Orbit& orbit, int width, int height, float part) {
  Engine::Camera& camera = show.Camera();
  const float whole = camera.FieldOfView();
  show.LookFrom(orbit);
  camera.SetFieldOfView(glm::degrees(2 * std::atan(std::tan(glm::radians(whole / 2)) * part)));
  Bitmap picture = Photograph(camera, width, height);
  camera.SetFieldOfView(whole);
  return picture;
}

Bitmap Tiled(const std::vector<Bitmap>& pictures, int inARow) {
  if (pictures.empty()) return Bitmap(1, 1);
  const int count = static_cast<int>(pictures.size()), width = pictures[0].width, height = pictures[0].height;
  const int rows = (count + inARow - 1) / inARow;
  Bitmap sheet(width * std::min(count, inARow), height * rows, {34, 44, 96, 255});
  for (int i = 0; i < count; ++i)
    for (int y = 0; y < height; ++y)
      std::copy_n(pictures[static_cast<std::size_t>(i)].Row(y), width,
                  sheet.Row((rows - 1 - i / inARow) * height + y) + i % inARow * width);
  return sheet;
}

}  // namespace WorldTool
