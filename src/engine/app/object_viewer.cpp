/*
 * Shows a developers' window made with Dear ImGui: the tree of scene objects, the fields and
 * operations of the selected one, and the latest log lines. HandleEvent decides which input is
 * kept from the game, ShouldRunFrame whether the game may advance, and Draw builds the whole
 * window anew each time. A click acts at once on the live objects, so the drawing code must cope
 * with objects that change under it. The selection, the search text and the pause last from one
 * Draw to the next.
 */
#include "engine/app/object_viewer.h"

#include <SDL2/SDL.h>
#include <backends/imgui_impl_opengl3.h>
#include <imgui.h>
#include <imgui_stdlib.h>
#if __has_include(<backends/imgui_impl_sdl2.h>)
#include <backends/imgui_impl_sdl2.h>
#else  // the header's name in Debian 12
#include <backends/imgui_impl_sdl.h>
#endif

#include "engine/animate/animator.h"
#include "engine/app/app.h"
#include "engine/app/field_editor.h"
#include "engine/base/memory.h"
#include "engine/describe/text_context.h"
#include "engine/render/graphics.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/scene/world.h"

namespace Engine {

namespace {
constexpr std::size_t maxLogLines = 200;
constexpr float unscaledHeight = 960;  // pixels; in higher windows, the text grows

// Compares byte by byte. The bytes are taken as unsigned char because std::tolower is undefined
// for negative values, which a char outside ASCII can have.
bool ContainsIgnoringCase(std::string_view name, std::string_view part) {
  return std::search(name.begin(), name.end(), part.begin(), part.end(),
                     [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); }) !=
         name.end();
}
}  // namespace

ObjectViewer::ObjectViewer(SDL_Window* window, void* context) {
  ImGui::CreateContext();
  // Without this file, ImGui doesn't remember the window's place between runs, so each run starts
  // with the position and size set in Draw.
  ImGui::GetIO().IniFilename = nullptr;
  // Both backends keep their data in the ImGui context, so it must exist before them, and the
  // destructor shuts them down before it destroys the context.
  ImGui_ImplSDL2_InitForOpenGL(window, context);
  ImGui_ImplOpenGL3_Init("#version 300 es");
  Log::OnLine().Add(Listen<&ObjectViewer::AddLogLine>(this));
}

ObjectViewer::~ObjectViewer() {
  ImGui_ImplOpenGL3_Shutdown();
  ImGui_ImplSDL2_Shutdown();
  ImGui::DestroyContext();
}

void ObjectViewer::AddLogLine(const LogLine& line) {
  // The stack's text stays empty until ShowLog needs it.
  log.push_back({line, {}});
  if (log.size() > maxLogLines) log.pop_front();
}

bool ObjectViewer::HandleEvent(const SDL_Event& event) {
  if (!open) return false;
  // ImGui gets every event while the viewer is open, also those that the game gets too. A result
  // of true keeps the event from the game.
  ImGui_ImplSDL2_ProcessEvent(&event);
  const ImGuiIO& io = ImGui::GetIO();
  switch (event.type) {
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEMOTION:
    case SDL_MOUSEWHEEL: return io.WantCaptureMouse;
    // True only while a text field is being edited, so the game's keys work as long as the
    // developer isn't typing.
    case SDL_KEYDOWN: return io.WantTextInput;
    // The game always gets the release of a key or button. Otherwise, a key could stay pressed in the game.
    default: return false;
  }
}

bool ObjectViewer::ShouldRunFrame() {
  if (!open || !gamePaused) return true;
  // The request is used up when it is read, so one click on "One frame" lets a single frame run
  // and the game then stands still again.
  const bool shouldRun = runOneFrame;
  runOneFrame = false;
  return shouldRun;
}

void ObjectViewer::Draw() {
  if (!open) return;
  ImGui_ImplOpenGL3_NewFrame();
  ImGui_ImplSDL2_NewFrame();
  // A height of 1440 gives a scale of 1440 / 960 = 1.5. A height of 720 would give 0.75, which is
  // raised to 1 to keep the text readable.
  ImGui::GetIO().FontGlobalScale = std::max(1.f, float(Screen::Height()) / unscaledHeight);
  ImGui::NewFrame();
  const ImVec2 screen = ImGui::GetIO().DisplaySize;
  ImGui::SetNextWindowPos({0, 0}, ImGuiCond_FirstUseEver);
  ImGui::SetNextWindowSize({screen.x, screen.y * 0.45f}, ImGuiCond_FirstUseEver);
  ImGui::SetNextWindowBgAlpha(0.85f);
  // The window's close button sets `open` to false, and from then on Draw returns at once. Begin
  // returns false while the window is collapsed, but End must be called even then.
  if (ImGui::Begin("Objects", &open)) {
    ShowToolbar();
    // The tree and the selected object share the upper three quarters, and the log fills the rest.
    const float height = ImGui::GetContentRegionAvail().y * 0.75f;
    ImGui::BeginChild("tree", {screen.x * 0.4f, height});
    ImGui::InputTextWithHint("##wanted", "name or class", &searchText);
    for (const auto& scene : World::Current().Scenes())
      for (std::size_t i = 0; i < scene->Roots().size(); ++i) ShowTree(*scene->Roots()[i]);
    ImGui::EndChild();
    ImGui::SameLine();
    ImGui::BeginChild("chosen", {0, height});
    ShowSelected();
    ImGui::EndChild();
    ShowLog();
  }
  ImGui::End();
  ImGui::Render();
  ImGui_ImplOpenGL3_RenderDrawData(ImGui::GetDrawData());
}

void ObjectViewer::ShowToolbar() {
  if (ImGui::Button(gamePaused ? "Play" : "Pause")) gamePaused = !gamePaused;
  ImGui::SameLine();
  // Also pauses a running game, as ShouldRunFrame looks at runOneFrame only while the game is
  // paused.
  if (ImGui::Button("One frame")) gamePaused = runOneFrame = true;
  ImGui::SameLine();
  const std::uint64_t allocations = Memory::Allocations();
  ImGui::Text("%u  %.1f ms  %d draws  %.0f MB  %d allocations", Frame::Number(),
              double(Frame::UnscaledDelta()) * 1000, Graphics::FrameStats().drawCalls,
              double(Memory::HeapInUse()) / 1e6, int(allocations - allocationsBefore));
  allocationsBefore = Memory::Allocations();  // counted again, to leave out those made by ImGui::Text
}

/// Whether the search text is part of the name of the object, of one of its behaviours, or of a descendant.
bool ObjectViewer::ContainsMatch(const SceneObject& object) const {
  // The test for an empty search text also covers an object without a name, for which
  // ContainsIgnoringCase would return false.
  if (searchText.empty() || ContainsIgnoringCase(object.Name(), searchText)) return true;
  for (const auto& behaviour : object.Behaviours())
    if (ContainsIgnoringCase(behaviour->Class().name, searchText)) return true;
  return std::any_of(object.Children().begin(), object.Children().end(),
                     [&](auto& child) { return ContainsMatch(*child); });
}

/// Shows the object and its descendants in the tree. While a search text is set, shows only the objects that
/// match it, and their ancestors.
void ObjectViewer::ShowTree(SceneObject& object) {
  // Children are tested on their own, even below a match. If "House" has the children "Door" and
  // "Roof", a search for "door" shows "House" and "Door" but not "Roof".
  if (!object.Alive() || !ContainsMatch(object)) return;
  ImGuiTreeNodeFlags flags = ImGuiTreeNodeFlags_OpenOnArrow | ImGuiTreeNodeFlags_SpanAvailWidth;
  if (object.Children().empty()) flags |= ImGuiTreeNodeFlags_Leaf;
  if (selected.Get() == &object) flags |= ImGuiTreeNodeFlags_Selected;
  if (!searchText.empty()) ImGui::SetNextItemOpen(true);  // so that all matches are visible
  if (!object.Active()) ImGui::PushStyleColor(ImGuiCol_Text, ImGui::GetStyleColorVec4(ImGuiCol_TextDisabled));
  // The object's address serves as the ID, so objects with the same name open and close
  // separately.
  const bool shown = ImGui::TreeNodeEx(&object, flags, "%s", object.Name().c_str());
  if (!object.Active()) ImGui::PopStyleColor();
  // Refers to the item drawn last, so it must come before the children are drawn.
  if (ImGui::IsItemClicked()) selected = &object;
  // TreePop may only be called if TreeNodeEx has returned true.
  if (!shown) return;
  for (std::size_t i = 0; i < object.Children().size(); ++i) ShowTree(*object.Children()[i]);
  ImGui::TreePop();
}

void ObjectViewer::ShowSelected() {
  SceneObject* object = selected.Get();
  if (!object) return ImGui::TextDisabled("No object selected");
  ImGui::TextUnformatted(object->LogName().c_str());
  bool active = object->ActiveSelf();
  if (ImGui::Checkbox("active", &active)) object->SetActive(active);
  ImGui::SameLine();
  ImGui::TextDisabled("tag %s, layer %s", object->Tag().c_str(),
                      std::string(Layers::Name(object->Layer())).c_str());
  ImGui::SameLine();
  // Returns right away, so that nothing more of the destroyed object is shown or edited in this
  // Draw.
  if (ImGui::SmallButton("Destroy")) return Destroy(object);
  ShowTransform(*object);
  for (std::size_t i = 0; i < object->Behaviours().size(); ++i)  // by index, as a click may add behaviours
    if (object->Behaviours()[i]->Alive()) ShowBehaviour(*object->Behaviours()[i]);
}

void ObjectViewer::ShowTransform(SceneObject& object) {
  Transform& transform = object.GetTransform();
  // Works on a copy and returns it only when the developer has changed it, so the setters aren't
  // called in every Draw. DragFloat3 writes three floats from &now.x on, which needs x, y and z to
  // lie next to each other in Vec3. Equal limits of 0 mean no limits.
  const auto edit = [](const char* name, Vec3 now, float speed) -> std::optional<Vec3> {
    return ImGui::DragFloat3(name, &now.x, speed, 0, 0, "%g") ? std::optional(now) : std::nullopt;
  };
  if (const auto to = edit("position", transform.LocalPosition(), 0.05f)) transform.SetLocalPosition(*to);
  if (const auto to = edit("angles", transform.LocalAngles(), 0.5f)) transform.SetLocalAngles(*to);
  if (const auto to = edit("scale", transform.LocalScale(), 0.01f)) transform.SetLocalScale(*to);
}

/// Shows the fields of the behaviour. A click on a reference selects the object it refers to.
void ObjectViewer::ShowBehaviour(Behaviour& behaviour) {
  const ClassInfo& info = behaviour.Class();
  // Keeps the widgets of two behaviours of the same class apart, as their labels are the same.
  ImGui::PushID(&behaviour);
  if (ImGui::CollapsingHeader(std::string(info.name).c_str(), ImGuiTreeNodeFlags_DefaultOpen)) {
    Ref<Tracked> clickedObject;
    // Called once after all fields are drawn, and only if one has changed, so the behaviour can
    // react to the new values.
    if (EditFields(info, &behaviour, clickedObject) && info.onChanged) info.onChanged(&behaviour);
    // A reference can lead to an object or to a behaviour; for a behaviour, its object is
    // selected. ShowSelected still finishes the old object, and the next Draw shows the new one.
    if (auto* object = dynamic_cast<SceneObject*>(clickedObject.Get())) selected = object;
    if (auto* other = dynamic_cast<Behaviour*>(clickedObject.Get())) selected = &other->Object();
    if (auto* animator = dynamic_cast<Animator*>(&behaviour); animator && animator->GetMachine())
      ShowAnimator(*animator);
    ShowOperationButtons(behaviour);
  }
  ImGui::PopID();
}

/// Shows the current state and lets the developer change the parameters.
void ObjectViewer::ShowAnimator(Animator& animator) {
  // The state is only asked for once the animator is ready, while the parameters are listed in
  // either case.
  if (animator.Ready()) ImGui::Text("state %s", std::string(animator.State().name).c_str());
  for (const Machine::Parameter& parameter : animator.Parameters()) {
    const char* name = parameter.name.c_str();
    switch (parameter.kind) {
      case Machine::Kind::Trigger:
        if (ImGui::SmallButton(name)) animator.SetTrigger(parameter.id);
        break;
      case Machine::Kind::Bool: {
        bool value = animator.Get<bool>(parameter.id);
        if (ImGui::Checkbox(name, &value)) animator.Set(parameter.id, value);
        break;
      }
      case Machine::Kind::Int: {
        int value = animator.Get<int>(parameter.id);
        if (ImGui::InputInt(name, &value)) animator.Set(parameter.id, value);
        break;
      }
      case Machine::Kind::Float: {
        float value = animator.Get<float>(parameter.id);
        if (ImGui::DragFloat(name, &value, /*v_speed=*/0.01f)) animator.Set(parameter.id, value);
        break;
      }
    }
  }
}

/// Operations are functions that content can call, such as in the listeners of a button. Each gets a button
/// here.
void ObjectViewer::ShowOperationButtons(Behaviour& behaviour) {
  const auto& operations = behaviour.Class().operations;
  const bool anyTakesArgument =
      std::any_of(operations.begin(), operations.end(), [](auto& o) { return o.argument; });
  // Each behaviour with such an operation shows this field, but all of them edit the same
  // argumentText.
  if (anyTakesArgument) ImGui::InputTextWithHint("##argument", "value for an operation", &argumentText);
  for (const Operation& operation : operations) {
    const std::string name = std::string(operation.name) + (operation.argument ? "(..)" : "");
    if (!ImGui::SmallButton(name.c_str())) continue;
    // Reading the argument throws when the text is wrong, and the operation may throw, too. Caught
    // here, so that the PopID and End calls that ImGui needs still follow.
    CatchAndLog(&behaviour, [&] {
      // Stays null for an operation without an argument. Otherwise it owns the value that make()
      // creates, which lives until the call is over.
      std::shared_ptr<void> value;
      if (operation.argument) {
        value = operation.argument->make();
        operation.argument->read(value.get(), argumentText, TextContext("object viewer"));
      }
      operation.call(&behaviour, value.get());
    });
  }
}

void ObjectViewer::ShowLog() {
  ImGui::BeginChild("log", {0, 0}, true);
  for (auto& [line, stack] : log) {
    const bool isError = line.kind != LogKind::Log && line.kind != LogKind::Warning;
    const ImVec4 colour = isError ? ImVec4(1, 0.5f, 0.5f, 1) : ImGui::GetStyleColorVec4(ImGuiCol_Text);
    ImGui::PushStyleColor(ImGuiCol_Text, colour);
    // All lines have the label "line", so the address tells them apart. It stays the same when
    // lines are added at the end or dropped at the front, so an opened line stays open.
    ImGui::PushID(&line);
    if (ImGui::TreeNodeEx("line", ImGuiTreeNodeFlags_SpanAvailWidth, "%s%s", Prefix(line.kind),
                          line.text.c_str())) {
      if (stack.empty()) stack = line.stack.Text() + '\n';  // takes long, so only for opened lines
      ImGui::TextUnformatted(stack.c_str());
      ImGui::TreePop();
    }
    ImGui::PopID();
    ImGui::PopStyleColor();
  }
  // Compares with the end before the scroll position is changed, so the log follows new lines only
  // if the developer hasn't scrolled up to read older ones.
  const bool isAtEnd = ImGui::GetScrollY() >= ImGui::GetScrollMaxY();
  if (isAtEnd) ImGui::SetScrollHereY(1);  // follows new lines
  ImGui::EndChild();
}

}  // namespace Engine
