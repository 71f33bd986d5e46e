#include "game/metagame/screens/pet_list_ui.h"

#include <algorithm>
#include <cmath>

#include "game/core/app.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/metagame/screens/pet_stats_ui.h"
#include "game/metagame/shop/shop_texts.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"
#include "game/tutorial/ui_arrow_holder.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/time_helper.h"

namespace QIV::Metagame::UI {

using Backend::UserService, FTUE::FTUEStep;
using FTUE::TutorialSteps;
using QIV::UI::PetListElement, QIV::UI::PetListSection, QIV::UI::PetOffer;
ENGINE_REGISTER(PetListUI, PetListSwipeArea);

namespace {
constexpr float pageDelay = 0.2f;  // seconds
constexpr int levelOfFirstPage = 1;
constexpr float swipeLength = 50;  // after a shorter swipe, the page slides back

bool IsOwnedOrForSale(PetListUI::PetId pet) {
  const PetOffer offer = PetOffer::For(pet);
  return offer.owned || offer.IsUnlocked();
}

/// Spawns an item with the same position, rotation and scale as its parent.
template <class T>
T& SpawnOnCanvas(Vexo::PoolSystem::ScenePool<T>& pool, Engine::SceneObject& parent) {
  T& item = pool.Spawn(&parent);
  item.GetTransform().SetLocalPosition({0, 0, 0});
  item.GetTransform().SetLocalAngles({0, 0, 0});
  item.GetTransform().SetLocalScale(1);
  return item;
}
}  // namespace

void PetListUI::Describe(Engine::Description<PetListUI>& d) {
  using P = PetListUI;
  d.Base<UIContainer>()
      .Fields<&P::content, &P::listTopPosition, &P::listBottomPosition, &P::navigationBallsRoot,
              &P::petListElementPool, &P::petListSectionPool, &P::petRefreshHeader, &P::coinsText,
              &P::navigationButtonLeft, &P::navigationButtonRight, &P::navigationBall,
              &P::navigationBallActive, &P::navigationBallInactive, &P::navigationBallLocked, &P::colors,
              &P::scrollSpeed>()
      .Operations<&P::NavigationLeftOrRight>();
}

EventList<PetListUI::PetId>& PetListUI::OnPurchasedNewPet() {
  struct NewPet {
    EventList<PetId> listeners{1};
  };
  return Engine::State::Get<NewPet>().listeners;
}

void PetListUI::Created() {
  UIContainer::Created();
  UserService::Instance().Coins.Subscribe(this, Engine::Listen<&PetListUI::ShowCoins>(this));
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Engine::Listen<&PetListUI::ApplicationPaused>(this));
}

void PetListUI::ApplicationPaused(bool paused) {
  if (paused || !InitializedOrOpen()) return;
  ShowRefreshHeader();
  // Pets may have woken up during the pause.
  for (const PageRef& page : pages)
    if (page)
      for (const auto& element : page->GetElements())
        element->Display().SetSleeping(element->Offer().IsSleeping());
}

void PetListUI::ShowCoins(int coins) { coinsText->Set(QIV::UI::Grouped(coins)); }

void PetListUI::Show(IGameService& game, int sectionToJumpTo) {
  FinishClosingNow();
  if (Open()) return;
  UserService& user = UserService::Instance();
  user.LatestUnlockedPet.clear();  // the button of the pet shop no longer points out this pet
  ShowRefreshHeader();
  ReadPageInfos();
  currentPageIndex = PageIndexOfSection(sectionToJumpTo);
  CompleteTutorialStep();
  CreateNavigationBalls();
  SelectNavigationBall(currentPageIndex);
  game.Input()->Pause(this, {.cameraMovement = true});
  if (!pageInfos.empty())
    pages = {CreatePageContent(PageIndexAt(PagePosition::Previous)), CreatePageContent(currentPageIndex),
             CreatePageContent(PageIndexAt(PagePosition::Next))};
  shift = 0;
  SetIdle(true);
  Show();
  PlacePages();
}

/// The tutorial waits twice for the player to open the pet shop: for the first pet and for the second one.
/// Completes the next of these two steps.
void PetListUI::CompleteTutorialStep() {
  constexpr FTUEStep firstWait = FTUEStep::IntroductionToThePetShop2WaitForFirstPet;
  constexpr FTUEStep secondWait = FTUEStep::PetShopIntro2Step2WaitForPets;
  const bool waitsForFirst = !TutorialSteps::IsComplete(firstWait);
  TutorialSteps::SetAsCompleted(waitsForFirst ? firstWait : secondWait);
}

void PetListUI::ShowRefreshHeader() {
  namespace PetList = Loc::ScriptLocalization::PetList;
  UserService::Instance().CheckPetRefresh();  // wakes the sleeping pets if it is time
  const int seconds = SecondsUntilPetsWake();
  petRefreshHeader->Set(seconds <= 0
                            ? PetList::AllPetsReady()
                            : FormatTerm(PetList::PetsRefreshInX(), TimeHelper::FormatDuration(seconds)));
}

// ---- what the pages contain

/// Reads the backend's drop tables. Each lists pets that are unlocked at the same level, and gets a page. If
/// several tables have the same level, only the first gets one.
void PetListUI::ReadPageInfos() {
  pageInfos.clear();
  const auto* dropTables = InventoryService::Instance().PetDropTables();
  if (!dropTables) return;
  int petsBefore = 0;
  for (const auto& drops : *dropTables) {
    const auto hasSameLevel = [&](const PageInfo& page) { return page.drops.UnlockedAt == drops.UnlockedAt; };
    if (std::ranges::none_of(pageInfos, hasSameLevel))
      pageInfos.push_back({.drops = drops,
                           .petsBefore = petsBefore,
                           .unlocked = std::ranges::any_of(drops.Pets, IsOwnedOrForSale)});
    // Players see each pet's number among all pets, also those without a page.
    petsBefore += static_cast<int>(drops.Pets.size());
  }
}

/// Each page shows the pets that are unlocked at one level. Returns the first page if no page fits.
std::size_t PetListUI::PageIndexOfSection(int section) const {
  const int unlockLevel = UnlockLevelOfSection(section);
  for (std::size_t i = 0; i < pageInfos.size(); ++i)
    if (pageInfos[i].drops.UnlockedAt == unlockLevel) return i;
  return 0;
}

/// A section's number is the level that unlocks its pets, except for two special values.
int PetListUI::UnlockLevelOfSection(int section) const {
  if (section == sectionOfCurrentLevel) return UnlockLevelOfLastReachedPage();
  if (section < 0) return levelOfFirstPage;  // firstSection
  return section;
}

int PetListUI::UnlockLevelOfLastReachedPage() const {
  int unlockLevel = levelOfFirstPage;
  for (const PageInfo& page : pageInfos) {
    if (page.drops.UnlockedAt > UserService::Instance().CurrentLevel) break;
    unlockLevel = page.drops.UnlockedAt;
  }
  return unlockLevel;
}

/// Wraps around: the last page comes before the first.
std::size_t PetListUI::PageIndexAt(PagePosition at) const {
  const int count = static_cast<int>(pageInfos.size());
  return static_cast<std::size_t>((static_cast<int>(currentPageIndex) + static_cast<int>(at) + count) %
                                  count);
}

// ---- pages

/// Spawns a page, with a tile for each of its pets.
PetListUI::PageRef PetListUI::CreatePageContent(std::size_t pageIndex) {
  const PageInfo& info = pageInfos[pageIndex];
  const int unlockLevel = info.drops.UnlockedAt;
  PetListSection& page = SpawnOnCanvas(*petListSectionPool, content->Object());
  Engine::Rect::Of(page.Object())->SetOffsets({0, 0}, {0, 0});
  page.Init(unlockLevel);
  if (info.unlocked) page.ImmediatelyUnlock();
  int number = info.petsBefore;
  for (const PetId pet : info.drops.Pets) {
    PetListElement& element = SpawnOnCanvas(*petListElementPool, page.GridParent());
    element.Initialize(PetOffer::For(pet), *this,
                       {.number = ++number,
                        .section = unlockLevel,
                        .isPartOfUnlockedSection = info.unlocked,
                        .topPosition = listTopPosition.Get(),
                        .bottomPosition = listBottomPosition.Get(),
                        .colors = colors});
    page.Add(element);
  }
  return &page;
}

void PetListUI::DespawnPage(PageRef& page) {
  PetListSection* section = page.Get();
  page = nullptr;
  if (!section) return;
  section->ClearElements();
  section->Despawn();
}

/// Places the pages side by side, moved to the right by `shift`.
void PetListUI::PlacePages() {
  placedAt = {shift, content->Width()};
  float x = shift - content->Width();  // the first page lies to the left of the current one
  for (const PageRef& page : pages) {
    if (page) Engine::Rect::Of(page->Object())->SetAnchoredPosition({x, 0});
    x += content->Width();
  }
}

// ---- turning

bool PetListUI::MaySwipe() const {
  return !newPageSelected && !pageInfos.empty() && TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE);
}

void PetListUI::SwipeProcess(float distance) {
  if (!newPageSelected) shift = std::clamp(shift + distance, -content->Width(), content->Width());
}

void PetListUI::SwipeFinished() {
  if (!newPageSelected && std::abs(shift) > swipeLength)
    Audio::PlaySound(Audio::AudioActionNames::PlaySwipeSound);
  TurnTo(shift < -swipeLength  ? PagePosition::Next
         : shift > swipeLength ? PagePosition::Previous
                               : PagePosition::Current);
}

void PetListUI::NavigationLeftOrRight(bool left) {
  TurnTo(left ? PagePosition::Previous : PagePosition::Next);
}

void PetListUI::TurnTo(PagePosition at) {
  if (newPageSelected || !CurrentPage()) return;
  SetIdle(false);
  currentPagePosition = at;
  SelectNavigationBall(PageIndexAt(at));
}

/// Ends a page change if `idle` is true, otherwise begins one. During a page change, the player can neither
/// scroll the page nor turn to another one.
void PetListUI::SetIdle(bool idle) {
  newPageSelected = !idle;  // stays true until the page change is over
  timer = 0;
  navigationButtonLeft->SetInteractable(idle);
  navigationButtonRight->SetInteractable(idle);
  for (const PageRef& page : pages)
    if (page) page->Scroll().SetVertical(idle && page.Get() == CurrentPage());
  EnableArrowHoldersOfCurrentPage();
}

/// Lets a tutorial's arrow point only at the page in view. The arrow blocks all other buttons. On a hidden
/// page, it would leave the player stuck.
void PetListUI::EnableArrowHoldersOfCurrentPage() {
  for (const PageRef& page : pages) {
    std::vector<Vexo::FTUE::UIArrowHolder*> holders;
    if (page) page->Object().FindAllInSubtree(holders, /*inactiveToo=*/true);
    for (auto* holder : holders) holder->SetEnabled(!newPageSelected && page.Get() == CurrentPage());
  }
}

/// During a page change (`newPageSelected`), slides the pages to their new place, and then waits for a
/// moment.
void PetListUI::Update() {
  const float seconds = Vexo::Time::UI::DeltaTime();
  const bool waitsAfterSliding = newPageSelected && timer > 0;  // FinishSliding starts the timer
  const bool isSliding = newPageSelected && !waitsAfterSliding;
  if (waitsAfterSliding) {
    timer -= seconds;
    if (timer <= 0) SetIdle(true);
  } else if (isSliding) {
    const float targetShift = -static_cast<float>(currentPagePosition) * content->Width();
    const float step = scrollSpeed * seconds * content->Width() / Engine::Canvas::minimumSize.x;
    if (std::abs(targetShift - shift) <= step)
      FinishSliding();
    else
      shift += std::copysign(step, targetShift - shift);
  }
  // The width may change with the size of the screen.
  if (placedAt != Engine::Vec2(shift, content->Width())) PlacePages();
}

/// Called when the pages stop sliding. They may have slid to a neighbour of the current page, or back to
/// where they were.
void PetListUI::FinishSliding() {
  const PagePosition pageInView = currentPagePosition;
  currentPagePosition = PagePosition::Current;
  shift = 0;
  timer = pageDelay;
  if (pageInView != PagePosition::Current) MakeNeighbourCurrent(pageInView);
}

/// Called when the player has turned to the page before or after the current one.
void PetListUI::MakeNeighbourCurrent(PagePosition neighbour) {
  // Scrolls the page that the player leaves back to its top.
  Page(PagePosition::Current)->Scroll().SetVerticalPosition(1);
  currentPageIndex = PageIndexAt(neighbour);
  PutCurrentPageInMiddle(/*turnedTo=*/neighbour);
  EnableArrowHoldersOfCurrentPage();
  PlacePages();
}

/// `pages` holds the current page between its two neighbours. When the player has turned to a neighbour, that
/// one moves to the middle. The page at one end is no longer a neighbour, and a new one is created at the
/// other.
void PetListUI::PutCurrentPageInMiddle(PagePosition turnedTo) {
  const std::size_t newPageIndex = PageIndexAt(turnedTo);
  if (turnedTo == PagePosition::Next) {
    DespawnPage(pages[0]);
    pages = {pages[1], pages[2], nullptr};
    pages[2] = CreatePageContent(newPageIndex);
  } else {
    DespawnPage(pages[2]);
    pages = {nullptr, pages[0], pages[1]};
    pages[0] = CreatePageContent(newPageIndex);
  }
}

/// Makes sure that there is one dot for each page.
void PetListUI::CreateNavigationBalls() {
  while (navigationBalls.size() < pageInfos.size())
    navigationBalls.push_back(
        Engine::Instantiate(navigationBall->Object(), {.parent = navigationBallsRoot.Get()})
            .Get<Engine::Image>());
  for (std::size_t i = 0; i < navigationBalls.size(); ++i)
    navigationBalls[i]->Object().SetActive(i < pageInfos.size());
}

void PetListUI::SelectNavigationBall(std::size_t pageIndex) {
  for (std::size_t i = 0; i < pageInfos.size(); ++i)
    navigationBalls[i]->SetSprite(i == pageIndex          ? navigationBallActive
                                  : pageInfos[i].unlocked ? navigationBallInactive
                                                          : navigationBallLocked);
}

/// Removes the pages first, as a listener of OnClosed may open the pet shop again.
void PetListUI::Closed() {
  ServiceLocator::GetInputService()->UnPause(this);
  for (PageRef& page : pages) DespawnPage(page);
  UIContainer::Closed();
}

// ---- the swipe area

void PetListSwipeArea::Describe(Engine::Description<PetListSwipeArea>& d) {
  d.Base<PointerTarget>().Fields<&PetListSwipeArea::list>();
}

bool PetListSwipeArea::WantsDrag(Engine::Vec2 direction) const {
  return std::abs(direction.x) > std::abs(direction.y);
}

void PetListSwipeArea::Dragged(const Engine::Pointer& pointer) {
  if (swiping)
    list->SwipeProcess(pointer.movement.x / Engine::Rect::Of(Object())->GetCanvas()->PixelsPerUnit());
}

void PetListSwipeArea::PointerLost() {
  const bool wasSwiping = swiping;
  swiping = false;
  if (wasSwiping) list->SwipeFinished();
}

}  // namespace QIV::Metagame::UI
