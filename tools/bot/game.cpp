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

static constexpr double maxSecondsOfTurn = 30;  // seconds of game time for a turn
static constexpr float maxDeviation = 0.75f;    // degrees by which shots may randomly stray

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
  dropMistakes += other.dropMistakes;
  errors += other.errors;
  incompleteBlasts += other.incompleteBlasts;
  stuck += other.stuck;
  fractionFreedByThreeTurns += other.fractionFreedByThreeTurns;
  turnsWhenNearlyWon += other.turnsWhenNearlyWon;
  idleTurnsInARow = std::max(idleTurnsInARow, other.idleTurnsInARow);
  turns.insert(turns.end(), other.turns.begin(), other.turns.end());
  return *this;
}

double Result::MedianTurn(int minFreed, int maxFreed) const {
  std::vector<double> sorted;
  for (const Turn& turn : turns)
    if (turn.freed >= minFreed && turn.freed <= maxFreed) sorted.push_back(turn.seconds);
  std::ranges::sort(sorted);
  return sorted.empty() ? 0 : sorted[sorted.size() / 2];
}
double Result::LongestTurn() const {
  return turns.empty() ? 0 : std::ranges::max(turns, {}, &Turn::seconds).seconds;
}

Game::Game(double secondsPerFrame, const QIV::Debug::Handicap& handicap) : secondsPerFrame(secondsPerFrame) {
  level = &QIV::OpenGameFor(hand, {.host = &Engine::State::Get<NewPlayerHost>()});
  player = std::make_unique<QIV::Debug::RobotPlayer>(*level, hand, handicap);
  level->Rack().OnInitialized().RegisterListener(Engine::Listen<&Game::PlaceEventItems>(this));
}
Game::~Game() = default;

void Game::PlaceEventItems() {
  constexpr int itemsPerLevel = 5;  // as in backend/collection_events.tree
  if (LevelUseOf(level->Level()->LevelId()) == LevelUse::CollectionEvent)
    PlaceCollectibles(level->Rack(), itemsPerLevel, /*skin=*/nullptr);
}

std::vector<std::string> Game::AllLevels() {
  constexpr std::string_view folder = "Levels/";
  std::set<int> numbers;
  for (const auto& bundle : Engine::Assets::Bundles())
    for (const Engine::BundleEntry& entry : bundle->File().Entries())
      if (entry.Extension() == "level")
        numbers.insert(NumberOfLevel(std::string(entry.path.substr(folder.size()))));
  std::vector<std::string> names;
  for (int number : numbers) names.push_back(std::to_string(number));
  return names;
}

void Game::OpenLog(const std::string& file) {
  log.open(file);
  if (!log) throw std::runtime_error("can't write " + file);
}

void Game::ReadAngles(const std::string& file) {
  std::ifstream in(file);
  for (float degrees; in >> degrees;) angles.push_back(degrees);
  if (angles.empty()) throw std::runtime_error(file + " contains no angles");
}

bool Game::IsOver() const {
  return level->State() == GameplayService::States::Won || level->State() == GameplayService::States::Lost;
}

bool Game::IsNearlyWon() const {
  auto& objective = level->ObjectiveTracker();
  const int target = objective.TargetValue().Value(), left = target - objective.CurrentValue().Value();
  constexpr int lastFieldsOfTopRow = 3;
  return left <= (objective.GameMode() == GameMode::ClearTopRow ? lastFieldsOfTopRow : target / 4);
}

int Game::BubblesInRack() const {
  return static_cast<int>(std::ranges::count_if(
      level->Rack().Fields(), [](const RackHexField* field) { return field->CurrentBubble() != nullptr; }));
}

bool Game::StepUntilReadyOrOver() {
  for (secondsOfTurn = 0; secondsOfTurn < maxSecondsOfTurn; secondsOfTurn += secondsPerFrame) {
    Engine::StepFrame(secondsPerFrame);
    if (IsOver() || player->Ready()) return true;
  }
  std::fprintf(stderr, "level %d: turn %d doesn't end. The rack's state: %s\n", level->Level()->LevelId(),
               turnsPlayed, level->Rack().DescribeWaits().c_str());
  return false;
}

namespace {
/// Counts the warnings and errors in the log while it exists.
struct ErrorCounter : Engine::Tracked {
  int count = 0;
  ErrorCounter() { Engine::Log::OnLine().Add(Engine::Listen<&ErrorCounter::CountLine>(this)); }
  void CountLine(const Engine::LogLine& line) { count += line.kind != Engine::LogKind::Log; }
};

/// Not a special bubble or a power-up, which don't come from the hopper.
bool IsFromHopper(const ILaunchableBubble* bubble) {
  return bubble && !BubbleTypeExtension::IsSpecialOrPowerUp(bubble->Type());
}

/// The first bubble in the launcher that came from the hopper, or null.
const ILaunchableBubble* OldestFromHopper(const Launcher& launcher) {
  for (const auto& slot : launcher.BubbleHolder().Slots())
    if (IsFromHopper(slot.Bubble())) return slot.Bubble();
  return nullptr;
}
}  // namespace

Result Game::Play(const Engine::Asset<LevelData>& data, int levelSeed, int maxTurns) {
  Result result;
  result.games = 1;
  if (levelSeed >= 0) data->SetSeeds(data->LevelId(), std::vector{levelSeed});
  ErrorCounter errors;

  aimingErrors.Seed(++games);  // another seed for each game, but the same ones in each run
  level->StartLevel({data});
  // The two judges watch the rack, and count its mistakes in all games.
  const int wrongDropsBefore = dropJudge.WrongDrops(), incompleteBefore = blastJudge.IncompleteBlasts();
  const bool isStuck = !PlayTurns(maxTurns, result);
  result.dropMistakes += dropJudge.WrongDrops() - wrongDropsBefore;
  result.incompleteBlasts = blastJudge.IncompleteBlasts() - incompleteBefore;
  result.won = level->State() == GameplayService::States::Won;
  result.stuck = isStuck;
  result.errors = errors.count;
  return result;
}

bool Game::PlayTurns(int maxTurns, Result& result) {
  turnsPlayed = bubblesTaken = 0;
  bool isResponding = StepUntilReadyOrOver();
  if (log.is_open()) LogTurn();
  const double bubblesAtStart = std::max(1, BubblesInRack());  // not 0, as it is a divisor
  int idleTurns = 0;
  while (isResponding && !IsOver() && turnsPlayed < maxTurns) {
    if (IsNearlyWon()) ++result.turnsWhenNearlyWon;
    isResponding = PlayTurn(result);  // also counts turnsPlayed, and records the turn in thisTurn
    if (turnsPlayed <= 3) result.fractionFreedByThreeTurns += thisTurn.Freed() / bubblesAtStart;
    idleTurns = thisTurn.Freed() > 0 ? 0 : idleTurns + 1;
    result.idleTurnsInARow = std::max(result.idleTurnsInARow, idleTurns);
    const bool hasLooseBubbles = !IsOver() && !QIV::Debug::AllBubblesAreHeld(level->Rack());
    if (hasLooseBubbles) ++result.dropMistakes;  // they should have dropped
    if (log.is_open()) LogTurn();
  }
  return isResponding;
}

/// Swaps bubbles until the robot wants to make another move, and returns that move. Returns nothing if the
/// game is stuck.
std::optional<Game::Move> Game::SwapAndDecide() {
  const std::size_t slotCount = level->LauncherOfLevel().BubbleHolder().Slots().size();
  Move move = player->DecideMove();
  for (; move.kind == Move::Kind::Swap; move = player->DecideMove()) {
    player->MakeMove(move);
    ++thisTurn.swaps;
    // A robot that swaps more often than there are bubbles would never stop.
    const bool neverStops = thisTurn.swaps > static_cast<int>(slotCount);
    if (neverStops || !StepUntilReadyOrOver()) return {};
  }
  // Aim a little off at random, so that games with the same bubbles differ.
  move.shot.degrees += aimingErrors.Float(-maxDeviation, maxDeviation);
  return move;
}

/// Returns a shot at the next angle in the file that ReadAngles has read. Starts over at its end.
Game::Move Game::ShotFromFile() const {
  return {.shot = {.degrees = angles[std::size_t(turnsPlayed) % angles.size()]}};
}

/// Counts the active bubble. If an older one stays in the launcher, counts it, too: it was also taken from
/// the hopper.
void Game::CountTakenBubbles(const ILaunchableBubble* oldestBubble, Result& result) {
  const ILaunchableBubble* bubble = level->LauncherOfLevel().ActiveBubble();
  if (!IsFromHopper(bubble)) return;
  ++bubblesTaken;
  const bool olderBubbleStays = bubble != oldestBubble;
  result.hopperNeeded = bubblesTaken + (olderBubbleStays ? 1 : 0);
}

bool Game::PlayTurn(Result& result) {
  const Launcher& launcher = level->LauncherOfLevel();
  const ILaunchableBubble* oldestBubble = OldestFromHopper(launcher);  // before a swap changes the order
  if (!level->Rack().BubbleColorStillAvailable(launcher.ActiveBubble()->Type())) ++result.deadColors;
  thisTurn = {};

  const std::optional<Move> move = angles.empty() ? SwapAndDecide() : ShotFromFile();
  if (!move) return false;
  result.swaps += thisTurn.swaps;
  thisTurn.degrees = move->shot.degrees;
  thisTurn.sacrificed = move->kind == Move::Kind::Sacrifice;
  WatchForMistakes();
  RecordNextMove();
  CountTakenBubbles(oldestBubble, result);

  if (thisTurn.sacrificed)
    player->MakeMove(*move);
  else if (turnsPlayed % 5 == 4)  // tests both ways to shoot
    player->ShootLikeSlingshot(move->shot.degrees);
  else
    player->Shoot(move->shot.degrees);
  ++turnsPlayed;
  // A move that works blocks the launcher until the turn has ended.
  if (launcher.AllowInput()) {
    std::fprintf(stderr, "level %d: the move in turn %d had no effect\n", level->Level()->LevelId(),
                 turnsPlayed);
    return false;
  }
  if (thisTurn.sacrificed)
    ++result.sacrifices;
  else
    ++result.shots;
  const bool isResponding = StepUntilReadyOrOver();
  // A bubble that still has a field was only moved, for example by a turning wheel.
  for (const auto& [place, bubble] : thisTurn.otherRemovals)
    if (!bubble->ParentHexField()) thisTurn.destroyed.push_back(place);
  if (!thisTurn.sacrificed && !IsOver()) result.turns.push_back({secondsOfTurn, thisTurn.Freed()});
  return isResponding;
}

/// Counts the rack's mistakes during the next move. Called before each move, since the rack may have new
/// rows.
void Game::WatchForMistakes() {
  dropJudge.Watch(level->Rack());  // counts bubbles that drop although something holds them
  const IBubble& shot = level->LauncherOfLevel().ActiveBubble()->AsBubble();
  blastJudge.Watch(level->Rack(), &shot);  // counts explosions that miss a bubble in their radius
}

// ---- the record of a turn

/// Makes `thisTurn` record the next move: the colour of the bubble, where it lands, and which bubbles leave
/// the rack.
void Game::RecordNextMove() {
  // Most fields have the listener since an earlier move. Registering it again has no effect.
  for (RackHexField* field : level->Rack().Fields())
    field->OnBubbleWasRemoved.RegisterListener(Engine::Listen<&Game::RecordRemoval>(this));
  ILaunchableBubble* bubble = level->LauncherOfLevel().ActiveBubble();
  thisTurn.colour = level->ColorTypeConverter().Convert(bubble->Type());
  bubble->AsBubble().OnLerpedToParentHexField().RegisterListener(Engine::Listen<&Game::RecordLanding>(this));
}

void Game::RecordLanding(IBubble* bubble) {
  thisTurn.bounces = bubble->NumberOfBounces();
  if (const RackHexField* field = bubble->ParentHexField()) thisTurn.landed = {field->Column(), field->Row()};
}

/// Called when a bubble leaves its field. PlayTurn later finds out which of the `otherRemovals` were
/// destroyed.
void Game::RecordRemoval(RackHexField* field, IBubble* bubble) {
  const Place place{field->Column(), field->Row()};
  const BubbleState state = bubble->CurrentState();
  if (state == BubbleState::Dropping)
    thisTurn.dropped.push_back(place);
  else if (state == BubbleState::AboutToBeMatched || state == BubbleState::WaitForMatching)
    thisTurn.matched.push_back(place);
  else
    thisTurn.otherRemovals.emplace_back(place, bubble);
}

/// Writes one line with what happened in the turn, and with the rack after it.
void Game::LogTurn() {
  using Engine::Json;
  Json line{{"turn", turnsPlayed}};
  if (turnsPlayed > 0) {
    const auto toJson = [](const std::vector<Place>& places) {
      Json list = Json::array();
      for (auto [column, row] : places) list.push_back({column, row});
      return list;
    };
    line["colour"] = static_cast<int>(thisTurn.colour);
    line["swaps"] = thisTurn.swaps;
    line["sacrificed"] = thisTurn.sacrificed;
    line["angle"] = thisTurn.degrees;
    line["bounces"] = thisTurn.bounces;
    line["landed"] = {thisTurn.landed.first, thisTurn.landed.second};
    line["matched"] = toJson(thisTurn.matched);
    line["destroyed"] = toJson(thisTurn.destroyed);
    line["dropped"] = toJson(thisTurn.dropped);
  }
  Json rows = Json::array();
  for (int row = 0; level->Rack().Item(0, row); ++row) rows.push_back(QIV::Debug::DrawRow(*level, row));
  line["rack"] = std::move(rows);
  log << line.dump() << '\n';
}

}  // namespace Bot
