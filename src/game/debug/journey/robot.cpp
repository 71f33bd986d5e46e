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
constexpr double longestStall = 60, secondsToReadNewView = 0.8, secondsOfATap = 0.05;
constexpr std::size_t notesKept = 30;

std::string RecordOnDisk() {
  return Engine::Files::Read(Engine::Files::DataFolder() + '/' + Backend::UserData::USER_DATA_FILE)
      .value_or("");
}
}  // namespace

Robot::Robot(std::string profile, std::int32_t seed, KnownAccounts& accounts)
    : profile(std::move(profile)), accounts(accounts), account{{}, &ofNobody} {
  random.Seed(seed);
}

bool Robot::Tap(std::string_view name) {
  aimedAt = Engine::TapTargets::Find(name);
  return aimedAt.has_value();
}

void Robot::FollowTarget() {
  constexpr float still = 4;  // pixels per frame; a pulsing button moves less
  const Engine::Vec2 before = aimedAt->pixel;
  aimedAt = aimedAt->object ? Engine::TapTargets::Of(*aimedAt->object) : std::nullopt;
  if (aimedAt && glm::distance(before, aimedAt->pixel) < still)
    Press(aimedAt->pixel, secondsOfATap, "taps " + aimedAt->path);
}

void Robot::Press(Engine::Vec2 pixel, double seconds, std::string_view what) {
  Note(what);
  ++presses;
  Engine::Input::Take({InputKind::TouchDown, 0, pixel});
  fingerDown = pixel;
  aimedAt.reset();
  busyFor = std::max(seconds, shortestPress);
}

void Robot::PressBackKey() {
  Note("presses the back key");
  ++presses;
  for (const InputKind kind : {InputKind::KeyDown, InputKind::KeyUp})
    Engine::Input::Take({kind, static_cast<int>(Engine::Key::Escape)});
  Rest();
}

void Robot::Type(std::string_view text) {
  Note("types " + std::string(text));
  Engine::Input::TakeTyped(text);
  Rest();
}

void Robot::GoAway(double seconds, const std::function<void()>& meanwhile) {
  Note("goes away for " + std::to_string(std::lround(seconds)) + " s");
  Engine::Input::LetGo();
  fingerDown.reset();
  Engine::App::SetPaused(true);
  if (meanwhile) meanwhile();
  Engine::Clock::Skip(seconds);
  Engine::App::SetPaused(false);
  Rest();
}

void Robot::Note(std::string_view what) {
  char when[32];
  std::snprintf(when, sizeof when, "%8.2f ", time);
  notes.push_back(when + std::string(what));
  if (echo) std::fprintf(stderr, "%s%s\n", profile.c_str(), notes.back().c_str());
  if (notes.size() > notesKept) notes.pop_front();
}

std::string Robot::LastNotes() const {
  std::string text;
  for (const std::string& note : notes) text += "  " + note + '\n';
  return text;
}

void Robot::Fail(std::string what) {
  if (fault.empty()) fault = std::move(what);
}

void Robot::GameStarts(int number) {
  Note("starts the game");
  starts = number;
  for (auto& [id, known] : accounts)
    if (known.lastDevice == profile && std::exchange(known.fileBeforeNews, std::nullopt) == RecordOnDisk())
      known.lastDevice = KnownAccount::noDevice;
  // The last run may have ended while the game switched accounts. Forget what the robot saw meanwhile.
  if (account.id.empty()) ForgetAccount();
  if (!account.id.empty() && accounts[account.id].lastDevice != profile) {
    ForgetAccount();
    isBehind = true;
  }
  busyFor = stalled = 0;
  fingerDown.reset();
  aimedAt.reset();
}

void Robot::RunChecks(double seconds) {
  time += seconds;
  busyFor -= seconds;
  stalled += seconds;
  WatchView(seconds);
  WatchAccount();
  for (const Check* check : Check::All()) check->run(*this);
  if (stalled > longestStall) Fail("no progress for a minute");
}

void Robot::ForItsAccounts(const std::function<void(Memories&)>& change) {
  for (auto& [id, known] : accounts)
    if (known.lastDevice == profile) change(known.memories);
}

void Robot::ForgetAccount() {
  account = {{}, &ofNobody};
  ofNobody = {};
}

/// Updates `account` and `isBehind`.
void Robot::WatchAccount() {
  if (!Sight::GameIsLoaded() || Engine::Simulation::Killed()) return;
  const std::string id = Sight::AccountId();
  if (!account.id.empty() && id != account.id) ForgetAccount();
  if (!account.id.empty() || id.empty() || Sight::IsCovered()) return;
  KnownAccount& known = accounts[id];
  if (known.lastDevice != profile) {
    const bool wasBehind = std::exchange(isBehind, !known.lastDevice.empty() && !Sight::IsLoggedIn());
    if (isBehind) return;
    if (wasBehind) known.fileBeforeNews = RecordOnDisk();
    Note("plays the account " + id);
    known.lastDevice = profile;
  }
  isBehind = false;
  account = {id, &known.memories};
}

void Robot::WatchView(double seconds) {
  const std::string now = Sight::NameOfView();
  viewSeconds = now == view ? viewSeconds + seconds : 0;
  view = now;
  if (!view.empty() && viewSeconds >= secondsToReadNewView && knownViews.insert(view).second) newView = view;
}

void Robot::Act(bool errands) {
  if (busyFor > 0) return;
  if (fingerDown) {
    Engine::Input::Take({InputKind::TouchUp, 0, *std::exchange(fingerDown, std::nullopt)});
    return Rest();
  }
  if (aimedAt) return FollowTarget();
  if (!view.empty() && !knownViews.contains(view)) return;  // take time to look at a new view, as players do
  for (const Rule* rule : Rule::All()) {
    if (!errands && (rule->rank == Rule::Rank::Errand || rule->rank == Rule::Rank::Shot)) continue;
    if (rule->follow(*this)) return;
  }
}

bool Robot::ChecksAreSettled() {
  return Sight::GameIsLoaded() && std::ranges::all_of(Check::All(), [this](const Check* check) {
           return !check->settled || check->settled(*this);
         });
}

}  // namespace QIV::Debug
