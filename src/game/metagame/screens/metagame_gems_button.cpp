#include "game/metagame/screens/metagame_gems_button.h"

#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"

namespace QIV::Metagame::UI {

using FTUE::TutorialSteps;

ENGINE_REGISTER(MetagameGemsButton);

namespace {
constexpr float secondsBetweenGemChecks = 0.75f;
}

void MetagameGemsButton::Describe(Engine::Description<MetagameGemsButton>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&MetagameGemsButton::availableBadge>();
}

void MetagameGemsButton::Enabled() { CheckIn(secondsBetweenGemChecks); }

void MetagameGemsButton::CheckIn(float seconds) {
  CallLater(Engine::Listen<&MetagameGemsButton::CheckDailyDiamondsAvailable>(this), seconds);
}

// Checks regularly, as CallLater can't wait until the gems are due: its time stops while the game is paused.
void MetagameGemsButton::CheckDailyDiamondsAvailable() {
  std::chrono::milliseconds timeLeft{};
  availableBadge->SetActive(Backend::UserService::Instance().IsDailyFreeDiamondsAllowed(timeLeft) &&
                            TutorialSteps::IsComplete(FTUE::FTUEStep::FTUEFreeDailyDiamonds1));
  CheckIn(secondsBetweenGemChecks);
}

}  // namespace QIV::Metagame::UI
