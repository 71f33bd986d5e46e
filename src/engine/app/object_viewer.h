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
  /// Handles an event. Returns true when it is meant for the viewer alone.
  bool Takes(const SDL_Event& event);
  /// Returns false while the developer has paused the game in the viewer.
  bool LetsFramePass();
  /// Draws on top of the finished frame.
  void Draw();

 private:
  void ShowBar();
  void ShowTree(SceneObject& object);
  bool IsWanted(const SceneObject& object) const;
  void ShowChosen();
  void ShowTransform(SceneObject& object);
  void ShowBehaviour(Behaviour& behaviour);
  static void ShowMachine(Animator& animator);
  void ShowOperations(Behaviour& behaviour);
  void ShowLog();
  void TakeLine(const LogLine& line);

  bool open = false, still = false, oneFrame = false;
  Ref<SceneObject> chosen;
  std::string wanted;    // the search text: part of an object's or class's name
  std::string argument;  // for the next operation
  struct Line {
    LogLine line;
    std::string stack;  // filled when first shown
  };
  std::deque<Line> log;
  std::uint64_t allocationsBefore = 0;
};

}  // namespace Engine
