// Tells the player once in a run that the game can't save.
#include "engine/system/files.h"
#include "game/core/scene_behaviour.h"
#include "game/util/script_localization.h"
#include "platform/prompt.h"

namespace QIV::Overlays {

/// Tells the player that saving has failed. This uses a prompt, as prompts can open even while the game is
/// still loading.
class CannotSaveNotice : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<CannotSaveNotice>& d) { d.Base<Vexo::SceneBehaviour>(); }

  void Update() override {
    if (!Engine::Files::HasFailedToSave()) return;
    namespace Error = Loc::ScriptLocalization::Error;
    Platform::Prompts::Post(this,
                            {.kind = Platform::Prompt::Kind::Notice,
                             .title = Error::CannotSaveHeadline(),
                             .text = Error::CannotSave(),
                             .choices = {{"ok"}},
                             .defaultChoice = "ok",
                             .backChoice = "ok"},
                            {});
    SetEnabled(false);
  }
};

ENGINE_REGISTER(CannotSaveNotice);

}  // namespace QIV::Overlays
