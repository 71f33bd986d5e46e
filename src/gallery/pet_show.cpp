// The gallery page "Pets": a pet that can show all its motions, and three more pets as in the pet shop.
#include "engine/ui/text.h"
#include "game/core/service_locator.h"
#include "game/metagame/pets/pet_ui_display.h"

namespace Gallery {

namespace PetParameters = QIV::Metagame::AnimationParameterExtension;

class PetShow : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<PetShow>& d) {
    using S = PetShow;
    d.Base<Behaviour>()
        .FieldsFromSameObject<&S::container>()
        .Fields<&S::pools, &S::star, &S::neighbours, &S::listBottom, &S::petName, &S::motionName>()
        .Operations<&S::TurnPet, &S::TurnFamily, &S::TurnMotion, &S::TurnAround>();
  }

  void Started() override {
    pools->Initialize(Engine::Load<QIV::PetConfiguration>(QIV::PetConfiguration::path));
    QIV::ServiceLocator::SetPetGraphicsPools(pools.Get());
    camera = Engine::Camera::Main();
    camera->SetSamples(4);
    container->SetCamera(camera.Get());
    TurnPet(0);
    TurnMotion(0);
  }
  void Destroyed() override {
    if (camera) camera->SetSamples(1);
  }

  /// Starts the chosen motion as soon as the model has loaded.
  void Update() override {
    if (!star->Model() || !std::exchange(isMotionDue, false)) return;
    PetParameters::TriggerAnimation(Motion(), Machine());
    if (Motion() == Parameter::welcomeBack_loop)
      PetParameters::TriggerAnimation(Parameter::welcomeBack_wave, Machine());
  }

  /// Shows the next pet in large or, with -1, the previous one. The pets after it are shown in the list.
  void TurnPet(int by) {
    pet += by;
    const auto& [id, config] = PetAtOffset(0);
    petName->Set(QIV::Backend::Data::PetData::PetIdExtension::ToTranslation(id) + ", " +
                 QIV::Backend::Data::PetData::PetRarityExtension::ToTranslation(config.rarity));
    ShowMainPet();
    constexpr QIV::PetShadowing looks[] = {QIV::PetShadowing::None, QIV::PetShadowing::UnlockedShadowing,
                                           QIV::PetShadowing::LockedShadowing};
    for (std::size_t i = 0; i < neighbours.size(); ++i) {
      neighbours[i]->Initialize(PetAtOffset(static_cast<int>(i) + 1).Key, *container,
                                {.bottomViewPortPosition = listBottom.Get()});
      neighbours[i]->ToggleShadowing(looks[i % std::size(looks)]);
    }
  }
  /// Shows the next pet that belongs to another island.
  void TurnFamily() {
    int by = 1;
    while (PetAtOffset(by).Value.islandId == PetAtOffset(0).Value.islandId) ++by;
    TurnPet(by);
  }
  /// Plays the next motion or, with -1, the previous one. Each motion is a parameter of the state machine.
  void TurnMotion(int by) {
    const auto all = Engine::NamesOf<Parameter>::Values();
    const Parameter previous = all[motion];
    motion = (motion + all.size() + static_cast<std::size_t>(by)) % all.size();
    motionName->Set(PetParameters::ToGCFreeString(all[motion]));
    if (previous == Parameter::sleeping || all[motion] == Parameter::sleeping)
      ShowMainPet();  // creates the model again, asleep or awake
    else if (star->Model() && PetParameters::IsBool(previous))
      Machine().Set(PetParameters::ToGCFreeString(previous), false);
    isMotionDue = true;
  }
  void TurnAround() {
    Engine::Transform& feet = star->GetTransform();
    feet.SetLocalAngles(feet.LocalAngles() + Engine::Vec3(0, 45, 0));
  }

 private:
  using Parameter = QIV::Metagame::AnimationParameter;

  /// Returns the pet that comes `offset` places after the one shown in large.
  const QIV::Backend::Data::PetData::PetConfigPair& PetAtOffset(int offset) const {
    const auto& all = pools->Configuration().Config();
    const int count = static_cast<int>(all.size());
    return all[static_cast<std::size_t>(((pet + offset) % count + count) % count)];
  }
  Parameter Motion() const { return Engine::NamesOf<Parameter>::Values()[motion]; }
  void ShowMainPet() {
    star->Initialize(PetAtOffset(0).Key, *container, {.sleepingPet = Motion() == Parameter::sleeping});
    isMotionDue = true;
  }
  Engine::Animator& Machine() const { return *star->Model()->AnimationStateMachine(); }

  Engine::Ref<Vexo::UIContainer> container;
  Engine::Ref<QIV::Metagame::PetGraphicsPools> pools;
  Engine::Ref<QIV::UI::PetUIDisplay> star;
  std::vector<Engine::Ref<QIV::UI::PetUIDisplay>> neighbours;
  Engine::Ref<Engine::SceneObject> listBottom;
  Engine::Ref<Engine::Text> petName, motionName;
  Engine::Ref<Engine::Camera> camera;
  int pet = 0;
  std::size_t motion = 0;
  bool isMotionDue = false;
};
ENGINE_REGISTER(PetShow);

}  // namespace Gallery
