// For developers: a window with all scene objects and their fields, to look at and change while the program
// runs.
#pragma once
#include <deque>
#include <string>

#include "engine/base/log.h"
#include "engine/scene/scene_object.h"

union SDL_Event;
struct SDL_Window;

namespace Engine {

class Animator;

class ObjectViewer : public Tracked {
 public:
  /// The window's OpenGL context must be current.
  ObjectViewer(SDL_Window* window, void* context);
  ~ObjectViewer() override;

  void Toggle() { open = !open; }
  /// Returns true when the event is meant for the viewer alone, so that the game must not get it.
  bool HandleEvent(const SDL_Event& event);
  /// Returns false while the developer has paused the game in the viewer. The button "One frame" makes this
  /// return true once.
  bool ShouldRunFrame();
  /// Draws on top of the finished frame.
  void Draw();

 private:
  void ShowToolbar();
  void ShowTree(SceneObject& object);
  bool ContainsMatch(const SceneObject& object) const;
  void ShowSelected();
  void ShowTransform(SceneObject& object);
  void ShowBehaviour(Behaviour& behaviour);
  static void ShowAnimator(Animator& animator);
  void ShowOperationButtons(Behaviour& behaviour);
  void ShowLog();
  void AddLogLine(const LogLine& line);

  bool open = false, gamePaused = false;
  bool runOneFrame = false;  // although the game is paused
  Ref<SceneObject> selected;
  std::string searchText;    // the search text: part of an object's or class's name
  std::string argumentText;  // the value that ShowOperationButtons passes to an operation
  struct Line {
    LogLine line;
    std::string stack;  // filled when first shown
  };
  std::deque<Line> log;
  std::uint64_t allocationsBefore = 0;
};

}  // namespace Engine
