// Gifts for testers. Gems and items come from the backend, which like this grants them in debug builds only.
#pragma once
#include <functional>
#include <string>

namespace com::kvib::qiv::service::CheatService {

inline constexpr bool isCheatsEnabled = false;  // for the boss levels' cheat alone
bool IsBossLevelsCheatOn();
void SetIsBossLevelsCheatOn(bool on);

/// Offline these two show the offline notice and ask nothing.
void AddGems(int gems);
/// `onDone` comes after the backend's answer, also after a failure.
void AddItem(const std::string& itemId, std::function<void()> onDone = {});

void AddUnlmitedLives(float hours);
void ResetUnlmitedLives();
bool HasUnlmitedLives();

}  // namespace com::kvib::qiv::service::CheatService

namespace QIV {
namespace CheatService = com::kvib::qiv::service::CheatService;
}
