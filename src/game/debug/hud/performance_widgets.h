// The debug menu's widgets for frame rate, heap, memory and screen size.
#pragma once
#include "engine/ui/text.h"
#include "game/debug/hud/hud_widget.h"

namespace Quillmoor::Log::Widget {

/// A widget with one label, which it refreshes every `frequency` seconds.
class MeasuringWidget : public HUDWidget {
 public:
  static void Describe(Engine::Description<MeasuringWidget>& d) {
    d.Base<HUDWidget>().Fields<&MeasuringWidget::frequency, &MeasuringWidget::text>();
  }

 protected:
  void Initialize() override {
    CallLater(Engine::Listen<&MeasuringWidget::Calculate>(this), /*seconds=*/0, /*repeatInterval=*/frequency);
  }
  virtual void Calculate() = 0;

  float frequency = 0.5f;
  Engine::Ref<Engine::Text> text;
};

/// The frame rate is green from 30 up, yellow up to 10, and red in between.
class FpsWidget : public MeasuringWidget {
 public:
  static void Describe(Engine::Description<FpsWidget>& d) { d.Base<MeasuringWidget>(); }

 protected:
  void Draw() override { ++frames; }
  void Calculate() override;

 private:
  int frames = 0;  // since `countingSince`
  double countingSince = 0;
};

/// Shows how much of the heap is in use.
class HeapWidget : public MeasuringWidget {
 public:
  static void Describe(Engine::Description<HeapWidget>& d) {
    d.Base<MeasuringWidget>().Operations<&HeapWidget::Trim>();
  }
  /// Called when the player taps the widget. Returns unused heap memory to the system.
  void Trim();

 protected:
  void Calculate() override;
};

/// Shows the resident memory of the process.
class MemoryWidget : public MeasuringWidget {
 public:
  static void Describe(Engine::Description<MemoryWidget>& d) { d.Base<MeasuringWidget>(); }

 protected:
  void Calculate() override;
};

class ScreenInfoWidget : public HUDWidget {
 public:
  static void Describe(Engine::Description<ScreenInfoWidget>& d) {
    d.Base<HUDWidget>().Fields<&ScreenInfoWidget::horizontalText, &ScreenInfoWidget::verticalText>();
  }

 protected:
  void Draw() override;

 private:
  Engine::Ref<Engine::Text> horizontalText, verticalText;
};

}  // namespace Quillmoor::Log::Widget
