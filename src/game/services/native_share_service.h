// Shares a picture with a text, in the way that the device offers.
#pragma once
#include <string>

namespace NativeShareService {

/// `imagePath` is a JPEG, even if named ".png". `subject` is the title of the share sheet.
void Share(const std::string& shareText, const std::string& imagePath, const std::string& subject);

}  // namespace NativeShareService
