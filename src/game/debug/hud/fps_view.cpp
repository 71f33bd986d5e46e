#include "game/debug/hud/fps_view.h"

#include <numeric>

#include "engine/app/app.h"

namespace com::kvib::qiv::view {

ENGINE_REGISTER(FPSView);

namespace {
constexpr int minSmoothRate = 29;
constexpr Engine::Colour smoothColour{0, 1, 0, 1}, slowColour{1, 0.92f, 0.016f, 1};
}  // namespace

void FPSView::Describe(Engine::Description<FPSView>& d) {
  d.Base<HUDWidget>()
      .Fields<&FPSView::ShowFPSHistory, &FPSView::FPSHistoryIntervalInSeconds, &FPSView::FPSText,
              &FPSView::FPSHistoryText>();
}

void FPSView::Initialize() {
  if (!Engine::App::DebugBuild()) return Object().SetActive(false);
  timeRemainingForHistoryEntry = FPSHistoryIntervalInSeconds;
  FPSHistoryText->Object().SetActive(ShowFPSHistory);
}

/// Uses the clock, since frame time has an upper limit, which would hide very slow frames.
void FPSView::Draw() {
  ++frames;
  const double now = Engine::Clock::SecondsSinceStart();
  if (static_cast<float>(now - currentSecondBegan) < FPS_UPDATE_INTERVAL_SEC) return;
  if (ShowFPSHistory) AddToHistory();
  // The interval is one second, so the number of frames is the rate.
  fpsTextBuilder.OverwriteWithFormat("{0} fps", frames).Draw(*FPSText);
  FPSText->SetColour(frames < minSmoothRate ? slowColour : smoothColour);
  frames = 0;
  currentSecondBegan = now;
}

/// Called once a second. In the last second of each interval, adds the average of its other seconds to the
/// history.
void FPSView::AddToHistory() {
  auto& seconds = fpsHistoryIntervalList;
  --timeRemainingForHistoryEntry;
  if (timeRemainingForHistoryEntry > 0) return seconds.push_back(frames);
  const int average = seconds.empty() ? 0 : std::reduce(seconds.begin(), seconds.end()) / int(seconds.size());
  fpsHistoryList.insert(fpsHistoryList.begin(), average);
  if (fpsHistoryList.size() > MAX_FPS_HISTORY_SIZE) fpsHistoryList.pop_back();
  seconds.clear();
  timeRemainingForHistoryEntry = FPSHistoryIntervalInSeconds;
  DrawHistory();
}

void FPSView::DrawHistory() {
  fpsTextBuilder.Clear().Append("history : ");
  for (const int average : fpsHistoryList) fpsTextBuilder.AppendFormat(" {0} | ", average);
  fpsTextBuilder.Draw(*FPSHistoryText);
}

}  // namespace com::kvib::qiv::view
