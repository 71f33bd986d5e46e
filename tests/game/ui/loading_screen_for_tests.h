// A loading screen with the shortest clips that it needs.
#pragma once
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "game/ui/loading_screen.h"

namespace Vexo {

// Opening also leads back to Closing, so Show takes effect even while the screen is disappearing.
// The machine's text must be added before Place, because the Animator refers to it by name.
inline void PlaceLoadingScreen(Engine::TestWorld& world) {
  Engine::Assets::AddText({{"Curtain.tree", R"(+Machine
  trigger Show
  trigger Hide
  state Open
    to Closing when=Show
  state Closing clip=Close
    to Opening when=Hide
  state Opening clip=Open
    to Closing when=Show
  clip Close
    event 0.1 OnShowDone
  clip Open
    event 0.1 OnHideDone
)"}});
  world.Place("Curtain +LoadingScreen spinner=Spinner +Animator machine=Curtain\n  Spinner off\n");
}

}  // namespace Vexo
