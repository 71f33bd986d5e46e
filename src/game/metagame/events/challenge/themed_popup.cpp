/*
 * Opens popups with the content that a theme provides, and gives that content its term keys and
 * click check. ShowThemed runs PrepareOrDestroy and then ShowPrepared, which relies on the theme
 * and getter stored by the first. Input paused on showing is released in Closed. Without a
 * GameService, challenge and progress come from local debug data.
 */
#include "game/metagame/events/challenge/themed_popup.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/challenge/themed_part.h"

namespace QIV::DailyChallenge {

ENGINE_REGISTER(ThemedPopup);

bool IsStandaloneScene() { return !ServiceLocator::GetGameService(); }

std::optional<DailyChallengeVO> CurrentChallenge() {
  if (!IsStandaloneScene()) return DailyChallengeService::Instance().DailyChallenge();
  const auto sample = DailyChallenges_LocalDebugData::Instance();
  return sample ? std::optional(sample->DailyChallengeVO()) : std::nullopt;
}

std::optional<DailyChallengePlayerVO> CurrentProgress() {
  if (!IsStandaloneScene()) return DailyChallengeService::Instance().PlayerData();
  const auto sample = DailyChallenges_LocalDebugData::Instance();
  return sample ? std::optional(sample->PlayerVO()) : std::nullopt;
}

Engine::Asset<DailyChallengesThemeConfig> ConfigOf(DailyChallengeThemeId theme) {
  return theme == DailyChallengeThemeId::None ? nullptr : DailyChallengesThemeConfig::GetConfigById(theme);
}

void ThemedPopup::Describe(Engine::Description<ThemedPopup>& d) {
  d.Base<DynamicUIContainer>().Fields<&ThemedPopup::physicalThickness>();
}

bool ThemedPopup::ShowThemed(DailyChallengeThemeId themeId, ContentOfTheme content) {
  if (!PrepareOrDestroy(themeId, content)) return false;
  ShowPrepared();
  return true;
}

bool ThemedPopup::PrepareOrDestroy(DailyChallengeThemeId themeId, ContentOfTheme content) {
  theme = ConfigOf(themeId);
  contentOfTheme = content;
  // Theme() dereferences `theme`, so the null test must come first. `content` is the getter that
  // the caller chose, such as WelcomeUI.
  if (theme && (Theme().*content)()) return true;
  // After a result of false, callers should treat this popup as gone.
  if (!Active()) Engine::Destroy(&Object());
  return false;
}

void ThemedPopup::ShowPrepared() {
  // `this` identifies the pause, and Closed passes it again to lift the same one.
  if (auto* input = ServiceLocator::GetInputService()) input->Pause(this, PausedInput());
  Show((Theme().*contentOfTheme)());
  // Must follow Show, so that the content now below this object gets the theme too.
  ThemedPart::ApplyThemeToAllBelow(Object(), Theme());
}

void ThemedPopup::Closed() {
  if (auto* input = ServiceLocator::GetInputService()) input->UnPause(this);
  DynamicUIContainer::Closed();
}

std::string ThemedContent::ThemeTermKey(std::string_view name) const {
  return Container().Theme().LocalizationPrefix() + '/' + std::string(name);
}

bool ThemedContent::AcceptClick() const {
  // Tested before the sound, so a tap on a closing popup stays silent.
  if (!parentUiContainer->InitializedOrOpen()) return false;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  return true;
}

}  // namespace QIV::DailyChallenge
