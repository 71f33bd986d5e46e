// Lets a routine wait for a button:
//   WaitForButtonClickEvent click(button->OnClick);
//   co_await Engine::Until([&] { return !click.KeepWaiting(); });
#pragma once
#include "engine/describe/event.h"

class WaitForButtonClickEvent : public Engine::Tracked {
 public:
  explicit WaitForButtonClickEvent(Engine::Event<>& onClick) {
    onClick.Add(Engine::Listen<&WaitForButtonClickEvent::RoutineFinished>(this));
  }
  void RoutineFinished() { routineFinished = true; }
  bool KeepWaiting() const { return !routineFinished; }

 private:
  bool routineFinished = false;
};
