// Changes the scenery behind the loading screen, and shows the game's waiting spinner.
#include "engine/render/sprite_renderer.h"
#include "game/ui/loading_screen.h"

namespace Gallery {

using namespace Engine;

namespace {
class Stage : public Behaviour {
 public:
  static void Describe(Description<Stage>& d) {
    d.Base<Behaviour>().Fields<&Stage::scenery, &Stage::places>().Operations<&Stage::Travel, &Stage::Wait>();
  }
  void Started() override { Travel(); }

 private:
  void Travel() {
    constexpr int frames = 90;  // time to look at the loading screen
    Vexo::LoadingScreen::Show([this] { scenery->SetSprite(places[++visited % places.size()]); }, frames);
  }
  void Wait() { Vexo::LoadingScreen::ShowSpinner(/*onTimeout=*/{}, /*timeout=*/3); }

  Ref<SpriteRenderer> scenery;
  std::vector<Asset<Sprite>> places;
  std::size_t visited = 0;
};
ENGINE_REGISTER(Stage);
}  // namespace

}  // namespace Gallery
