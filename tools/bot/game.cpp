#include "bot/game.h"

#include <nlohmann/json.hpp>
#include <set>

#include "bot/level_use.h"
#include "engine/app/step_frame.h"
#include "engine/assets/bundle.h"
#include "engine/base/state.h"
#include "engine/describe/value_type.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "game/app/robot_game.h"
#include "game/debug/rack_drawing.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"
#include "game/gameplay/rack/collectibles.h"

namespace Bot {

using namespace QIV::Gameplay;

static constexpr double patience = 30;     // seconds of game time for a turn
static constexpr float trembling = 0.75f;  // degrees by which shots may randomly stray, so that games differ

/// Starts the levels as a new player meets them: the first ones have no charge bar.
class NewPlayerHost : public QIV::RobotHost, public ITutorialsInLevel {
 public:
  void LevelBegan(const LevelStart& start) override {
    RobotHost::LevelBegan(start);
    levelId = start.level->LevelId();
  }
  ITutorialsInLevel* Tutorials() const override { return const_cast<NewPlayerHost*>(this); }

  bool ChargeBarIsKnown() const override { return levelId >= firstLevelWithChargeBar; }
  bool BlocksTouches() const override { return false; }
  bool IsAnimatedStepInProgress() const override { return false; }
  bool MayQuitLevel() const override { return true; }
  bool ContextualStepsAreQueued() const override { return false; }
  bool ObjectiveBannerIsKnown() const override { return true; }
  bool SwappingIsHeldBack() const override { return false; }
  void RackScrolledIn() override {}
  void ExplainFullChargeBar() override {}
  void TriggerStep(QIV::FTUE::FTUEStep) override {}

 private:
  static constexpr int firstLevelWithChargeBar = 4;  // as in tutorial/Script.tree
  int levelId = 0;
};

Result& Result::operator+=(const Result& other) {
  games += other.games;
  won += other.won;
  shots += other.shots;
  swaps += other.swaps;
  sacrifices += other.sacrifices;
  hopperNeeded += other.hopperNeeded;
  deadColors += other.deadColors;
  disagreements += other.disagreements;
  errors += other.errors;
  incompleteBlasts += other.incompleteBlasts;
  stuck += other.stuck;
  goneEarly += other.goneEarly;
  endings += other.endings;
  longestIdle = std::max(longestIdle, other.longestIdle);
  turns.insert(turns.end(), other.turns.begin(), other.turns.end());
  return *this;
}

double Result::MedianTurn(int leastFreed, int mostFreed) const {
  std::vector<double> sorted;
  for (const Turn& turn : turns)
    if (turn.freed >= leastFreed && turn.freed <= mostFreed) sorted.push_back(turn.seconds);
  std::ranges::sort(sorted);
  return sorted.empty() ? 0 : sorted[sorted.size() / 2];
}
double Result::LongestTurn() const {
  return turns.empty() ? 0 : std::ranges::max(turns, {}, &Turn::seconds).seconds;
}

Game::Game(double frame, const QIV::Debug::Handicap& handicap) : frame(frame) {
  level = &QIV::OpenGameFor(hand, {.host = &Engine::State::Part<NewPlayerHost>()});
  player = std::make_unique<QIV::Debug::RobotPlayer>(*level, hand, handicap);
  level->Rack().OnInitialized().RegisterListener(Engine::Listen<&Game::RackWasBuilt>(this));
}
Game::~Game() = default;

void Game::RackWasBuilt() {
  constexpr int itemsPerLevel = 5;  // as in backend/collection_events.tree
  if (UseOf(level->Level()->LevelId()) == Use::CollectionEvent)
    PlaceCollectibles(level->Rack(), itemsPerLevel, /*skin=*/nullptr);
}

std::vector<std::string> Game::AllLevels() {
  std::set<int> numbers;
  for (const auto& bundle : Engine::Assets::Bundles())
    for (const Engine::BundleEntry& entry : bundle->File().Entries())
      if (entry.Extension() == "level") numbers.insert(NumberOfLevel(std::string(entry.path.substr(7))));
  std::vector<std::string> names;
  for (int number : numbers) names.push_back(std::to_string(number));
  return names;
}

void Game::WriteTo(const std::string& file) {
  log.open(file);
  if (!log) throw std::runtime_error("can't write " + file);
}

void Game::PlayAngles(const std::string& file) {
  std::ifstream in(file);
  for (float degrees; in >> degrees;) angles.push_back(degrees);
  if (angles.empty()) throw std::runtime_error(file + " contains no angles");
}

bool Game::Over() const {
  return level->State() == GameplayService::States::Won || level->State() == GameplayService::States::Lost;
}

bool Game::EndingBegins() const {
  auto& goals = level->ObjectiveTracker();
  const int all = goals.TargetValue().Value(), left = all - goals.CurrentValue().Value();
  return left <= (goals.GameMode() == GameMode::ClearTopRow ? 3 : all / 4);
}

int Game::BubblesInRack() const {
  return static_cast<int>(std::ranges::count_if(
      level->Rack().Fields(), [](const RackHexField* field) { return field->CurrentBubble() != nullptr; }));
}

bool Game::StepUntilReadyOrOver() {
  for (turnTime = 0; turnTime < patience; turnTime += frame) {
    Engine::StepFrame(frame);
    if (Over() || player->Ready()) return true;
  }
  std::fprintf(stderr, "level %d: turn %d doesn't end. The rack's state: %s\n", level->Level()->LevelId(),
               turn, level->Rack().DescribeWaits().c_str());
  return false;
}

Result Game::Play(const Engine::Asset<LevelData>& data, int seed, int mostTurns) {
  Result result;
  result.games = 1;
  if (seed >= 0) data->SetSeeds(data->LevelId(), std::vector{seed});
  struct Errors : Tracked {
    int count = 0;
    void Line(const Engine::LogLine& line) { count += line.kind != Engine::LogKind::Log; }
  } errors;
  Engine::Log::OnLine().Add(Engine::Listen<&Errors::Line>(&errors));

  tremble.Seed(++games);
  level->StartLevel({data});
  turn = bubblesUsed = 0;
  const int wrongDropsBefore = dropJudge.WrongDrops(), incompleteBefore = blastJudge.IncompleteBlasts();
  bool goesOn = StepUntilReadyOrOver();
  if (log.is_open()) LogTurn();
  const double drawn = std::max(1, BubblesInRack());
  int idle = 0;
  while (goesOn && !Over() && turn < mostTurns) {
    result.endings += EndingBegins();
    goesOn = PlayTurn(result);
    if (turn <= 3) result.goneEarly += happened.Freed() / drawn;
    idle = happened.Freed() > 0 ? 0 : idle + 1;
    result.longestIdle = std::max(result.longestIdle, idle);
    result.disagreements += !Over() && !QIV::Debug::AllBubblesAreHeld(level->Rack());
    if (log.is_open()) LogTurn();
  }
  result.disagreements += dropJudge.WrongDrops() - wrongDropsBefore;
  result.incompleteBlasts = blastJudge.IncompleteBlasts() - incompleteBefore;
  result.won = level->State() == GameplayService::States::Won;
  result.stuck = !goesOn;
  result.errors = errors.count;
  return result;
}

bool Game::PlayTurn(Result& result) {
  using Move = QIV::Debug::RobotPlayer::Move;
  const Launcher& launcher = level->LauncherOfLevel();
  const auto isFromHopper = [](const ILaunchableBubble* bubble) {
    return bubble && !BubbleTypeExtension::IsSpecialOrPowerUp(bubble->Type());
  };
  const auto slots = launcher.BubbleHolder().Slots();
  const auto oldestSlot =
      std::ranges::find_if(slots, [&](auto& slot) { return isFromHopper(slot.Bubble()); });
  const ILaunchableBubble* oldest = oldestSlot == slots.end() ? nullptr : oldestSlot->Bubble();
  result.deadColors += !level->Rack().BubbleColorStillAvailable(launcher.ActiveBubble()->Type());
  happened = {};

  Move move;
  if (angles.empty()) {
    while ((move = player->Decide()).kind == Move::Kind::Swap) {
      player->Make(move);
      if (++happened.swaps > static_cast<int>(slots.size()) || !StepUntilReadyOrOver()) return false;
    }
    move.shot.degrees += tremble.Float(-trembling, trembling);
  } else {
    move.shot.degrees = angles[std::size_t(turn) % angles.size()];
  }
  result.swaps += happened.swaps;
  happened.degrees = move.shot.degrees;
  happened.sacrificed = move.kind == Move::Kind::Sacrifice;
  WatchTurn();
  // Count the active bubble. If an older one stays in the launcher, count it, too: it was also taken from the
  // hopper.
  if (const ILaunchableBubble* bubble = launcher.ActiveBubble(); isFromHopper(bubble))
    result.hopperNeeded = ++bubblesUsed + (bubble != oldest);

  if (happened.sacrificed)
    player->Make(move);
  else
    player->Shoot(move.shot.degrees, /*fromBelow=*/turn % 5 == 4);
  ++turn;
  if (launcher.AllowInput()) {
    std::fprintf(stderr, "level %d: the move in turn %d had no effect\n", level->Level()->LevelId(), turn);
    return false;
  }
  ++(happened.sacrificed ? result.sacrifices : result.shots);
  const bool goesOn = StepUntilReadyOrOver();
  // A bubble that still has a field was only moved, for example by a turning wheel.
  for (const auto& [place, taken] : happened.takenOut)
    if (!taken->ParentHexField()) happened.destroyed.push_back(place);
  if (!happened.sacrificed && !Over()) result.turns.push_back({turnTime, happened.Freed()});
  return goesOn;
}

// ---- the log

void Game::WatchTurn() {
  dropJudge.Watch(level->Rack());
  blastJudge.Watch(level->Rack(), &level->LauncherOfLevel().ActiveBubble()->AsBubble());
  for (RackHexField* field : level->Rack().Fields())
    field->OnBubbleWasRemoved.RegisterListener(Engine::Listen<&Game::BubbleGone>(this));
  ILaunchableBubble* bubble = level->LauncherOfLevel().ActiveBubble();
  happened.colour = level->ColorTypeConverter().Convert(bubble->Type());
  bubble->AsBubble().OnLerpedToParentHexField().RegisterListener(Engine::Listen<&Game::ShotLanded>(this));
}

void Game::ShotLanded(IBubble* bubble) {
  happened.bounces = bubble->NumberOfBounces();
  if (const RackHexField* field = bubble->ParentHexField()) happened.landed = {field->Column(), field->Row()};
}

void Game::BubbleGone(RackHexField* field, IBubble* bubble) {
  const Place place{field->Column(), field->Row()};
  const BubbleState state = bubble->CurrentState();
  if (state == BubbleState::Dropping)
    happened.dropped.push_back(place);
  else if (state == BubbleState::AboutToBeMatched || state == BubbleState::WaitForMatching)
    happened.matched.push_back(place);
  else
    happened.takenOut.emplace_back(place, bubble);
}

void Game::LogTurn() {
  using Engine::Json;
  Json line{{"turn", turn}};
  if (turn > 0) {
    const auto fields = [](const std::vector<Place>& from) {
      Json list = Json::array();
      for (auto [column, row] : from) list.push_back({column, row});
      return list;
    };
    line["colour"] = static_cast<int>(happened.colour);
    line["swaps"] = happened.swaps;
    line["sacrificed"] = happened.sacrificed;
    line["angle"] = happened.degrees;
    line["bounces"] = happened.bounces;
    line["landed"] = {happened.landed.first, happened.landed.second};
    line["matched"] = fields(happened.matched);
    line["destroyed"] = fields(happened.destroyed);
    line["dropped"] = fields(happened.dropped);
  }
  Json rows = Json::array();
  for (int row = 0; level->Rack().Item(0, row); ++row) rows.push_back(QIV::Debug::DrawRow(*level, row));
  line["rack"] = std::move(rows);
  log << line.dump() << '\n';
}

}  // namespace Bot
