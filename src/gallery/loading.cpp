// The loading screen with simulated work, which can fail.
#include "engine/scene/frame.h"
#include "game/ui/loading_screen_progress.h"

namespace Gallery {

using namespace Engine;

namespace {
/// Simulates a part of the loading that lasts `seconds`. When half done, it fails `failures` times.
class Chore : public Vexo::LoadingScreenProgressPart {
 public:
  static void Describe(Description<Chore>& d) {
    d.Base<LoadingScreenProgressPart>().Fields<&Chore::seconds, &Chore::failures, &Chore::trouble>();
  }
  void StartProgression() override { SetProgressState(ProgressStates::Progressing); }
  void ProgressionRestarted() override {}
  void Update() override {
    if (ProgressState() != ProgressStates::Progressing) return;
    SetProgress(std::min(Progress() + Frame::Delta() / seconds, 1.f));
    if (Progress() == 1) SetProgressState(ProgressStates::Done);
    if (Progress() < 0.5f || failures == 0) return;
    --failures;
    SetProgressErrorText(trouble);
    SetProgressState(ProgressStates::Error);
  }

 private:
  float seconds = 1;
  int failures = 0;
  std::string trouble;
};

class Start : public Behaviour {
 public:
  static void Describe(Description<Start>& d) { d.Base<Behaviour>().Fields<&Start::loadingScreenProgress>(); }
  void Started() override { Vexo::LoadingScreenProgress::Show({}, loadingScreenProgress); }

 private:
  Vexo::LoadingScreenProgress::Parts loadingScreenProgress;
};
ENGINE_REGISTER(Chore, Start);
}  // namespace

}  // namespace Gallery
