#include "game/debug/hud/performance_widgets.h"

#include "engine/base/memory.h"
#include "engine/render/screen.h"
#include "engine/system/clock.h"
#include "game/util/string_builder.h"

namespace Quillmoor::Log::Widget {

ENGINE_REGISTER(FpsWidget, HeapWidget, MemoryWidget, ScreenInfoWidget);

namespace {
constexpr Engine::Colour fpsGreen{0, 1, 0, 1}, fpsRed{1, 0, 0, 1}, fpsYellow{1, 0.92f, 0.016f, 1};

/// Red rates are too low. The very lowest are yellow, so that they stand out from the red ones.
Engine::Colour ColourOfFrameRate(float framesPerSecond) {
  if (framesPerSecond >= 30) return fpsGreen;
  return framesPerSecond > 10 ? fpsRed : fpsYellow;
}

std::string WholeMegabytes(std::size_t bytes) { return std::to_string(bytes / 1024 / 1024) + "Mb"; }
}  // namespace

void FpsWidget::Calculate() {
  // Not the frame time: that has an upper limit, which would hide very slow frames.
  const double now = Engine::Clock::SecondsSinceStart();
  const double seconds = now - countingSince;
  const int framesCounted = frames;
  countingSince = now;
  frames = 0;
  if (framesCounted < 2) return;  // the widget has only just been opened
  const auto framesPerSecond = static_cast<float>(framesCounted / seconds);
  Vexo::GCFree::Strings::StringBuilder(8).Append(framesPerSecond, /*decimalPlaces=*/1).Draw(*text);
  text->SetColour(ColourOfFrameRate(framesPerSecond));
}

void HeapWidget::Trim() { Engine::Memory::Trim(); }
void HeapWidget::Calculate() { text->Set(WholeMegabytes(Engine::Memory::HeapInUse())); }

void MemoryWidget::Calculate() { text->Set(WholeMegabytes(Engine::Memory::Resident())); }

void ScreenInfoWidget::Draw() {
  horizontalText->Set(std::to_string(Engine::Screen::Width()));
  verticalText->Set(std::to_string(Engine::Screen::Height()));
}

}  // namespace Quillmoor::Log::Widget
