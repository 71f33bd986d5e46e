#include "platform/prompt.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"

namespace Platform {
namespace {

class PromptAnswers : public testing::Test {
 protected:
  Prompts::Id Post(Prompt prompt) {
    return Prompts::Post(&asker, std::move(prompt), [this](const Prompt::Answer& answer) {
      heard += answer.choice;
      for (const auto& id : answer.picked) heard += '+' + id;
      heard += ' ';
    });
  }
  Engine::TestWorld world;
  Engine::Tracked asker, viewer;
  std::string heard;
};

// `heard` collects the answers, with the picked items after a plus sign.
TEST_F(PromptAnswers, AreGivenByDefaultAfterTheirTimeIfNoViewerShowsThePrompt) {
  Post({.defaultChoice = "finish", .seconds = 1});
  Post({.items = {{.id = "a"}, {.id = "b", .picked = true}}, .defaultChoice = "send"});
  EXPECT_EQ(heard, "");
  world.Play(0.9);
  EXPECT_EQ(heard, "send+b ");
  world.Play(0.2);
  EXPECT_EQ(heard, "send+b finish ");
  EXPECT_FALSE(Prompts::Current());
}

// `heard` collects the answers. The first prompt stays open after "send".
TEST_F(PromptAnswers, ComeFromTheViewerWhichShowsOnePromptAtATime) {
  Prompts::SetViewer(&viewer);
  const auto chat = Post({.choices = {{.name = "send", .closes = false}}, .defaultChoice = "close"});
  const auto store = Post({.choices = {{"buy"}}, .defaultChoice = "buy"});
  Prompts::Choose("send");
  EXPECT_EQ(Prompts::Current()->id, chat);
  Prompts::Choose("close");
  world.Play(1);
  EXPECT_EQ(heard, "send close ");
  EXPECT_EQ(Prompts::Current()->id, store);
  asker.MarkDestroyed();
  EXPECT_FALSE(Prompts::Current()) << "a prompt must close when its requester is destroyed";
}

}  // namespace
}  // namespace Platform
