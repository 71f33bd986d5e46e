/*
 * Runs a pooled page of the pet shop. Init sets the level and the locked look, which
 * ImmediatelyUnlock then replaces, so it must come second. Init keeps the old tiles, so
 * ClearElements has to run before the page is reused.
 */
#include "game/metagame/screens/pet_list_section.h"

#include <algorithm>

#include "game/metagame/shop/shop_texts.h"

namespace QIV::UI {

void PetListSectionPool::Describe(Engine::Description<PetListSectionPool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(PetListSection, PetListSectionPool);

void PetListSection::Describe(Engine::Description<PetListSection>& d) {
  using S = PetListSection;
  d.Base<ScenePoolItem>().Fields<&S::gridParent, &S::overlay, &S::headerText, &S::scrollView>();
}

void PetListSection::Init(int level) {
  sectionLevel = level;
  headerText->Set(FormatTerm(Loc::ScriptLocalization::PetList::LockedSectionText(), level));
  overlay->SetActive(true);
  Engine::Rect::Of(*gridParent)->ParentRect()->SetAnchoredPosition({0, 0});
}

void PetListSection::Add(PetListElement& element) { elements.push_back(&element); }

void PetListSection::ImmediatelyUnlock() {
  namespace PetList = Loc::ScriptLocalization::PetList;
  overlay->SetActive(false);
  // Level 0 gets the special text without a number, level 1 the text with its level.
  headerText->Set(sectionLevel < 1 ? PetList::SpecialSectionText()
                                   : FormatTerm(PetList::UnlockedSectionText(), sectionLevel));
  // PetListUI unlocks a page before adding tiles, so this finds none then, and Initialize sets
  // their state instead.
  for (const auto& element : elements) element->UpdatePetShadowing();
}

int PetListSection::GetListIndex(PetListElement::PetId pet) const {
  const auto found =
      std::ranges::find(elements, pet, [](const auto& element) { return element->Offer().id; });
  return found == elements.end() ? -1 : static_cast<int>(found - elements.begin());
}

void PetListSection::ClearElements() {
  for (const auto& element : elements)
    if (element) element->Despawn();
  elements.clear();
}

}  // namespace QIV::UI
