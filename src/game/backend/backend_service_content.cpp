/*
 * Holds the loaded game content and answers lookups for levels, boss levels and islands, taking
 * the player's position from UserService. It also carries the random seeds from the player's
 * record into the level objects. NeedMoreSeeds decides when the stored seeds no longer suffice,
 * FetchSeeds then requests new ones, and ApplySeedsFromUserData writes the stored ones into the
 * levels. Lookups depend on `content`, so they find nothing until it has been filled.
 */
#include <algorithm>

#include "engine/base/random.h"
#include "game/backend/actions/tuning_actions.h"
#include "game/backend/backend_service.h"
#include "game/core/time/date_utilities.h"
#include "game/player/user_service/user_service.h"
#include "game/services/chat/helpshift_service.h"
#include "platform/crash_reports.h"

namespace QIV::Backend {

namespace {
constexpr int levelsAheadWithSeeds = 3;
constexpr std::int64_t secondsOfAnHour = 60 * 60;
}  // namespace

/// Called when the game's content is loaded. Also logs the player in to the support chat.
void BackendService::InitializeGame(GameContent gameContent) {
  // Must come before the seeds are applied, as ApplySeedsFromUserData does nothing while
  // `content.levels` is empty.
  content = std::move(gameContent);
  ApplySeedsFromUserData();  // the stored seeds for the random choices in each level
  UserService().InitializeGame();
  auto& support = HelpshiftService::Instance();
  support.Init();
  support.LoginPlayer(UserService().PlayFabUserId(), UserService().FacebookName);
}

void BackendService::ChangeLevelData(Engine::Asset<Backend::AllLevelData> levels) {
  content.levels = std::move(levels);
  // Seeds are set on the level objects themselves, so a new set of levels needs them again.
  ApplySeedsFromUserData();
}

BackendService::Level BackendService::GetCurrentLevelData() const {
  // With a count of 0, the upper limit below would be -1, and std::clamp is undefined if that is
  // less than the lower limit.
  if (!content.levels || content.levels->Count() == 0) return {};
  // A player who has passed the end stays on the last level: with 50 levels, a CurrentLevel of 50
  // gives index 49.
  return content.levels->At(std::clamp(UserService().CurrentLevel, 0, content.levels->Count() - 1));
}

BackendService::Level BackendService::GetEventLevel(int levelId,
                                                    const Backend::AllLevelData* eventLevelData) const {
  // The event's own level wins over a regular level with the same id.
  if (Level level = eventLevelData ? eventLevelData->Find(levelId) : nullptr) return level;
  return content.levels ? content.levels->Find(levelId) : nullptr;
}

/// `ShowAtLevel` counts from 1, `levelIndex` from 0.
BackendService::Level BackendService::GetBossLevelData(int levelIndex) const {
  if (!content.bossLevels) return {};
  // The first match wins: `levelIndex` 9 finds the boss whose `ShowAtLevel` is 10.
  for (const auto& boss : content.bossLevels->BossLevelList)
    if (boss.ShowAtLevel == levelIndex + 1) return boss.BossLevelFile;
  return {};
}

// The span doesn't own the islands, so don't keep it after `content` is replaced.
std::span<const Engine::Asset<Metagame::IslandData>> BackendService::GetIslandData() const {
  if (!content.islands) return {};
  return content.islands->islands;
}

Metagame::IslandData* BackendService::GetIslandData(int islandIndex) const {
  const auto islands = GetIslandData();
  return islandIndex >= 0 && islandIndex < std::ssize(islands)
             ? islands[static_cast<std::size_t>(islandIndex)].Get()
             : nullptr;
}

Metagame::IslandData* BackendService::GetCurrentIslandData() const {
  return GetIslandData(UserService().CurrentIsland);
}

Metagame::IslandData* BackendService::GetRandomInhabitedIsland() const {
  std::vector<Metagame::IslandData*> inhabited;
  for (const auto& island : GetIslandData())
    if (!island->AssociatedPetIDs().empty()) inhabited.push_back(island.Get());
  // Use Random::Visuals, as Random::Gameplay is for choices that affect play. Int excludes its upper limit.
  if (!inhabited.empty())
    return inhabited[static_cast<std::size_t>(
        Engine::Random::Visuals().Int(0, static_cast<int>(inhabited.size())))];
  constexpr const char* message = "GetRandomInhabitedIsland didn't find any pets!";
  Platform::ReportCrash(message, message);
  // Null if no islands are loaded, so callers must check the result.
  return GetIslandData(0);
}

/// The level server sends seeds for the random choices in each level. The stored seeds must also include the
/// levels that the player reaches next.
bool BackendService::NeedMoreSeeds() const {
  const Backend::UserService& user = UserService();
  if (!user.LevelSeedsList || user.LevelSeedsList->Levels.empty()) return true;
  // `seedUpdateDelay` counts hours: a delay of 24 makes seeds outdated after 86400 seconds.
  const std::int64_t oldestValidUpdate =
      Vexo::DateUtilities::GetCurrentTimestamp() - Settings().seedUpdateDelay * secondsOfAnHour;
  if (user.LastSeedUpdate < oldestValidUpdate) return true;
  // With 50 levels, a CurrentLevel of 46 still has index 49 ahead of it, but 47 has none.
  const bool hasLevelAhead =
      content.levels && user.CurrentLevel < content.levels->Count() - levelsAheadWithSeeds;
  if (!hasLevelAhead) return false;  // the game has no level that far ahead
  const int levelId = content.levels->At(std::max(user.CurrentLevel, 0) + levelsAheadWithSeeds)->LevelId();
  // Checks just this one level, by its id rather than its index.
  return std::ranges::count(user.LevelSeedsList->Levels, levelId, &LevelSeedsVO::level) == 0;
}

void BackendService::FetchSeeds() {
  // NeedMoreSeeds can return true without any levels, so they are checked here first.
  if (!content.levels || !IsOnline() || !NeedMoreSeeds()) return;
  auto download = std::make_shared<LevelSeedUpdateAction>();
  download->SetLevels(UserService().CurrentLevel, Settings().levelsToUpdateSeeds);
  download->Execute();
}

void BackendService::ApplySeedsFromUserData() {
  if (!content.levels || !UserService().LevelSeedsList) return;
  // Skips entries whose level isn't in the content. If two entries name the same level, the later
  // one is applied last.
  for (const LevelSeedsVO& entry : UserService().LevelSeedsList->Levels)
    if (const Level level = content.levels->Find(entry.level)) level->SetSeeds(entry.level, entry.seeds);
}

}  // namespace QIV::Backend
