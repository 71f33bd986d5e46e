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
using Tell = Engine::ContentCheck::Tell;

/// Screens set these ids while the game runs, so content doesn't contain them.
constexpr ArrowID idsSetByScreens[] = {
    ArrowID::PregameBoosterExtendedAim,    ArrowID::PregameBoosterExtraBubbles,
    ArrowID::PregameBoosterAdditionalSlot, ArrowID::DiamondShopCollectible,
    ArrowID::DiamondShopFreeDailyDiamonds, ArrowID::PetShopSecondPurchaseButton};

bool HasHolder(ArrowID id) {
  if (std::ranges::count(idsSetByScreens, id) > 0) return true;
  const std::string word = " id=" + std::string(EnumService::ToName(id));
  for (const auto& bundle : Engine::Assets::Bundles())
    for (const Engine::BundleEntry& entry : bundle->File().Entries()) {
      if (entry.kind != Engine::AssetKind::Text || entry.Extension() != "tree") continue;
      const std::string_view text = entry.Text();
      for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1))
        if (at + word.size() == text.size() ||
            !std::isalpha(static_cast<unsigned char>(text[at + word.size()])))
          return true;
    }
  return false;
}

/// Whether the element ever runs the component. A LevelFlowElement runs the components in its children
/// "PregameScreen" and "LevelStart". A ComplexFlowElement runs all components. Other elements run none.
bool Runs(const FlowElement& element, const FlowElementComponent& component) {
  if (!dynamic_cast<const LevelFlowElement*>(&element))
    return dynamic_cast<const ComplexFlowElement*>(&element) != nullptr;
  return std::ranges::any_of(std::array{"PregameScreen", "LevelStart"}, [&](const char* name) {
    const Engine::SceneObject* list = element.Object().Child(name);
    return list && (&component.Object() == list || component.Object().IsBelow(*list));
  });
}

void CheckElement(const FlowElement& element, bool contextual, const Tell& tell) {
  const auto refuse = [&](const std::string& why) { tell(element.Object().Where() + ": " + why); };
  if (element.Step() == FTUEStep::None)
    return refuse("neither the object's name nor its step is an FTUEStep");
  if (contextual != QIV::FTUE::FTUEStepExtension::IsContextualFTUE(element.Step()))
    refuse("contextual steps must be below Contextual, and other steps must not");
  if (const auto* bound = dynamic_cast<const ILevelFlowElement*>(&element))
    if (bound->LevelIndex() >= 0 && !element.SaveOnCompletingThisStep())
      refuse("a step of a level needs saveOnCompletingThisStep");

  bool closes = false;
  for (const FlowElementComponent* component : element.Components()) {
    const auto* ui = dynamic_cast<const UIFlowElementComponent*>(component);
    if (!ui) continue;
    if (!Runs(element, *ui)) refuse("this step never runs its UIFlowElementComponent");
    closes = closes || (ui->Closes() && ui->Step() == element.Step());
    if (const std::string term = ui->Term(); !term.empty() && Engine::Terms::Get(term).empty())
      refuse("there is no term \"" + term + '"');
    if (ui->Arrow() != ArrowID::None && !HasHolder(ui->Arrow()))
      refuse("no UIArrowHolder has the id " + std::string(EnumService::ToName(ui->Arrow())));
  }
  if (contextual && !closes)
    refuse("a contextual step must show something that closes, or no other contextual step can follow");
}

/// Reports bubbles whose `stepToTrigger` is missing from the script.
void CheckTriggers(const std::set<FTUEStep>& steps, const Tell& tell) {
  constexpr std::string_view word = " stepToTrigger=";
  for (const auto& bundle : Engine::Assets::Bundles())
    for (const Engine::BundleEntry& entry : bundle->File().Entries()) {
      if (entry.kind != Engine::AssetKind::Text || entry.Extension() != "tree") continue;
      const std::string_view text = entry.Text();
      const std::size_t at = text.find(word);
      if (at == text.npos) continue;
      const std::string_view rest = text.substr(at + word.size()),
                             name = rest.substr(0, rest.find_first_of(" \n"));
      if (const auto step = Engine::NamesOf<FTUEStep>::Value(name); step && !steps.contains(*step))
        tell(std::string(entry.source) + ':' +
             std::to_string(1 + std::ranges::count(text.substr(0, at), '\n')) +
             ": the tutorials have no step " + std::string(name));
    }
}

void CheckScript(Engine::SceneObject& root, const Tell& tell) {
  const auto* service = root.Get<FTUEService>();
  if (!service) return;
  if (service->MainFlow().empty()) tell(root.Where() + ": the main flow of the tutorials is empty");
  std::set<FTUEStep> steps;
  for (const bool contextual : {false, true})
    for (const FlowElement* element : contextual ? service->ContextualElements() : service->MainFlow()) {
      CheckElement(*element, contextual, tell);
      if (element->Step() != FTUEStep::None && !steps.insert(element->Step()).second)
        tell(element->Object().Where() + ": another object has the same step");
    }
  CheckTriggers(steps, tell);
}

const Engine::ContentCheck scriptCheck(&CheckScript);
}  // namespace

}  // namespace Vexo::FTUE
