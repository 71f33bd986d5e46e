// A pet for the gallery page "Skeleton".
#include "engine/animate/skeleton.h"

namespace Gallery {

using namespace Engine;

/// Idles, and plays other clips on request.
class PetToy : public Behaviour {
 public:
  static void Describe(Description<PetToy>& d) {
    d.Base<Behaviour>().Fields<&PetToy::skin>().Operations<&PetToy::Play, &PetToy::Swap, &PetToy::Land>();
  }

  void Started() override {
    Bones().SetSkin(skin);
    Bones().Play("idle", /*loop=*/true);
  }
  void Play(const std::string& clip) {
    StopRoutines();
    StartRoutine(PlayOnce(clip));
  }
  /// Changes to the next skin.
  void Swap() {
    std::size_t next = 0;
    while (Bones().SkinName(next) != skin) ++next;
    skin = Bones().SkinName((next + 1) % Bones().SkinCount());
    Bones().SetSkin(skin);
  }

 private:
  Skeleton& Bones() { return *Get<Skeleton>(); }
  void Land() {}  // called by an event in a clip
  Routine PlayOnce(std::string clip) {
    co_await Seconds(Bones().Play(clip));
    Bones().Play("idle", /*loop=*/true);
  }
  std::string skin = "default";
};
ENGINE_REGISTER(PetToy);

}  // namespace Gallery
