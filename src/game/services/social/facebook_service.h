// Sends requests to friends, receives theirs, and loads their pictures and names. To log in, use UserService.
#pragma once
#include <map>

#include "engine/render/sprite.h"
#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "platform/social/social.h"

namespace com::kvib::qiv::vo {
struct FbAppRequestVO;
}

namespace com::kvib::lib::facebook {

/// Ids of people and requests come from other players and are used in paths, so any id that isn't all digits
/// is ignored.
class FacebookService : public Vexo::Singleton<FacebookService> {
 public:
  struct AppRequestCallbacks {
    std::function<void(const Platform::SocialResult&)> onDone{};
    std::function<void(const std::string& error)> onError{};
    std::function<void()> onCancel{};
  };

  /// Called when a friend's request has opened the game. The listener that handles it calls DeleteAppRequest.
  EventList<const std::string& /*requestId*/, const qiv::vo::FbAppRequestVO&> OnAppRequestProcessed;
  EventList<> OnAccountLinkedToFacebook;
  /// Called when requests arrive but the player has no linked account.
  EventList<> OnNeedToBeConnectedToFacebook;
  /// Set before OnNeedToBeConnectedToFacebook is called. Cleared when the player confirms the warning.
  bool ShowNeedToConnectToFacebookWarning = false;

  /// Called when the game starts, and when the player returns to it. Starts or activates the client, then
  /// calls ProcessAppLink.
  void InitializeOrActivateFacebook();
  bool IsLoggedIn() const;
  /// Fetches the requests that are named in the link that opened the game.
  void ProcessAppLink();
  /// Returns the value for SocialRequest::data, which names the request's type and this player.
  static std::string AppRequestData(std::string_view type);
  /// Lets the player choose friends, and sends them the request.
  void AppRequest(Platform::SocialRequest request, AppRequestCallbacks callbacks);
  void DeleteAppRequest(const std::string& requestId);

  /// `size` in pixels.
  void LoadAndCachedProfilePictures(const std::vector<std::string>& facebookIds, int size);
  void LoadFirstNamesBasedOnIds(const std::vector<std::string>& facebookIds);
  /// Null until the picture is loaded.
  Engine::Asset<Engine::Sprite> GetProfilePicture(std::string_view facebookId) const;
  std::string GetFbFirstNameById(std::string_view facebookId) const;

 private:
  void HandleAppLink(const std::string& url);
  void HandleAppRequest(const std::string& requestId, const Platform::SocialResult& result);

  std::map<std::string, Engine::Asset<Engine::Sprite>, std::less<>> profilePictureCache;
  std::map<std::string, std::string, std::less<>> fbNameCache;
};

}  // namespace com::kvib::lib::facebook

namespace QIV {
using com::kvib::lib::facebook::FacebookService;
}
