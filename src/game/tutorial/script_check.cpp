// The command `./dev pack` runs these checks of the tutorials' script. A mistake in the script can leave a
// player stuck.
#include <set>

#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"
#include "engine/text/terms.h"
#include "game/tutorial/contextual_ftue_flow_element.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/level_flow_elements.h"
#include "game/util/enum_service.h"

namespace Vexo::FTUE {

namespace {
using Report = Engine::ContentCheck::Report;

/// Screens set these ids while the game runs, so content doesn't contain them.
constexpr ArrowID idsSetByScreens[] = {
    ArrowID::PregameBoosterExtendedAim,    ArrowID::PregameBoosterExtraBubbles,
    ArrowID::PregameBoosterAdditionalSlot, ArrowID::DiamondShopCollectible,
    ArrowID::DiamondShopFreeDailyDiamonds, ArrowID::PetShopSecondPurchaseButton};

/// The files that describe templates and scenes.
std::vector<const Engine::BundleEntry*> TreeFiles() {
  std::vector<const Engine::BundleEntry*> files;
  for (const auto& bundle : Engine::Assets::Bundles())
    for (const Engine::BundleEntry& entry : bundle->File().Entries())
      if (entry.kind == Engine::AssetKind::Text && entry.Extension() == "tree") files.push_back(&entry);
  return files;
}

/// Whether `word` occurs in the text, and not only as the beginning of a longer word.
bool ContainsWord(std::string_view text, std::string_view word) {
  for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
    const std::size_t end = at + word.size();
    if (end == text.size() || !std::isalpha(static_cast<unsigned char>(text[end]))) return true;
  }
  return false;
}

bool HasArrowHolder(ArrowID id) {
  if (std::ranges::count(idsSetByScreens, id) > 0) return true;
  const std::string field = " id=" + std::string(EnumService::ToName(id));
  return std::ranges::any_of(
      TreeFiles(), [&](const Engine::BundleEntry* file) { return ContainsWord(file->Text(), field); });
}

/// Whether the element ever runs the component. A LevelFlowElement runs the components in its children
/// "PregameScreen" and "LevelStart". A ComplexFlowElement runs all components. Other elements run none.
bool RunsComponent(const FlowElement& element, const FlowElementComponent& component) {
  if (dynamic_cast<const ComplexFlowElement*>(&element)) return true;
  if (!dynamic_cast<const LevelFlowElement*>(&element)) return false;
  return std::ranges::any_of(std::array{"PregameScreen", "LevelStart"}, [&](const char* name) {
    const Engine::SceneObject* child = element.Object().Child(name);
    return child && (&component.Object() == child || component.Object().IsDescendantOf(*child));
  });
}

/// Calls `reportHere` if the component never runs, or if its text or its arrow's target is missing.
void CheckComponent(const FlowElement& element, const UIFlowElementComponent& component,
                    const Report& reportHere) {
  if (!RunsComponent(element, component)) reportHere("this step never runs its UIFlowElementComponent");
  if (const std::string term = component.Term(); !term.empty() && Engine::Terms::Get(term).empty())
    reportHere("there is no term \"" + term + '"');
  if (component.Arrow() != ArrowID::None && !HasArrowHolder(component.Arrow()))
    reportHere("no UIArrowHolder has the id " + std::string(EnumService::ToName(component.Arrow())));
}

/// Whether the element shows something that the player can close. Ignores what belongs to another step.
bool ShowsSomethingThatCloses(const FlowElement& element) {
  return std::ranges::any_of(element.Components(), [&](const FlowElementComponent* component) {
    const auto* ui = dynamic_cast<const UIFlowElementComponent*>(component);
    return ui && ui->Closes() && ui->Step() == element.Step();
  });
}

/// Reports mistakes in one step of the script. Contextual steps can run at any time, and are below the object
/// "Contextual". The others are in the main flow.
void CheckElement(const FlowElement& element, bool isBelowContextual, const Report& report) {
  const auto reportHere = [&](const std::string& mistake) {
    report(element.Object().LogName() + ": " + mistake);
  };
  if (element.Step() == FTUEStep::None)
    return reportHere("neither the object's name nor its step is an FTUEStep");
  if (isBelowContextual != QIV::FTUE::FTUEStepExtension::IsContextualFTUE(element.Step()))
    reportHere("contextual steps must be below Contextual, and other steps must not");
  if (const auto* levelElement = dynamic_cast<const ILevelFlowElement*>(&element))
    if (levelElement->LevelIndex() >= 0 && !element.SaveOnCompletingThisStep())
      reportHere("a step of a level needs saveOnCompletingThisStep");

  for (const FlowElementComponent* component : element.Components())
    if (const auto* ui = dynamic_cast<const UIFlowElementComponent*>(component))
      CheckComponent(element, *ui, reportHere);
  if (isBelowContextual && !ShowsSomethingThatCloses(element))
    reportHere("a contextual step must show something that closes, or no other contextual step can follow");
}

/// Reports bubbles whose `stepToTrigger` is missing from the script. A file describes one bubble, so it
/// contains this field at most once.
void CheckTriggers(const std::set<FTUEStep>& scriptSteps, const Report& report) {
  constexpr std::string_view field = " stepToTrigger=";
  for (const Engine::BundleEntry* file : TreeFiles()) {
    const std::string_view text = file->Text();
    const std::size_t at = text.find(field);
    if (at == text.npos) continue;
    const std::string_view textFromName = text.substr(at + field.size());
    const std::string_view name = textFromName.substr(0, textFromName.find_first_of(" \n"));
    const auto step = Engine::NamesOf<FTUEStep>::Value(name);
    if (!step) continue;  // the name is no FTUEStep, which is reported when the file is loaded
    if (scriptSteps.contains(*step)) continue;
    const auto line = 1 + std::ranges::count(text.substr(0, at), '\n');
    report(std::string(file->source) + ':' + std::to_string(line) + ": the tutorials have no step " +
           std::string(name));
  }
}

void CheckScript(Engine::SceneObject& root, const Report& report) {
  const auto* service = root.Get<FTUEService>();
  if (!service) return;
  if (service->MainFlow().empty()) report(root.LogName() + ": the main flow of the tutorials is empty");
  std::set<FTUEStep> steps;
  for (const bool contextual : {false, true})
    for (const FlowElement* element : contextual ? service->ContextualElements() : service->MainFlow()) {
      CheckElement(*element, contextual, report);
      if (element->Step() != FTUEStep::None && !steps.insert(element->Step()).second)
        report(element->Object().LogName() + ": another object has the same step");
    }
  CheckTriggers(steps, report);
}

const Engine::ContentCheck scriptCheck(&CheckScript);
}  // namespace

}  // namespace Vexo::FTUE
