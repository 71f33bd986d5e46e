// Opens the game's dialogs over a level.
#include "engine/text/terms.h"
#include "game/core/service_locator.h"
#include "game/ui/game_ui_service.h"

namespace Gallery {

using namespace Engine;

namespace {
// Shows sample dialogs, one per operation. Each operation fetches its dialog by type from the UI
// service, which Started prepares first.
class Question : public Behaviour {
 public:
  static void Describe(Description<Question>& d) {
    d.Base<Behaviour>()
        .Fields<&Question::service, &Question::screen, &Question::purse>()
        .Operations<&Question::Ask, &Question::ShowPicture, &Question::CountDown, &Question::TellOffline,
                    &Question::AskForUpdate>();
  }
  void Started() override {
    service->Initialize();
    // Comes before the delayed call of Ask, so the first dialog finds the service both initialized
    // and registered.
    QIV::ServiceLocator::SetUIService(service.Get());
    screen->SetCamera(Vexo::UIService::Camera());
    CallLater(Listen<&Question::Ask>(this), 0);  // after the other behaviours have started
  }

 private:
  void Ask() {
    auto& dialog = service->GetUIContainer<QIV::ConfirmUI2Buttons>();
    dialog.AddUIMaskToOverlay(purse.Get());
    // Both buttons get the same handler, so either answer just closes the dialog.
    dialog.Show("Lights out?", "Leave it on", "Good night",
                "The little one can't sleep. Shall we leave a lamp on?", Close, Close);
  }
  void ShowPicture() {
    // With `confirmOnly`, there is no second choice to handle, so the cancel handler stays empty.
    service->GetUIContainer<QIV::ConfirmUI>().Show("A gem!", Load<Sprite>("icons/gem"),
                                                   "It lay in the grass.", Close, /*cancel=*/{},
                                                   /*confirmOnly=*/true);
  }
  void CountDown() {
    Vexo::GCFree::Strings::StringBuilder text(40);
    text.Append("The lamp goes out soon.");
    // Here, Show gets a time in place of the picture, and its message from a string builder.
    service->GetUIContainer<QIV::ConfirmUI>().Show("Hurry", /*time=*/10, text, Close, /*cancel=*/{},
                                                   /*confirmOnly=*/true);
  }
  void TellOffline() { service->GetUIContainer<QIV::OfflineNoticeUI>().ShowOfflineNotice(); }
  void AskForUpdate() {
    // The texts are looked up at each call and not kept, unlike the fixed ones of the other
    // dialogs.
    service->GetUIContainer<UpdateAppUI>().Show(Terms::Get("StartScreen/ForceUpdateHeading"),
                                                Terms::Get("StartScreen/ForceUpdateMessage"), Close,
                                                /*cancel=*/{},
                                                /*confirmOnly=*/true);
  }
  // Gets the dialog as its argument and needs no state, so one function serves the dialogs with
  // one button and with two.
  static void Close(QIV::ConfirmUI& dialog) { dialog.Close(); }

  // Started uses `service` and `screen` without a check, and Ask does so with `service`, so they
  // must be assigned beforehand.
  Ref<QIV::UIService> service;
  Ref<Canvas> screen;
  Ref<Vexo::UIMask> purse;
};
ENGINE_REGISTER(Question);
}  // namespace

}  // namespace Gallery
