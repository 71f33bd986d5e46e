#include "engine/ui/dropdown.h"

#include "engine/scene/template.h"
#include "engine/ui/canvas.h"

namespace Engine {

ENGINE_REGISTER(Dropdown);

void Dropdown::Describe(Description<Dropdown>& d) {
  d.Base<ValueControl<int>>()
      .Fields<&Dropdown::options, &Dropdown::caption, &Dropdown::list, &Dropdown::item>()
      .Operations<&Dropdown::Open, &Dropdown::Close>();
}

int Dropdown::NearestAllowed(int wanted) const {
  return std::clamp(wanted, 0, std::max(static_cast<int>(options.size()) - 1, 0));
}

void Dropdown::SetOptions(std::vector<std::string> value) {
  options = std::move(value);
  SetSilently(Value());  // there may be fewer options now, and the caption may have changed
}

void Dropdown::ShowValue() {
  if (caption && !options.empty()) caption->Set(options[static_cast<std::size_t>(Value())]);
}

void Dropdown::PointerClick(const Pointer&) {
  if (!Reacts() || !list) return;
  list->ActiveSelf() ? Close() : Open();
}

void Dropdown::Open() {
  if (!list || !item || options.empty()) return;
  FillList();
  FitListHeight();
  if (Canvas* canvas = Rect::Of(Object())->GetCanvas()) PlaceList(*canvas);
  list->SetActive(true);
}

/// Copies the item until there is one for each option, and hides those that are too many.
void Dropdown::FillList() {
  SceneObject& itemParent = *item->Parent();
  while (itemParent.Children().size() < options.size()) Instantiate(*item, {.parent = &itemParent});
  for (std::size_t i = 0; i < itemParent.Children().size(); ++i) {
    SceneObject& optionItem = *itemParent.Children()[i];
    optionItem.SetActive(i < options.size());
    if (i >= options.size()) continue;
    if (auto* label = optionItem.FindInSubtree<Text>(/*inactiveToo=*/true)) label->Set(options[i]);
    if (auto* toggle = optionItem.Get<Toggle>()) {
      toggle->OnChange.RemoveAll();  // the listener from when the list was last opened
      toggle->SetSilently(static_cast<int>(i) == Value());
      toggle->OnChange.Add(Listen<&Dropdown::ChooseOption>(this, static_cast<int>(i)));
    }
  }
}

/// Called when a tap has switched the option's toggle on or, if the option was chosen already, off.
void Dropdown::ChooseOption(int option, bool) {
  Close();
  Set(option);
}

/// Makes the list no higher than its options need.
void Dropdown::FitListHeight() {
  Rect &listRect = *Rect::Of(*list), &itemsRect = *Rect::Of(*item->Parent());
  // When the list is opened for the first time, it still has the height that is written in its content file.
  const bool isFirstTime = maxListHeight == 0;
  if (isFirstTime) maxListHeight = listRect.Height();
  Rect* viewport = itemsRect.ParentRect();  // the part of the list in which the items scroll
  if (!viewport) return;
  // Replaces the viewport's height by that of all items. The margins around the viewport stay.
  const float neededHeight = itemsRect.Height() + listRect.Height() - viewport->Height();
  listRect.SetSize({listRect.Width(), std::min(neededHeight, maxListHeight)});
}

/// Opens the list below the dropdown or, if there is no room, above it. Draws it over the rest of the screen.
void Dropdown::PlaceList(Canvas& canvas) {
  Rect &ownRect = *Rect::Of(Object()), &listRect = *Rect::Of(*list);
  const float gap = std::fabs(listRect.AnchoredPosition().y);  // between the dropdown and its list
  const Vec3 lowerEdge =
      canvas.GetTransform().PointToLocal(GetTransform().PointToWorld({0, ownRect.Area().bottom, 0}));
  const float roomBelow = lowerEdge.y - Rect::Of(canvas.Object())->Area().bottom;
  const bool opensUpwards = roomBelow < listRect.Height() + gap;
  // Attaches the list's lower edge to the dropdown's upper edge, or its upper edge to the lower one.
  const float anchor = opensUpwards ? 1 : 0;
  listRect.SetAnchors({listRect.LowerAnchor().x, anchor}, {listRect.UpperAnchor().x, anchor});
  listRect.SetPivot({listRect.Pivot().x, 1 - anchor});
  listRect.SetAnchoredPosition({listRect.AnchoredPosition().x, opensUpwards ? gap : -gap});
  if (auto* listCanvas = list->Get<Canvas>()) {
    constexpr int ordersAboveScreen = 9;
    listCanvas->SetSortingLayer(canvas.SortingLayer());
    listCanvas->SetOrder(canvas.Order() + ordersAboveScreen);
  }
}

void Dropdown::Close() {
  if (list) list->SetActive(false);
}

void Dropdown::Disabled() {
  Close();
  ValueControl::Disabled();
}

}  // namespace Engine
