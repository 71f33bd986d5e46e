/*
 * Passes the picture's path, not its contents, to the platform's ISharing, and reports no result
 * to the caller.
 */
#include "game/services/native_share_service.h"

#include "platform/sharing/sharing.h"

namespace NativeShareService {

void Share(const std::string& shareText, const std::string& imagePath, const std::string& subject) {
  Platform::Provided<Platform::ISharing>::Get().Share(
      {.subject = subject, .text = shareText, .picturePath = imagePath});
}

}  // namespace NativeShareService
