// The gallery page "Islands": any island at any stage, to be turned, zoomed and built.
#include "engine/input/input.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/text/terms.h"
#include "engine/ui/event_trigger.h"
#include "engine/ui/text.h"
#include "engine/ui/value_controls.h"
#include "gallery/island_show.h"

namespace Gallery {

class IslandViewer : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<IslandViewer>& d) {
    using V = IslandViewer;
    d.Base<Behaviour>()
        .Fields<&V::place, &V::title, &V::caption, &V::stage, &V::zoom>()
        .Operations<&V::Travel, &V::SetStage, &V::Build, &V::Drag>();
  }

  void Started() override { Travel(0); }
  void Destroyed() override { show.reset(); }

  /// Glides the camera to the view that the user has chosen or, for a moment, to an upgrade that is being
  /// built.
  void Update() override {
    if (const float wheel = Engine::Input::Wheel().y; wheel != 0) zoom->Set(zoom->Value() + wheel * zoomStep);
    secondsToWatchUpgrade -= Engine::Frame::Delta();
    IslandShow::Orbit wanted = draggedView;
    wanted.distance *= Engine::Lerp(farthest, nearest, zoom->Value());
    if (secondsToWatchUpgrade > 0)
      wanted = show->FrontViewOf(*show->Upgrades()[static_cast<std::size_t>(show->Built() - 1)]);
    // Moves the camera smoothly: at any frame rate, it covers the same fraction of its way in a second.
    const float blend = 1 - std::exp(-cameraSpeed * Engine::Frame::Delta());
    currentView = {Engine::Lerp(currentView.around, wanted.around, blend),
                   currentView.turn + std::remainder(wanted.turn - currentView.turn, 360.f) * blend,
                   Engine::Lerp(currentView.pitch, wanted.pitch, blend),
                   Engine::Lerp(currentView.distance, wanted.distance, blend)};
    show->LookFrom(currentView);
  }

  /// Shows the next island or, with -1, the previous one.
  void Travel(int by) {
    const auto all = IslandShow::All();
    const int count = static_cast<int>(all.size());
    island = (island + by + count) % count;
    show.reset();
    show = std::make_unique<IslandShow>(all[static_cast<std::size_t>(island)], place.Get());
    show->Camera().SetDepth(1);
    currentView = draggedView = show->RestingView();
    title->Set(Engine::Terms::Get("Island/Id" + std::to_string(show->Data().Id())));
    const auto upgrades = static_cast<float>(show->Upgrades().size());
    stage->SetRange(0, upgrades);
    stage->Set(upgrades);
    SetStage(upgrades);
  }

  void SetStage(float built) {
    if (static_cast<int>(built) == show->Built()) return;
    show->SetBuilt(static_cast<int>(built));
    secondsToWatchUpgrade = 0;
    caption->Set("");
  }

  /// Builds the next upgrade. When all are built, starts again with the first.
  void Build() {
    if (show->Built() == static_cast<int>(show->Upgrades().size())) show->SetBuilt(0);
    const std::string& id = show->Upgrades()[static_cast<std::size_t>(show->Built())]->Name();
    show->BuildNext();
    stage->Set(static_cast<float>(show->Built()));
    caption->Set(
        Engine::Terms::Get("OrderBoard/Description_" + std::to_string(show->Data().Id()) + '_' + id));
    secondsToWatchUpgrade = secondsToBuild;
  }

  void Drag(const Engine::Pointer& pointer) {
    const Engine::Vec2 degrees =
        pointer.movement / static_cast<float>(Engine::Screen::Width()) * degreesAcross;
    draggedView.turn += degrees.x;
    draggedView.pitch = std::clamp(draggedView.pitch - degrees.y, 0.f, 80.f);
    secondsToWatchUpgrade = 0;
  }

 private:
  // The zoom slider multiplies the camera's distance by a factor from `farthest` to `nearest`. A notch of the
  // mouse wheel moves the slider by `zoomStep`.
  static constexpr float farthest = 1.3f, nearest = 0.3f, zoomStep = 0.08f;
  static constexpr float degreesAcross = 200, cameraSpeed = 9, secondsToBuild = 3;

  Engine::Ref<Engine::SceneObject> place;
  Engine::Ref<Engine::Text> title, caption;
  Engine::Ref<Engine::Slider> stage, zoom;
  std::unique_ptr<IslandShow> show;
  int island = 0;
  IslandShow::Orbit draggedView, currentView;
  float secondsToWatchUpgrade = 0;  // after an upgrade was built, the camera shows it for so long
};
ENGINE_REGISTER(IslandViewer);

}  // namespace Gallery
