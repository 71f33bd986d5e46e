#include "platform/prompt.h"

#include <algorithm>

#include "engine/base/state.h"
#include "engine/system/post.h"

namespace Platform {

namespace {
struct OpenPrompt {
  Prompts::Shown shown;
  Engine::Ref<Engine::Tracked> asker;
  Prompts::OnAnswer onAnswer;
};

struct PromptQueue {
  std::vector<OpenPrompt> open;
  Engine::Ref<Engine::Tracked> viewer;
  Prompts::Id lastId = 0;
};

/// Returns the queue, after it has removed the prompts whose asker no longer exists.
PromptQueue& PrunedQueue() {
  auto& queue = Engine::State::Get<PromptQueue>();
  std::erase_if(queue.open, [](const OpenPrompt& prompt) { return !prompt.asker; });
  return queue;
}

OpenPrompt* FindPrompt(Prompts::Id id) {
  for (OpenPrompt& prompt : PrunedQueue().open)
    if (prompt.shown.id == id) return &prompt;
  return nullptr;
}

/// Returns the answer of a player who makes this choice, but leaves the items as they were when the window
/// opened.
Prompt::Answer AnswerWithInitialPicks(const Prompt& prompt, std::string choice) {
  Prompt::Answer answer{.choice = std::move(choice)};
  for (const Prompt::Item& item : prompt.items)
    if (item.picked) answer.picked.push_back(item.id);
  return answer;
}

/// Passes the answer to the asker. Also closes the window, unless the player may choose again. The default
/// choice always closes it.
void DeliverAnswer(const OpenPrompt& open, Prompt::Answer answer) {
  const Prompt& prompt = open.shown.prompt;
  const bool staysOpen = answer.choice != prompt.defaultChoice &&
                         std::ranges::any_of(prompt.choices, [&](const Prompt::Choice& choice) {
                           return choice.name == answer.choice && !choice.closes;
                         });
  Engine::Post([asker = open.asker, onAnswer = open.onAnswer, answer = std::move(answer)] {
    if (asker && onAnswer) onAnswer(answer);
  });
  if (!staysOpen) Prompts::Withdraw(open.shown.id);
}

void GiveDefaultAnswer(Prompts::Id id) {
  if (const OpenPrompt* open = FindPrompt(id))
    DeliverAnswer(*open, AnswerWithInitialPicks(open->shown.prompt, open->shown.prompt.defaultChoice));
}
}  // namespace

Prompts::Id Prompts::Post(Engine::Tracked* asker, Prompt prompt, OnAnswer onAnswer) {
  PromptQueue& queue = PrunedQueue();
  const Id id = ++queue.lastId;
  const double seconds = prompt.seconds;
  queue.open.push_back({.shown = {.id = id, .revision = 0, .prompt = std::move(prompt)},
                        .asker = asker,
                        .onAnswer = std::move(onAnswer)});
  if (queue.viewer) return id;  // the viewer lets the player answer
  // Nobody can answer, so give the default answer.
  if (seconds > 0)
    Engine::PostAfter(seconds, [id] { GiveDefaultAnswer(id); });
  else
    GiveDefaultAnswer(id);
  return id;
}

void Prompts::Update(Id id, Prompt prompt) {
  if (OpenPrompt* open = FindPrompt(id)) {
    open->shown.prompt = std::move(prompt);
    ++open->shown.revision;
  }
}

void Prompts::Withdraw(Id id) {
  std::erase_if(PrunedQueue().open, [id](const OpenPrompt& prompt) { return prompt.shown.id == id; });
}

bool Prompts::IsOpen(Id id) { return FindPrompt(id) != nullptr; }

void Prompts::SetViewer(Engine::Tracked* viewer) { PrunedQueue().viewer = viewer; }

const Prompts::Shown* Prompts::Current() {
  const auto& open = PrunedQueue().open;
  return open.empty() ? nullptr : &open.front().shown;
}

void Prompts::Answer(Prompt::Answer answer) {
  if (Current()) DeliverAnswer(PrunedQueue().open.front(), std::move(answer));
}

void Prompts::Choose(std::string choice) {
  if (const Shown* shown = Current()) Answer(AnswerWithInitialPicks(shown->prompt, std::move(choice)));
}

}  // namespace Platform
