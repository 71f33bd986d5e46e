#include "levels/picture.h"

#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/app/test_world.h"
#include "engine/render/bitmap.h"
#include "engine/render/graphics.h"
#include "engine/system/files.h"
#include "engine/ui/text.h"
#include "levels/opening.h"

namespace Levels {

static constexpr int width = 360, height = 640, inARow = 10;
static constexpr int shown = 440;  // pixel rows kept from the top; the launcher below them is cut off
static constexpr int gap = 16;
static constexpr const char* numberOfLevel = R"(Number at=fill +Canvas sorting=Interface order=100
  Text at=top pos=0,-1180 size=fill,140 +Text size=130 colour=#ffffff edge=#1b2252)";

bool DrawLevels(const std::string& file, int from, int to) {
  Engine::TestWorld world;
  const Engine::OffscreenGraphics graphics(width, height);
  Engine::OpenContent();
  auto levels = AllLevels();
  std::erase_if(levels, [&](const auto& level) { return level.first < from || level.first > to; });
  const int count = static_cast<int>(levels.size()), rows = (count + inARow - 1) / inARow;
  if (count == 0) return false;
  Engine::Bitmap sheet((width + gap) * std::min(count, inARow) - gap, (shown + gap) * rows - gap);

  auto& number = *world.Place(numberOfLevel).FindInSubtree<Engine::Text>();
  int place = 0;
  AtEachOpening(levels, [&](int level, const QIV::Debug::RobotPlayer&) {
    number.Set(std::to_string(level));
    Engine::StepFrame(1 / 60.);
    const Engine::Bitmap picture = Engine::Graphics::ReadScreen();
    const int left = place % inARow * (width + gap), bottom = (rows - 1 - place / inARow) * (shown + gap);
    for (int y = 0; y < shown; ++y)
      std::copy_n(picture.Row(height - shown + y), width, sheet.Row(bottom + y) + left);
    ++place;
  });
  return Engine::Files::Write(file, sheet.ToPng());
}

}  // namespace Levels
