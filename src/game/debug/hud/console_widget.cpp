/*
 * Collects the engine's log and draws it in stages. HandleEngineLog stores a line and sets
 * `needsUpdate`; the next Draw refreshes the counts, the preview and the filtered list.
 * `filteredItems` holds indices into `items`, and a small set of labels is moved over that list as
 * it scrolls. Whatever removes items must therefore clear the indices too, as KeepOnlyNewest does.
 */
#include "game/debug/hud/console_widget.h"

#include "engine/text/characters.h"
#include "game/debug/hud/hud_utilities.h"

namespace Quillmoor::Log::Widget {

ENGINE_REGISTER(ConsoleWidget, Extension::MainMock);

namespace {
constexpr EConsoleType allTypes[] = {EConsoleType::Log, EConsoleType::Warning, EConsoleType::Error};
constexpr float consoleLineHeight = 72;

EConsoleType ToConsoleType(Engine::LogKind kind) {
  return kind == Engine::LogKind::Log       ? EConsoleType::Log
         : kind == Engine::LogKind::Warning ? EConsoleType::Warning
                                            : EConsoleType::Error;
}
}  // namespace

/// A character may have several bytes.
std::string_view ConsoleItem::StripMessage() const {
  // Takes whole characters off the front, then returns what was taken, so no character is cut in
  // half. With 200 characters of two bytes and 50 more bytes behind them, 50 of 450 bytes remain
  // and the result has 400. It points into `message` and is valid only as long as that is
  // unchanged.
  std::string_view remainder = message;
  for (std::size_t i = 0; i < MESSAGE_LENGTH_LIMIT && !remainder.empty(); ++i)
    Engine::TakeCharacter(remainder);
  return std::string_view(message).substr(0, message.size() - remainder.size());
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
  // Asserts get magenta here, although ToConsoleType counts them as errors.
  return kind == Engine::LogKind::Assert ? Engine::Colour{1, 0, 1, 1} : outputColor.Of(ToConsoleType(kind));
}

void ConsoleWidget::ResetScreenLogs() {
  // Only the counters restart; the stored lines stay in the list.
  counts = {};
  needsUpdate = true;
}

void ConsoleWidget::ClearLog() {
  ShowFullLogDescription("");
  KeepOnlyNewest(/*count=*/0);
  ResetScreenLogs();
}

void ConsoleWidget::KeepOnlyNewest(std::size_t count) {
  if (items.size() > count) items.erase(items.begin(), items.end() - static_cast<std::ptrdiff_t>(count));
  // Erasing from the front shifts the remaining items, so the old indices would point to wrong
  // lines or past the end. UpdateList builds them anew in the next Draw.
  filteredItems.clear();
  needsUpdate = true;
}

void ConsoleWidget::Enabled() {
  // Lines logged while the widget is disabled are not stored.
  Engine::Log::OnLine().Add(Engine::Listen<&ConsoleWidget::HandleEngineLog>(this));
}
void ConsoleWidget::Disabled() {
  Engine::Log::OnLine().Remove(Engine::Listen<&ConsoleWidget::HandleEngineLog>(this));
}

void ConsoleWidget::Draw() {
  if (needsUpdate) {
    // Reset before the updates, not after them: a line logged during an update sets it again and
    // is shown by the next Draw.
    needsUpdate = false;
    UpdateLogsCount();
    UpdatePreview();
    UpdateList();
  }
  // Runs even without new lines, since scrolling alone changes which lines are in view.
  if (scrollView->ActiveAndEnabled()) UpdateVisibleLines();
}

// Only stores the line: drawing it here might log again, without end.
void ConsoleWidget::HandleEngineLog(const Engine::LogLine& line) {
  const EConsoleType type = ToConsoleType(line.kind);
  ++counts[int(type)];
  // Checked before the new line is added, so up to 1001 items can be stored. The line after that
  // cuts them to the newest 100 and becomes number 101. The counters keep counting the removed
  // lines.
  if (items.size() > AUTO_CLEAR_LIMIT) KeepOnlyNewest(itemsAfterAutoClear);
  items.push_back({line.text, line.stack, type});
  needsUpdate = true;
}

void ConsoleWidget::ShowView(View view) {
  // Exactly the chosen view becomes active, as the views are in the order of the enum.
  for (int i = 0; i < int(views.size()); ++i) views[i]->SetActive(i == int(view));
  needsUpdate = true;
}

void ConsoleWidget::SetFilter(EConsoleType type, bool on) {
  // Switching a filter off shows all types again, not the filter chosen before.
  shownType = on ? std::optional(type) : std::nullopt;
  // An empty `shownType` equals no type, so all toggles go off. They are set silently to keep them
  // from calling SetFilter in turn.
  for (const EConsoleType other : allTypes) filterToggles.at(int(other))->SetSilently(shownType == other);
  needsUpdate = true;
}

/// Shows the number of messages of each type.
void ConsoleWidget::UpdateLogsCount() {
  // The labels come from the scene's data, so `at` throws if there are fewer of them than types.
  for (const EConsoleType type : allTypes) countLabels.at(int(type))->Set(std::to_string(counts[int(type)]));
  Engine::Text& minimizedView = *minErrorCountLabel;  // shows all types, not only errors
  minimizedView.Set(CountsInOneLine());
}

/// Returns the number of messages of each type, in the type's colour and separated by slashes.
std::string ConsoleWidget::CountsInOneLine() const {
  std::string line;
  for (const EConsoleType type : allTypes) {
    // Only the first count has no slash before it: 3 logs, 1 warning and no errors read as 3/1/0.
    if (!line.empty()) line += '/';
    const std::string colour = Extension::ColorQM::ToHex(minOutputColor.Of(type));
    line += "<color=" + colour + '>' + std::to_string(counts[int(type)]) + "</color>";
  }
  return line;
}

/// Shows the newest line in the preview.
void ConsoleWidget::UpdatePreview() {
  if (items.empty()) return logText->Set("");
  const ConsoleItem& newest = items.back();
  logText->Set(newest.StripMessage());  // its first characters
  logText->SetColour(outputColor.Of(newest.type));
}

/// Applies the filter to the list, and scrolls to its end.
void ConsoleWidget::UpdateList() {
  filteredItems.clear();
  for (std::size_t i = 0; i < items.size(); ++i)
    if (!shownType || items[i].type == shownType) filteredItems.push_back(i);
  // Sized for all filtered lines, though few have a label, so that the scroll view covers the
  // whole list. 50 lines need 3600 units; in a view 720 high, 2880 are out of view, and scrolling
  // by that much shows the end.
  const float listHeight = float(filteredItems.size()) * consoleLineHeight;
  itemLayout->SetSizeDifference({0, listHeight});  // 0: the list stays as wide as its view
  const float heightOutOfView = itemLayout->Height() - Engine::Rect::Of(scrollView->Object())->Height();
  // A list shorter than its view would give a negative distance, so it stays at the top.
  itemLayout->SetAnchoredPosition({0, std::max(heightOutOfView, 0.f)});
}

void ConsoleWidget::CreateLineLabels() {
  const float viewHeight = Engine::Rect::Of(scrollView->Object())->Height();
  // While the list scrolls, parts of two more lines are in view.
  const auto labelCount = std::size_t(viewHeight / consoleLineHeight) + 2;
  // Labels are added but not removed, so a view that grows later gets the missing ones. A view 720
  // high needs 10 + 2 = 12.
  while (lineLabels.size() < labelCount) {
    Engine::Text& label = itemTemplate.Instantiate({.parent = &itemLayout->Object()});
    // The listener keeps the label's own index, taken before the label is added. It names a place
    // in the view, not a line of the log.
    label.Get<Engine::Button>()->OnClick.Add(
        Engine::Listen<&ConsoleWidget::ShowDetailsOfLine>(this, int(lineLabels.size())));
    lineLabels.emplace_back(&label);
  }
}

/// Moves the labels to the lines in view, and sets their texts.
void ConsoleWidget::UpdateVisibleLines() {
  CreateLineLabels();
  firstVisibleLine = std::size_t(std::max(itemLayout->AnchoredPosition().y, 0.f) / consoleLineHeight);
  for (std::size_t i = 0; i < lineLabels.size(); ++i) {
    Engine::Text& label = *lineLabels[i];
    const std::size_t line = firstVisibleLine + i;
    label.Object().SetActive(line < filteredItems.size());
    if (line >= filteredItems.size()) continue;
    const ConsoleItem& item = items[filteredItems[line]];
    label.Set(item.StripMessage());  // its first characters
    label.SetColour(outputColor.Of(item.type));
    Engine::Rect::Of(label.Object())->SetAnchoredPosition({0, -float(line) * consoleLineHeight});
  }
}

/// Called when the player taps a line.
void ConsoleWidget::ShowDetailsOfLine(int labelIndex) {
  const std::size_t line = firstVisibleLine + std::size_t(labelIndex);
  // The list may have been cleared since the labels were last drawn.
  if (line >= filteredItems.size()) return;
  const ConsoleItem& item = items[filteredItems[line]];
  ShowFullLogDescription(item.message + '\n' + item.stackTrace.Text());
}

}  // namespace Quillmoor::Log::Widget
