// The state of a level editor, such as the open level and the selected objects. Only tests use it.
#pragma once
#include <optional>

#include "game/gameplay/level/gameplay_service.h"
#include "level_editor/settings.h"

namespace QIV::LevelEditorNew {

/// The state of an open editor. The settings in `serializationObject` are kept when the editor is closed.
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

  /// Adds missing `undeletableGroups` to the categories, and calls InitColors().
  void Init();
  /// Empty without a category.
  std::string CurrentCategoryName() const;

  /// Always includes None and Random.
  std::vector<BubbleColor> AvailableColors();
  void AddAvailableColor(BubbleColor color);
  void RemoveAvailableColor(BubbleColor color) { std::erase(availableColors, color); }
  void ClearAvailableColors() { availableColors.clear(); }

  /// Chooses a colour for each setting of a bubble's components. The colours mark the settings in the editor.
  void InitColors();
  /// Returns the colour that InitColors() chose for the first of these settings, or blue if it chose none.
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

/// Tells whether the editor can be used, or what is missing.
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
  /// Clears the editor's level. If `editor` is null, searches the scene for it first.
  void EstablishEditorConnection();
  void SetLevelDataStorage(Engine::Asset<Gameplay::LevelData> level) { editor->levelData = std::move(level); }

  Engine::Ref<LevelEditorInformation> editor;
  bool LevelEditorWindowPresent = false;
};

}  // namespace QIV::LevelEditorNew
