// The whole game, where the test answers the embedded services' windows.
#pragma once
#include "engine/app/app.h"
#include "engine/system/files.h"
#include "game/account_game.h"
#include "game/metagame/dialogs/settings_ui.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "platform/faults.h"
#include "platform/prompt.h"

class ServicesGame : public AccountGame {
 public:
  using Kind = Platform::Prompt::Kind;
  using AccountGame::AccountGame;

  /// Begins as a new player who has come so far that the start screen waits.
  testing::AssertionResult Begin(const std::string& profile = "player", int level = 10) {
    if (auto started = Start(profile); !started) return started;
    Play(1);
    User().CurrentLevel = level;
    User().SaveUserData();
    if (auto saved = EmptyQueue(); !saved) return saved;
    return Restart(profile);
  }
  testing::AssertionResult Restart(const std::string& profile = "player") {
    Launch(profile);
    return Ready();
  }
  /// After Launch: plays up to the start screen, with store and support running.
  testing::AssertionResult Ready() {
    Platform::Prompts::SetViewer(this);
    auto loaded = Load();
    if (!loaded) return loaded;
    QIV::ServiceLocator::GetGameService()->StartGame(/*finishInitialization=*/false);
    Platform::Prompts::SetViewer(this);
    Play(0.2);
    return loaded;
  }
  /// Plays a long time in few frames.
  void Pass(double seconds) { Play(seconds, 0.25); }

  testing::AssertionResult UntilPrompt(Kind kind) {
    return Until([kind] { return Platform::Prompts::Current() && Prompt().kind == kind; }, 10);
  }
  static const Platform::Prompt& Prompt() { return Platform::Prompts::Current()->prompt; }
  /// Answers the window that opens. With `item`, only the item of that title is picked.
  testing::AssertionResult Answer(Kind kind, const std::string& choice, std::string_view item = {}) {
    auto shown = UntilPrompt(kind);
    if (!shown) return shown << "while waiting to answer " << choice;
    Platform::Prompt::Answer answer{choice};
    for (const auto& one : Prompt().items)
      if (item.empty() ? one.picked : one.title == item) answer.picked.push_back(one.id);
    Platform::Prompts::Answer(answer);
    Step();
    return shown;
  }

  /// Connects to Facebook under the profile's own name.
  testing::AssertionResult Connect() { return ConnectAs({}); }
  /// Connects as the settings do; without a name, under the profile's.
  testing::AssertionResult ConnectAs(std::string_view name) {
    Platform::Prompts::SetViewer(this);
    QIV::ServiceLocator::GetUIService()->GetUIContainer<QIV::SettingsUI>().Show(
        *QIV::ServiceLocator::GetGameService(), false);
    if (auto tapped = Tap("SettingsUI/Connect"); !tapped) return tapped;
    auto answered = Answer(Kind::Login, "accept", name);
    Play(1);
    return answered;
  }

  /// The headline of the confirm dialog on top; empty when there is none.
  static std::string DialogHeadline() {
    auto* dialog = dynamic_cast<QIV::ConfirmUI*>(QIV::ServiceLocator::GetUIService()->GetTopUIContainer());
    if (!dialog || !dialog->InitializedOrOpen()) return {};
    return std::string(
        dialog->Object().Find("Panel/Front/Headline/Ribbon/Label")->Get<Engine::Text>()->Value());
  }
  /// Counts how often a file of the profile contains the text.
  int CountInFile(const std::string& file, std::string_view text) const {
    const std::string content = Engine::Files::Read(Folder() + '/' + file).value_or("");
    int count = 0;
    for (auto at = content.find(text); at != content.npos; at = content.find(text, at + 1)) ++count;
    return count;
  }
};
