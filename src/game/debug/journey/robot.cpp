#include "game/debug/journey/robot.h"

#include <cstdio>

#include "engine/app/app.h"
#include "engine/app/tap_targets.h"
#include "engine/system/clock.h"
#include "engine/system/files.h"
#include "engine/system/simulation.h"
#include "game/debug/journey/rule.h"
#include "game/player/records/user_data.h"

namespace QIV::Debug {

namespace {
using InputKind = Engine::InputEvent::Kind;
constexpr double maxSecondsWithoutProgress = 60, secondsToReadNewView = 0.8, tapSeconds = 0.05;
constexpr std::size_t maxNotes = 30;

std::string ReadSaveFile() {
  return Engine::Files::Read(Engine::Files::DataFolder() + '/' + Backend::UserData::USER_DATA_FILE)
      .value_or("");
}
}  // namespace

Robot::Robot(std::string profile, std::int32_t seed, KnownAccounts& accounts)
    : profile(std::move(profile)), accounts(accounts), account{{}, &memoriesWithoutAccount} {
  random.Seed(seed);
}

bool Robot::Tap(std::string_view name) {
  target = Engine::TapTargets::Find(name);
  return target.has_value();
}

void Robot::TapTargetWhenStill() {
  constexpr float maxMovement = 4;  // pixels per frame; a pulsing button moves less
  const Engine::Vec2 pixelBefore = target->pixel;
  target = target->object ? Engine::TapTargets::FromObject(*target->object) : std::nullopt;
  if (target && glm::distance(pixelBefore, target->pixel) < maxMovement)
    Press(target->pixel, tapSeconds, "taps " + target->path);
}

void Robot::Press(Engine::Vec2 pixel, double seconds, std::string_view what) {
  Note(what);
  ++pressCount;
  Engine::Input::Take({InputKind::TouchDown, 0, pixel});
  fingerDown = pixel;
  target.reset();                                      // the robot no longer waits to tap it
  busySecondsLeft = std::max(seconds, shortestPress);  // after that, Act lifts the finger
}

void Robot::PressBackKey() {
  Note("presses the back key");
  ++pressCount;
  for (const InputKind kind : {InputKind::KeyDown, InputKind::KeyUp})
    Engine::Input::Take({kind, static_cast<int>(Engine::Key::Escape)});
  DelayNextAction();
}

void Robot::Type(std::string_view text) {
  Note("types " + std::string(text));
  Engine::Input::TakeTyped(text);
  DelayNextAction();
}

void Robot::PauseGameFor(double seconds, const std::function<void()>& meanwhile) {
  Note("goes away for " + std::to_string(std::lround(seconds)) + " s");
  Engine::Input::ReleaseAll();
  fingerDown.reset();
  Engine::App::SetPaused(true);
  if (meanwhile) meanwhile();
  Engine::Clock::Skip(seconds);
  Engine::App::SetPaused(false);
  DelayNextAction();
}

void Robot::Note(std::string_view what) {
  char when[32];
  std::snprintf(when, sizeof when, "%8.2f ", playTime);
  notes.push_back(when + std::string(what));
  if (printsNotes) std::fprintf(stderr, "%s%s\n", profile.c_str(), notes.back().c_str());
  if (notes.size() > maxNotes) notes.pop_front();
}

std::string Robot::LastNotes() const {
  std::string text;
  for (const std::string& note : notes) text += "  " + note + '\n';
  return text;
}

void Robot::Fail(std::string what) {
  if (fault.empty()) fault = std::move(what);
}

/// Called when the game starts. The last run may have loaded progress from another device, and then ended
/// before it could save that progress. Then only the backend has it, and the game must load it again.
void Robot::NoticeUnsavedProgress() {
  for (auto& [id, knownAccount] : accounts) {
    const bool hasLoadedProgress = HasLatestProgress(knownAccount) && knownAccount.saveFileWhenLoaded;
    if (!hasLoadedProgress) continue;
    // If the save file is still the same as when the game loaded the progress, that wasn't saved.
    const bool hasSavedProgress = ReadSaveFile() != *knownAccount.saveFileWhenLoaded;
    if (!hasSavedProgress) knownAccount.deviceWithLatestProgress = KnownAccount::onlyBackend;
    knownAccount.saveFileWhenLoaded.reset();
  }
}

/// Called when the game starts. If this device lacks the latest progress of the robot's account, the account
/// only counts again when the game has loaded that progress: see UpdateAccount.
void Robot::LeaveOutdatedAccount() {
  if (account.id.empty() || HasLatestProgress(accounts[account.id])) return;
  hasOutdatedProgress = true;
  LeaveAccount();
}

void Robot::PrepareForStart(int number) {
  Note("starts the game");
  startNumber = number;
  memoriesWithoutAccount = {};  // the last run may have ended while the game switched accounts
  NoticeUnsavedProgress();
  LeaveOutdatedAccount();
  busySecondsLeft = secondsWithoutProgress = 0;
  fingerDown.reset();
  target.reset();
}

void Robot::RunChecks(double seconds) {
  playTime += seconds;
  busySecondsLeft -= seconds;
  secondsWithoutProgress += seconds;
  UpdateView(seconds);
  UpdateAccount();
  for (const Check* check : Check::All()) check->run(*this);
  if (secondsWithoutProgress > maxSecondsWithoutProgress) Fail("no progress for a minute");
}

void Robot::ForEachOwnAccount(const std::function<void(Memories&)>& change) {
  for (auto& [id, knownAccount] : accounts)
    if (knownAccount.deviceWithLatestProgress == profile) change(knownAccount.memories);
}

void Robot::LeaveAccount() {
  account = {{}, &memoriesWithoutAccount};
  memoriesWithoutAccount = {};
}

/// Notices when the game switches accounts.
void Robot::UpdateAccount() {
  if (!Sight::GameIsLoaded() || Engine::Simulation::Killed()) return;
  const std::string id = Sight::AccountId();
  if (id == account.id) return;
  if (!account.id.empty()) LeaveAccount();
  // A new account only counts when no loading screen or spinner covers the game any more.
  if (!id.empty() && !Sight::IsCovered()) BeginAccount(id);
}

/// Sets `account`. But if the account was last played on another device, first waits until the game has
/// logged in, and so has loaded that progress. Until then, this is called in every frame.
void Robot::BeginAccount(const std::string& id) {
  KnownAccount& knownAccount = accounts[id];
  const bool isNewAccount = knownAccount.deviceWithLatestProgress.empty();
  const bool mustLoadProgress = !isNewAccount && !HasLatestProgress(knownAccount) && !Sight::IsLoggedIn();
  if (mustLoadProgress) {
    hasOutdatedProgress = true;
    return;
  }
  if (!HasLatestProgress(knownAccount)) MoveToThisDevice(id, knownAccount);
  hasOutdatedProgress = false;
  account = {id, &knownAccount.memories};
}

/// Remembers that from now on, this device has the account's latest progress.
void Robot::MoveToThisDevice(const std::string& id, KnownAccount& knownAccount) {
  Note("plays the account " + id);
  knownAccount.deviceWithLatestProgress = profile;
  // The game may not have saved the loaded progress yet. NoticeUnsavedProgress checks this at the next start.
  const bool hasJustLoadedProgress = hasOutdatedProgress;
  if (hasJustLoadedProgress) knownAccount.saveFileWhenLoaded = ReadSaveFile();
}

/// Remembers the view that the robot sees. A new view becomes known when the robot has looked at it for a
/// moment.
void Robot::UpdateView(double seconds) {
  const std::string currentView = Sight::NameOfView();
  secondsInView = currentView == view ? secondsInView + seconds : 0;
  view = currentView;
  if (view.empty() || secondsInView < secondsToReadNewView) return;
  const bool isNew = knownViews.insert(view).second;
  if (isNew) newView = view;
}

void Robot::Act(bool errands) {
  if (busySecondsLeft > 0) return;
  if (fingerDown) {  // the press has lasted long enough, so lift the finger
    const Engine::Vec2 pixel = *fingerDown;
    fingerDown.reset();
    Engine::Input::Take({InputKind::TouchUp, 0, pixel});
    return DelayNextAction();
  }
  if (target) return TapTargetWhenStill();
  if (!view.empty() && !knownViews.contains(view)) return;  // take time to look at a new view, as players do
  for (const Rule* rule : Rule::All()) {
    if (!errands && (rule->rank == Rule::Rank::Errand || rule->rank == Rule::Rank::Shot)) continue;
    if (rule->follow(*this)) return;
  }
}

bool Robot::AreChecksSettled() {
  return Sight::GameIsLoaded() && std::ranges::all_of(Check::All(), [this](const Check* check) {
           return !check->settled || check->settled(*this);
         });
}

}  // namespace QIV::Debug
