#include "world/sheets.h"

#include <cstdio>
#include <stdexcept>

#include "engine/system/files.h"

namespace WorldTool {

using Engine::Bitmap;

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
  const auto target = Engine::RenderTarget::Lend(width, height);
  camera.SetTarget(target.get());
  camera.Render();
  camera.SetTarget(nullptr);
  return target->Read(0, 0, width, height);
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
