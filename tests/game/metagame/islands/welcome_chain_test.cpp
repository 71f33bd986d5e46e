#include <gtest/gtest.h>

#include "game/metagame/islands/i_island_events.h"
#include "game/metagame/screens/screens_game.h"
#include "game/services/social/facebook_service.h"
#include "game/ui/confirm_ui.h"
#include "game/util/script_localization.h"

namespace {

namespace Terms = Loc::ScriptLocalization;

struct ScriptedEvents : Engine::Tracked, QIV::Metagame::IIslandEvents {
  bool HasOldDailyChallenge() const override { return oldChallenge; }
  std::optional<ChallengeIntroduction> DueChallengeIntroduction() const override { return introduction; }
  void SetIntroDialogDone() override { introduction->isIntroDialogDone = true; }
  bool HasEndedDailyChallenge() const override { return endedChallenge; }
  void ShowEndOfChallengeUI() override { ++endsShown; }
  std::optional<LevelNotReached> LevelNotReachedWarning() const override { return tooLow; }

  bool oldChallenge = false, endedChallenge = false;
  std::optional<ChallengeIntroduction> introduction;
  std::optional<LevelNotReached> tooLow;
  int endsShown = 0;
};

enum Due {
  OldChallenge = 1,
  Introduction = 2,
  EndedChallenge = 4,
  OfferWithoutButton = 8,
  Invitation = 16,
  LevelTooLow = 32,
  OptIn = 64,
  OldVersion = 128,
  NoLives = 256,
  Offer = 512,
};

void MakeDue(ScreensGame& game, ScriptedEvents& events, int due) {
  auto& user = game.User();
  events.oldChallenge = due & OldChallenge;
  events.endedChallenge = due & EndedChallenge;
  events.endsShown = 0;
  events.introduction.reset();
  events.tooLow.reset();
  if (due & Introduction) events.introduction = {.localizationPrefix = "DailyChallengesBees"};
  if (due & LevelTooLow) events.tooLow = {.localizationPrefix = "CollectionEvent", .availableFromLevel = 30};
  com::kvib::lib::facebook::FacebookService::Instance().ShowNeedToConnectToFacebookWarning = due & Invitation;
  user.softNotificationOptIn =
      due & OptIn ? QIV::SoftNotificationOptIn::notYetAsked : QIV::SoftNotificationOptIn::softOptOut;
  user.WhatsNewVersionDisplayed = due & OldVersion ? 0 : 1010712;
  com::kvib::qiv::service::LivesService::Instance().SetLives(due & NoLives ? 0 : 5);

  QIV::PromotionBundleData offer;
  offer.itemIdInCatalogue = "StarterPack";
  offer.promotionKind = due & Offer ? QIV::Promotion::StarterPack : QIV::Promotion::None;
  offer.startTimeUTC = "2000-01-01T00:00:00Z";
  offer.endTimeUTC = "2060-01-01T00:00:00Z";
  offer.AfterRead();
  user.PromotionData.currentRunningPromotions.assign(due & (Offer | OfferWithoutButton) ? 1 : 0, offer);
  user.OnPromotionsUpdate.CallListeners();
}

/// The headline of a dialog, else the class of the screen.
std::string Shown(ScreensGame& game) {
  return game.Top() == "ConfirmUI" ? game.TextOf("Headline/Ribbon/Label") : std::string(game.Top());
}

TEST(WelcomeChain, BringsTheFirstPopupThatIsDueAndNoOther) {
  ScreensGame game;
  ScriptedEvents events;
  ASSERT_TRUE(game.Start());
  game.User().CurrentLevel = 0;  // too early for an offer, which would be the only one of this start
  ASSERT_TRUE(game.AwaitIsland());
  QIV::Metagame::IIslandEvents::Join(&events);
  game.Screens().GetUIContainer<QIV::ConfirmUI>().ShowRegisterNotificationDialog({});
  const std::string optIn = Shown(game), nothing = "MetagameUI";
  game.Screens().CloseAllPopups();

  const struct {
    const char* name;
    int level, due;
    std::string shown;
    int endsShown = 0;
  } cases[] = {
      {"nothing", 20, 0, nothing},
      {"leaving threats come first", 20, OldChallenge | Introduction | EndedChallenge | OptIn, nothing},
      {"a new challenge", 20, Introduction | EndedChallenge | OptIn, "ImageToaster"},
      {"its end", 20, EndedChallenge | OldVersion | OptIn, nothing, 1},
      {"a newcomer has no news, and the chain ends", 8, OldVersion | OptIn, nothing},
      {"an offer without a button is passed", 20, OfferWithoutButton | OptIn, optIn},
      {"an invitation", 7, Invitation | LevelTooLow | NoLives, Terms::Error::HeaderAttention()},
      {"an invitation below the event", 7, LevelTooLow | NoLives, Terms::Misc::TooLowLevelPopupHeader()},
      {"too early for all three", 6, Invitation | LevelTooLow | OptIn, nothing},
      {"notifications", 7, OptIn, optIn},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    game.User().CurrentLevel = c.level;
    MakeDue(game, events, c.due);
    for (int run = 0; run < (c.shown == nothing ? 1 : 2); ++run)  // never above its own popup
      game.Metagame().OnMetagameReadyForInteraction().CallListeners();
    EXPECT_EQ(Shown(game), c.shown);
    EXPECT_LE(game.Screens().PopupCount(), 1);
    EXPECT_EQ(events.endsShown, c.endsShown);
    if (c.level == 8) {
      EXPECT_EQ(game.User().WhatsNewVersionDisplayed, 1010712);
    }
    game.Screens().CloseAllPopups();
    game.Play(0.1);
  }
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(WelcomeChain, TravelsToTheThreatenedIslandAfterTheIntroduction) {
  ScreensGame game;
  ScriptedEvents events;
  ASSERT_TRUE(game.Arrive());
  game.Upgrades().UnlockIsland(1);
  QIV::Metagame::IIslandEvents::Join(&events);
  events.introduction = {.localizationPrefix = "DailyChallengesBees", .affectedIslandIndex = 1};
  game.Metagame().OnMetagameReadyForInteraction().CallListeners();
  game.Play(0.6);
  game.TapSky();
  ASSERT_TRUE(game.Until([&] { return game.User().CurrentIsland == 1; }, 5));
  EXPECT_TRUE(events.introduction->isIntroDialogDone);
}

}  // namespace
