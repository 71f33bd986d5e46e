// In Store builds, logs game events that are shown with crash reports.
#pragma once
#include <string_view>

#include "game/player/records/ad_user_data.h"

namespace Vexo::Utilities::FabricHelper {

void LogItemPurchase(std::string_view itemId);
void LogPetPurchase(std::string_view petId);
void LogLevelStart(std::string_view levelId);
void LogLevelEnd(std::string_view levelId, int finalScore, bool won);
void LogCustomEvent(std::string_view eventId);
void LogAdEvent(QIV::AdId adId);
void LogShare(std::string_view method, std::string_view contentType);

}  // namespace Vexo::Utilities::FabricHelper
