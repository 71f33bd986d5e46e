// Says what the island's progress bar means.
#pragma once
#include "engine/ui/text.h"
#include "game/core/input/i_event_input.h"
#include "game/metagame/screens/end_of_content_ui.h"

namespace QIV::Metagame::UI {

class MetagameProgressBar;

/// LockedChess: the island is complete, but the player hasn't opened its chest yet.
enum class MetagameProgressState { BarNotFull, LockedChess, Complete, FirstIntroFTUE };

/// Any tap closes it.
class MetagameBarToaster : public EndOfContentUI {
 public:
  static void Describe(Engine::Description<MetagameBarToaster>& d);

  using EndOfContentUI::Show;
  /// If `showMask` is true, the progress bar is visible through a hole in the overlay.
  void Show(MetagameProgressState state, MetagameProgressBar& progressBar, bool showMask);
  void Close() override;

 protected:
  void Closed() override;

 private:
  void ListenToTaps();
  void IgnoreTaps();
  void Hide(const Vexo::Input::IInputInformation&);

  Engine::Ref<Engine::Text> text;
};

}  // namespace QIV::Metagame::UI
