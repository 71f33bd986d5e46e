// A small level with the game's own bubbles, played shot by shot without a window:
//
//   PlayedLevel level("def W Wheel Wheel r=1", R"(
//     1 1 2 2 3 3 4 4 1 1 2
//      . . . . W . . . . .
//     . . . . 3 . . . . . .)");
//   level.ShootColourTo(2, {5, 2});     // a blue bubble, into column 5 of row 2
//   EXPECT_EQ(level.DrawRack(), Rows(R"(
//     …)"));
#pragma once
#include <gtest/gtest.h>

#include <sstream>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "game/app/robot_game.h"
#include "game/core/service_locator.h"
#include "game/debug/rack_drawing.h"
#include "game/debug/robot_player.h"

namespace QIV::Gameplay {

/// Returns a drawn rack in the form of PlayedLevel::DrawRack, without indent, empty lines and empty last
/// rows.
inline std::string Rows(std::string_view drawing) {
  std::string rows, line;
  std::istringstream text{std::string(drawing)};
  std::size_t end = 0;
  while (std::getline(text, line)) {
    line.erase(0, line.find_first_not_of(' '));
    if (line.empty()) continue;
    rows += line + '\n';
    if (line.find_first_not_of(". ") != line.npos) end = rows.size();
  }
  return rows.substr(0, end);
}

/// Writes down each call of the level in `calls`, as in "began offer lost ".
struct HostForTests : RobotHost {
  LevelSetup LevelToPlay(GameplayMode mode) override {
    LevelSetup next = tuning;
    if (!next.level) next.level = RobotHost::LevelToPlay(mode).level;
    return next;
  }
  void LevelBegan(const LevelStart& start) override {
    RobotHost::LevelBegan(start);
    calls += start.restart ? "restarted " : "began ";
  }
  int GrantedInGamePlus(ItemType) const override { return grantedInGamePlus; }
  void OfferContinue(const ContinueOffer& offer) override {
    calls += offer.cheated ? "cheated " : "offer ";
    if (declines) RobotHost::OfferContinue(offer);
  }
  void LevelEnded(const LevelReport& report) override {
    calls += report.won ? "won " : "lost ";
    if (OnReport) OnReport(report);
  }
  void GrantWin(const LevelResult& result) override {
    calls += "granted ";
    grantedScore = result.finalScore;
  }
  Vexo::UIContainer* ShowResult(const LevelResult& result) override {
    calls += "result ";
    finalScore = result.finalScore;
    return nullptr;
  }

  LevelSetup tuning;  // for the next restart
  int grantedInGamePlus = 0;
  bool declines = true;  // if false, the test answers the offer
  std::function<void(const LevelReport&)> OnReport;
  std::string calls;
  int grantedScore = 0, finalScore = 0;
};

/// Errors in the log fail the test.
class PlayedLevel : public Engine::Tracked {
 public:
  struct Place {
    int column, row;
  };
  /// `statements` are those of a level file; without a goal, the level asks for an empty top row. Colours are
  /// Red (1), Blue (2), Green (3) and Yellow (4), the seed is always the same. Files in `content` replace the
  /// game's own.
  PlayedLevel(const std::string& statements, const std::string& rack,
              const std::map<std::string, std::string>& content = {})
      : service(Open(content)) {
    Engine::Log::OnLine().Add(Engine::Listen<&PlayedLevel::Logged>(this));
    Start(statements, rack);
  }
  /// Starts another level.
  void Start(const std::string& statements, const std::string& rack) {
    ReadLetters(statements);
    const std::string goal = statements.starts_with("level ") ? "" : "level 1 clear 11\n";
    auto data = LevelData::Read(
        goal + "colors Red Blue Green Yellow\nshots 100\nseeds 1\n" + statements + "\nrack\n" + rack, "test");
    service.StartLevel({data.release()});
    PlayUntilReady();
  }

  /// Returns the rack as it is drawn in a level: "." is an empty field, a digit a plain bubble of this
  /// colour, and a letter the kind of bubble that the level defines with it. Kinds without a letter show
  /// their name, kinds with several letters the first. "+" is a field that is covered by a larger bubble.
  std::string DrawRack() {
    std::string rack;
    std::istringstream rows(Debug::DrawRack(service));
    for (std::string row; std::getline(rows, row); rack += '\n') {
      std::istringstream fields(row);
      for (std::string field; fields >> field;)
        rack += (rack.empty() || rack.back() == '\n' ? "" : " ") + NameOf(field);
    }
    return rack;
  }
  /// Returns how many effects of this kind play.
  int CountEffects(SpecialPFX kind) const {
    const auto* pool = service.BubblePool().Object().Child(Engine::NamesOf<SpecialPFX>::Name(kind));
    return pool->Get<ParticlePool>()->ActiveItemCount();
  }
  RackHexField& Field(int column, int row) const { return *service.Rack().Item(column, row); }

  /// Shoots a bubble of this colour so that it settles at `to`, after bounces if need be. Plays the turn.
  void ShootColourTo(int colour, Place to) { ShootColourAtAngle(colour, AngleTo(to)); }
  /// The same with a special bubble, which is loaded as power-ups are.
  void ShootSpecialTo(BubbleType type, Place to) {
    LoadSpecial(type);
    ShootAtAngle(AngleTo(to));
  }
  void LoadSpecial(BubbleType type, SpecialBubbleOptions options = {.allowSwapping = true, .addSlot = true}) {
    const Engine::Vec3 from = service.LauncherOfLevel().GetTransform().Position();
    special = BubbleData(type);
    service.LauncherOfLevel().SpecialBubbleOverride(service.BubblePool().GetBubble(&special, from).bubble,
                                                    options);
    PlayUntilReady();
  }
  /// `degrees` count clockwise from straight up.
  void ShootColourAtAngle(int colour, float degrees) {
    const auto type = static_cast<BubbleType>(colour);
    ILaunchableBubble* bubble = service.LauncherOfLevel().ActiveBubble();
    ASSERT_TRUE(bubble) << "there is no bubble in the launcher";
    dynamic_cast<IColoredBubble&>(*bubble).SwitchColor(service.ColorTypeConverter().Convert(type), type);
    ShootAtAngle(degrees);
  }
  /// Shoots whatever is on the launcher.
  void ShootAtAngle(float degrees) {
    player.Shoot(degrees);
    PlayUntilReady();
  }
  /// Shoots in a colour and direction that depend on `number`, to play many different shots.
  void ShootSomewhere(int number) {
    ShootColourAtAngle(1 + number % 4, static_cast<float>(number * 37 % 80 - 40));
  }
  /// Call this after the test has removed or added bubbles itself: drops loose bubbles, lets special bubbles
  /// act as after a shot, and plays until the next shot is possible.
  void EndTurnWithoutShot() {
    service.Rack().EndTurnAfterSacrifice();
    PlayUntilReady();
  }
  /// The next functions play a finger that goes down, moves, and is lifted, which shoots.
  void AimAtAngle(float degrees) {
    world.Play(0.1);  // the aim forgets earlier directions
    hand.Press(FingerAt(degrees));
    hand.Move(FingerAt(degrees));
  }
  void MoveAimToAngle(float degrees) {
    world.Play(0.1);
    hand.Move(FingerAt(degrees));
  }
  Debug::RobotPlayer::Shot TraceShot(float degrees) const { return player.TraceShot(degrees); }
  void LiftFingerAtAngle(float degrees) {
    hand.Lift(FingerAt(degrees));
    PlayUntilReady();
  }
  /// Plays until the launcher takes the next shot, or the level is over.
  void PlayUntilReady() {
    constexpr double patience = 30;  // seconds of game time
    for (double time = 0; time < patience; time += frame) {
      world.Step(frame);
      if (EachFrame) EachFrame();
      if (Over() || player.Ready()) return;
    }
    ADD_FAILURE() << "the turn doesn't end; still waiting for: " << service.Rack().DescribeWaits() << "\n"
                  << DrawRack();
  }
  bool Over() const { return service.State() != GameplayService::States::Playing; }
  GameplayService& Service() const { return service; }

  HostForTests host;  // outlasts the world, whose end grants a won level
  Engine::TestWorld world;
  std::function<void()> EachFrame;  // to watch a turn
  double frame = 1 / 60.;           // seconds

 private:
  GameplayService& Open(const std::map<std::string, std::string>& content) {
    Engine::OpenContent();
    if (!content.empty()) Engine::Assets::AddText(content);
    return OpenGameFor(hand, {.host = &host});
  }
  void Logged(const Engine::LogLine& line) {
    if (line.kind != Engine::LogKind::Log) ADD_FAILURE() << line.text;
  }

  /// Remembers the letters of lines such as "def W Wheel".
  void ReadLetters(const std::string& statements) {
    letters.clear();
    std::istringstream lines(statements);
    for (std::string line; std::getline(lines, line);) {
      std::istringstream words(line);
      std::string keyword, letter, kind;
      if (words >> keyword >> letter >> kind && keyword == "def") letters.emplace(kind, letter);
    }
  }
  /// Turns "t137", as Debug::DrawRow writes a wheel, into the level's letter for wheels or into "Wheel".
  std::string NameOf(const std::string& field) const {
    if (!field.starts_with('t')) return field;
    const std::string kind(
        Engine::NamesOf<BubbleType>::Name(static_cast<BubbleType>(std::stoi(field.substr(1)))));
    const auto letter = letters.find(kind);
    return letter == letters.end() ? kind : letter->second;
  }

  Engine::Vec3 FingerAt(float degrees) const {
    return service.LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition() +
           6.f * Engine::Vec3(std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees)), 0);
  }
  float AngleTo(Place to) {
    for (float degrees = -44; degrees <= 44; degrees += 0.25f)
      if (player.TraceShot(degrees).field == &Field(to.column, to.row)) return degrees;
    ADD_FAILURE() << "no shot reaches column " << to.column << " of row " << to.row << "\n" << DrawRack();
    return 0;
  }

  std::map<std::string, std::string> letters;  // by the names of the kinds of bubbles that they stand for
  BubbleData special;
  Debug::RobotHand hand;
  GameplayService& service;
  Debug::RobotPlayer player{service, hand};
};

}  // namespace QIV::Gameplay
