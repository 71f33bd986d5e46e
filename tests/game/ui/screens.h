// A screen service with the game's own backdrops and clips, and screens of the test's own.
#pragma once
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "engine/app/test_world.h"
#include "game/core/service_locator.h"
#include "game/ui/ui_service.h"

namespace Vexo {

/// Returns a file of the game's content, with its path.
inline std::pair<const std::string, std::string> GameFile(const std::string& path) {
  // A relative path, so the tests must run from the folder that holds content. A file that can't
  // be opened gives an empty text and no error here, and the test then fails later, where the tree
  // is used.
  std::ostringstream text;
  text << std::ifstream("content/game/" + path).rdbuf();
  return {path, text.str()};
}

/// Has the sorting layers that the game's screens name.
struct WorldOfScreens : Engine::TestWorld {
  WorldOfScreens(std::initializer_list<std::pair<const std::string, std::string>> content)
      : TestWorld(content) {
    // Popup() puts its canvases on the layer Interface, so the layers are set here, before the
    // fixture places its first object.
    Engine::SortingLayers::Set({"Default", "Interface"});
  }
};

// The home screen: queued popups wait until it is shown. It is a main screen, is kept after
// closing, and ignores the back key.
struct Island : UIContainer {
  static void Describe(Engine::Description<Island>& d) { d.Base<UIContainer>(); }
  bool IsHomeScreen() const override { return true; }
  void BackButtonPressed() override {}
};
struct StartScreen : UIContainer {
  static void Describe(Engine::Description<StartScreen>& d) { d.Base<UIContainer>(); }
};
// The thickness moves the next popup nearer to the camera: with the first at distance 10, the
// second is at 10 - 2 = 8.
struct Notice : UIContainer {
  static void Describe(Engine::Description<Notice>& d) { d.Base<UIContainer>(); }
  float PhysicalThickness() const override { return 2; }
};
// Cached, so GetUIContainer returns the same object again. It must not override
// ShowPopupFromQueue, because a queue test needs a popup that can't open from there.
struct Shop : UIContainer {
  static void Describe(Engine::Description<Shop>& d) { d.Base<UIContainer>(); }
};
/// A popup that may wait in the queue.
struct Offer : UIContainer {
  static void Describe(Engine::Description<Offer>& d) { d.Base<UIContainer>(); }
  void ShowPopupFromQueue() override { Show(); }
};
struct KeptOffer : Offer {
  static void Describe(Engine::Description<KeptOffer>& d) { d.Base<Offer>(); }
};

// The members are initialized in the order world, service, overlays, and each needs the one before
// it. The UI is therefore already placed when the constructor's body adds the camera and
// initializes the service.
class ScreensTest : public testing::Test {
 protected:
  ScreensTest()
      : world({GameFile("ui/Popup.tree"),
               GameFile("ui/Fade.tree"),
               GameFile("ui/Overlay.tree"),
               GameFile("ui/Mask.tree"),
               GameFile("ui/LetterBox.tree"),
               GameFile("ui/LetterBoxBars.tree"),
               {"Island.tree", "Island at=fill +Canvas +HitTest +Island type=Main instantiation=Cached\n"},
               {"StartScreen.tree", "StartScreen at=fill +Canvas +HitTest +StartScreen type=Main\n"},
               {"Notice.tree", Popup("Notice", "")},
               {"Shop.tree", Popup("Shop", "instantiation=Cached overlayEffect=Blur")},
               {"Offer.tree", Popup("Offer", "PopupPriority=5")},
               {"KeptOffer.tree", Popup("KeptOffer", "PopupPriority=5 instantiation=Cached")}}) {
    world.Place("Eye tag=MainCamera +Camera");
    service.Initialize();
    ServiceLocator::SetUIService(&service);
  }
  // The name serves both as the object's name and as its component type, so it must be that of a
  // registered container. Popup("Offer", "PopupPriority=5") ends its component line with "+Offer
  // PopupPriority=5".
  static std::string Popup(const std::string& name, const std::string& settings) {
    return name + " at=fill +Canvas sorting=Interface +HitTest +Animator machine=ui/Popup\n" +
           "  +UIAnimationHelper\n  +" + name + ' ' + settings + "\n  Panel size=500,500 +CanvasGroup\n";
  }
  void OpenIsland() {
    service.GetUIContainer<Island>().Show();
    world.Step();
  }
  static constexpr int firstPopupOrder = 20;       // the sorting order of a single popup
  static constexpr float firstPopupDistance = 10;  // its distance from the camera
  /// Also counts backdrops that are still fading out.
  int BackdropCount() { return overlays.ActiveItemCount(); }
  static bool CanBeTapped(UIContainer& container) { return container.Get<Engine::HitTest>()->IsEnabled(); }

  // Must stay the first member, as the service below is placed in it and refers to its trees by
  // name.
  WorldOfScreens world;
  UIService& service =
      *world
           .Place(
               "UI\n"
               "  +UIService uiRoot=Screens overlayPool=Overlays maskPool=Masks letterBox=LetterBox\n"
               "    uiContainerTemplates=[Island StartScreen Notice Shop Offer KeptOffer]\n"
               "  Screens\n"
               "  LetterBox from=ui/LetterBox\n"
               "  Overlays +UIOverlayPool template=Overlay\n"
               "    Overlay off from=ui/Overlay\n"
               "  Masks +UIMaskPool template=Mask\n"
               "    Mask off from=ui/Mask\n")
           .Get<UIService>();
  UIOverlayPool& overlays = *service.Object().Child("Overlays")->Get<UIOverlayPool>();
};

}  // namespace Vexo
