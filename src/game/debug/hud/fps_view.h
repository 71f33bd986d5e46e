#pragma once
#include "engine/system/clock.h"
#include "engine/ui/text.h"
#include "game/debug/hud/hud_widget.h"
#include "game/util/string_builder.h"

namespace com::kvib::qiv::view {

/// Shows the number of frames in the last second, and a history of averages. Only works in debug builds.
class FPSView : public HUDWidget {
 public:
  static constexpr std::size_t MAX_FPS_HISTORY_SIZE = 15;
  static constexpr float FPS_UPDATE_INTERVAL_SEC = 1;
  static void Describe(Engine::Description<FPSView>& d);

 protected:
  void Initialize() override;
  void Draw() override;

 private:
  void AddToHistory();
  void DrawHistory();

  bool ShowFPSHistory = true;
  int FPSHistoryIntervalInSeconds = 10;
  Engine::Ref<Engine::Text> FPSText, FPSHistoryText;

  int frames = 0, timeRemainingForHistoryEntry = 0;
  double currentSecondBegan = Engine::Clock::SecondsSinceStart();
  std::vector<int> fpsHistoryList;          // the newest first
  std::vector<int> fpsHistoryIntervalList;  // frames in each second, for the next average
  Vexo::GCFree::Strings::StringBuilder fpsTextBuilder{128};
};

}  // namespace com::kvib::qiv::view
