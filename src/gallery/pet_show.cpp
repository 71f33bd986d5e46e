// The page "Pets": any pet with every motion, as screens show it, and its neighbours as the pet shop does.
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
        .Own<&S::container>()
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

  void TurnPet(int by) {
    pet += by;
    const auto& [id, config] = Entry(0);
    petName->Set(QIV::Backend::Data::PetData::PetIdExtension::ToTranslation(id) + ", " +
                 QIV::Backend::Data::PetData::PetRarityExtension::ToTranslation(config.rarity));
    star->Initialize(id, *container);
    constexpr QIV::PetShadowing looks[] = {QIV::PetShadowing::None, QIV::PetShadowing::UnlockedShadowing,
                                           QIV::PetShadowing::LockedShadowing};
    for (std::size_t i = 0; i < neighbours.size(); ++i) {
      neighbours[i]->Initialize(Entry(static_cast<int>(i) + 1).Key, *container,
                                {.bottomViewPortPosition = listBottom.Get()});
      neighbours[i]->ToggleShadowing(looks[i % std::size(looks)]);
    }
  }
  void TurnFamily() {
    int by = 1;
    while (Entry(by).Value.islandId == Entry(0).Value.islandId) ++by;
    TurnPet(by);
  }
  /// Each parameter of the state machine in turn.
  void TurnMotion(int by) {
    const auto all = Engine::NamesOf<Parameter>::Values();
    if (star->Model() && PetParameters::IsBool(all[motion]))
      Machine().Set(PetParameters::ToGCFreeString(all[motion]), false);
    motion = (motion + all.size() + static_cast<std::size_t>(by)) % all.size();
    motionName->Set(PetParameters::ToGCFreeString(all[motion]));
    if (all[motion] == Parameter::sleeping)
      return star->Initialize(Entry(0).Key, *container, {.sleepingPet = true});
    if (!star->Model()) return;
    if (Machine().State().name == "Sleep") return TurnPet(0);
    PetParameters::TriggerAnimation(all[motion], Machine());
    if (all[motion] == Parameter::welcomeBack_loop)
      PetParameters::TriggerAnimation(Parameter::welcomeBack_wave, Machine());
  }
  void TurnAround() {
    Engine::Transform& feet = star->GetTransform();
    feet.SetLocalAngles(feet.LocalAngles() + Engine::Vec3(0, 45, 0));
  }

 private:
  using Parameter = QIV::Metagame::AnimationParameter;

  const QIV::Backend::Data::PetData::PetConfigPair& Entry(int further) const {
    const auto& all = pools->Configuration().Config();
    const int count = static_cast<int>(all.size());
    return all[static_cast<std::size_t>(((pet + further) % count + count) % count)];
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
};
ENGINE_REGISTER(PetShow);

}  // namespace Gallery
