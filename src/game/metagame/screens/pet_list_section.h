// One page of the pet shop, with the pets that are unlocked at the same level.
#pragma once
#include "engine/ui/scroll_view.h"
#include "game/metagame/screens/pet_list_element.h"

namespace QIV::UI {

class PetListSection : public Vexo::PoolSystem::ScenePoolItem {
 public:
  static void Describe(Engine::Description<PetListSection>& d);

  /// The page starts locked, and scrolled to its top.
  void Init(int level);
  void Add(PetListElement& element);
  /// Shows the page as unlocked, and updates the pets that are already on it.
  void ImmediatelyUnlock();
  /// Returns the elements to their pool.
  void ClearElements();

  int SectionLevel() const { return sectionLevel; }
  const std::vector<Engine::Ref<PetListElement>>& GetElements() const { return elements; }
  /// The pet's index on the page, or -1.
  int GetListIndex(PetListElement::PetId pet) const;
  Engine::Rect& HeaderRect() const { return *Engine::Rect::Of(headerText->Object()); }
  const std::string& HeaderText() const { return headerText->Value(); }
  Engine::SceneObject& GridParent() const { return *gridParent; }
  Engine::ScrollView& Scroll() const { return *scrollView; }

 private:
  Engine::Ref<Engine::SceneObject> gridParent, overlay;
  Engine::Ref<Engine::Text> headerText;
  Engine::Ref<Engine::ScrollView> scrollView;

  std::vector<Engine::Ref<PetListElement>> elements;
  int sectionLevel = 0;
};

class PetListSectionPool : public Vexo::PoolSystem::ScenePool<PetListSection> {
 public:
  static void Describe(Engine::Description<PetListSectionPool>& d);
};

}  // namespace QIV::UI
