// The working state of a tool for authoring levels, and its rules.
#pragma once
#include <optional>

#include "game/gameplay/level/gameplay_service.h"
#include "level_editor/settings.h"

namespace QIV::LevelEditorNew {

/// What is kept between sessions is in `serializationObject`.
class LevelEditorInformation : public Vexo::SceneBehaviour {
 public:
  using SceneObjects = std::vector<Engine::Ref<Engine::SceneObject>>;
  /// One field of a copied pattern.
  struct RackHexFieldSignature {
    Engine::Vec3 position{0, 0, 0};
    BubbleType type{};
    BubbleColor color{};
    Gameplay::BubbleComponentDataList data;
    Engine::Ref<Engine::SceneObject> reference;
  };
  /// Shared by all editors.
  struct Shared {
    std::vector<std::string> undeletableGroups;
    std::optional<Engine::Vec2> mouseDownOrigin, currentMousePosition;
    bool currentlyDragging = false;
  };
  static constexpr int bubbleColorAmount = 7;
  static void Describe(Engine::Description<LevelEditorInformation>& d);
  static Shared& Statics();

  /// Adds the undeletable categories that are missing, and the marking colours.
  void Init();
  /// Empty without a category.
  std::string CurrentCategoryName() const;

  /// Always includes None and Random.
  std::vector<BubbleColor> AvailableColors();
  void AddAvailableColor(BubbleColor color);
  void RemoveAvailableColor(BubbleColor color) { std::erase(availableColors, color); }
  void ClearAvailableColors() { availableColors.clear(); }

  /// Makes at least one marking colour for each setting in use.
  void InitColors();
  /// The marking colour of the first setting; blue when no level uses it.
  Engine::Colour GetColor(const Gameplay::BubbleComponentDataList& settings);

  /// The stored type; while that is None, the type of the bubble in `currentAsset`.
  BubbleType CurrentBubbleType() const;
  BubbleColor CurrentBubbleColor() const;

  /// Uses the colours of `levelData` when none are given.
  Gameplay::BubbleColorTypeConverter& GetColorTypeConverter(
      std::optional<std::vector<BubbleColor>> colors = {});
  /// The pool in use, else the scene's, else a copy of `bubblePoolReference`.
  Gameplay::BubbleTemplatesPool& GetPool(std::optional<std::vector<BubbleColor>> colors = {});
  void DestroyResolver();
  void ClearInEditorSelection() { selectedObjectsInEditor.clear(); }

  Engine::Asset<LevelEditorSerializationObject> serializationObject;
  Engine::Asset<Gameplay::LevelData> levelData;
  std::vector<Engine::Asset<Gameplay::LevelData>> cachedLevelData;
  int hexFieldWidth = 5, hexFieldHeight = 5;
  float cameraMaxPosition = 10000;
  Engine::Vec3 leftMostPositionInCurrentRow{0, 0, 0};
  std::string searchFieldContent;
  SceneObjects placeableObjectCache, assets, currentlySelectedObjectList, selectedObjectsInEditor;
  std::vector<Engine::Ref<Gameplay::Bubble>> allCurrentlyPlacedBubbles;
  std::map<int, Engine::Asset<Engine::Texture>> placeableObjectImageCache;
  Engine::Ref<Engine::SceneObject> rackParent, duplicationClipboard, movementClipboard, currentAsset;
  Engine::Ref<Gameplay::RackHexField> hexfield, hexFieldToOrient;
  Engine::Ref<Gameplay::GameplayService> service;
  Engine::Ref<Gameplay::BubbleTemplatesPool> bubblePoolReference, currentPool;
  Engine::Ref<Engine::Camera> defaultCamera;
  Engine::Asset<Engine::Texture> colorPaletteVisualization;
  std::vector<RackHexFieldSignature> savedHexfieldPattern;
  bool hasRecompiled = false, showGizmos = false, lastSavingRaisedIssues = false;
  BubbleType currentBubbleType = BubbleType::None;
  BubbleColor currentBubbleColor = BubbleColor::None;

 private:
  std::vector<BubbleColor> availableColors;
  std::optional<Gameplay::BubbleColorTypeConverter> colorTypeConverter;
};

class LevelEditorHolder : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<LevelEditorHolder>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&LevelEditorHolder::levelEditorInformation>();
  }
  Engine::Ref<LevelEditorInformation> levelEditorInformation;
};

/// Whether the tool can work.
struct LevelEditorStatus {
  enum class State {
    Uninitialized,
    GameIsPlaying,
    NoLevelEditorWindow,
    WrongLevelsLoaded,
    NoActiveLevelEditorInformationComponentFound,
    NoLevelEditorInformationComponentFound,
    NoGameplayServiceFound,
    NoLevelSelected,
    EverythingIsReady
  };
  static constexpr std::string_view levelEditorScene = "LevelEditor_new", gameplayScene = "Gameplay";
  static constexpr std::string_view levelEditorFolder = "content/level_editor/",
                                    gameplayFolder = "content/game/";
  static constexpr std::string_view sceneEnding = ".tree", defaultLevel = "Levels/2";
  static constexpr std::string_view EditorSettingsKey_LastLevelInLevelEditor = "LastLevelInLevelEditor";

  static LevelEditorStatus& Instance();
  static std::string LevelEditorSceneFullPath();
  static std::string GamePlaySceneFullPath();

  State CurrentState() const;
  /// Looks for the scene's editor if none is known. In any case, clears the editor's level.
  void EstablishEditorConnection();
  void SetLevelDataStorage(Engine::Asset<Gameplay::LevelData> level) { editor->levelData = std::move(level); }

  Engine::Ref<LevelEditorInformation> editor;
  bool LevelEditorWindowPresent = false;
};

}  // namespace QIV::LevelEditorNew
