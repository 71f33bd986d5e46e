// Behaviours for the gallery page "Tweens".
#include "engine/animate/tween.h"
#include "engine/ui/text.h"

namespace Gallery {

using namespace Engine;

/// Moves the object "Way/Globe" to and fro.
class Racer : public Behaviour {
 public:
  static void Describe(Description<Racer>& d) { d.Base<Behaviour>().Fields<&Racer::ease>(); }

  void Started() override {
    Object().Child("Name")->Get<Text>()->Set(EaseNames::Name(ease));
    globe = Rect::Of(*Object().Find("Way/Globe"));
    // Flips `movesRight` from false to true, so the first run goes right, without a delay.
    MoveToOtherSide();
  }

 private:
  // Starts one run, whose end calls this method again, so the globe keeps going to and fro.
  void MoveToOtherSide() {
    movesRight = !movesRight;
    // Keeps the globe inside its parent: with widths of 500 and 40, it stops at 460. Measured anew
    // for each run.
    const float rightEnd = globe->ParentRect()->Width() - globe->Width();
    // Only the way back waits, for 0.6 seconds at the right end.
    Tween::Change<&Rect::AnchoredPosition, &Rect::SetAnchoredPosition>(
        *globe, Vec2(movesRight ? rightEnd : 0, 0), 2.4f)
        .Delay(movesRight ? 0 : 0.6f)
        .Ease(ease)
        .OnDone(Listen<&Racer::MoveToOtherSide>(this));
  }
  Ease ease = Ease::Linear;
  Ref<Rect> globe;
  bool movesRight = false;
};

class Wobbler : public Behaviour {
 public:
  static void Describe(Description<Wobbler>& d) { d.Base<Behaviour>().Operations<&Wobbler::Punch>(); }
  // Punch is an operation as well, so it can also be triggered apart from this timer.
  void Started() override { CallLater(Listen<&Wobbler::Punch>(this), 1.2f, 2.4f); }
  void Punch() { Tween::PunchScale(Object(), {0.3f, 0.3f, 0}, 1); }
};

ENGINE_REGISTER(Racer, Wobbler);

}  // namespace Gallery
