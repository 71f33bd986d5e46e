// Passes pointer events to listeners that content or code adds.
#pragma once
#include "engine/describe/event.h"
#include "engine/ui/pointer.h"

namespace Engine {

class EventTrigger : public PointerTarget {
 public:
  enum class Kind { Down, Up, Click, Enter, Exit, Drag };
  static void Describe(Description<EventTrigger>& d);

  Event<const Pointer&> OnDown, OnUp, OnClick, OnEnter, OnExit, OnDrag;
  bool HasListeners() const;
  /// Calls the listeners as if a pointer had caused the event.
  void Send(Kind kind, const Pointer& pointer = {});

  void PointerDown(const Pointer& p) override { OnDown(p); }
  void PointerUp(const Pointer& p) override { OnUp(p); }
  void PointerClick(const Pointer& p) override { OnClick(p); }
  void PointerEnter(const Pointer& p) override { OnEnter(p); }
  void PointerExit(const Pointer& p) override { OnExit(p); }
  bool WantsDrag(Vec2) const override { return !OnDrag.Empty(); }
  void Dragged(const Pointer& p) override { OnDrag(p); }
};
Enum<EventTrigger::Kind::Down, EventTrigger::Kind::Drag> Names(EventTrigger::Kind);

}  // namespace Engine
