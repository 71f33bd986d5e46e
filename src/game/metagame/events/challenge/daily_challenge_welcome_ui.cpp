/*
 * Opens the themed popups that precede a challenge and fills in their texts. Each container
 * chooses a theme and a getter of the theme's config, and hands both to ShowThemed; the content
 * then sets its texts in Initialize. Both buttons of the welcome popup run through TrackAndClose,
 * and OnClosed leads on to the overview. The teaser only closes.
 */
#include "game/metagame/events/challenge/daily_challenge_welcome_ui.h"

#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/format_term.h"
#include "game/util/script_localization.h"

namespace QIV::DailyChallenge {

ENGINE_REGISTER(DailyChallengeWelcomeUIContainer, DailyChallengeWelcomeUI, DailyChallengeTeaserUIContainer,
                DailyChallengeTeaserUIController);

// ---- welcome

bool DailyChallengeWelcomeUIContainer::ShowWelcome() {
  // Without a challenge, the theme None is passed on. ConfigOf turns it into null, so ShowThemed
  // returns false and destroys this container unless it is active.
  const auto challenge = CurrentChallenge();
  return ShowThemed(challenge ? challenge->Theme : DailyChallengeThemeId::None,
                    &DailyChallengesThemeConfig::WelcomeUI);
}

void DailyChallengeWelcomeUIContainer::Started() {
  // In a preview there is no game that could call ShowWelcome, so the popup opens itself. The test
  // of Active keeps it from opening a second time.
  if (IsStandaloneScene() && !Active()) ShowWelcome();
}

void DailyChallengeWelcomeUI::Describe(Engine::Description<DailyChallengeWelcomeUI>& d) {
  using W = DailyChallengeWelcomeUI;
  // Close can be called by content too. Unlike the two button handlers, it plays no sound, tracks
  // nothing and doesn't ask AcceptClick.
  d.Base<ThemedContent>()
      .Fields<&W::headlineText, &W::contentText, &W::continueButtonText, &W::timerText, &W::petUIController>()
      .Operations<&W::OnCloseButtonClicked, &W::OnContinueButtonClicked, &W::Close>();
}

void DailyChallengeWelcomeUI::Initialize() {
  namespace Pets = Backend::Data::PetData;
  // The progress is empty in a preview without a sample. A default-constructed one then takes its
  // place, so that AffectedPetId can be read either way.
  const Pets::PetId pet = CurrentProgress().value_or(DailyChallengePlayerVO()).AffectedPetId;
  // Both branches become a string_view to share one type. The text is copied into petName within
  // the same statement, while a temporary string from either branch would still be alive.
  const std::string petName(
      pet == Pets::PetId::None
          ? std::string_view(Loc::ScriptLocalization::Get("DailyChallengesGeneric/unnamed_pet"))
          : std::string_view(Pets::PetIdExtension::ToTranslation(pet)));
  StartRoutine(RunTimer());
  headlineText->SetKey(ThemeTermKey("welcome_header"));
  contentText->Set(FormatTerm(Loc::ScriptLocalization::Get(ThemeTermKey("welcome_body")), petName));
  continueButtonText->SetKey(ThemeTermKey("welcome_button"));
}

/// Counts down until the shown challenge is over, or the service has changed to another challenge.
Engine::Routine DailyChallengeWelcomeUI::RunTimer() {
  const auto& service = DailyChallengeService::Instance();
  const auto& current = service.DailyChallenge();  // empty when no challenge runs
  const std::string shownChallengeId = current ? current->Id : "";
  // `current` must be tested first, as an empty optional has no Id. Without a challenge the loop
  // is skipped and the label shows "-" at once. A time left of 0 is still displayed; only a
  // negative one ends the loop.
  while (current && current->Id == shownChallengeId && service.TimeLeft() >= 0) {
    timerText->Set(service.TimeLeftFormated());
    co_await Engine::Seconds(1);
  }
  timerText->Set("-");
}

void DailyChallengeWelcomeUI::OnClosed() {
  if (petUIController) petUIController->DespawnPet();
  // Null in a preview, where nothing opens afterwards. As `game` is tested first below, a preview
  // asks neither the loading screen nor the service.
  const IGameService* game = ServiceLocator::GetGameService();
  // The overview must not open behind the loading screen, which closes all popups. If another challenge has
  // begun meanwhile, its introduction must come first.
  if (game && !Vexo::LoadingScreen::IsActive() && !DailyChallengeService::Instance().IsIntroductionDue())
    game->UI()->GetUIContainer<DailyChallengeFeatureUIContainer>().Show(/*challenge=*/std::nullopt);
}

void DailyChallengeWelcomeUI::TrackAndClose(std::string_view button) {
  // A second tap during closing ends here, so it isn't tracked again.
  if (!AcceptClick()) return;
  if (!IsStandaloneScene())
    DataCortexTrackingService::Instance().SendDailyChallengePopupTracking("welcome_screen", button);
  Close();
}

// ---- teaser

bool DailyChallengeTeaserUIContainer::ShowTeaser() {
  // Takes the theme from the service and not from CurrentChallenge, so no challenge needs to be
  // running.
  return ShowThemed(DailyChallengeService::Instance().TutorialThemeId(),
                    &DailyChallengesThemeConfig::TeaserUI);
}

void DailyChallengeTeaserUIController::Describe(Engine::Description<DailyChallengeTeaserUIController>& d) {
  using T = DailyChallengeTeaserUIController;
  d.Base<ThemedContent>().Fields<&T::description>().Operations<&T::OnCloseButtonClicked>();
}

void DailyChallengeTeaserUIController::Initialize() {
  // The key has a fixed category instead of ThemeTermKey's, so the text is the same in each theme.
  description->Set(FormatTerm(Loc::ScriptLocalization::Get("DailyChallengesGeneric/signpost_body"),
                              DailyChallengeService::Instance().AvailableFromLevel()));
}

void DailyChallengeTeaserUIController::OnCloseButtonClicked() {
  if (AcceptClick()) parentUiContainer->Close();
}

}  // namespace QIV::DailyChallenge
