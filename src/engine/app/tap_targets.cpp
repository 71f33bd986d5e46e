#include "engine/app/tap_targets.h"

#include "engine/input/input.h"
#include "engine/physics/collider.h"
#include "engine/render/screen.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/control.h"
#include "engine/ui/event_trigger.h"
#include "engine/ui/ui_events.h"
#include "engine/ui/volume.h"

namespace Engine {

namespace {
/// FreePixelOfControl tries these points in turn. 0,0 is the control's middle, and ±1 are its edges.
constexpr Vec2 tapProbes[] = {{0, 0},        {-0.6f, 0},    {0.6f, 0},    {0, 0.6f},     {0, -0.6f},
                              {-0.8f, 0.8f}, {0.8f, -0.8f}, {0.8f, 0.8f}, {-0.8f, -0.8f}};

bool IsOnScreen(Vec2 pixel) {
  return pixel.x >= 0 && pixel.y >= 0 && pixel.x < float(Screen::Width()) &&
         pixel.y < float(Screen::Height());
}

const PointerTarget* PressedBy(const SceneObject& object) {
  for (const auto& behaviour : object.Behaviours())
    if (auto* target = dynamic_cast<const PointerTarget*>(behaviour.get()))
      if (target->Alive() && target->ActiveAndEnabled() && target->HandlesPressesBelow()) return target;
  return nullptr;
}

bool Reacts(const PointerTarget& target) {
  if (auto* control = dynamic_cast<const Control*>(&target)) return control->Interactable();
  if (auto* trigger = dynamic_cast<const EventTrigger*>(&target)) return trigger->HasListeners();
  return true;
}

std::optional<Vec2> FreePixelOfControl(const SceneObject& object) {
  Rect& rect = *Rect::Of(object);
  if (!UIEvents::AllowsEventsFor(object) || !rect.GetCanvas()) return {};
  const Camera* camera = rect.GetCanvas()->GetCamera();
  const Vec2 middle = rect.Area().Centre(), half = rect.Size() / 2.f;
  std::vector<UIHit> hits;
  for (const Vec2 probe : tapProbes) {
    const Vec3 point = object.GetTransform().PointToWorld(Vec3(middle + probe * half, 0));
    const Vec2 pixel(camera ? camera->WorldToScreen(point) : point);
    if (!IsOnScreen(pixel)) continue;
    UIEvents::HitsAt(pixel, hits);
    const SceneObject* pressed = hits.empty() ? nullptr : hits[0].object.Get();
    while (pressed && !PressedBy(*pressed)) pressed = pressed->Parent();
    if (pressed == &object) return pixel;
  }
  return {};
}

std::optional<Vec2> FreePixelInWorld(const SceneObject& object, Vec3 middle) {
  const Camera* camera = Camera::Main();
  if (!camera || !camera->ShownLayers().Has(object.Layer())) return {};
  const Vec3 pixel = camera->WorldToScreen(middle);
  if (pixel.z <= 0 || !IsOnScreen(Vec2(pixel))) return {};
  std::vector<UIHit> hits;
  UIEvents::HitsAt(Vec2(pixel), hits);
  return hits.empty() || hits[0].object.Get() == &object ? std::optional(Vec2(pixel)) : std::nullopt;
}

std::optional<Vec2> FreePixel(const SceneObject& object) {
  if (!object.Active()) return {};
  if (const auto* volume = object.Get<Volume>(); volume && volume->ActiveAndEnabled())
    return FreePixelInWorld(object, volume->Middle());
  if (const PointerTarget* target = PressedBy(object))
    return Reacts(*target) && Rect::Of(object) ? FreePixelOfControl(object) : std::nullopt;
  if (const auto* collider = object.Get<Collider>(); collider && collider->ActiveAndEnabled())
    return FreePixelInWorld(object, Vec3(collider->Centre(), object.GetTransform().Position().z));
  return {};
}
}  // namespace

std::optional<TapTarget> TapTargets::Of(const SceneObject& object) {
  const auto pixel = FreePixel(object);
  if (!pixel) return {};
  return TapTarget{const_cast<SceneObject*>(&object), object.LogName(), *pixel};
}

std::vector<TapTarget> TapTargets::All() {
  std::vector<TapTarget> all;
  World::Current().Visit(false, [&](const SceneObject& object) {
    if (auto target = Of(object)) all.push_back(*std::move(target));
    return true;
  });
  return all;
}

std::optional<TapTarget> TapTargets::Find(std::string_view name) {
  std::optional<TapTarget> found;
  World::Current().Visit(false, [&](const SceneObject& object) {
    if (Matches(object, name)) found = Of(object);
    return !found;
  });
  return found;
}

bool TapTargets::Matches(const SceneObject& object, std::string_view name) {
  for (const SceneObject* step = &object; step; step = step->Parent()) {
    const std::size_t slash = name.rfind('/');
    if (step->Name() == name.substr(slash + 1)) {
      if (slash == name.npos) return true;
      name = name.substr(0, slash);
    } else if (step == &object) {
      return false;
    }
  }
  return false;
}

void TapTargets::Tap(Vec2 pixel) {
  Input::Take({InputEvent::Kind::TouchDown, 0, pixel});
  Input::Take({InputEvent::Kind::TouchUp, 0, pixel});
}

}  // namespace Engine
