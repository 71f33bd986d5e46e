/*
 * Puts the starts of the chosen levels into one PNG, up to ten in a row, by rising number from the
 * top left. ForEachLevelStart() brings each level to its first shot; the callback then writes the
 * number into a label that all levels share, draws one frame and copies the screen into the next
 * cell.
 */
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

static constexpr int width = 360, height = 640, columns = 10;
static constexpr int shownHeight = 440;  // pixel rows kept from the top; the launcher below them is cut off
static constexpr int gap = 16;
static constexpr const char* numberLabel = R"(Number at=fill +Canvas sorting=Interface order=100
  Text at=top pos=0,-1180 size=fill,140 +Text size=130 colour=#ffffff edge=#1b2252)";

bool DrawLevels(const std::string& file, int from, int to) {
  Engine::TestWorld world;
  const Engine::OffscreenGraphics graphics(width, height);
  Engine::OpenContent();
  auto levels = ReadLevelsForPlayers();
  std::erase_if(levels, [&](const auto& level) { return level.first < from || level.first > to; });
  // Rounds up: 23 levels make (23 + 9) / 10 = 3 rows.
  const int count = static_cast<int>(levels.size()), rows = (count + columns - 1) / columns;
  // Must come before the sheet, whose width would be -16 without levels.
  if (count == 0) return false;
  Engine::Bitmap sheet((width + gap) * std::min(count, columns) - gap, (shownHeight + gap) * rows - gap);

  auto& number = *world.Place(numberLabel).FindInSubtree<Engine::Text>();
  int index = 0;
  ForEachLevelStart(levels, [&](int level, const QIV::Debug::RobotPlayer&) {
    number.Set(std::to_string(level));
    // Draws, unlike the frames in ForEachLevelStart(), so that ReadScreen() finds this level with
    // its number.
    Engine::StepFrame(1 / 60.);
    const Engine::Bitmap picture = Engine::Graphics::ReadScreen();
    // Copy the upper part of the screen. The rows of a bitmap begin at the bottom.
    const int left = index % columns * (width + gap),
              bottom = (rows - 1 - index / columns) * (shownHeight + gap);
    for (int y = 0; y < shownHeight; ++y)
      std::copy_n(picture.Row(height - shownHeight + y), width, sheet.Row(bottom + y) + left);
    ++index;
  });
  return Engine::Files::Write(file, sheet.ToPng());
}

}  // namespace Levels
