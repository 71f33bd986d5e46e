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
/// FindPixelOfControl tries these points in turn. 0,0 is the control's middle, and ±1 are its edges.
constexpr Vec2 tapOffsets[] = {{0, 0},        {-0.6f, 0},    {0.6f, 0},    {0, 0.6f},     {0, -0.6f},
                               {-0.8f, 0.8f}, {0.8f, -0.8f}, {0.8f, 0.8f}, {-0.8f, -0.8f}};

bool IsOnScreen(Vec2 pixel) {
  return pixel.x >= 0 && pixel.y >= 0 && pixel.x < float(Screen::Width()) &&
         pixel.y < float(Screen::Height());
}

/// Returns the object's behaviour that handles presses on it and its descendants, such as a button, or null.
const PointerTarget* FindPressTarget(const SceneObject& object) {
  for (const auto& behaviour : object.Behaviours())
    if (auto* target = dynamic_cast<const PointerTarget*>(behaviour.get()))
      if (target->Alive() && target->ActiveAndEnabled() && target->HandlesPressesBelow()) return target;
  return nullptr;
}

bool ReactsToTap(const PointerTarget& target) {
  if (auto* control = dynamic_cast<const Control*>(&target)) return control->Interactable();
  if (auto* trigger = dynamic_cast<const EventTrigger*>(&target)) return trigger->HasListeners();
  return true;
}

/// Returns a pixel of a control on a canvas where a tap reaches the control, as nothing covers it there.
std::optional<Vec2> FindPixelOfControl(const SceneObject& object) {
  Rect& rect = *Rect::Of(object);
  if (!UIEvents::AllowsEventsFor(object) || !rect.GetCanvas()) return {};
  const Camera* camera = rect.GetCanvas()->GetCamera();
  const Vec2 middle = rect.Area().Centre(), half = rect.Size() / 2.f;
  std::vector<UIHit> hits;
  for (const Vec2 offset : tapOffsets) {
    const Vec3 point = object.GetTransform().PointToWorld(Vec3(middle + offset * half, 0));
    const Vec2 pixel(camera ? camera->WorldToScreen(point) : point);
    if (!IsOnScreen(pixel)) continue;
    UIEvents::HitsAt(pixel, hits);
    // As for a real tap, the closest ancestor of the topmost object that handles presses gets it.
    const SceneObject* pressed = hits.empty() ? nullptr : hits[0].object.Get();
    while (pressed && !FindPressTarget(*pressed)) pressed = pressed->Parent();
    if (pressed == &object) return pixel;
  }
  return {};
}

/// Returns the pixel where the main camera shows the middle of the object, unless another object covers it.
std::optional<Vec2> FindPixelInWorld(const SceneObject& object, Vec3 middle) {
  const Camera* camera = Camera::Main();
  if (!camera || !camera->ShownLayers().Has(object.Layer())) return {};
  const Vec3 pixel = camera->WorldToScreen(middle);
  const bool isBehindCamera = pixel.z <= 0;
  if (isBehindCamera || !IsOnScreen(Vec2(pixel))) return {};
  std::vector<UIHit> hits;
  UIEvents::HitsAt(Vec2(pixel), hits);
  const bool isFree = hits.empty() || hits[0].object.Get() == &object;
  return isFree ? std::optional(Vec2(pixel)) : std::nullopt;
}

/// Returns where to tap the object: a volume (the tappable shape of a model), a control or a collider. Empty
/// if it can't be tapped now.
std::optional<Vec2> FindPixelToTap(const SceneObject& object) {
  if (!object.Active()) return {};
  if (const auto* volume = object.Get<Volume>(); volume && volume->ActiveAndEnabled())
    return FindPixelInWorld(object, volume->Middle());
  if (const PointerTarget* target = FindPressTarget(object))
    return ReactsToTap(*target) && Rect::Of(object) ? FindPixelOfControl(object) : std::nullopt;
  if (const auto* collider = object.Get<Collider>(); collider && collider->ActiveAndEnabled())
    return FindPixelInWorld(object, Vec3(collider->Centre(), object.GetTransform().Position().z));
  return {};
}
}  // namespace

std::optional<TapTarget> TapTargets::FromObject(const SceneObject& object) {
  const auto pixel = FindPixelToTap(object);
  if (!pixel) return {};
  return TapTarget{const_cast<SceneObject*>(&object), object.LogName(), *pixel};
}

std::vector<TapTarget> TapTargets::All() {
  std::vector<TapTarget> all;
  World::Current().Visit(/*inactiveToo=*/false, [&](const SceneObject& object) {
    if (auto target = FromObject(object)) all.push_back(*std::move(target));
    return true;  // continues with the next object
  });
  return all;
}

std::optional<TapTarget> TapTargets::Find(std::string_view name) {
  std::optional<TapTarget> found;
  World::Current().Visit(/*inactiveToo=*/false, [&](const SceneObject& object) {
    if (Matches(object, name)) found = FromObject(object);
    return !found;  // continues until one is found
  });
  return found;
}

/// Compares the last part of the name with the object, and then each part before it with the ancestors.
/// Ancestors that the name leaves out are skipped.
bool TapTargets::Matches(const SceneObject& object, std::string_view name) {
  for (const SceneObject* ancestor = &object; ancestor; ancestor = ancestor->Parent()) {
    const std::size_t slash = name.rfind('/');
    if (ancestor->Name() == name.substr(slash + 1)) {
      if (slash == name.npos) return true;
      name = name.substr(0, slash);
    } else if (ancestor == &object) {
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
