#include "engine/scene/world.h"

#include "bench/bench.h"
#include "engine/assets/bundle.h"
#include "engine/scene/frame.h"
#include "engine/scene/scenes.h"
#include "engine/scene/template.h"
#include "engine/system/clock.h"

namespace {

using namespace Engine;

class WaitingBehaviour : public Behaviour {
 public:
  static void Describe(Description<WaitingBehaviour>& d) { d.Base<Behaviour>(); }
  Routine Wait() { co_await Seconds(1e6f); }
};

const Bench::Figure waiting("1,000 waiting routines: time per frame", "us", Bench::AtMost(20), [] {
  auto& behaviour = World::Current().Make("Patient").Add<WaitingBehaviour>();
  for (int i = 0; i < 1000; ++i) behaviour.StartRoutine(behaviour.Wait());
  return Bench::MicrosecondsPerCall(/*calls=*/100, [] {
    Frame::Advance(0.01);
    Routines::Current().Step(/*endOfFrame=*/false);
  });
});

class Dialog : public Behaviour {
 public:
  static void Describe(Description<Dialog>& d) {
    d.Base<Behaviour>()
        .Fields<&Dialog::headline, &Dialog::body, &Dialog::confirm, &Dialog::cancel, &Dialog::picture>()
        .Operations<&Dialog::Close>();
  }
  void Close() {}

 private:
  Ref<SceneObject> headline, body, confirm, cancel, picture;
};
ENGINE_REGISTER(Dialog);

/// Makes a template like the game's dialogs: with texts, a picture, two buttons and a state machine. In
/// a template, a line such as "Body +Text" makes an object with a Text component.
Asset<ObjectTree> ConfirmDialog() {
  Assets::AddText(
      {{"ui/Popup.tree", R"(+Machine
  bool Open no
  state Hidden clip=In speed=0    # stays at the clip's start
    to Shown when=Open
  state Shown clip=In
  clip In length=0.3
    Panel scale 0=0.7 0.3=1    # grows from 0.7 to 1 in 0.3 seconds
)"},
       {"ui/Button.tree", "Button size=300,100 +Image +Button\n  Label size=280,60 +Text size=40\n"},
       {"Confirm.tree", R"(
Confirm off at=fill +Canvas +HitTest +Animator machine=ui/Popup
  +Dialog headline=Panel/Headline body=Panel/Body confirm=Panel/Ok cancel=Panel/Cancel picture=Panel/Picture
  Panel size=760,620 +Image type=Sliced +CanvasGroup
    Headline at=top pos=0,-60 size=680,80 +Text size=56
    Picture off pos=0,90 size=180,180 +Image
    Body pos=0,-40 size=660,200 +Text size=36
    Ok from=ui/Button pos=170,-220 +Button OnClick=/:Close    # a click calls Dialog::Close
    Cancel from=ui/Button pos=-170,-220
)"}});
  return Load<ObjectTree>("Confirm");
}

const Bench::Figure copying("dialog: time to copy and free it", "us", Bench::AtMost(30), [] {
  const auto dialog = ConfirmDialog();
  return Bench::MicrosecondsPerCall(/*calls=*/1000, [&] { Copy(dialog->Root()); });
});

const Bench::Figure pooling("dialog: allocations when its pool is used", "", Bench::AtMost(0), [] {
  SceneObject& pool = World::Current().Make("Pool");
  SceneObject& dialog = Instantiate(ConfirmDialog()->Root(), {.parent = &pool, .inactive = true});
  // Take the dialog out of the pool, and put it back.
  return Bench::AllocationsPerCall(/*calls=*/10000, [&] {
    dialog.SetParent(nullptr);
    dialog.SetActive(true);
    dialog.SetParent(&pool);
    dialog.SetActive(false);
  });
});

// Measures the frames from the start of loading until the objects exist. Takes the best of five runs, as
// other programs use the machine too.
const Bench::Figure arriving("loading 2,000 objects: longest frame", "ms", Bench::AtMost(20), [] {
  std::string scene;
  for (int i = 0; i < 200; ++i) scene += "Dialog" + std::to_string(i) + " on from=Confirm\n";
  double best = 1e30;
  for (int run = 0; run < 5; ++run) {
    ConfirmDialog();  // makes the template "Confirm", which the scene copies
    Assets::AddText({{"Dialogs.tree", scene}});
    SceneLoad load = LoadSceneInBackground("Dialogs", SceneMode::Add);
    load.AddWhenLoaded();
    double longest = 0;
    while (!load.Done()) {
      Require(!load.Failed(), "the scene can't be loaded");
      const double start = Clock::RealSeconds();
      StepScenes();
      longest = std::max(longest, Clock::RealSeconds() - start);
    }
    best = std::min(best, longest * 1000);
    UnloadScene("Dialogs");
    StepScenes();
    World::Current().FreeDestroyed();
  }
  return best;
});

}  // namespace
