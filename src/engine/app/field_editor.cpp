#include "engine/app/field_editor.h"

#include <imgui.h>
#include <imgui_stdlib.h>

#include "engine/base/log.h"
#include "engine/describe/text_context.h"

namespace Engine {

namespace {

/// Sets the value from a text in the format of content files. Returns false if the text is wrong.
bool SetFromText(const ValueType& type, void* value, const std::string& text) {
  try {
    type.read(value, text, TextContext("object viewer"));
    return true;
  } catch (const ContentError& mistake) {
    Log::Warning(mistake.what());
    return false;
  }
}

/// Shows the value as a text. It changes when the developer presses Enter.
bool EditText(const char* name, const ValueType& type, void* value) {
  std::string text = type.show(value);
  return ImGui::InputText(name, &text, ImGuiInputTextFlags_EnterReturnsTrue) &&
         SetFromText(type, value, text);
}

/// Shows a list of the possible values.
bool EditChoice(const char* name, const ValueType& type, void* value) {
  const std::string current = type.show(value);
  bool changed = false;
  if (!ImGui::BeginCombo(name, current.c_str())) return false;
  for (const std::string_view choice : type.choices)
    if (ImGui::Selectable(std::string(choice).c_str(), choice == current))
      changed = SetFromText(type, value, std::string(choice));
  ImGui::EndCombo();
  return changed;
}

/// Shows a button for the object that a reference refers to.
void ShowReference(const char* name, const ValueType& type, const void* value, Ref<Tracked>& clickedObject) {
  Tracked* target = type.target(value);
  if (!target)
    ImGui::TextDisabled("-> none");
  else if (ImGui::SmallButton(("-> " + target->LogName()).c_str()))
    clickedObject = target;
  ImGui::SameLine();
  ImGui::TextUnformatted(name);
}

/// Shows the fields of a record when the developer opens it.
bool EditRecord(const char* name, const ValueType& type, void* value, Ref<Tracked>& clickedObject) {
  if (!ImGui::TreeNode(name)) return false;
  const bool changed = EditFields(*type.record(), value, clickedObject);
  ImGui::TreePop();
  return changed;
}

}  // namespace

bool EditValue(std::string_view fieldName, const ValueType& type, void* value, Ref<Tracked>& clickedObject) {
  using Kind = ValueType::Kind;
  const std::string nameText(fieldName);
  const char* name = nameText.c_str();
  switch (type.kind) {
    case Kind::Bool: return ImGui::Checkbox(name, static_cast<bool*>(value));
    case Kind::Colour: return ImGui::ColorEdit4(name, static_cast<float*>(value));
    case Kind::Number:
    case Kind::Vector:
      if (!type.floatCount) return EditText(name, type, value);  // such as an integer
      return ImGui::DragScalarN(name, ImGuiDataType_Float, value, type.floatCount, 0.01f, nullptr, nullptr,
                                "%g");
    case Kind::Text: return EditText(name, type, value);
    case Kind::Enumeration: return EditChoice(name, type, value);
    case Kind::Record: return EditRecord(name, type, value, clickedObject);
    case Kind::Reference: ShowReference(name, type, value, clickedObject); return false;
    default: ImGui::LabelText(name, "%s", type.show(value).c_str()); return false;
  }
}

bool EditFields(const ClassInfo& info, void* object, Ref<Tracked>& clickedObject) {
  bool changed = false;
  for (const Field& field : info.fields) {
    ImGui::PushID(&field);
    changed |= EditValue(field.name, *field.type, field.at(object), clickedObject);
    ImGui::PopID();
  }
  return changed;
}

}  // namespace Engine
