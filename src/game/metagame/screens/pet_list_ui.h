// The pet shop. Each page shows the pets that are unlocked at one level. Only the current page and its two
// neighbours exist.
#pragma once
#include <array>

#include "engine/ui/control.h"
#include "game/core/i_game_service.h"
#include "game/metagame/screens/pet_list_section.h"

namespace QIV::Metagame::UI {

enum class PagePosition { Previous = -1, Current = 0, Next = 1 };

class PetListUI : public QIV::UI::UIContainer {
 public:
  using PetId = Backend::Data::PetData::PetId;
  /// Special values for the parameter `sectionToJumpTo` of Show.
  static constexpr int sectionOfCurrentLevel = -1, firstSection = -2;
  static void Describe(Engine::Description<PetListUI>& d);
  /// Called with the pet that arrives on the island next, or with None if it wasn't bought after all.
  static EventList<PetId>& OnPurchasedNewPet();

  using UIContainer::Show;
  /// Opens the pet shop at a section, which is the page of all pets that are unlocked at the same level.
  /// `sectionToJumpTo` is that level, or a special value. If there is no such page, opens the first one.
  void Show(IGameService& game, int sectionToJumpTo);
  /// Null if the backend's lists of pets haven't been loaded.
  const QIV::UI::PetListSection* CurrentPage() const { return Page(PagePosition::Current).Get(); }

  // ---- from the controls
  void NavigationLeftOrRight(bool left);
  /// False during a page change, and before the end of the main tutorial.
  bool MaySwipe() const;
  /// In units of the canvas.
  void SwipeProcess(float distance);
  void SwipeFinished();

  float PhysicalThickness() const override { return 2.5f; }
  void Created() override;
  void Update() override;

 protected:
  void Closed() override;

 private:
  using PageRef = Engine::Ref<QIV::UI::PetListSection>;
  const PageRef& Page(PagePosition at) const {
    return pages[static_cast<std::size_t>(static_cast<int>(at) + 1)];
  }
  static void CompleteTutorialStep();
  void ReadPageInfos();
  std::size_t PageIndexOfSection(int section) const;
  int UnlockLevelOfSection(int section) const;
  int UnlockLevelOfLastReachedPage() const;
  std::size_t PageIndexAt(PagePosition at) const;
  PageRef CreatePageContent(std::size_t pageIndex);
  static void DespawnPage(PageRef& page);
  void PlacePages();
  void TurnTo(PagePosition at);
  void FinishSliding();
  void MakeNeighbourCurrent(PagePosition neighbour);
  void PutCurrentPageInMiddle(PagePosition turnedTo);
  void SetIdle(bool idle);
  void EnableArrowHoldersOfCurrentPage();
  void CreateNavigationBalls();
  void SelectNavigationBall(std::size_t pageIndex);
  void ApplicationPaused(bool paused);
  void ShowRefreshHeader();
  void ShowCoins(int coins);

  Engine::Ref<Engine::Rect> content;
  Engine::Ref<Engine::SceneObject> listTopPosition, listBottomPosition, navigationBallsRoot;
  Engine::Ref<QIV::UI::PetListElementPool> petListElementPool;
  Engine::Ref<QIV::UI::PetListSectionPool> petListSectionPool;
  Engine::Ref<Engine::Text> petRefreshHeader, coinsText;
  Engine::Ref<Engine::Button> navigationButtonLeft, navigationButtonRight;
  Engine::Ref<Engine::Image> navigationBall;
  Engine::Asset<Engine::Sprite> navigationBallActive, navigationBallInactive, navigationBallLocked;
  PetShadowingColors colors;
  float scrollSpeed = 2000;  // units a second on a phone; wider pages scroll faster

  /// What a page contains: pets that are unlocked at the same level.
  struct PageInfo {
    PetDropTableVO drops;
    int petsBefore = 0;     // on all earlier pages; the page's pets are numbered from here
    bool unlocked = false;  // the player owns one of these pets, or one is for sale
  };
  std::vector<PageInfo> pageInfos;  // of all pages, also those that are not spawned now
  std::size_t currentPageIndex = 0;
  std::array<PageRef, 3> pages;  // the current page between its neighbours
  std::vector<Engine::Ref<Engine::Image>> navigationBalls;
  float shift = 0;           // how far all pages are moved to the right
  Engine::Vec2 placedAt{0};  // the shift and the width for which the pages were last placed
  PagePosition currentPagePosition = PagePosition::Current;
  bool newPageSelected = false;  // true until the page change is over
  float timer = 0;               // seconds until the pages can be turned again
};

/// Takes the sideways drags on the pages, so that a swipe across a tile does not buy its pet.
class PetListSwipeArea : public Engine::PointerTarget {
 public:
  static void Describe(Engine::Description<PetListSwipeArea>& d);
  bool WantsDrag(Engine::Vec2 direction) const override;
  void DragBegan(const Engine::Pointer&) override { swiping = list->MaySwipe(); }
  void Dragged(const Engine::Pointer& pointer) override;
  void DragEnded(const Engine::Pointer&) override { PointerLost(); }
  void PointerLost() override;
  bool HandlesPressesBelow() const override { return false; }

 private:
  Engine::Ref<PetListUI> list;
  bool swiping = false;
};

}  // namespace QIV::Metagame::UI
