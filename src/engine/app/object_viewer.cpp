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
#include "engine/render/graphics.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/scene/world.h"

namespace Engine {

namespace {
constexpr std::size_t linesKept = 200;
constexpr float plainHeight = 960;  // pixels; in higher windows, the text grows

bool Has(std::string_view name, std::string_view part) {
  return std::search(name.begin(), name.end(), part.begin(), part.end(),
                     [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); }) !=
         name.end();
}
}  // namespace

ObjectViewer::ObjectViewer(SDL_Window* window, void* context) {
  ImGui::CreateContext();
  ImGui::GetIO().IniFilename = nullptr;
  ImGui_ImplSDL2_InitForOpenGL(window, context);
  ImGui_ImplOpenGL3_Init("#version 300 es");
  Log::OnLine().Add(Listen<&ObjectViewer::TakeLine>(this));
}

ObjectViewer::~ObjectViewer() {
  ImGui_ImplOpenGL3_Shutdown();
  ImGui_ImplSDL2_Shutdown();
  ImGui::DestroyContext();
}

void ObjectViewer::TakeLine(const LogLine& line) {
  log.push_back({line, {}});
  if (log.size() > linesKept) log.pop_front();
}

bool ObjectViewer::Takes(const SDL_Event& event) {
  if (!open) return false;
  ImGui_ImplSDL2_ProcessEvent(&event);
  const ImGuiIO& io = ImGui::GetIO();
  switch (event.type) {
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEMOTION:
    case SDL_MOUSEWHEEL: return io.WantCaptureMouse;
    case SDL_KEYDOWN: return io.WantTextInput;
    // The game always gets the release of a key or button. Otherwise, a key could stay pressed in the game.
    default: return false;
  }
}

bool ObjectViewer::LetsFramePass() { return !open || !still || std::exchange(oneFrame, false); }

void ObjectViewer::Draw() {
  if (!open) return;
  ImGui_ImplOpenGL3_NewFrame();
  ImGui_ImplSDL2_NewFrame();
  ImGui::GetIO().FontGlobalScale = std::max(1.f, float(Screen::Height()) / plainHeight);
  ImGui::NewFrame();
  const ImVec2 screen = ImGui::GetIO().DisplaySize;
  ImGui::SetNextWindowPos({0, 0}, ImGuiCond_FirstUseEver);
  ImGui::SetNextWindowSize({screen.x, screen.y * 0.45f}, ImGuiCond_FirstUseEver);
  ImGui::SetNextWindowBgAlpha(0.85f);
  if (ImGui::Begin("Objects", &open)) {
    ShowBar();
    const float height = ImGui::GetContentRegionAvail().y * 0.75f;
    ImGui::BeginChild("tree", {screen.x * 0.4f, height});
    ImGui::InputTextWithHint("##wanted", "name or class", &wanted);
    for (const auto& scene : World::Current().Scenes())
      for (std::size_t i = 0; i < scene->Roots().size(); ++i) ShowTree(*scene->Roots()[i]);
    ImGui::EndChild();
    ImGui::SameLine();
    ImGui::BeginChild("chosen", {0, height});
    ShowChosen();
    ImGui::EndChild();
    ShowLog();
  }
  ImGui::End();
  ImGui::Render();
  ImGui_ImplOpenGL3_RenderDrawData(ImGui::GetDrawData());
}

void ObjectViewer::ShowBar() {
  if (ImGui::Button(still ? "Play" : "Pause")) still = !still;
  ImGui::SameLine();
  if (ImGui::Button("One frame")) still = oneFrame = true;
  ImGui::SameLine();
  const std::uint64_t allocations = Memory::Allocations();
  ImGui::Text("%u  %.1f ms  %d draws  %.0f MB  %d allocations", Frame::Number(),
              double(Frame::UnscaledDelta()) * 1000, Graphics::FrameStats().drawCalls,
              double(Memory::HeapInUse()) / 1e6, int(allocations - allocationsBefore));
  allocationsBefore = Memory::Allocations();
}

bool ObjectViewer::IsWanted(const SceneObject& object) const {
  if (wanted.empty() || Has(object.Name(), wanted)) return true;
  for (const auto& behaviour : object.Behaviours())
    if (Has(behaviour->Class().name, wanted)) return true;
  return std::any_of(object.Children().begin(), object.Children().end(),
                     [&](auto& child) { return IsWanted(*child); });
}

void ObjectViewer::ShowTree(SceneObject& object) {
  if (!object.Alive() || !IsWanted(object)) return;
  ImGuiTreeNodeFlags flags = ImGuiTreeNodeFlags_OpenOnArrow | ImGuiTreeNodeFlags_SpanAvailWidth;
  if (object.Children().empty()) flags |= ImGuiTreeNodeFlags_Leaf;
  if (chosen.Get() == &object) flags |= ImGuiTreeNodeFlags_Selected;
  if (!wanted.empty()) ImGui::SetNextItemOpen(true);
  if (!object.Active()) ImGui::PushStyleColor(ImGuiCol_Text, ImGui::GetStyleColorVec4(ImGuiCol_TextDisabled));
  const bool shown = ImGui::TreeNodeEx(&object, flags, "%s", object.Name().c_str());
  if (!object.Active()) ImGui::PopStyleColor();
  if (ImGui::IsItemClicked()) chosen = &object;
  if (!shown) return;
  for (std::size_t i = 0; i < object.Children().size(); ++i) ShowTree(*object.Children()[i]);
  ImGui::TreePop();
}

void ObjectViewer::ShowChosen() {
  SceneObject* object = chosen.Get();
  if (!object) return ImGui::TextDisabled("No object selected");
  ImGui::TextUnformatted(object->LogName().c_str());
  bool active = object->ActiveSelf();
  if (ImGui::Checkbox("active", &active)) object->SetActive(active);
  ImGui::SameLine();
  ImGui::TextDisabled("tag %s, layer %s", object->Tag().c_str(),
                      std::string(Layers::Name(object->Layer())).c_str());
  ImGui::SameLine();
  if (ImGui::SmallButton("Destroy")) return Destroy(object);
  ShowTransform(*object);
  for (std::size_t i = 0; i < object->Behaviours().size(); ++i)  // by index, as a click may add behaviours
    if (object->Behaviours()[i]->Alive()) ShowBehaviour(*object->Behaviours()[i]);
}

void ObjectViewer::ShowTransform(SceneObject& object) {
  Transform& transform = object.GetTransform();
  const auto edit = [](const char* name, Vec3 now, float speed) -> std::optional<Vec3> {
    return ImGui::DragFloat3(name, &now.x, speed, 0, 0, "%g") ? std::optional(now) : std::nullopt;
  };
  if (const auto to = edit("position", transform.LocalPosition(), 0.05f)) transform.SetLocalPosition(*to);
  if (const auto to = edit("angles", transform.LocalAngles(), 0.5f)) transform.SetLocalAngles(*to);
  if (const auto to = edit("scale", transform.LocalScale(), 0.01f)) transform.SetLocalScale(*to);
}

void ObjectViewer::ShowBehaviour(Behaviour& behaviour) {
  const ClassInfo& info = behaviour.Class();
  ImGui::PushID(&behaviour);
  if (ImGui::CollapsingHeader(std::string(info.name).c_str(), ImGuiTreeNodeFlags_DefaultOpen)) {
    Ref<Tracked> pressed;
    if (EditFields(info, &behaviour, pressed) && info.onChanged) info.onChanged(&behaviour);
    if (auto* object = dynamic_cast<SceneObject*>(pressed.Get())) chosen = object;
    if (auto* other = dynamic_cast<Behaviour*>(pressed.Get())) chosen = &other->Object();
    if (auto* animator = dynamic_cast<Animator*>(&behaviour); animator && animator->GetMachine())
      ShowMachine(*animator);
    ShowOperations(behaviour);
  }
  ImGui::PopID();
}

void ObjectViewer::ShowMachine(Animator& animator) {
  if (animator.Ready()) ImGui::Text("state %s", std::string(animator.State().name).c_str());
  for (const Machine::Parameter& parameter : animator.Parameters()) {
    const char* name = parameter.name.c_str();
    if (parameter.kind == Machine::Kind::Trigger) {
      if (ImGui::SmallButton(name)) animator.SetTrigger(parameter.id);
    } else if (bool on = animator.Get<bool>(parameter.id); parameter.kind == Machine::Kind::Bool) {
      if (ImGui::Checkbox(name, &on)) animator.Set(parameter.id, on);
    } else if (int whole = animator.Get<int>(parameter.id); parameter.kind == Machine::Kind::Int) {
      if (ImGui::InputInt(name, &whole)) animator.Set(parameter.id, whole);
    } else if (float number = animator.Get<float>(parameter.id); ImGui::DragFloat(name, &number, 0.01f)) {
      animator.Set(parameter.id, number);
    }
  }
}

void ObjectViewer::ShowOperations(Behaviour& behaviour) {
  const auto& operations = behaviour.Class().operations;
  const bool takes = std::any_of(operations.begin(), operations.end(), [](auto& o) { return o.argument; });
  if (takes) ImGui::InputTextWithHint("##argument", "value for an operation", &argument);
  for (const Operation& operation : operations) {
    const std::string name = std::string(operation.name) + (operation.argument ? "(..)" : "");
    if (!ImGui::SmallButton(name.c_str())) continue;
    const Tree tree("object viewer", "");
    Guarded(&behaviour, [&] {
      std::shared_ptr<void> value;
      if (operation.argument) {
        value = operation.argument->make();
        operation.argument->read(value.get(), argument, {tree});
      }
      operation.call(&behaviour, value.get());
    });
  }
}

void ObjectViewer::ShowLog() {
  ImGui::BeginChild("log", {0, 0}, true);
  for (auto& [line, stack] : log) {
    const bool bad = line.kind != LogKind::Log && line.kind != LogKind::Warning;
    const ImVec4 colour = bad ? ImVec4(1, 0.5f, 0.5f, 1) : ImGui::GetStyleColorVec4(ImGuiCol_Text);
    ImGui::PushStyleColor(ImGuiCol_Text, colour);
    ImGui::PushID(&line);
    if (ImGui::TreeNodeEx("line", ImGuiTreeNodeFlags_SpanAvailWidth, "%s%s", Prefix(line.kind),
                          line.text.c_str())) {
      if (stack.empty()) stack = line.stack.Text() + '\n';
      ImGui::TextUnformatted(stack.c_str());
      ImGui::TreePop();
    }
    ImGui::PopID();
    ImGui::PopStyleColor();
  }
  if (ImGui::GetScrollY() >= ImGui::GetScrollMaxY()) ImGui::SetScrollHereY(1);
  ImGui::EndChild();
}

}  // namespace Engine
