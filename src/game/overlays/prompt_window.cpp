#include "game/overlays/prompt_window.h"

#include "engine/audio/audio.h"
#include "engine/input/input.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/ui/ui_events.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/ui/loading_screen.h"
#include "game/ui/loading_screen_progress.h"

namespace QIV::Overlays {

using Engine::Listen;
using Platform::Prompt, Platform::Prompts;

ENGINE_REGISTER(PromptWindow);

namespace {
constexpr float maxButtonWidth = 480, gapBetweenButtons = 28;

/// Whether the terms of service or a loading screen cover the game. PromptWindow then hides its backdrop,
/// which would cover them.
bool IsGameCovered() {
  return !ServiceLocator::GetUIService() || Vexo::LoadingScreen::IsActive() ||
         Vexo::LoadingScreenProgress::IsActive();
}

void ShowUnlessEmpty(Engine::Text* label, const std::string& value) {
  if (!label) return;
  label->Set(value);
  label->Object().SetActive(!value.empty());
}

template <class T>
void DestroyAll(std::vector<Engine::Ref<T>>& views) {
  for (const auto& view : views) Engine::Destroy(&view->Object());
  views.clear();
}
}  // namespace

void PromptWindow::Describe(Engine::Description<PromptWindow>& d) {
  using Self = PromptWindow;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::animator, &Self::backdrop, &Self::headline, &Self::title, &Self::text, &Self::detail,
              &Self::picture, &Self::list, &Self::items, &Self::item, &Self::ownItem, &Self::whenNoItems,
              &Self::showsListEnd, &Self::field, &Self::buttons, &Self::firstButton, &Self::otherButton,
              &Self::closeButton, &Self::timeBar, &Self::musicVolume>()
      .Operations<&Self::Back, &Self::OnClosed>()
      .Order(1);  // updates after TextField, so that Enter also sends letters typed in the same frame
}

void PromptWindow::Open(const Prompts::Shown& shown) {
  id = shown.id;
  Engine::Input::ReleaseAll();  // ends touches that began in the game, such as aiming
  Engine::UIEvents::SetModal(&Object());
  if (musicVolume < 1) Engine::Audio::SetVolume(Vexo::Audio::AudioService::MusicBus, musicVolume);
  Audio::PlaySound(Audio::AudioActionNames::PlayGenericPopupSound);
  Show(shown);
  Engine::Screen::OnResized().Add(Listen<&PromptWindow::UpdateBackdropLater>(this));
}

void PromptWindow::Destroyed() {
  if (musicVolume < 1) Engine::Audio::SetVolume(Vexo::Audio::AudioService::MusicBus, 1);
}

const Prompts::Shown* PromptWindow::ShownPrompt() const {
  const Prompts::Shown* shown = Prompts::Current();
  return shown && shown->id == id ? shown : nullptr;
}

/// Fills the window with the prompt's content. Also called when this content changes.
void PromptWindow::Show(const Prompts::Shown& shown) {
  shownRevision = shown.revision;
  const Prompt& prompt = shown.prompt;
  ShowUnlessEmpty(title.Get(), prompt.title);
  const bool isTitleInHeadline = !title && headline && !prompt.title.empty();
  if (isTitleInHeadline) {
    headline->SetKey({});  // removes the translated text that the window shows by default
    headline->Set(prompt.title);
  }
  ShowUnlessEmpty(text.Get(), prompt.text);
  ShowUnlessEmpty(detail.Get(), prompt.detail);
  if (const auto sprite = LoadPromptPicture(prompt.picture); picture && sprite) {
    picture->SetSprite(sprite);
    picture->Object().SetActive(true);
  }
  if (field) field->Object().SetActive(prompt.hasField);
  if (closeButton) closeButton->SetActive(!prompt.backChoice.empty());
  if (list) ShowItems(prompt);
  ShowButtons(prompt);
}

void PromptWindow::ShowItems(const Prompt& prompt) {
  DestroyAll(itemViews);
  for (const Prompt::Item& promptItem : prompt.items) {
    const int index = static_cast<int>(itemViews.size());
    // In a chat, the player's own messages look different.
    PromptItemView& view =
        (promptItem.isFromPlayer && ownItem ? ownItem : item).Instantiate({.parent = &items->Object()});
    view.Object().SetName("Item" + std::to_string(index));
    view.Show(promptItem);
    if (auto* button = view.Get<Engine::Button>())
      button->OnClick.Add(Listen<&PromptWindow::PickItem>(this, index));
    itemViews.emplace_back(&view);
  }
  if (whenNoItems) whenNoItems->SetActive(prompt.items.empty());
  if (showsListEnd) {
    list->SetVerticalPosition(0);  // 0 is the bottom
    return;
  }
  // A short list takes no more room than it needs.
  Engine::Rect& frame = *Engine::Rect::Of(list->Object());
  frame.SetSize({frame.Width(), std::min(frame.Height(), items->Height())});
}

void PromptWindow::ShowButtons(const Prompt& prompt) {
  DestroyAll(buttonViews);
  // The buttons and the gaps between them fill the row, unless the buttons would become too wide.
  const float choiceCount = static_cast<float>(prompt.choices.size());
  const float width =
      std::min(maxButtonWidth, (buttons->Width() + gapBetweenButtons) / choiceCount - gapBetweenButtons);
  for (const Prompt::Choice& choice : prompt.choices) {
    const int index = static_cast<int>(buttonViews.size());
    Engine::Button& button =
        (index == 0 ? firstButton : otherButton).Instantiate({.parent = &buttons->Object()});
    button.Object().SetName(choice.name);
    button.Object().SetIndex(0);  // to the left of the earlier buttons
    Engine::Rect::Of(button.Object())->SetSize({width, buttons->Height()});
    auto& label = *button.Object().FindInSubtree<Engine::Text>();
    label.SetWraps(false);
    label.SetKey("Prompt/" + choice.name);
    button.OnClick.Add(Listen<&PromptWindow::AnswerWithButton>(this, index));
    buttonViews.emplace_back(&button);
  }
}

void PromptWindow::Update() {
  const Prompts::Shown* shown = ShownPrompt();
  if (!shown) return animator->Set("Open", false);  // starts the closing animation
  if (backdrop) UpdateBackdrop();
  if (shown->revision != shownRevision) Show(*shown);
  if (!buttonViews.empty()) buttonViews[0]->SetInteractable(IsComplete(shown->prompt));
  if (Engine::Input::WentDown(Engine::Key::Escape))
    Back();
  else if (Engine::Input::WentDown(Engine::Key::Enter) && shown->prompt.hasField && !buttonViews.empty())
    buttonViews[0]->Click();
  else if (shown->prompt.seconds > 0)
    UpdateTimeLimit(shown->prompt);
}

/// Shows a blurred picture of the game behind this window. Takes a new picture only when necessary.
void PromptWindow::UpdateBackdrop() {
  if (IsGameCovered()) {
    isBackdropOutdated = true;
    backdrop->Object().SetActive(false);
  } else if (isBackdropOutdated) {
    isBackdropOutdated = false;
    const bool wasTaken = blurredGame.Take(*Get<Engine::Canvas>(), *backdrop);
    backdrop->Object().SetActive(wasTaken);
  }
}

/// Whether the player has entered the text and picked the item that the prompt asks for. The first button is
/// off until then.
bool PromptWindow::IsComplete(const Prompt& prompt) const {
  if (prompt.hasField && field && field->IsBlank()) return false;
  return prompt.pick == Prompt::Pick::None ||
         std::ranges::any_of(itemViews, [](const auto& view) { return view->Picked(); });
}

/// Some prompts have a time limit. When it ends, answers with the default choice.
void PromptWindow::UpdateTimeLimit(const Prompt& prompt) {
  secondsOpen += double(Engine::Frame::UnscaledDelta());
  if (timeBar) timeBar->Set(static_cast<float>(secondsOpen / prompt.seconds));
  if (secondsOpen >= prompt.seconds) Answer(prompt.defaultChoice);
}

/// Called when the player taps an item of the list. Picks it, if the prompt asks the player to pick items.
void PromptWindow::PickItem(int index) {
  const Prompts::Shown* shown = ShownPrompt();
  if (!shown || shown->prompt.pick == Prompt::Pick::None) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  PromptItemView& tapped = *itemViews[static_cast<std::size_t>(index)];
  if (shown->prompt.pick == Prompt::Pick::Many) return tapped.SetPicked(!tapped.Picked());
  for (const auto& view : itemViews) view->SetPicked(view.Get() == &tapped);
}

void PromptWindow::AnswerWithButton(int index) {
  if (!ShownPrompt()) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  Answer(buttonViews[static_cast<std::size_t>(index)]->Object().Name());
  if (field && index == 0) field->Clear();
}

void PromptWindow::Back() {
  const Prompts::Shown* shown = ShownPrompt();
  if (!shown || shown->prompt.backChoice.empty()) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  Answer(shown->prompt.backChoice);
}

void PromptWindow::Answer(std::string choice) {
  Prompt::Answer answer{.choice = std::move(choice), .text = field ? field->Value() : ""};
  for (const auto& view : itemViews)
    if (view->Picked()) answer.picked.push_back(view->Id());
  Prompts::Answer(std::move(answer));
}

}  // namespace QIV::Overlays
