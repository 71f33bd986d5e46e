/*
 * Runs a carousel with one page per island and starts the journey to the chosen one. The first
 * Show builds the pages in the order of the backend's list, so a page number also serves as an
 * island index. Each page change refreshes the name, the pet count, the buttons and two progress
 * bars, one of which belongs to the island screen behind. Travelling leaves this screen open until
 * the loading screen covers it. Closing puts the current island back on the bar behind.
 */
#include "game/metagame/screens/island_selection_ui.h"

#include "game/backend/backend_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/i_metagame_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame {

ENGINE_REGISTER(IslandSelectionUIElement, IslandSelectionUI);

namespace {
bool IsUnlocked(const IslandData& island) {
  return IslandUpgradeService::Instance().IsIslandUnlocked(island.Index());
}
}  // namespace

// ---- A page

void IslandSelectionUIElement::Describe(Engine::Description<IslandSelectionUIElement>& d) {
  using E = IslandSelectionUIElement;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&E::island, &E::inactiveColor, &E::lockIcon>()
      .Operations<&E::Travel>();
}

// Keeps a pointer to the data, not a copy, so the data must outlive the page. The lock state isn't
// set here: until SetActiveStateBasedOnIslandData runs, isActive is false and taps do nothing.
void IslandSelectionUIElement::Initialize(const IslandData& data, IslandSelectionUI& screen) {
  islandData = &data;
  islandSelectionUI = &screen;
  Object().SetName(data.SceneName());
  island->SetSprite(data.Sprite());
  island->SetEnabled(island->HasSprite());
  Object().SetActive(true);
}

void IslandSelectionUIElement::Clear() {
  Object().SetActive(false);
  island->SetColour({});
  lockIcon->SetActive(false);
}

// Needs Initialize first, because it dereferences islandData. Travel uses the result stored here,
// so a newly unlocked island reacts to taps only after the next call.
void IslandSelectionUIElement::SetActiveStateBasedOnIslandData() {
  isActive = IsUnlocked(*islandData);
  island->SetColour(isActive ? Engine::Colour{} : inactiveColor);
  lockIcon->SetActive(!isActive);
}

void IslandSelectionUIElement::Travel() {
  if (isActive) islandSelectionUI->TravelToIsland(islandData->Index());
}

// ---- The screen

void IslandSelectionUI::Describe(Engine::Description<IslandSelectionUI>& d) {
  using S = IslandSelectionUI;
  d.Base<UIContainer>()
      .Fields<&S::scrollContent, &S::islandSelectionUIElementTemplate, &S::pageView, &S::islandPets,
              &S::islandName, &S::travelButton, &S::navigateLeftArrow, &S::navigateRightArrow, &S::stats,
              &S::lockedHint, &S::progressBar>()
      .Operations<&S::TravelToIsland, &S::ShareIsland>();
}

void IslandSelectionUI::Show(IGameService& game) {
  gameService = &game;
  // Later calls reuse the pages. The listener is added in the same block, since adding it at every
  // Show would handle each page change several times.
  if (islandSelectionUIElements.empty()) {
    for (const auto& island : ServiceLocator::GetBackendService()->GetIslandData()) {
      auto& element = islandSelectionUIElementTemplate.Instantiate({.parent = scrollContent.Get()});
      element.Initialize(*island, *this);
      islandSelectionUIElements.emplace_back(&element);
    }
    pageView->OnPageChanged.Add(Engine::Listen<&IslandSelectionUI::OnPageChanged>(this));
  }
  UpdateIslandList();
  UIContainer::Show();
  // Jumps only after UIContainer::Show, because OnPageChanged ignores pages until the screen is
  // initialized or open.
  pageView->Jump(Backend::UserService::Instance().CurrentIsland);
}

void IslandSelectionUI::UpdateIslandList() {
  for (const auto& element : islandSelectionUIElements) element->SetActiveStateBasedOnIslandData();
}

// Without the first check, a late page change would overwrite the bar of the island screen after
// closing has reset it to the current island.
void IslandSelectionUI::OnPageChanged(int page) {
  if (!InitializedOrOpen()) return;  // the player may let go of a page after the screen has closed
  const bool isTurnedByPlayer = CurrentState() == State::Open;  // while the screen opens, it jumps to a page
  if (isTurnedByPlayer) Audio::PlaySound(Audio::AudioActionNames::PlaySwipeSound);
  const IslandData& island = *ServiceLocator::GetBackendService()->GetIslandData(page);
  // The island screen is visible behind this one. Its bar shows the same island as this screen's bar.
  UI::MetagameProgressBar& barOfIslandScreen = *UI::MetagameProgressBar::Instance();
  barOfIslandScreen.ShowIsland(island);
  progressBar->UpdateBar(&island);
  islandName->Set(
      Loc::ScriptLocalization::Get(text.OverwriteWithFormat("Island/Id{0}", island.Id()).ToString()));
  // With 3 associated pets and 8 spawn points, this draws "3/8". It reuses the builder that held
  // the name's key, which is no longer needed by now.
  text.OverwriteWithFormat("{0}/{1}", static_cast<int>(island.AssociatedPetIDs().size()),
                           island.TotalSpawnPoints())
      .Draw(*islandPets);

  travelButton->SetInteractable(IsUnlocked(island));
  stats->SetActive(IsUnlocked(island));
  lockedHint->SetActive(!IsUnlocked(island));
  // With 5 pages, page 0 has no left arrow, and page 4 has no right arrow because 4 + 1 isn't
  // below 5.
  navigateLeftArrow->SetActive(page > 0);
  navigateRightArrow->SetActive(page + 1 < pageView->Pages());
}

void IslandSelectionUI::TravelToIsland(int islandIndex) {
  if (islandIndex == -1) islandIndex = IslandOfPage();
  // Returns before the sound below, because Close plays the same one.
  if (islandIndex == Backend::UserService::Instance().CurrentIsland) return Close();
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  // Listens before the journey starts, so that the loading screen can't appear unnoticed.
  Vexo::LoadingScreen::OnShown().RegisterListener(
      Engine::Listen<&IslandSelectionUI::CloseBehindLoadingScreen>(this));
  gameService->Metagame()->TravelTo(islandIndex);
}

void IslandSelectionUI::ShareIsland() {
  namespace Terms = Loc::ScriptLocalization::EndOfContent;
  gameService->UI()->GetUIContainer<ConfirmUI>().Show(Terms::ComingSoon(), Terms::ComingSoonText(),
                                                      /*confirm=*/{}, /*cancel=*/{},
                                                      /*confirmOnly=*/true);
}

/// First closes the popups above this screen. A late answer from the backend may have opened one.
void IslandSelectionUI::CloseBehindLoadingScreen() {
  ClosePopupsAbove(this);
  if (Active()) InstantClose();
}

void IslandSelectionUI::Close() {
  // Resets the bar when closing begins, so that it doesn't show the browsed island until Closed
  // runs.
  ShowCurrentIslandOnBar();
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  UIContainer::Close();
}

// Shows the current island on the bar even if the player travels, because the new island may fail to load.
void IslandSelectionUI::Closed() {
  ShowCurrentIslandOnBar();
  UIContainer::Closed();
}

void IslandSelectionUI::ShowCurrentIslandOnBar() {
  UI::MetagameProgressBar::Instance()->ShowIsland(
      *ServiceLocator::GetBackendService()->GetCurrentIslandData());
}

}  // namespace QIV::Metagame
