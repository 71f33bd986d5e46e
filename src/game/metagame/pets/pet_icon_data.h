// An icon for each kind of animal.
#pragma once
#include "engine/render/sprite.h"
#include "game/core/ids/pet_rarity.h"

class PetIconData : public Engine::Resource {
 public:
  struct PetIcon {
    static void Describe(Engine::Description<PetIcon>& d) { d.Fields<&PetIcon::PetType, &PetIcon::Icon>(); }
    QIV::PetAnimalType PetType = QIV::PetAnimalType::None;
    Engine::Asset<Engine::Sprite> Icon;
  };
  static void Describe(Engine::Description<PetIconData>& d) {
    d.Base<Resource>().Fields<&PetIconData::PetIcons>();
  }

  /// Null for a kind without an icon.
  Engine::Asset<Engine::Sprite> GetIcon(QIV::PetAnimalType type) const;

  std::vector<PetIcon> PetIcons;
};
