// A window for an embedded service. The service provides its contents, and game/overlays/ shows it.
//
//   Prompts::Post(this,
//                 {.kind = Prompt::Kind::Purchase, .title = name, .detail = price,
//                  .choices = {{"buy"}, {"cancel"}}, .defaultChoice = "buy", .backChoice = "cancel"},
//                 [this](const Prompt::Answer& answer) { … });
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/base/tracked.h"

namespace Platform {

struct Prompt {
  /// Each kind has a window of its own, which uses the fields listed here.
  enum class Kind {
    Purchase,  // uses `picture`, `title` (the product), `detail` (its price)
    Ad,        // uses `seconds` (its length), `detail` (which ad it is; only in debug builds)
    Login,     // uses `items` (the people to log in as)
    Request,   // uses `title`, `text` (the message), `items` (the friends to choose from)
    Help,      // uses `items` (questions as titles, answers as texts)
    Chat,      // uses `items` (messages), `detail` (facts about the player), `hasField` (for a new message)
    Share,     // uses `title`, `text`, `picture`
    Notice,    // uses `title`, `text`
  };
  enum class Pick { None, One, Many };

  struct Item {
    std::string id{}, title{}, text{};  // title and text are shown untranslated
    std::string picture{};
    bool picked = false;        // whether the item is picked when the window opens
    bool isFromPlayer = false;  // a chat message that the player has written
  };
  /// A button, labelled with the term "Prompt/" + name. The first one is the prominent one.
  struct Choice {
    std::string name;
    bool closes = true;  // if false, the window stays open, and the player can choose again
  };
  struct Answer {
    std::string choice;
    std::vector<std::string> picked{};  // ids of items
    std::string text{};                 // typed into the field
  };

  Kind kind = Kind::Purchase;
  std::string title{}, text{}, detail{};  // shown untranslated
  std::string picture{};  // path of a sprite in the game's content, or absolute path of an image file
  std::vector<Item> items{};
  Pick pick = Pick::None;
  bool hasField = false;  // for a line of text
  std::vector<Choice> choices{};
  /// The answer when `seconds` are over, or when there is no viewer. It needn't be one of the `choices`. The
  /// window always closes after this answer.
  std::string defaultChoice{};
  /// The answer when the player presses the back key or the close button. If this text is empty, the back key
  /// does nothing, and there is no close button.
  std::string backChoice{};
  double seconds = 0;  // 0: as long as the player likes
};

/// The open prompts. They are shown one at a time, the oldest first. Main thread only.
class Prompts {
 public:
  using Id = int;  // never 0
  using OnAnswer = std::function<void(const Prompt::Answer&)>;

  /// Asks the player. Calls `onAnswer` in a later frame, unless `asker` no longer exists. Some choices leave
  /// the window open, so the player can answer again.
  static Id Post(Engine::Tracked* asker, Prompt prompt, OnAnswer onAnswer);
  /// Replaces the contents of an open prompt, for example when a chat message arrives.
  static void Update(Id id, Prompt prompt);
  /// Closes the prompt without an answer.
  static void Withdraw(Id id);
  static bool IsOpen(Id id);

  // For the viewer, which shows the prompts to the player, or for a test that answers them without a viewer:
  struct Shown {
    Id id;
    int revision;  // grows with each Update
    Prompt prompt;
  };
  /// `viewer` is the object that shows prompts to the player. It must answer each prompt. If the player
  /// hasn't chosen when the prompt's `seconds` are over, the answer must be `defaultChoice`. Without a
  /// viewer, all prompts get this answer automatically.
  static void SetViewer(Engine::Tracked* viewer);
  /// Null when no prompt is open. Valid until another function here is called.
  static const Shown* Current();
  static void Answer(Prompt::Answer answer);
  /// Answers with this choice, and with the items whose `picked` is true.
  static void Choose(std::string choice);
};

}  // namespace Platform
