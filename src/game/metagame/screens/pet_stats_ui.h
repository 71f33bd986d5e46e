// Presents one pet: right after it was bought, or when the player looks it up in the pet shop.
#pragma once
#include "engine/ui/control.h"
#include "engine/ui/text.h"
#include "game/metagame/pets/pet_ui_display.h"

namespace QIV::Metagame::UI {

/// 0 when the tired pets are awake again.
int SecondsUntilPetsWake();

class PetStatsUI : public QIV::UI::UIContainer {
 public:
  using PetId = Backend::Data::PetData::PetId;
  static void Describe(Engine::Description<PetStatsUI>& d);

  /// Presents a new pet as soon as the player is back on the island. Then the pet flies in.
  static void Present(PetId newPet);

  using UIContainer::Show;
  /// After this screen, the pet shop opens at `section`, unless the pet was just unlocked.
  void Show(PetId id, bool justUnlocked, int section);

  // ---- from the controls
  void Continue();
  void Share();

  float PhysicalThickness() const override { return 3.5f; }
  void BackButtonPressed() override { Continue(); }
  void Created() override;
  void Close() override;

 protected:
  void Closed() override;

 private:
  void ShowStatus(PetId id);
  void ApplicationPaused(bool paused);
  void ShowBonusItem(PetId id);
  Engine::Routine CloseInNextFrame();
  void TakeScreenShot();
  void ShowFrame(bool visible);
  void OnPictureTaken(const Engine::Asset<Engine::Sprite>& picture);
  void ConfirmPicture(const Engine::Asset<Engine::Sprite>& picture);
  void SharePicture();
  void SetButtonsInteractable(bool value);
  void OnPictureFailed();

  Engine::Ref<Engine::Image> bigPreviewImage, BonusItem;
  Engine::Ref<QIV::UI::PetUIDisplay> petDisplay;
  Engine::Ref<Engine::Text> nameText, petStatusText, petDescription, bonusItemAmount, selectButtonText,
      petFrameText;
  Engine::Ref<Engine::Button> showShareButton, showPetListButton;  // the second may be missing
  Engine::Ref<Engine::Rect> petFrame;
  Engine::Ref<Engine::SceneObject> cameraFlashPosition;
  std::vector<Engine::Ref<Engine::SceneObject>> disabledDuringShareScreenshot;

  std::string petName;
  std::optional<int> sectionToReturnTo;
};

}  // namespace QIV::Metagame::UI
