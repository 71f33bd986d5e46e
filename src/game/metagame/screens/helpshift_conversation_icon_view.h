// The icon of an open conversation with support, with a badge for unread messages.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/services/chat/helpshift_service.h"

namespace QIV::Metagame::UI {

class HelpshiftConversationIconView : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<HelpshiftConversationIconView>& d);

  /// While the view is active and the player has an open conversation with support, asks for new messages
  /// every few seconds.
  void SetViewStatus(bool isActive);
  void OnViewTapped();

 private:
  void OnUpdateConversationStatus(ConversationStatus status);
  void ShowButton(bool show);
  void Poll();

  Engine::Ref<Engine::SceneObject> BadgeIcon, HelpshiftButton;  // both begin switched off
  float helpshiftPollIntervalInSeconds = 5;

  bool isViewActive = false, polling = false;
};

}  // namespace QIV::Metagame::UI
