// All pets with their models: content/game/Configurations/PetConfiguration.tree.
#pragma once
#include "engine/render/sprite.h"
#include "engine/scene/template.h"
#include "game/collections/dictionary.h"
#include "game/core/ids/item_type.h"
#include "game/core/ids/pet_rarity.h"
#include "game/util/key_value_pair.h"

namespace QIV::Backend::Data::PetData {

using CurrencyValuePair = Vexo::Data::KeyValuePair<Currency, std::int32_t>;

struct PetConfig {
  static constexpr std::string_view ItemClass = petItemClass;

  std::string name;  // for designers; players see the text that PetIdExtension::ToTranslation returns
  Engine::Template<Engine::SceneObject> graphicsTemplate;  // its root has a PetGraphicsTemplate; may be empty
  PetRarity rarity = PetRarity::Common;
  PetAnimalType animalType = PetAnimalType::Cat;
  std::int32_t unlockLevel = 0;
  std::vector<CurrencyValuePair> prices;
  std::int32_t islandId = 0;
};
using PetConfigPair = Vexo::Data::KeyValuePair<PetId, PetConfig>;

}  // namespace QIV::Backend::Data::PetData

namespace QIV {

class PetConfiguration : public Engine::Resource {
 public:
  using PetId = Backend::Data::PetData::PetId;
  using PetRarity = Backend::Data::PetData::PetRarity;
  using PetConfig = Backend::Data::PetData::PetConfig;
  using PricesByRarity = Vexo::GCFree::Dictionary<PetRarity, Backend::Data::PetData::CurrencyValuePair>;

  /// The scale of a pet's model in levels, on screens and on islands.
  struct PetScaling {
    static void Describe(Engine::Description<PetScaling>& d);
    float IngameScale() const { return ingameScale; }
    float UIScale() const { return shopScale; }
    float PetListScale() const { return petListScale; }
    float IslandScale() const { return islandScale; }

    float ingameScale = 1, shopScale = 1, petListScale = 1, islandScale = 1;
  };

  static constexpr const char* path = "Configurations/PetConfiguration";
  static void Describe(Engine::Description<PetConfiguration>& d);

  const Engine::Asset<Engine::Sprite>& DefaultPetSprite() const { return defaultPetSprite; }
  PetScaling Scaling() const { return scaling; }
  /// All pets, in the order of the pet shop's pages.
  const std::vector<Backend::Data::PetData::PetConfigPair>& Config() const { return config; }
  /// Returns default values for an unknown pet, so call HasPet first.
  const PetConfig& GetPetConfig(PetId id) const;
  bool HasPet(PetId id) const { return Find(id) != nullptr; }
  const Engine::Template<Engine::SceneObject>& GetTemplateById(PetId id) const {
    return GetPetConfig(id).graphicsTemplate;
  }

  /// For pets without `prices` of their own. The pet shop uses UserService::GetItemPriceAndCurrency instead.
  PricesByRarity defaultPricesByRarity{{PetRarity::Common, {Currency::SoftCurrency, 149}},
                                       {PetRarity::Uncommon, {Currency::SoftCurrency, 249}},
                                       {PetRarity::Rare, {Currency::SoftCurrency, 399}},
                                       {PetRarity::Mythic, {Currency::HardCurrency, 49}}};

 protected:
  void ReadLine(const Engine::Tree::Line& line, const Engine::ReadContext& context) override;

 private:
  const PetConfig* Find(PetId id) const;
  void ReadTable(const Engine::Tree::Line& table, const Engine::Tree& tree);

  Engine::Asset<Engine::Sprite> defaultPetSprite;
  PetScaling scaling;
  std::vector<Backend::Data::PetData::PetConfigPair> config;
};

}  // namespace QIV
