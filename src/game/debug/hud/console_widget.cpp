#include "game/debug/hud/console_widget.h"

#include "engine/text/characters.h"
#include "game/debug/hud/hud_utilities.h"

namespace Quillmoor::Log::Widget {

ENGINE_REGISTER(ConsoleWidget, Extension::MainMock);

namespace {
constexpr EConsoleType allConsoleTypes[] = {EConsoleType::Log, EConsoleType::Warning, EConsoleType::Error};
constexpr float consoleLineHeight = 72;

EConsoleType ConsoleTypeOf(Engine::LogKind kind) {
  return kind == Engine::LogKind::Log       ? EConsoleType::Log
         : kind == Engine::LogKind::Warning ? EConsoleType::Warning
                                            : EConsoleType::Error;
}
}  // namespace

std::string_view ConsoleItem::StripMessage() const {
  std::string_view rest = message;
  for (std::size_t i = 0; i < MESSAGE_LENGTH_LIMIT && !rest.empty(); ++i) Engine::TakeCharacter(rest);
  return std::string_view(message).substr(0, message.size() - rest.size());
}

void ConsoleWidget::OutputColor::Describe(Engine::Description<OutputColor>& d) {
  d.Fields<&OutputColor::Log, &OutputColor::Warning, &OutputColor::Error>();
}

Engine::Colour ConsoleWidget::OutputColor::Of(EConsoleType type) const {
  return type == EConsoleType::Log ? Log : type == EConsoleType::Warning ? Warning : Error;
}

void ConsoleWidget::Describe(Engine::Description<ConsoleWidget>& d) {
  using C = ConsoleWidget;
  d.Base<HUDWidget>()
      .Fields<&C::outputColor, &C::minOutputColor, &C::views, &C::minErrorCountLabel, &C::logText,
              &C::stackTraceField, &C::filterToggles, &C::countLabels, &C::scrollView, &C::itemLayout,
              &C::itemTemplate>()
      .Operations<&C::ShowMinimized, &C::ShowPreview, &C::ShowFullscreen, &C::FilterLogs, &C::FilterWarnings,
                  &C::FilterErrors, &C::ShowFullLogDescription, &C::ResetScreenLogs, &C::ClearLog>();
}

Engine::Colour ConsoleWidget::DetectLogColor(Engine::LogKind kind) const {
  return kind == Engine::LogKind::Assert ? Engine::Colour{1, 0, 1, 1} : outputColor.Of(ConsoleTypeOf(kind));
}

void ConsoleWidget::ResetScreenLogs() {
  counts = {};
  changed = true;
}

void ConsoleWidget::ClearLog() {
  ShowFullLogDescription("");
  KeepNewest(0);
  ResetScreenLogs();
}

void ConsoleWidget::KeepNewest(std::size_t count) {
  if (items.size() > count) items.erase(items.begin(), items.end() - static_cast<std::ptrdiff_t>(count));
  listed.clear();
  changed = true;
}

void ConsoleWidget::Enabled() {
  Engine::Log::OnLine().Add(Engine::Listen<&ConsoleWidget::HandleEngineLog>(this));
}
void ConsoleWidget::Disabled() {
  Engine::Log::OnLine().Remove(Engine::Listen<&ConsoleWidget::HandleEngineLog>(this));
}

void ConsoleWidget::Draw() {
  if (std::exchange(changed, false)) {
    UpdateLogsCount();
    UpdateList();
  }
  if (scrollView->ActiveAndEnabled()) DrawLinesInView();
}

// Only stores the line: drawing it here might log again, without end.
void ConsoleWidget::HandleEngineLog(const Engine::LogLine& line) {
  const EConsoleType type = ConsoleTypeOf(line.kind);
  ++counts[int(type)];
  if (items.size() > AUTO_CLEAR_LIMIT) KeepNewest(keptByAutoClear);
  items.push_back({line.text, line.stack, type});
  changed = true;
}

void ConsoleWidget::ShowView(View view) {
  for (int i = 0; i < int(views.size()); ++i) views[i]->SetActive(i == int(view));
  changed = true;
}

void ConsoleWidget::Filter(EConsoleType type, bool on) {
  displayMode = on ? std::optional(type) : std::nullopt;
  for (const EConsoleType other : allConsoleTypes)
    filterToggles.at(int(other))->SetSilently(displayMode == other);
  changed = true;
}

void ConsoleWidget::UpdateLogsCount() {
  std::string all;
  for (const EConsoleType type : allConsoleTypes) {
    const std::string count = std::to_string(counts[int(type)]);
    countLabels.at(int(type))->Set(count);
    if (!all.empty()) all += '/';
    all += "<color=" + Extension::ColorQM::ToHex(minOutputColor.Of(type)) + '>' + count + "</color>";
  }
  minErrorCountLabel->Set(all);
}

void ConsoleWidget::UpdateList() {
  logText->Set(items.empty() ? "" : items.back().StripMessage());
  if (!items.empty()) logText->SetColour(outputColor.Of(items.back().type));
  listed.clear();
  for (std::size_t i = 0; i < items.size(); ++i)
    if (!displayMode || items[i].type == displayMode) listed.push_back(i);
  itemLayout->SetSizeDifference({0, float(listed.size()) * consoleLineHeight});
  const float hidden = itemLayout->Height() - Engine::Rect::Of(scrollView->Object())->Height();
  itemLayout->SetAnchoredPosition({0, std::max(hidden, 0.f)});  // scrolls to the newest line
}

void ConsoleWidget::DrawLinesInView() {
  const auto room = std::size_t(Engine::Rect::Of(scrollView->Object())->Height() / consoleLineHeight) + 2;
  while (itemViews.size() < room) {
    Engine::Text& label = itemTemplate.Instantiate({.parent = &itemLayout->Object()});
    label.Get<Engine::Button>()->OnClick.Add(
        Engine::Listen<&ConsoleWidget::LineTapped>(this, int(itemViews.size())));
    itemViews.emplace_back(&label);
  }
  firstInView = std::size_t(std::max(itemLayout->AnchoredPosition().y, 0.f) / consoleLineHeight);
  for (std::size_t i = 0; i < itemViews.size(); ++i) {
    Engine::Text& label = *itemViews[i];
    const std::size_t line = firstInView + i;
    label.Object().SetActive(line < listed.size());
    if (line >= listed.size()) continue;
    const ConsoleItem& item = items[listed[line]];
    label.Set(item.StripMessage());
    label.SetColour(outputColor.Of(item.type));
    Engine::Rect::Of(label.Object())->SetAnchoredPosition({0, -float(line) * consoleLineHeight});
  }
}

void ConsoleWidget::LineTapped(int viewIndex) {
  const std::size_t line = firstInView + std::size_t(viewIndex);
  if (line >= listed.size()) return;
  const ConsoleItem& item = items[listed[line]];
  ShowFullLogDescription(item.message + '\n' + item.stackTrace.Text());
}

}  // namespace Quillmoor::Log::Widget
