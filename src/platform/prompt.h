// A window that an embedded service needs. The service says what it holds; game/overlays/ shows it.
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
  /// Each kind has a headline and a note of its own (the store's says that no money is charged).
  enum class Kind {
    Purchase,  // title: the product, detail: its price, picture
    Ad,        // seconds; the window brings the pictures
    Login,     // items: the people to log in as
    Request,   // title, text: the message, items: friends
    Help,      // items: questions (title) with their answers (text)
    Chat,      // items: messages (text, own), detail: the facts that go with them, hasField
    Share,     // text, picture
    Notice,    // title, text
  };
  enum class Pick { None, One, Many };

  struct Item {
    std::string id{}, title{}, text{};  // shown as they are
    std::string picture{};
    bool picked = false;  // at first
    bool own = false;     // the player has written it
  };
  /// A button, labelled with the term "Prompt/" + name. The first one is the prominent one.
  struct Choice {
    std::string name;
    bool closes = true;  // else the window stays, and may answer again
  };
  struct Answer {
    std::string choice;
    std::vector<std::string> picked{};  // ids of items
    std::string text{};                 // of the field
  };

  Kind kind = Kind::Purchase;
  std::string title{}, text{}, detail{};  // shown as they are
  std::string picture{};                  // a sprite of the content, or the absolute path of a PNG file
  std::vector<Item> items{};
  Pick pick = Pick::None;
  bool hasField = false;  // for a line of text
  std::vector<Choice> choices{};
  /// Answers when `seconds` have passed, and without a viewer. It needs no button, and always closes.
  std::string defaultChoice{};
  /// What the back key and the close button answer; empty: they do nothing. It needs no button either.
  std::string backChoice{};
  double seconds = 0;  // 0: as long as the player likes
};

/// The prompts that are open. One shows at a time, the oldest first. Main thread only.
class Prompts {
 public:
  using Id = int;  // never 0
  using OnAnswer = std::function<void(const Prompt::Answer&)>;

  /// Answers come at the start of a later frame, and not when the asker is gone.
  static Id Post(Engine::Tracked* asker, Prompt prompt, OnAnswer onAnswer);
  /// New contents for one that is open: another message in the chat.
  static void Update(Id id, Prompt prompt);
  /// Closes it without an answer.
  static void Withdraw(Id id);
  static bool IsOpen(Id id);

  // For the viewer, or a test that plays its part:
  struct Shown {
    Id id;
    int revision;  // grows with each Update
    Prompt prompt;
  };
  /// While it lives, prompts wait for Answer; the viewer also counts their seconds.
  static void SetViewer(Engine::Tracked* viewer);
  /// None when no prompt is open. Good until the next call of any other function here.
  static const Shown* Current();
  /// Answers the current one.
  static void Answer(Prompt::Answer answer);
  /// The same with the items that were picked at first.
  static void Choose(std::string choice);
};

}  // namespace Platform
