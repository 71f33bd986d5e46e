#include "game/debug/hud/performance_widgets.h"

#include "engine/base/memory.h"
#include "engine/render/screen.h"
#include "engine/system/clock.h"
#include "game/util/string_builder.h"

namespace Quillmoor::Log::Widget {

ENGINE_REGISTER(FpsWidget, HeapWidget, MemoryWidget, ScreenInfoWidget);

namespace {
constexpr Engine::Colour fpsGreen{0, 1, 0, 1}, fpsRed{1, 0, 0, 1}, fpsYellow{1, 0.92f, 0.016f, 1};

std::string WholeMegabytes(std::size_t bytes) { return std::to_string(bytes / 1024 / 1024) + "Mb"; }
}  // namespace

/// The frame rate is green from 30 up, red above 10, and yellow below that: the lowest rates are yellow on
/// purpose. Uses the clock, since frame time has an upper limit, which would hide very slow frames.
void FpsWidget::Calculate() {
  const double now = Engine::Clock::SecondsSinceStart();
  const double seconds = now - std::exchange(countingSince, now);
  const int framesCounted = std::exchange(frames, 0);
  if (framesCounted < 2) return;  // the widget has only just been opened
  const auto rate = static_cast<float>(framesCounted / seconds);
  Vexo::GCFree::Strings::StringBuilder(8).Append(rate, /*decimalPlaces=*/1).Draw(*text);
  text->SetColour(rate >= 30 ? fpsGreen : rate > 10 ? fpsRed : fpsYellow);
}

void HeapWidget::Trim() { Engine::Memory::Trim(); }
void HeapWidget::Calculate() { text->Set(WholeMegabytes(Engine::Memory::HeapInUse())); }

void MemoryWidget::Calculate() { text->Set(WholeMegabytes(Engine::Memory::Resident())); }

void ScreenInfoWidget::Draw() {
  horizontalText->Set(std::to_string(Engine::Screen::Width()));
  verticalText->Set(std::to_string(Engine::Screen::Height()));
}

}  // namespace Quillmoor::Log::Widget
