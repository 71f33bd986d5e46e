/*
 * Holds what a level editor works on and prepares the objects it needs. Init() completes the
 * categories and colours in `serializationObject`, and GetColor() later finds a setting's colour
 * by comparing it with the known settings. The converter and the pool are made or found on first
 * use and supplied with colours at each request, until DestroyResolver() ends them.
 * LevelEditorStatus finds the editor in the scene, clears its level and reports whether the window
 * and the game service are there.
 */
#include "level_editor/information.h"

#include "engine/base/state.h"
#include "engine/scene/world.h"
#include "game/core/service_locator.h"
#include "game/ui/rendering/color_extensions.h"

namespace QIV::LevelEditorNew {

ENGINE_REGISTER(LevelEditorInformation, LevelEditorHolder);

void LevelEditorInformation::Describe(Engine::Description<LevelEditorInformation>& d) {
  using I = LevelEditorInformation;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&I::serializationObject, &I::levelData, &I::hexFieldWidth, &I::hexFieldHeight,
              &I::cameraMaxPosition, &I::availableColors, &I::assets, &I::rackParent, &I::hexfield,
              &I::hexFieldToOrient, &I::service, &I::bubblePoolReference, &I::defaultCamera,
              &I::duplicationClipboard, &I::movementClipboard, &I::showGizmos, &I::currentBubbleType,
              &I::currentBubbleColor>();
}

LevelEditorInformation::Shared& LevelEditorInformation::Statics() { return Engine::State::Get<Shared>(); }

void LevelEditorInformation::Init() {
  auto& categories = serializationObject->categories;
  // A name that is already there is skipped, so a second Init() adds no duplicates. A new category
  // starts with a copy of the objects selected at that moment.
  for (const std::string& name : Statics().undeletableGroups)
    if (std::ranges::none_of(categories, [&](const auto& category) { return category.Key == name; }))
      categories.push_back({name, {currentlySelectedObjectList}});
  InitColors();
}

std::string LevelEditorInformation::CurrentCategoryName() const {
  const auto& categories = serializationObject->categories;
  // at() throws for an index past the end. A negative one becomes a huge number in the cast and
  // throws, too.
  return categories.empty()
             ? ""
             : categories.at(static_cast<std::size_t>(serializationObject->currentCategory)).Key;
}

// Adds both colours to the stored list, not just to the returned copy, so they come back even
// after ClearAvailableColors().
std::vector<BubbleColor> LevelEditorInformation::AvailableColors() {
  AddAvailableColor(BubbleColor::None);
  AddAvailableColor(BubbleColor::Random);
  return availableColors;
}

void LevelEditorInformation::AddAvailableColor(BubbleColor color) {
  if (std::ranges::count(availableColors, color) == 0) availableColors.push_back(color);
}

void LevelEditorInformation::InitColors() {
  std::vector<Engine::Colour>& colors = serializationObject->selectionColor;
  const std::size_t settingCount = serializationObject->bubbleComponentDataDictionary.size();
  // With five settings, an empty list gets seven colours. The sixth and seventh setting use the
  // spare ones, and the eighth makes the list grow to exactly eight.
  if (colors.empty())
    colors.resize(settingCount + 2);  // two spare ones, for settings that are added later
  else if (colors.size() < settingCount)
    colors.resize(settingCount);
  else
    return;  // each setting has a colour
  // The generator always returns the same colours in the same order, so older settings keep theirs.
  Vexo::Colors::ColourGenerator generator;
  for (Engine::Colour& color : colors) color = generator.NextColour();
}

Engine::Colour LevelEditorInformation::GetColor(const Gameplay::BubbleComponentDataList& settings) {
  const Engine::Colour blue = Engine::Colour::Hex(0x0000ff);
  // Afterwards there are at least as many colours as known settings, so colours[i] below is in
  // range.
  InitColors();
  if (settings.empty()) return blue;
  // These two lists belong together: each known setting has the colour with the same index.
  const auto& knownSettings = serializationObject->bubbleComponentDataDictionary;
  const std::vector<Engine::Colour>& colours = serializationObject->selectionColor;
  // The known setting is the first argument, as CheckEquality() accepts a derived class only for
  // the second. The first match wins.
  for (std::size_t i = 0; i < knownSettings.size(); ++i)
    if (CheckEquality(*knownSettings[i].Key, settings.front().Get())) return colours[i];
  return blue;
}

BubbleType LevelEditorInformation::CurrentBubbleType() const {
  if (currentBubbleType != BubbleType::None || !currentAsset) return currentBubbleType;
  const auto* bubble = currentAsset->FindInSubtree<Gameplay::Bubble>(true);
  return bubble ? bubble->Type() : BubbleType::None;
}

BubbleColor LevelEditorInformation::CurrentBubbleColor() const {
  if (currentBubbleColor != BubbleColor::None || !currentAsset) return currentBubbleColor;
  const auto* bubble = currentAsset->FindInSubtree<Gameplay::ColoredBubble>(true);
  return bubble ? bubble->Color() : BubbleColor::None;
}

// All callers share one converter: a call with other colours also changes what earlier callers
// hold. Without `colors`, a level must be open, as `levelData` is then dereferenced. An empty list
// counts as given.
Gameplay::BubbleColorTypeConverter& LevelEditorInformation::GetColorTypeConverter(
    std::optional<std::vector<BubbleColor>> colors) {
  if (!colorTypeConverter) colorTypeConverter.emplace();
  if (colors)
    colorTypeConverter->SetColors(*colors);
  else
    colorTypeConverter->SetColors(levelData->AvailableBubbleColors());
  return *colorTypeConverter;
}

Gameplay::BubbleTemplatesPool& LevelEditorInformation::GetPool(
    std::optional<std::vector<BubbleColor>> colors) {
  if (!currentPool) currentPool = Engine::World::Current().Find<Gameplay::BubbleTemplatesPool>();
  if (!currentPool) currentPool = &Engine::Instantiate(*bubblePoolReference);
  // Runs at each call, so that a reused pool gets the new colours, too.
  currentPool->Initialize(GetColorTypeConverter(std::move(colors)));
  return *currentPool;
}

// Destroys a pool that GetPool() found in the scene just like one that it made. References from
// GetColorTypeConverter() are invalid afterwards.
void LevelEditorInformation::DestroyResolver() {
  if (currentPool) Engine::Destroy(&currentPool->Object());
  colorTypeConverter.reset();
}

// ---- the status

LevelEditorStatus& LevelEditorStatus::Instance() { return Engine::State::Get<LevelEditorStatus>(); }

std::string LevelEditorStatus::LevelEditorSceneFullPath() {
  return std::string(levelEditorFolder).append(levelEditorScene).append(sceneEnding);
}

std::string LevelEditorStatus::GamePlaySceneFullPath() {
  return std::string(gameplayFolder).append(gameplayScene).append(sceneEnding);
}

LevelEditorStatus::State LevelEditorStatus::CurrentState() const {
  if (!LevelEditorWindowPresent) return State::NoLevelEditorWindow;
  return ServiceLocator::GetGameService() ? State::GameIsPlaying : State::WrongLevelsLoaded;
}

void LevelEditorStatus::EstablishEditorConnection() {
  if (!editor) editor = Engine::World::Current().Find<LevelEditorInformation>(true);
  // Set a level after this call, not before, or it is lost. SetLevelDataStorage() also needs the
  // `editor` found here.
  if (editor) editor->levelData = nullptr;
}

}  // namespace QIV::LevelEditorNew
