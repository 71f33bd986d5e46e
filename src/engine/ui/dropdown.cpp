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

int Dropdown::Allowed(int wanted) const {
  return std::clamp(wanted, 0, std::max(static_cast<int>(options.size()) - 1, 0));
}

void Dropdown::SetOptions(std::vector<std::string> value) {
  options = std::move(value);
  SetSilently(Value());
}

void Dropdown::Show() {
  if (caption && !options.empty()) caption->Set(options[static_cast<std::size_t>(Value())]);
}

void Dropdown::PointerClick(const Pointer&) {
  if (!Reacts() || !list) return;
  list->ActiveSelf() ? Close() : Open();
}

void Dropdown::Open() {
  if (!list || !item || options.empty()) return;
  FillList();
  PlaceList();
  list->SetActive(true);
}

void Dropdown::FillList() {
  SceneObject& parent = *item->Parent();
  while (parent.Children().size() < options.size()) Instantiate(*item, {.parent = &parent});
  for (std::size_t i = 0; i < parent.Children().size(); ++i) {
    SceneObject& one = *parent.Children()[i];
    one.SetActive(i < options.size());
    if (i >= options.size()) continue;
    if (auto* label = one.GetBelow<Text>(true)) label->Set(options[i]);
    if (auto* toggle = one.Get<Toggle>()) {
      toggle->OnChange.RemoveAll();
      toggle->SetSilently(static_cast<int>(i) == Value());
      toggle->OnChange.Add(Listen<&Dropdown::OnItem>(this, static_cast<int>(i)));
    }
  }
}

/// Makes the list no higher than its options need, opens it where there is room, and draws it over the rest
/// of the screen.
void Dropdown::PlaceList() {
  Rect &own = *Rect::Of(Object()), &all = *Rect::Of(*list), &items = *Rect::Of(*item->Parent());
  Canvas* screen = own.GetCanvas();
  if (most == 0) most = all.Height();
  if (Rect* window = items.ParentRect())
    all.SetSize({all.Width(), std::min(items.Height() + all.Height() - window->Height(), most)});
  if (!screen) return;
  const float gap = std::fabs(all.AnchoredPosition().y);
  const Vec3 foot =
      screen->GetTransform().PointToLocal(GetTransform().PointToWorld({0, own.Area().bottom, 0}));
  const float room = foot.y - Rect::Of(screen->Object())->Area().bottom;
  const float end = room < all.Height() + gap ? 1 : 0;  // 0: the list opens downwards; 1: upwards
  all.SetAnchors({all.LeastAnchor().x, end}, {all.GreatestAnchor().x, end});
  all.SetPivot({all.Pivot().x, 1 - end});
  all.SetAnchoredPosition({all.AnchoredPosition().x, end > 0 ? gap : -gap});
  if (auto* canvas = list->Get<Canvas>()) {
    canvas->SetSortingLayer(screen->SortingLayer());
    canvas->SetOrder(screen->Order() + 9);
  }
}

void Dropdown::Close() {
  if (list) list->SetActive(false);
}

void Dropdown::Disabled() {
  Close();
  ValueControl::Disabled();
}

void Dropdown::OnItem(int option, bool) {
  Close();
  Set(option);
}

}  // namespace Engine
