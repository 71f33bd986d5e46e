#include "game/metagame/screens/metagame_bar_toaster.h"

#include <array>

#include "game/core/service_locator.h"
#include "game/metagame/screens/metagame_progress_bar.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/ui/ui_service.h"

namespace QIV::Metagame::UI {

ENGINE_REGISTER(MetagameBarToaster);

namespace {

constexpr float secondsBeforeTapsCount = 0.1f;  // so that the tap that opens the toaster doesn't close it

std::string_view TermOf(MetagameProgressState state) {
  switch (state) {
    case MetagameProgressState::BarNotFull: break;
    // The island is complete, but its chest is still closed.
    case MetagameProgressState::LockedChess: return "Island/ProgressBarCompleteNotClaimedChest";
    case MetagameProgressState::Complete:
      return IslandUpgradeService::Instance().IsLastIsland() ? "Island/ProgressBarCompleteLastIsland"
                                                             : "Island/ProgressBarComplete";
    case MetagameProgressState::FirstIntroFTUE: return "Island/ProgressBarFTUE";
  }
  return "Island/ProgressBarInProgress";
}

// Returns the gestures that end a short or a long tap.
std::array<Vexo::Input::Gesture*, 2> TapGestures() {
  Vexo::Input::IEventInput& input = *ServiceLocator::GetInputService();
  return {&input.OnTapInputReleased(), &input.OnLastingInputReleased()};
}

}  // namespace

void MetagameBarToaster::Describe(Engine::Description<MetagameBarToaster>& d) {
  d.Base<EndOfContentUI>().Fields<&MetagameBarToaster::text>();
}

void MetagameBarToaster::Show(MetagameProgressState state, MetagameProgressBar& progressBar, bool showMask) {
  text->SetKey(TermOf(state));
  EndOfContentUI::Show();
  if (showMask) AddUIMaskToOverlay(progressBar.UIMask());
  CallLater(Engine::Listen<&MetagameBarToaster::ListenToTaps>(this), secondsBeforeTapsCount);
}

void MetagameBarToaster::ListenToTaps() {
  // Waits until no finger touches the screen. Otherwise, lifting the finger would close the toaster before
  // the player has read it.
  if (ServiceLocator::GetInputService()->TouchCount() > 0)
    return CallLater(Engine::Listen<&MetagameBarToaster::ListenToTaps>(this), secondsBeforeTapsCount);
  for (Vexo::Input::Gesture* gesture : TapGestures())
    gesture->RegisterListener(Engine::Listen<&MetagameBarToaster::Hide>(this));
}

void MetagameBarToaster::IgnoreTaps() {
  CancelDelayedCalls(Engine::Listen<&MetagameBarToaster::ListenToTaps>(this));
  for (Vexo::Input::Gesture* gesture : TapGestures())
    gesture->DeregisterListener(Engine::Listen<&MetagameBarToaster::Hide>(this));
}

void MetagameBarToaster::Hide(const Vexo::Input::IInputInformation&) {
  if (ServiceLocator::GetUIService()->GetTopUIContainer() == this) Close();
}

void MetagameBarToaster::Close() {
  IgnoreTaps();
  EndOfContentUI::Close();
}

void MetagameBarToaster::Closed() {
  IgnoreTaps();
  EndOfContentUI::Closed();
}

}  // namespace QIV::Metagame::UI
