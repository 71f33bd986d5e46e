// Gifts for testers. Gems and items come from the backend, in debug builds only.
#pragma once
#include <functional>
#include <string>

namespace com::kvib::qiv::service::CheatService {

inline constexpr bool isCheatsEnabled = false;  // only affects the boss levels' cheat
bool IsBossLevelsCheatOn();
void SetIsBossLevelsCheatOn(bool on);

/// Offline, this and AddItem only show the offline notice.
void AddGems(int gems);
/// Calls `onDone` after the backend's answer, or after a failure.
void AddItem(const std::string& itemId, std::function<void()> onDone = {});

void AddUnlmitedLives(float hours);
void ResetUnlmitedLives();
bool HasUnlmitedLives();

}  // namespace com::kvib::qiv::service::CheatService

namespace QIV {
namespace CheatService = com::kvib::qiv::service::CheatService;
}
