/*
 * Checks how prompts get their answers: by default when no viewer is set, and through
 * Prompts::Choose when there is one. The fixture posts prompts for one asker and collects the
 * answers in a string, so a single comparison shows their choices, picked items and order.
 */
#include "platform/prompt.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"

namespace Platform {
namespace {

class PromptAnswers : public testing::Test {
 protected:
  // Adds each answer to heard with a space after it: the choice "send" with item b picked becomes
  // "send+b ".
  Prompts::Id Post(Prompt prompt) {
    return Prompts::Post(&asker, std::move(prompt), [this](const Prompt::Answer& answer) {
      heard += answer.choice;
      for (const auto& id : answer.picked) heard += '+' + id;
      heard += ' ';
    });
  }
  Engine::TestWorld world;
  Engine::Tracked asker, viewer;
  std::string heard;  // the answers, with the picked items after a plus sign
};

TEST_F(PromptAnswers, AreGivenByDefaultIfThereIsNoViewerToShowThePrompt) {
  Post({.defaultChoice = "finish", .seconds = 1});
  Post({.items = {{.id = "a"}, {.id = "b", .picked = true}}, .defaultChoice = "send"});
  // Post itself must not answer: even a prompt without a time waits for the next frame.
  EXPECT_EQ(heard, "");
  world.Step();
  EXPECT_EQ(heard, "send+b ") << "a prompt without a time must be answered at once, with the picked items";
  world.Play(0.9);
  EXPECT_EQ(heard, "send+b ");
  world.Play(0.2);
  EXPECT_EQ(heard, "send+b finish ") << "the other prompt must be answered after its second";
  EXPECT_FALSE(Prompts::Current());
}

// The viewer shows the current prompt. Prompts::Choose is what it calls when the player taps a button.
TEST_F(PromptAnswers, AreChosenByThePlayerInOnePromptAfterAnother) {
  Prompts::SetViewer(&viewer);
  const auto chat =
      Post({.choices = {{.name = "send", .closes = false}, {.name = "close"}}, .defaultChoice = "close"});
  const auto store = Post({.choices = {{"buy"}}, .defaultChoice = "buy"});
  // Applies to the chat, which was posted first and is therefore the current prompt.
  Prompts::Choose("send");
  EXPECT_EQ(Prompts::Current()->id, chat) << "\"send\" has closes=false, so the chat must stay open";
  Prompts::Choose("close");
  EXPECT_EQ(Prompts::Current()->id, store) << "the second prompt must follow when the first one closes";
  world.Step();
  // "buy" is missing although it is the store's default: with a viewer, a prompt without a time
  // waits for the player.
  EXPECT_EQ(heard, "send close ");

  asker.MarkDestroyed();
  EXPECT_FALSE(Prompts::Current()) << "a prompt must close when its requester is destroyed";
}

}  // namespace
}  // namespace Platform
