// Toasters, built from the test's own parts.
#include "game/tutorial/toasters.h"

#include "../ui/screens.h"

namespace Vexo::FTUE {
namespace {

// Show gets only a yPosition, so this value from the template must still be there afterwards.
constexpr int horizontalPosition = 120;  // of all toasters

/// Returns the template of a toaster of this class, with fields that only this class has.
std::string ToasterTemplate(const std::string& type, const std::string& moreFields = "") {
  // The class name serves both as the name of the root object and as its component. The further
  // fields directly follow those of the component, so they must be indented by four spaces to
  // belong to it.
  return type + " at=fill +Canvas +HitTest +Animator machine=ui/Popup\n  +UIAnimationHelper\n  +" + type +
         " instantiation=Cached spawnOverlay=no textField=Content/Text tapToContinue=Content/Tap "
         "baseTransform=Content"
         " closeButton=Close\n" +
         moreFields + "\n  Content at=left pos=" + std::to_string(horizontalPosition) +
         R"(,0 size=600,300 +CanvasGroup
    Text +Text
    Tap +Text
    Head off
      Picture +Image
    Image off +Image
  Close off
  Panel +CanvasGroup
)";
}
// The final line break lets the template of ImageToaster append another line of fields. The
// picture wick is the small asset that the test adds itself.
const std::string speakerFields =
    "    talkingHeadHolder=Content/Head talkingHeadImageComponent=Content/Head/Picture\n"
    "    talkingHeadImages HeroCharacter=wick\n";

TEST(Toasters, APlainMessageHidesSpeakerAndPictureAndMovesOnlyVertically) {
  WorldOfScreens world{
      GameFile("ui/Popup.tree"),
      {"wick.tree", "+ScalableSprite"},  // the speaker's picture
      {"Simple.tree", ToasterTemplate("SimpleToaster")},
      {"Talking.tree", ToasterTemplate("TalkingHeadToaster", speakerFields)},
      {"Image.tree",
       ToasterTemplate("ImageToaster", speakerFields + "    toasterImageHolder=Content/Image "
                                                       "toasterImageComponent=Content/Image\n")}};
  world.Place("Eye tag=MainCamera +Camera");
  UIService& service = *world
                            .Place(
                                "UI\n"
                                "  +UIService uiRoot=Root overlayPool=Overlays maskPool=Masks\n"
                                "    uiContainerTemplates=[Simple Talking Image]\n"
                                "  Root\n"
                                "  Overlays +UIOverlayPool\n"
                                "  Masks +UIMaskPool\n")
                            .Get<UIService>();
  service.Initialize();
  ServiceLocator::SetUIService(&service);
  // ActiveSelf reads the part's own flag, so the result doesn't depend on whether the toaster
  // around it is visible.
  const auto shows = [](SimpleToaster& toaster, const char* part) {
    return toaster.Object().Find("Content")->Child(part)->ActiveSelf();
  };
  // Taking a SimpleToaster& lets one check serve all three classes. It also selects the Show for a
  // plain message, which the Show with a speaker would hide in the other classes.
  const auto expectPlainMessage = [&](SimpleToaster& toaster) {
    SCOPED_TRACE(toaster.Class().name);
    toaster.Show("Bye", {.yPosition = 200});
    EXPECT_EQ(toaster.Message(), "Bye");
    EXPECT_FALSE(shows(toaster, "Head") || shows(toaster, "Image"));
    // Only y may change: the template puts Content at 120,0, and the message moves it to 120,200.
    EXPECT_EQ(Engine::Rect::Of(*toaster.Object().Child("Content"))->AnchoredPosition(),
              Engine::Vec2(horizontalPosition, 200));
    toaster.InstantClose();
  };

  expectPlainMessage(service.GetCachedUIContainer<SimpleToaster>());

  auto& withSpeaker = service.GetCachedUIContainer<TalkingHeadToaster>();
  // Head and Image are off in the template, so a plain message would pass even if it hid nothing.
  // Showing the speaker first, without closing the toaster, gives it something to hide.
  withSpeaker.Show(TalkingHeadCharacter::HeroCharacter, "Hello", {});
  EXPECT_TRUE(shows(withSpeaker, "Head"));
  EXPECT_FALSE(shows(withSpeaker, "Image"));
  expectPlainMessage(withSpeaker);

  auto& withPicture = service.GetCachedUIContainer<ImageToaster>();
  withPicture.Show(TalkingHeadCharacter::HeroCharacter, "Hello", {});
  // The picture is added to a message that is already shown. Its size doesn't matter, as only the
  // active flags are checked.
  withPicture.ShowImage(
      Engine::MakeAsset<Engine::Sprite>(Engine::MakeAsset<Engine::Texture>(Engine::Bitmap(4, 4))));
  EXPECT_TRUE(shows(withPicture, "Head"));
  EXPECT_TRUE(shows(withPicture, "Image"));
  expectPlainMessage(withPicture);
}

}  // namespace
}  // namespace Vexo::FTUE
