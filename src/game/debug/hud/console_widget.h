// The log on the screen.
#pragma once
#include <array>
#include <deque>

#include "engine/base/log.h"
#include "engine/scene/template.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/text.h"
#include "engine/ui/value_controls.h"
#include "game/debug/hud/hud_widget.h"

namespace Quillmoor::Log::Widget {

/// Asserts and exceptions count as errors.
enum class EConsoleType { Log, Warning, Error };

struct ConsoleItem {
  static constexpr std::size_t MESSAGE_LENGTH_LIMIT = 200;
  /// The first MESSAGE_LENGTH_LIMIT characters.
  std::string_view StripMessage() const;

  std::string message;
  Engine::Stack stackTrace;  // turned into text when its line is tapped
  EConsoleType type;
};

/// Shows the log in one of three views: counts of messages, the newest line, or a list with filters on the
/// full screen. Only the lines in view have a label, so a long list costs no more than a short one.
class ConsoleWidget : public HUDWidget {
 public:
  static constexpr std::size_t AUTO_CLEAR_LIMIT = 1000, itemsAfterAutoClear = 100;
  static void Describe(Engine::Description<ConsoleWidget>& d);

  /// The oldest first.
  const std::deque<ConsoleItem>& Items() const { return items; }
  Engine::Colour DetectLogColor(Engine::LogKind kind) const;

  // ---- for the controls
  void ShowMinimized() { ShowView(View::Minimized); }
  void ShowPreview() { ShowView(View::Preview); }
  void ShowFullscreen() { ShowView(View::Fullscreen); }
  /// Switching one filter on switches the others off.
  void FilterLogs(bool on) { SetFilter(EConsoleType::Log, on); }
  void FilterWarnings(bool on) { SetFilter(EConsoleType::Warning, on); }
  void FilterErrors(bool on) { SetFilter(EConsoleType::Error, on); }
  void ShowFullLogDescription(std::string_view text) { stackTraceField->Set(text); }
  /// Sets the counters to 0.
  void ResetScreenLogs();
  void ClearLog();
  void KeepOnlyNewest(std::size_t count);

  void Enabled() override;
  void Disabled() override;

 protected:
  void Draw() override;

 private:
  enum class View { Minimized, Preview, Fullscreen };
  struct OutputColor {
    static void Describe(Engine::Description<OutputColor>& d);
    Engine::Colour Of(EConsoleType type) const;
    Engine::Colour Log{1, 1, 1, 1}, Warning{1, 0.92f, 0.016f, 1}, Error{1, 0, 0, 1};
  };

  void HandleEngineLog(const Engine::LogLine& line);
  void ShowView(View view);
  void SetFilter(EConsoleType type, bool on);
  void UpdateLogsCount();
  std::string CountsInOneLine() const;
  void UpdatePreview();
  void UpdateList();
  void CreateLineLabels();
  void UpdateVisibleLines();
  void ShowDetailsOfLine(int labelIndex);

  OutputColor outputColor, minOutputColor;
  std::vector<Engine::Ref<Engine::SceneObject>> views;  // indexed by View
  Engine::Ref<Engine::Text> minErrorCountLabel, logText, stackTraceField;
  std::vector<Engine::Ref<Engine::Toggle>> filterToggles;  // indexed by EConsoleType, like countLabels
  std::vector<Engine::Ref<Engine::Text>> countLabels;
  Engine::Ref<Engine::ScrollView> scrollView;
  Engine::Ref<Engine::Rect> itemLayout;
  Engine::Template<Engine::Text> itemTemplate;  // with a Button

  std::deque<ConsoleItem> items;
  std::array<unsigned, 3> counts{};
  std::optional<EConsoleType> shownType;              // empty: all types
  std::vector<std::size_t> filteredItems;             // indices of the items that pass the filter
  std::vector<Engine::Ref<Engine::Text>> lineLabels;  // only for the lines in view
  std::size_t firstVisibleLine = 0;                   // index into `filteredItems`
  bool needsUpdate = true;
};

}  // namespace Quillmoor::Log::Widget
